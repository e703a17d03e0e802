/*
 * Renders one work order as a list of facts, followed by the notes of its estimate and the lines
 * to tick. The required input feeds both the template and the two computed values, so a new work
 * order updates them together. Without an estimate the sums and the notes disappear, and the line
 * picker gets an empty array. Events of the picker are passed on to the parent unchanged.
 */
import { Component, computed, inject, input, output } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { RecordNotesComponent } from '../../clients/projects/tab-parts/record-notes.component';
import { ViewAddressComponent } from '../../formengine/controls/address/view-address.component';
import { ConfigService } from '../../company/config.service';
import { MoneyPipe } from '../../company/format/money.pipe';
import { crewsNeeded, WorkorderModel } from '../../company/models/workorder.model';
import type { BookableLine } from '../schedule/appointment/items/booked-lines';
import { SelectWorkorderItemsComponent } from '../schedule/appointment/items/select-workorder-items.component';

/** Shows what is needed to plan a work order, and its lines to choose from. */
@Component({
  selector: 'workorder-summary',
  imports: [
    MoneyPipe,
    RecordNotesComponent,
    SelectWorkorderItemsComponent,
    TranslatePipe,
    ViewAddressComponent,
  ],
  template: `
    @let order = workorder();
    <dl class="card facts">
      <dt>{{ 'c.workorder' | translate }}</dt>
      <dd>
        <bdi class="num">{{ order.no }}</bdi>
      </dd>
      @if (order.client?.name; as client) {
        <dt>{{ 'c.client' | translate }}</dt>
        <dd>
          <bdi>{{ client }}</bdi>
        </dd>
      }
      <dt>{{ 'c.address' | translate }}</dt>
      <dd><view-address [address]="order.estimate?.lead" /></dd>
      <dt>{{ 'c.status' | translate }}</dt>
      <dd>{{ config.workorderStatus(order.statusId)?.name }}</dd>
      @if (order.estimate?.calculation; as sums) {
        <dt>{{ 'c.total' | translate }}</dt>
        <dd class="num">{{ sums.totalServices | money }}</dd>
        <dt>{{ 'c.paid' | translate }}</dt>
        <dd class="num">{{ sums.totalPaid | money }}</dd>
      }
      @if (team(); as team) {
        <dt>{{ 'w.team' | translate }}</dt>
        <dd>
          <bdi>{{ team }}</bdi>
        </dd>
      }
    </dl>
    @if (order.estimate; as estimate) {
      <record-notes [estimate]="estimate" />
    }
    <workorder-appointment-select-workorder-items
      [items]="order.estimate?.items ?? []"
      [workorderId]="order._id"
      [isFinancialLocked]="isFinancialLocked()"
      (checkedService)="checkedService.emit($event)"
    />
  `,
  styles: `
    :host {
      display: flex;
      flex-direction: column;
      gap: var(--s4);
    }
  `,
})
export class WorkorderSummaryComponent {
  /**
   * Can't be private, because the template looks up the status name through it. When that lookup
   * finds nothing, the status cell stays empty.
   */
  protected readonly config = inject(ConfigService);

  /** The work order. The user's choice is stored in the `checked` of its lines. */
  readonly workorder = input.required<WorkorderModel>();
  /** Emits a line that the user has checked or unchecked individually. */
  readonly checkedService = output<BookableLine>();

  /**
   * An empty result hides the team row. The input signal compares by identity, so a change made
   * inside the same work order object doesn't by itself run this again.
   */
  protected readonly team = computed(() => crewsNeeded(this.workorder()));
  protected readonly isFinancialLocked = computed(() => {
    const { dateCreated } = this.workorder();
    // Without a creation date the config isn't asked and the lines count as unlocked:
    // `!!undefined` is false. The `!!` also keeps the result a plain boolean.
    return !!dateCreated && this.config.financialLocked(dateCreated);
  });
}
