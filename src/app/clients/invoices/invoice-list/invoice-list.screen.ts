/*
 * Shows the invoices that the invoice service has loaded, and leads from a row to its project or
 * its menu. The base class holds the records and the configuration; this class narrows the records
 * to the rows on show and works out the status and colour of a row for the template. One switch
 * decides between invoices known to the server and those still waiting, so the two never appear
 * together.
 */
import { Component, computed, inject, linkedSignal, ViewEncapsulation } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { isTemporaryId } from '../../../core/records';
import { AvatarComponent } from '../../../core/ui/avatar.component';
import { IconComponent } from '../../../core/ui/icon.component';
import { ViewAddressComponent } from '../../../formengine/controls/address/view-address.component';
import { ItemDirective } from '../../../formengine/controls/list/item.directive';
import { ListBarComponent } from '../../../formengine/controls/list/list-bar.component';
import { ListComponent } from '../../../formengine/controls/list/list.component';
import { ListScreenBase } from '../../../formengine/controls/list/list-screen.base';
import { PullToRefreshDirective } from '../../../formengine/controls/list/pull-to-refresh.directive';
import { PhonePipe } from '../../../formengine/controls/phone/phone.pipe';
import { LastEmailCellComponent } from '../../../messaging/last-email/last-email-cell.component';
import { DateFormatPipe } from '../../../company/format/date-format.pipe';
import { MoneyPipe } from '../../../company/format/money.pipe';
import type { InvoiceModel } from '../../../company/models/invoice.model';
import { UserService } from '../../../signin/user.service';
import { ProjectService } from '../../projects/project.service';
import { InvoiceMenuService } from '../invoice-menu.service';
import { invoiceTone } from '../invoice-tone';
import { InvoiceService } from '../invoice.service';

/** The list of the company's invoices; without network those on the device, or those that wait to be made. */
@Component({
  selector: 'invoice-list',
  imports: [
    AvatarComponent,
    DateFormatPipe,
    IconComponent,
    ItemDirective,
    LastEmailCellComponent,
    ListBarComponent,
    ListComponent,
    MoneyPipe,
    PhonePipe,
    PullToRefreshDirective,
    TranslatePipe,
    ViewAddressComponent,
  ],
  templateUrl: './invoice-list.screen.html',
  styleUrl: './invoice-list.screen.css',
  encapsulation: ViewEncapsulation.None,
})
export class InvoiceListComponent extends ListScreenBase<InvoiceModel> {
  private readonly menu = inject(InvoiceMenuService);
  private readonly projects = inject(ProjectService);
  private readonly users = inject(UserService);
  protected readonly invoices = inject(InvoiceService);

  /** Whether the list shows the invoices that wait to be made. The user can choose that only without network. */
  protected readonly showsPending = linkedSignal({
    source: this.config.online,
    // Runs again whenever the network comes or goes, so the user's choice lasts only until then.
    // Without this reset, the list could stay on the waiting invoices after the network is back.
    computation: () => false,
  });

  /**
   * A temporary id marks an invoice that still waits to be made. With showsPending false, only
   * rows with a server id pass; with true, only the temporary ones.
   */
  protected readonly rows = computed(() =>
    this.records().filter(({ _id }) => isTemporaryId(_id) === this.showsPending()),
  );

  constructor() {
    super();
    // Has to follow super(), since the field with the invoice service is set only once the base
    // constructor has returned.
    this.show(this.invoices, 'c.invoices');
  }

  protected open({ _id, lead }: InvoiceModel): Promise<void> {
    return this.projects.openProfile('invoice', lead?._id, _id);
  }

  /**
   * Hides the entries for notes and dates here, and hands over this screen as the one to refresh.
   */
  protected openMenu(invoice: InvoiceModel): void {
    const { client, lead, estimate } = invoice;
    this.menu.invoiceMenu(client, lead, estimate, invoice, {
      editNotes: { hidden: true },
      invoiceDates: { hidden: true },
      refresh: this,
    });
  }

  protected stateOf({ statusId }: InvoiceModel) {
    const status = this.config.invoiceStatus(statusId);
    return { name: status.name, tone: invoiceTone(status) };
  }

  /**
   * An invoice may have no estimator, or one whose id is null; both become undefined for the
   * lookup. A user without a colour gives an empty string.
   */
  protected colorOf({ estimator }: InvoiceModel): string {
    return this.users.getUser(estimator?._id ?? undefined).color ?? '';
  }
}
