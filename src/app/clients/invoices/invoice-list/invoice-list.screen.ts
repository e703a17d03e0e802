import {
  Component,
  computed,
  effect,
  inject,
  linkedSignal,
  resource,
  signal,
  untracked,
  ViewEncapsulation,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { CoreService } from '../../../core/core.service';
import { ModalService } from '../../../core/modal/modal.service';
import { isTemporaryId } from '../../../core/records';
import { injectSteppedBack } from '../../../core/stepped-back';
import { AvatarComponent } from '../../../core/ui/avatar.component';
import { FilterKeysPipe } from '../../../core/ui/filter-keys.pipe';
import { IconComponent } from '../../../core/ui/icon.component';
import { UiService } from '../../../core/ui/ui.service';
import { ViewAddressComponent } from '../../../formengine/controls/address/view-address.component';
import { ItemDirective } from '../../../formengine/controls/list/item.directive';
import { ListComponent } from '../../../formengine/controls/list/list.component';
import { ListSearchComponent } from '../../../formengine/controls/list/list-search.component';
import { PullToRefreshDirective } from '../../../formengine/controls/list/pull-to-refresh.directive';
import { PhonePipe } from '../../../formengine/controls/phone/phone.pipe';
import { lastEmailOf } from '../../../messaging/email-states';
import { ConfigService } from '../../../signin/config.service';
import { DateFormatPipe } from '../../../signin/format/date-format.pipe';
import { MoneyPipe } from '../../../signin/format/money.pipe';
import type { InvoiceModel } from '../../../signin/models/invoice.model';
import { UserService } from '../../../signin/user.service';
import { UxService } from '../../../signin/ux.service';
import { ProjectService } from '../../projects/project.service';
import { InvoiceMenuService } from '../invoice-menu.service';
import { invoiceTone } from '../invoice-tone';
import { InvoiceService } from '../invoice.service';

/** The company's invoices; without network those on the device, or those that wait to be made. */
@Component({
  selector: 'invoice-list',
  imports: [
    AvatarComponent,
    DateFormatPipe,
    FilterKeysPipe,
    IconComponent,
    ItemDirective,
    ListComponent,
    ListSearchComponent,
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
export class InvoiceListComponent {
  private readonly menu = inject(InvoiceMenuService);
  private readonly modal = inject(ModalService);
  private readonly projects = inject(ProjectService);
  private readonly users = inject(UserService);
  protected readonly config = inject(ConfigService);
  protected readonly invoices = inject(InvoiceService);
  protected readonly ux = inject(UxService);

  protected readonly isShowTags = signal(false);
  /** Only without network. */
  protected readonly showsPending = linkedSignal({
    source: this.config.online,
    computation: () => false,
  });

  private readonly copies = resource({ loader: () => this.invoices.storedList() });
  protected readonly rows = computed(() => {
    // a slow network must not keep the user from what the device has
    const isAnswered = this.invoices.list.shownFor() || !this.copies.hasValue();
    const rows = isAnswered ? this.invoices.invoices() : this.copies.value()!;
    return rows.filter(({ _id }) => isTemporaryId(_id) === this.showsPending());
  });

  protected readonly idOf = ({ _id }: InvoiceModel) => _id;
  protected readonly lastEmailOf = lastEmailOf;

  constructor() {
    inject(UiService).pageTitle.set(inject(TranslateService).instant('c.invoices'));
    let isKnown = injectSteppedBack();
    effect(() => {
      this.config.online();
      untracked(() => void (isKnown ? this.invoices.refresh() : this.invoices.load(true)));
      isKnown = true;
    });
    inject(CoreService)
      .on('sync')
      .pipe(takeUntilDestroyed())
      .subscribe(() => void this.invoices.refresh());
  }

  protected openFilters(): void {
    this.modal.show({
      component: 'listFilters',
      page: 'invoice',
      filters: structuredClone(this.invoices.filters()),
    });
  }

  protected open({ _id, lead }: InvoiceModel): Promise<void> {
    return this.projects.openProfile('invoice', lead?._id, _id);
  }

  protected openMenu(invoice: InvoiceModel): void {
    const { client, lead, estimate } = invoice;
    this.menu.invoiceMenu(client, lead, estimate, invoice, {
      editNotes: { hidden: true },
      invoiceDates: { hidden: true },
      refresh: { refresh: () => this.invoices.refresh() },
    });
  }

  protected stateOf({ statusId }: InvoiceModel) {
    const status = this.config.invoiceStatus(statusId);
    return { name: status.name, tone: invoiceTone(status) };
  }

  protected colorOf({ estimator }: InvoiceModel): string {
    return this.users.getUser(estimator?._id ?? undefined).color ?? '';
  }
}
