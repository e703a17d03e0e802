import {
  Component,
  computed,
  effect,
  inject,
  resource,
  signal,
  untracked,
  ViewEncapsulation,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { RouterLink } from '@angular/router';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { CoreService } from '../../core/core.service';
import { ModalService } from '../../core/modal/modal.service';
import { isTemporaryId } from '../../core/records';
import { ScreensService } from '../../core/screens.service';
import { injectSteppedBack } from '../../core/stepped-back';
import { AvatarComponent } from '../../core/ui/avatar.component';
import { FilterKeysPipe } from '../../core/ui/filter-keys.pipe';
import { IconComponent } from '../../core/ui/icon.component';
import { UiService } from '../../core/ui/ui.service';
import { ViewAddressComponent } from '../../formengine/controls/address/view-address.component';
import { ItemDirective } from '../../formengine/controls/list/item.directive';
import { ListComponent } from '../../formengine/controls/list/list.component';
import { PullToRefreshDirective } from '../../formengine/controls/list/pull-to-refresh.directive';
import { lastEmailOf } from '../../messaging/email-states';
import { ConfigService } from '../../signin/config.service';
import { DateFormatPipe } from '../../signin/format/date-format.pipe';
import { MoneyPipe } from '../../signin/format/money.pipe';
import type { EstimateModel } from '../../signin/models/estimate.model';
import { UserService } from '../../signin/user.service';
import { UxService } from '../../signin/ux.service';
import { EstimateMenuService } from '../estimate-menu.service';
import { EstimateService } from '../estimate.service';

const DRAFTS = '/estimator/estimate/drafts';

/** The company's estimates; without network those on the device. */
@Component({
  selector: 'estimate-list',
  imports: [
    AvatarComponent,
    DateFormatPipe,
    FilterKeysPipe,
    IconComponent,
    ItemDirective,
    ListComponent,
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
export class EstimateListComponent {
  private readonly modal = inject(ModalService);
  private readonly users = inject(UserService);
  protected readonly config = inject(ConfigService);
  protected readonly estimates = inject(EstimateService);
  protected readonly menu = inject(EstimateMenuService);
  protected readonly ux = inject(UxService);

  protected readonly drafts = inject(ScreensService).hasScreen(DRAFTS) ? DRAFTS : '';
  protected readonly isShowTags = signal(false);

  private readonly copies = resource({ loader: () => this.estimates.storedList() });
  protected readonly rows = computed(() => {
    // a slow network must not keep the user from what the device has
    const isAnswered = this.estimates.list.shownFor() || !this.copies.hasValue();
    const rows = isAnswered ? this.estimates.estimates() : this.copies.value()!;
    return rows.filter(({ lead }) => lead);
  });

  protected readonly menuOptions = { refresh: { refresh: () => this.estimates.refresh() } };
  protected readonly idOf = ({ _id }: EstimateModel) => _id;
  protected readonly isTemporaryId = isTemporaryId;
  protected readonly lastEmailOf = lastEmailOf;

  constructor() {
    inject(UiService).pageTitle.set(inject(TranslateService).instant('c.estimates'));
    let isKnown = injectSteppedBack();
    effect(() => {
      this.config.online();
      untracked(() => void (isKnown ? this.estimates.refresh() : this.estimates.load(true)));
      isKnown = true;
    });
    inject(CoreService)
      .on('sync')
      .pipe(takeUntilDestroyed())
      .subscribe(() => void this.estimates.refresh());
  }

  protected openFilters(): void {
    this.modal.show({
      component: 'listFilters',
      page: 'estimate',
      filters: structuredClone(this.estimates.filters()),
    });
  }

  protected stateOf({ statusId, statusName }: EstimateModel) {
    const { name, confirmed, declined, default: isNew } = this.config.estimateStatus(statusId);
    const tone = declined ? '_danger' : confirmed ? '_ok' : isNew ? '' : '_warning _begun';
    return { name: name || statusName, tone };
  }

  protected colorOf({ estimator }: EstimateModel): string {
    return this.users.getUser(estimator?._id ?? undefined).color ?? '';
  }
}
