/*
 * Shows estimates in the list that `ListScreenBase` provides, and adds what a row needs: its
 * status with a tone, the estimator's colour and the estimate's menu. The base class supplies the
 * records, and `rows` narrows them down for the template. The menu gets this screen as the thing
 * to refresh.
 */
import { Component, computed, inject, ViewEncapsulation } from '@angular/core';
import { RouterLink } from '@angular/router';
import { TranslatePipe } from '@ngx-translate/core';
import { isTemporaryId } from '../../core/records';
import { AvatarComponent } from '../../core/ui/avatar.component';
import { IconComponent } from '../../core/ui/icon.component';
import { ViewAddressComponent } from '../../formengine/controls/address/view-address.component';
import { ItemDirective } from '../../formengine/controls/list/item.directive';
import { ListFilterComponent } from '../../formengine/controls/list/list-filter.component';
import { ListComponent } from '../../formengine/controls/list/list.component';
import { ListScreenBase } from '../../formengine/controls/list/list-screen.base';
import { PullToRefreshDirective } from '../../formengine/controls/list/pull-to-refresh.directive';
import { LastEmailCellComponent } from '../../messaging/last-email/last-email-cell.component';
import { DateFormatPipe } from '../../company/format/date-format.pipe';
import { MoneyPipe } from '../../company/format/money.pipe';
import type { EstimateModel } from '../../company/models/estimate.model';
import { UserService } from '../../signin/user.service';
import { EstimateMenuService } from '../estimate-menu.service';
import { estimateTone } from '../estimate-tone';
import { EstimateService } from '../estimate.service';

/** The company's estimates; without network those on the device. */
@Component({
  selector: 'estimate-list',
  imports: [
    AvatarComponent,
    DateFormatPipe,
    IconComponent,
    ItemDirective,
    LastEmailCellComponent,
    ListComponent,
    ListFilterComponent,
    MoneyPipe,
    PullToRefreshDirective,
    RouterLink,
    TranslatePipe,
    ViewAddressComponent,
  ],
  templateUrl: './estimate-list.screen.html',
  styleUrls: ['../estimate-rows.css', './estimate-list.screen.css'],
  encapsulation: ViewEncapsulation.None,
})
export class EstimateListComponent extends ListScreenBase<EstimateModel> {
  private readonly users = inject(UserService);
  protected readonly estimates = inject(EstimateService);
  protected readonly menu = inject(EstimateMenuService);

  /**
   * Records without a lead get no row, though they stay in `records()`.
   */
  protected readonly rows = computed(() => this.records().filter(({ lead }) => lead));

  protected readonly menuOptions = { refresh: this };
  /**
   * A template sees only members of its class, so the imported function is made one.
   */
  protected readonly isTemporaryId = isTemporaryId;

  constructor() {
    super();
    // The fields above are set once `super()` has returned, so `estimates` is ready here but
    // wouldn't be inside the base constructor.
    this.show(this.estimates, 'c.estimates');
  }

  protected stateOf({ statusId, statusName }: EstimateModel) {
    // The configured name of the status wins; the name in the record is used only if that one is
    // empty.
    const status = this.config.estimateStatus(statusId);
    return { name: status.name || statusName, tone: estimateTone(status) };
  }

  protected colorOf({ estimator }: EstimateModel): string {
    // `getUser` is called even without an estimator, then with `undefined` and never with null. A
    // user without a colour gives an empty string.
    return this.users.getUser(estimator?._id ?? undefined).color ?? '';
  }
}
