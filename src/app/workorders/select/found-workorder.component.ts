import { Component, computed, inject, input, output, ViewEncapsulation } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import type { WorkorderRow } from '../../../../server/workorders/records';
import { ConfigService } from '../../company/config.service';
import { MoneyPipe } from '../../company/format/money.pipe';
import { type Language, languageTags } from '../../core/language/language';
import { WorkorderService } from '../workorder.service';

/** Cached formatters by language, as creating one takes longer than drawing a row. */
const ages: Partial<Record<Language, Intl.RelativeTimeFormat>> = {};

function ageIn(language: Language, days: number): string {
  const tag = `${languageTags[language]}-u-nu-latn`;
  ages[language] ??= new Intl.RelativeTimeFormat(tag, { numeric: 'auto' });
  return ages[language].format(-days, 'day');
}

/** A work order in a list of search results. Its number opens the project. */
@Component({
  selector: 'found-workorder',
  imports: [MoneyPipe, TranslatePipe],
  template: `
    @let row = workorder();
    <div class="list-row found" [id]="'openWorkorder' + row.id">
      <button
        type="button"
        class="row-open found-client cut"
        [attr.aria-expanded]="isOpen()"
        (click)="opened.emit()"
      >
        <bdi>{{ row.client_name || row.lead_address }}</bdi>
      </button>
      @if (row.sum_actual_without_tax) {
        <b class="found-sum num">{{ row.sum_actual_without_tax | money }}</b>
      }
      <span class="found-address cut">
        <bdi>{{ row.lead_address }}{{ row.lead_city ? ', ' + row.lead_city : '' }}</bdi>
      </span>
      <span class="found-facts">
        <button type="button" class="link-btn num" (click)="openProject()">
          <bdi>{{ row.workorder_no }}</bdi>
        </button>
        @if (row.crew_name.length) {
          <bdi class="cut">{{ row.crew_name.join(', ') }}</bdi>
        }
        @if (row.total_time > 0) {
          <span class="num">{{ row.total_time }} {{ 'c.h' | translate }}</span>
        }
      </span>
      <span class="found-days badge _danger">{{ age() }}</span>
    </div>
  `,
  styleUrl: './found-workorder.component.css',
  encapsulation: ViewEncapsulation.None,
})
export class FoundWorkorderComponent {
  private readonly config = inject(ConfigService);
  private readonly workorders = inject(WorkorderService);

  readonly workorder = input.required<WorkorderRow>();
  /** Whether the row is unfolded, in a list whose rows unfold. */
  readonly isOpen = input<boolean>();
  readonly opened = output<void>();
  /** Emits when the user leaves for the project. */
  readonly left = output<void>();

  /** Age of the work order, such as "33 days ago". */
  protected readonly age = computed(() =>
    ageIn(this.config.lang(), Number(this.workorder().days_from_creation) || 0),
  );

  protected openProject(): void {
    const { id, lead_id } = this.workorder();
    this.left.emit();
    void this.workorders.navigateToProfile(id, lead_id);
  }
}
