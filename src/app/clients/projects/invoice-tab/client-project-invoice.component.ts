/*
 * Shows one invoice of a project and lets the user change its two dates. A change is merged with
 * the dates shown, sent through the offline changes together with the dates the user saw, and
 * applied to the project by its save method. A refresh follows only if the outcome is "taken". The
 * values and actions here expect an invoice to be open.
 */
import { Component, computed, inject } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { deepEqual } from '../../../core/records';
import { DatePickerComponent } from '../../../formengine/controls/date/date-picker.component';
import { ChangesService } from '../../../offline/changes.service';
import type { InvoiceModel } from '../../../company/models/invoice.model';
import { InvoiceMenuService } from '../../invoices/invoice-menu.service';
import { datesBody, SAVE_DATES } from '../../invoices/shared-dates.service';
import { ProjectFilesComponent } from '../files/project-files.component';
import { ClientProjectEstimateItemsComponent } from '../lines/client-project-estimate-items.component';
import { ProjectTabBase } from '../project-tab.base';
import { EmailFactComponent } from '../tab-parts/email-fact.component';
import { EstimatorNameComponent } from '../tab-parts/estimator-name.component';
import { PaidRowComponent } from '../tab-parts/paid-row.component';
import { PlaceFactsComponent } from '../tab-parts/place-facts.component';
import { RecordNotesComponent } from '../tab-parts/record-notes.component';
import { ClientProjectCalculationComponent } from '../totals/client-project-calculation.component';
import { InvoiceStatusComponent } from './invoice-status.component';
import { RecordPageComponent } from '../tab-parts/record-page.component';

/** The project's tab with one invoice: what the client is billed, and what is still due. */
@Component({
  selector: 'app-client-project-invoice',
  imports: [
    ClientProjectCalculationComponent,
    ClientProjectEstimateItemsComponent,
    DatePickerComponent,
    EmailFactComponent,
    EstimatorNameComponent,
    InvoiceStatusComponent,
    PaidRowComponent,
    PlaceFactsComponent,
    ProjectFilesComponent,
    RecordNotesComponent,
    RecordPageComponent,
    TranslatePipe,
  ],
  templateUrl: './client-project-invoice.component.html',
})
export class ClientProjectInvoiceComponent extends ProjectTabBase {
  private readonly changes = inject(ChangesService);
  private readonly menus = inject(InvoiceMenuService);

  /**
   * An invoice without a creation date counts as unlocked, as there is no day to compare.
   */
  protected readonly isFinancialLocked = computed(() => {
    const { dateCreated } = this.invoice()!;
    return !!dateCreated && this.config.financialLocked(dateCreated);
  });

  /** The invoice's dates as days: the server sends one of them with a time, but takes none. */
  protected readonly dates = computed(() => {
    const { dateCreated, overdueDate } = this.invoice()!;
    // Keeps the first ten characters, the length of YYYY-MM-DD, and so cuts off a time. A missing
    // date stays undefined.
    return { dateCreated: dateCreated?.slice(0, 10), overdueDate: overdueDate?.slice(0, 10) };
  });

  /**
   * Takes one date or both; what is left out keeps its present value.
   */
  protected async changeDate(
    change: Partial<Pick<InvoiceModel, 'dateCreated' | 'overdueDate'>>,
  ): Promise<void> {
    // Held from the start, so that the request and the save concern the same invoice even if
    // another is opened meanwhile.
    const invoice = this.invoice()!;
    // The request carries both dates, so the unchanged one must be filled in.
    const dates = { ...this.dates(), ...change };
    // Picking the day that is already set sends nothing. The comparison works because both sides
    // are cut to days.
    if (deepEqual(dates, this.dates())) return;
    // Both versions are built the same way, so they differ just in the dates that the user
    // changed, and a comparison with the server's version isn't misled by the format.
    const [body, seen] = [dates, this.dates()].map(({ dateCreated, overdueDate }) =>
      datesBody(invoice._id, dateCreated, overdueDate),
    );
    // Only the change itself goes to the project, while the request has the full body and what was
    // seen.
    const outcome = await this.projects.save('invoice', invoice, change, () =>
      this.changes.update(SAVE_DATES, { body, seen }),
    );
    // it may be overdue now, or no longer
    if (outcome === 'taken') void this.refresh();
  }

  /**
   * The estimate may be missing here, but the invoice may not. The entries for the invoice's own
   * profile and its dates are hidden, as this tab shows both already.
   */
  protected menu(): void {
    this.menus.invoiceMenu(this.client(), this.lead(), this.estimate(), this.invoice()!, {
      invoiceProfile: { hidden: true },
      invoiceDates: { hidden: true },
    });
  }
}
