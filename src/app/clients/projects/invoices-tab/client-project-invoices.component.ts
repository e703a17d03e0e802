import { Component, computed, inject, ViewEncapsulation } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { cents } from '../../../core/money';
import { IconComponent } from '../../../core/ui/icon.component';
import { sum } from '../../../estimates/pricing/line-price';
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
