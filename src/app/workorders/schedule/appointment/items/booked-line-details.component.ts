/*
 * Shows the status, description and facts of one line, and for a bundle also its parts with their
 * prices. The status is a button while `canChange` holds, and plain otherwise. The button opens a
 * dialog that gets the line and two callbacks: one asks the signed-total service about a chosen
 * status, the other reports the new status. This component doesn't write that status into the
 * line. It emits `statusChange`, and what it displays follows the `status` input that the parent
 * passes back.
 */
import { Component, computed, inject, input, output } from '@angular/core';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { addonsText, equipmentText } from '../../../../clients/projects/lines/line-texts';
import { AlertService } from '../../../../core/alert/alert.service';
import { ModalService } from '../../../../core/modal/modal.service';
import { ColonPipe } from '../../../../core/ui/colon.pipe';
import { IconComponent } from '../../../../core/ui/icon.component';
import { SignedTotalService } from '../../../../estimates/saving/signed-total.service';
import { COMPLETED } from '../../../../fieldwork/job-items/job-line';
import { LineStatusComponent } from '../../../../fieldwork/job-items/line-status.component';
import { EditFontPipe } from '../../../../formengine/controls/textarea/edit-font.pipe';
import { ConfigService } from '../../../../company/config.service';
import { DateFormatPipe } from '../../../../company/format/date-format.pipe';
import { MoneyPipe } from '../../../../company/format/money.pipe';
import type { ServiceModel } from '../../../../company/models/service.model';
import { PlannedJobs } from '../../../planned-jobs.service';

/** Shows what a crew should know about a line of a work order, and changes the line's status. */
@Component({
  selector: 'booked-line-details',
  imports: [
    ColonPipe,
    DateFormatPipe,
    EditFontPipe,
    IconComponent,
    LineStatusComponent,
    MoneyPipe,
    TranslatePipe,
  ],
  template: `
    @let line = this.line();
    <div>
      @if (canChange()) {
        <button type="button" class="link-btn" (click)="openChangeStatusModal()">
          <app-line-status [status]="status()" /><app-icon name="chevron-down" />
        </button>
      } @else {
        <app-line-status [status]="status()" />
      }
    </div>
    @if (line.description) {
      <p dir="auto" [innerHTML]="line.description | editFont"></p>
    }
    <p class="booked-facts">
      @if (line.scheduleDate) {
        <span><app-icon name="agenda" />{{ line.scheduleDate | dateFormat: 'date' }}</span>
      }
      @if (line.nonTaxable) {
        <span><app-icon name="percent" />{{ 'e.serviceTaxFree' | translate }}</span>
      }
      @if (line.type !== 'bundle') {
        @if (crews()) {
          <span><app-icon name="users" />{{ crews() }}</span>
        }
        @for (set of equipment(); track $index) {
          <span><app-icon name="truck" />{{ set }}</span>
        }
      }
      @if (addons()) {
        <span><app-icon name="plus" />{{ 'e.addOns' | translate | colon }} {{ addons() }}</span>
      }
    </p>
    @if (line.type === 'bundle') {
      @for (item of line.items; track $index) {
        <div class="booked-part">
          <app-icon [name]="item.type === 'product' ? 'cart' : 'briefcase'" />
          <span class="row-text">
            <span>
              <bdi>{{ item.TI?.title || item.name }}</bdi>
              @if (item.TI?.title) {
                , {{ 'c.priority' | translate | colon }} {{ item.TI?.priority }}
              }
              @if (item.nonTaxable) {
                ({{ 'e.serviceTaxFree' | translate }})
              }
            </span>
            @if (item.description) {
              <span dir="auto" [innerHTML]="item.description | editFont"></span>
            }
            @if (item.scheduleDate) {
              <span>{{ item.scheduleDate | dateFormat: 'date' }}</span>
            }
          </span>
          <span class="num" dir="ltr">
            @if (item.type === 'product') {
              {{ item.quantity || 0 }} × {{ item.cost | money }} =
              {{ (item.cost || 0) * (item.quantity || 0) | money }}
            } @else {
              {{ item.cost | money }}
            }
          </span>
        </div>
      }
    }
  `,
  host: { class: 'line-in' },
})
export class BookedLineDetailsComponent {
  private readonly alert = inject(AlertService);
  private readonly config = inject(ConfigService);
  private readonly modal = inject(ModalService);
  private readonly planned = inject(PlannedJobs);
  private readonly signedTotal = inject(SignedTotalService);
  private readonly translate = inject(TranslateService);

  readonly line = input.required<ServiceModel>();
  /**
   * Optional: without it a new status is still emitted, but `tellNeedless` isn't called.
   */
  readonly workorderId = input<number>();
  /** The line's status, passed separately because the line itself is changed in place. */
  readonly status = input.required<number>();
  /** Whether the work order belongs to a closed accounting period, so that completed lines can't change. */
  readonly isFinancialLocked = input(false);
  /** Emits the new status once the server has accepted it. */
  readonly statusChange = output<number>();

  /**
   * A line with an invoice can't change at all, while a closed period blocks only completed lines,
   * so one with another status can still be changed there. The status is read from the input
   * because a computed signal wouldn't notice a change inside the same line object.
   */
  protected readonly canChange = computed(
    () => !this.line().invoiceId && !(this.isFinancialLocked() && this.status() === COMPLETED),
  );
  /**
   * Without crews this is an empty string, which the template treats as nothing to show. Two crews
   * named A and B give "A, B".
   */
  protected readonly crews = computed(() =>
    (this.line().crews ?? []).map(({ name }) => name).join(', '),
  );
  /**
   * Stays a list, as the template gives each piece of equipment its own icon. A line without
   * equipment gives an empty list, and bundles don't show it.
   */
  protected readonly equipment = computed(() => (this.line().equipments ?? []).map(equipmentText));
  /**
   * The separator comes from the configured currency. As with crews and equipment, the text is
   * derived again when the input gets another line object, not when a field of the same object
   * changes.
   */
  protected readonly addons = computed(() =>
    addonsText(this.line(), this.config.currency().separator),
  );

  protected openChangeStatusModal(): void {
    // Stops before the dialog opens when the device is offline, since a status counts only once
    // the server has accepted it.
    if (!this.config.online()) {
      this.alert.destroy();
      return this.alert.error(this.translate.instant('a.youOffline'));
    }
    this.modal.show({
      component: 'changeServiceStatus',
      class: '_popup',
      item: this.line(),
      // The dialog supplies the chosen status and `isWanted`, and the answer of the signed-total
      // service goes back to it unchanged. The line is read when the question is asked, not when
      // the dialog opens.
      isSure: (statusId: number, isWanted: () => boolean) =>
        this.signedTotal.isSureOfStatus(this.line(), statusId, isWanted),
      onChange: (statusId: number) => {
        // Listeners of an output run synchronously, so the parent has already handled the new
        // status when `tellNeedless` starts.
        this.statusChange.emit(statusId);
        const workorderId = this.workorderId();
        // Status 0 is falsy and skips this call, just as a missing work order id does. The promise
        // isn't awaited, so the dialog's callback returns at once.
        if (workorderId && statusId) void this.planned.tellNeedless(workorderId);
      },
    });
  }
}
