/*
 * Shows an invoice's status by name and colour and passes a press on to the parent. It changes
 * nothing itself: it emits a description of the invoice, from which the parent can start the
 * status change. Name, colour, permission and description are all computed from the invoice given,
 * so they follow when it is replaced.
 */
import { Component, computed, inject, input, output } from '@angular/core';
import { ConfigService } from '../../../company/config.service';
import type { InvoiceModel } from '../../../company/models/invoice.model';
import { invoiceTone } from '../../invoices/invoice-tone';
import type { StatusChange } from '../project-dialogs.service';
import { ProjectService } from '../project.service';
import { mayChangeStatus } from '../status/may-change-status';
import { StatusButtonComponent } from '../tab-parts/status-button.component';

/** The status of an invoice; as a button if the user may change it now. */
@Component({
  selector: 'invoice-status',
  imports: [StatusButtonComponent],
  template: `
    <status-button
      [elementId]="elementId()"
      [state]="state()"
      [canChange]="canChange()"
      (pressed)="changeStatus.emit(options())"
    />
  `,
})
export class InvoiceStatusComponent {
  private readonly config = inject(ConfigService);
  private readonly projects = inject(ProjectService);

  readonly invoice = input.required<InvoiceModel>();
  readonly elementId = input.required<string>();
  /**
   * Emits the options as they are at the moment of the press.
   */
  readonly changeStatus = output<StatusChange>();

  private readonly status = computed(() => this.config.invoiceStatus(this.invoice().statusId));
  protected readonly state = computed(() => ({
    name: this.status().name,
    tone: invoiceTone(this.status()),
  }));

  /**
   * If either condition fails, the status is still shown but isn't offered for a change.
   */
  protected readonly canChange = computed(
    () => this.projects.canAsk() && mayChangeStatus(this.config, 'invoice', this.invoice()),
  );

  /**
   * The sum due from the calculation goes before the one in the record, even when it is 0: a
   * calculated 0 beside a recorded 50 gives 0. The recorded sum serves only if no calculated one
   * exists.
   */
  protected readonly options = computed((): StatusChange => {
    const { _id, statusId, estimateId, calculation, totalDue } = this.invoice();
    return {
      type: 'invoice',
      entityId: _id,
      statusId,
      estimateId,
      clientId: this.projects.client()?._id,
      totalDue: calculation?.totalDue ?? totalDue,
    };
  });
}
