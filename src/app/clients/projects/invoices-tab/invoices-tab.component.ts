/*
 * Adds up a project's invoices and opens the menu of one of them. Both totals go through `sumOf`,
 * which reads the invoices from the shared project state, so they follow each change to that list.
 * The menu gets its context from the signals of the base class at the moment of the click.
 */
import { Component, computed, inject, ViewEncapsulation } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { IconComponent } from '../../../core/ui/icon.component';
import { round } from '../../../estimates/pricing/line-price';
import { PullToRefreshDirective } from '../../../formengine/controls/list/pull-to-refresh.directive';
import { DateFormatPipe } from '../../../signin/format/date-format.pipe';
import { MoneyPipe } from '../../../signin/format/money.pipe';
import type { CalculationModel } from '../../../signin/models/estimate.model';
import type { InvoiceModel } from '../../../signin/models/invoice.model';
import { ClientInfoComponent } from '../../client-card/client-info.component';
import { InvoiceMenuService } from '../../invoices/invoice-menu.service';
import { InvoiceStatusComponent } from '../invoice-tab/invoice-status.component';
import { ProjectTabBase } from '../project-tab.base';

/** All invoices of a project. */
@Component({
  selector: 'app-client-project-invoices',
  imports: [
    ClientInfoComponent,
    DateFormatPipe,
    IconComponent,
    InvoiceStatusComponent,
    MoneyPipe,
    PullToRefreshDirective,
    TranslatePipe,
  ],
  templateUrl: './invoices-tab.component.html',
  styleUrl: './invoices-tab.component.css',
  encapsulation: ViewEncapsulation.None,
})
export class ClientProjectInvoicesComponent extends ProjectTabBase {
  private readonly menus = inject(InvoiceMenuService);

  protected readonly total = computed(() => this.sumOf('total'));
  protected readonly totalDue = computed(() => this.sumOf('totalDue'));

  /**
   * A missing calculation or amount counts as 0, because a single undefined would turn the whole
   * sum into NaN. Amounts of 120, none and 30.5 add up to 150.5.
   */
  private sumOf(name: keyof CalculationModel): number {
    const amounts = this.projects.invoices().map(({ calculation }) => calculation?.[name] || 0);
    // Rounding comes once, after the addition, to remove binary fractions such as 0.1 + 0.2 =
    // 0.30000000000000004. The starting value 0 is what lets `reduce` accept an empty list.
    return round(amounts.reduce((sum, amount) => sum + amount, 0));
  }

  protected menu(invoice: InvoiceModel): void {
    // The invoice comes from the row, the rest from the open project. The options hide two entries
    // of the menu for this tab only.
    this.menus.invoiceMenu(this.client(), this.lead(), this.estimate(), invoice, {
      invoiceProfile: { hidden: true },
      invoiceDates: { hidden: true },
    });
  }
}
