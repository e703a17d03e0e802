/*
 * Offers leads in a `wselect`, either from a given list or page by page from the lead service, and
 * keeps track of the chosen one. The key from `selected` flows through `chosenValue` to `lead`,
 * which finds the matching record, while `shown` supplies the rows. A choice by the user runs
 * through `choose`, which updates this state before it tells the parent.
 */
import { Component, computed, inject, input, linkedSignal, output } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { areIdsEqual } from '../../../core/records';
import { convertAddress } from '../../../core/text';
import { LeadService } from '../../../leads/lead.service';
import { DateFormatPipe } from '../../../company/format/date-format.pipe';
import type { LeadModel } from '../../../company/models/lead.model';
import { SelectItemDirective } from '../select/select-item.directive';
import { SelectRowComponent } from '../select/select-row.component';
import { WSelectComponent } from '../select/wselect.component';
import { chosenFirst, chosenRecord } from './chosen-record';
import { RecordPicker } from './record-picker.base';

/** A lead as the app's record or as the server's. */
export type OfferedLead = Partial<LeadModel> & { lead_no?: string | null };

/** Picks a lead from `items`, or else from all of the company's. */
@Component({
  selector: 'select-lead',
  imports: [
    DateFormatPipe,
    SelectItemDirective,
    SelectRowComponent,
    TranslatePipe,
    WSelectComponent,
  ],
  template: `
    <wselect
      name="no"
      returnType="object"
      [label]="title() ?? ('c.lead' | translate)"
      [placeholder]="placeholder()"
      [forceName]="forceName()"
      [requiredIcon]="requiredIcon()"
      [disabled]="disabled()"
      [clearable]="clearable()"
      [fault]="fault()"
      [items]="shown()"
      [value]="value()"
      [selected]="lead() ?? null"
      [disabledItems]="disabledLeads()"
      [view]="number"
      [searchable]="true"
      [searchBy]="searchBy()"
      [disableSearchPipe]="isPaged()"
      [loading]="isWaiting() && !shown().length"
      [isAnswered]="isAnswered()"
      [failed]="pager.failed()"
      (search)="search($event)"
      (loadMore)="pager.more()"
      (modelChange)="choose($event)"
    >
      <ng-template select-item let-lead="item" let-select="select">
        <select-row [item]="lead" [select]="select">
          <div class="row-text">
            <div>
              <bdi class="num">{{ numberOf(lead) ?? ('c.notInOffline' | translate) }}</bdi>
            </div>
            <div>
              <bdi class="num">{{ lead.dateCreated | dateFormat }}</bdi>
            </div>
            <div>
              <bdi>{{ addressOf(lead) }}</bdi>
            </div>
          </div>
        </select-row>
      </ng-template>
    </wselect>
    <ng-template #number let-lead>
      <bdi class="cut num">{{ numberOf(lead) ?? ('c.notInOffline' | translate) }}</bdi>
    </ng-template>
  `,
})
export class SelectLeadComponent extends RecordPicker<LeadModel> {
  protected readonly records = inject(LeadService);
  /**
   * Field initializers run in order, so `records` has to stand above this one.
   */
  protected readonly pager = this.records.newPager();

  readonly items = input<readonly OfferedLead[] | null>();
  /** The `value` field of the chosen lead. */
  readonly selected = input<unknown>();
  /**
   * Name of the field that serves as a lead's key. For paged leads only `_id` allows a lookup;
   * with another field, a key from the parent is matched just against the rows loaded so far.
   */
  readonly value = input('_id');
  /** The fields of `items` in which the search looks. */
  readonly searchBy = input<readonly string[]>(['no', 'address']);
  readonly disabledLeads = input<readonly unknown[]>([]);
  /** Text that the field always shows, whatever is chosen. */
  readonly forceName = input('');
  /**
   * Carries the whole record rather than its key, and null when the choice is cleared.
   */
  readonly wChangeLead = output<LeadModel | null>();

  /**
   * A writable copy, so that a choice shows even if the parent doesn't pass it back. A new
   * `selected` replaces it.
   */
  private readonly chosenValue = linkedSignal(this.selected);
  /** The chosen lead when all leads are offered, looked up because it may be on any page. */
  private readonly ofAll = chosenRecord(
    () => ({
      id: this.isPaged() && this.value() === '_id' ? Number(this.chosenValue()) : undefined,
    }),
    (id) => this.records.fetch(id, false),
  );
  /** The chosen lead; undefined if it isn't among the offered ones. */
  readonly lead = computed<OfferedLead | undefined>(() => {
    const isChosen = (lead: OfferedLead) => areIdsEqual(this.keyOf(lead), this.chosenValue());
    const items = this.items();
    return items ? items.find(isChosen) : (this.ofAll().record ?? this.pager.rows().find(isChosen));
  });
  protected readonly shown = computed(
    () => this.items() ?? chosenFirst(this.rows(), this.typed() ? undefined : this.ofAll().record),
  );

  /**
   * An empty list counts as given and offers nothing; only null or undefined turns to the pager.
   */
  protected override isPaged(): boolean {
    return !this.items();
  }

  protected numberOf({ no, lead_no }: OfferedLead): string | undefined {
    // `||` also skips empty strings: '' and '1042' give '1042'. If both are empty, the result is
    // undefined, so that the template's `??` shows its text instead.
    return no || lead_no || undefined;
  }

  protected addressOf({ address, city, state, zip, additionalInfo }: OfferedLead): string {
    // Non-breaking spaces keep a zip such as "SW1A 1AA" on one line.
    return convertAddress(address, city, state, zip?.replaceAll(' ', '\u00a0'), additionalInfo);
  }

  protected choose(lead: LeadModel | null): void {
    this.chosenValue.set(lead && this.keyOf(lead));
    // The tapped record is kept along with its id, as it is already loaded. With given items,
    // `lead` searches those instead, so nothing is kept here.
    this.ofAll.set(lead && this.isPaged() ? { id: lead._id, record: lead } : {});
    this.wChangeLead.emit(lead);
  }

  private keyOf(lead: OfferedLead): unknown {
    return lead[this.value() as keyof OfferedLead];
  }
}
