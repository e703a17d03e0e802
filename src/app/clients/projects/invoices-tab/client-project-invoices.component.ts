/*
 * Supplies the invoice tab with two totals, the estimate lines still to be invoiced, and a menu
 * for a single invoice. The figures are computed signals over the project state in `projects`, so
 * a change to the invoices or the estimate there reaches the template without a reload by this
 * class. The menu takes its client, lead and estimate from the same open project.
 */
import { Component, computed, inject, ViewEncapsulation } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { cents } from '../../../core/money';
import { ColonPipe } from '../../../core/ui/colon.pipe';
import { IconComponent } from '../../../core/ui/icon.component';
import { linesNotInvoiced } from '../../../estimates/after-save/not-invoiced';
import { sum } from '../../../estimates/pricing/line-price';
import { COMPLETED } from '../../../fieldwork/job-items/job-line';
import { PullToRefreshDirective } from '../../../formengine/controls/list/pull-to-refresh.directive';
import { DateFormatPipe } from '../../../company/format/date-format.pipe';
import { MoneyPipe } from '../../../company/format/money.pipe';
import type { CalculationModel } from '../../../company/models/estimate.model';
import type { InvoiceModel } from '../../../company/models/invoice.model';
import { ClientInfoComponent } from '../../client-card/client-info.component';
import { InvoiceMenuService } from '../../invoices/invoice-menu.service';
import { InvoiceStatusComponent } from '../invoice-tab/invoice-status.component';
import { ProjectTabBase } from '../project-tab.base';

/** The project's tab with all its invoices. */
@Component({
  selector: 'app-client-project-invoices',
  imports: [
    ClientInfoComponent,
    ColonPipe,
    DateFormatPipe,
    IconComponent,
    InvoiceStatusComponent,
    MoneyPipe,
    PullToRefreshDirective,
    TranslatePipe,
  ],
  templateUrl: './client-project-invoices.component.html',
  styleUrl: './client-project-invoices.component.css',
  encapsulation: ViewEncapsulation.None,
})
export class ClientProjectInvoicesComponent extends ProjectTabBase {
  private readonly menus = inject(InvoiceMenuService);

  protected readonly total = computed(() => this.sumOf('total'));
  protected readonly totalDue = computed(() => this.sumOf('totalDue'));

  /** Names of the lines whose work is done, or was added to a finished work order, and that no invoice has. */
  protected readonly notInvoiced = computed(() => {
    // A finished work order lets through every line, whatever its own status; otherwise a line
    // needs `COMPLETED`. With one completed and one open line, an unfinished work order passes on
    // one line and a finished one passes on both.
    const { finished } = this.config.workorderStatus(this.workorder()?.statusId);
    // Stays undefined while there is no estimate, and `at(-1)` likewise gives undefined for a
    // project without invoices, so `linesNotInvoiced` has to accept both.
    const items = this.estimate()?.items?.filter(
      ({ statusId }) => finished || statusId === COMPLETED,
    );
    // one that waits for the network is the last
    return linesNotInvoiced(this.projects.invoices().at(-1), { items });
  });

  /**
   * Typing `name` as a key of `CalculationModel` makes a misspelt total a compile error. An
   * invoice without a calculation hands undefined to `sum` instead of throwing here.
   */
  private sumOf(name: keyof CalculationModel): number {
    return cents(sum(this.projects.invoices(), ({ calculation }) => calculation?.[name]));
  }

  protected menu(invoice: InvoiceModel): void {
    this.menus.invoiceMenu(this.client(), this.lead(), this.estimate(), invoice, {
      invoiceProfile: { hidden: true },
      invoiceDates: { hidden: true },
    });
  }
}
