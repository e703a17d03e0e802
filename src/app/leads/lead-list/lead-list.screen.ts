/*
 * Shows leads as a list and decides which of two sets the rows come from: the loaded records or
 * the leads edited on the device. With network the records are always shown. Without it, the
 * user's choice decides, and failing that, whether edited leads exist. The rows follow these
 * signals by themselves, while loading and scrolling are left to the base class, which gets the
 * lead service in the constructor.
 */
import { Component, computed, inject, linkedSignal, ViewEncapsulation } from '@angular/core';
import { RouterLink } from '@angular/router';
import { TranslatePipe } from '@ngx-translate/core';
import { areIdsEqual, isTemporaryId } from '../../core/records';
import { AvatarComponent } from '../../core/ui/avatar.component';
import { IconComponent } from '../../core/ui/icon.component';
import { ViewAddressComponent } from '../../formengine/controls/address/view-address.component';
import { ItemDirective } from '../../formengine/controls/list/item.directive';
import { ListBarComponent } from '../../formengine/controls/list/list-bar.component';
import { ListComponent } from '../../formengine/controls/list/list.component';
import { ListScreenBase } from '../../formengine/controls/list/list-screen.base';
import { PullToRefreshDirective } from '../../formengine/controls/list/pull-to-refresh.directive';
import { PhonePipe } from '../../formengine/controls/phone/phone.pipe';
import { TagsService } from '../../company/catalogue/tags.service';
import { DateFormatPipe } from '../../company/format/date-format.pipe';
import type { LeadModel } from '../../company/models/lead.model';
import { UserService } from '../../signin/user.service';
import { LeadMenuService } from '../lead-menu.service';
import { LeadPriorityComponent } from '../lead-priority.component';
import { LeadService } from '../lead.service';

/** The list of the company's leads; without network those on the device, or those that wait to be sent. */
@Component({
  selector: 'lead-list',
  imports: [
    AvatarComponent,
    DateFormatPipe,
    IconComponent,
    ItemDirective,
    ListBarComponent,
    LeadPriorityComponent,
    ListComponent,
    PhonePipe,
    PullToRefreshDirective,
    RouterLink,
    TranslatePipe,
    ViewAddressComponent,
  ],
  templateUrl: './lead-list.screen.html',
  styleUrl: './lead-list.screen.css',
  encapsulation: ViewEncapsulation.None,
})
export class LeadListComponent extends ListScreenBase<LeadModel> {
  private readonly tags = inject(TagsService);
  private readonly users = inject(UserService);
  protected readonly leads = inject(LeadService);
  protected readonly menu = inject(LeadMenuService);

  /** The list that the user has chosen without network. By default leads that wait to be sent come first. */
  protected readonly choice = linkedSignal<boolean, boolean | undefined>({
    source: this.config.online,
    // Runs again whenever the network state changes, so a choice made during one offline spell
    // does not carry over to the next.
    computation: () => undefined,
  });
  /**
   * `??` lets a chosen `false` stand. Without a choice, two edited leads give `!2`, so those are
   * shown first; with none, the device's leads appear.
   */
  protected readonly showLeads = computed(
    () => this.config.online() || (this.choice() ?? !this.leads.leadsEdited().length),
  );
  protected readonly rows = computed(() => {
    if (!this.showLeads()) return this.leads.leadsEdited();
    // Offline, a lead that is also among the edited ones is left out here, since the other list
    // has it. Online the set is empty, so only leads with a temporary id are dropped.
    const pending = this.config.online() ? [] : this.leads.leadsEdited();
    const ids = new Set(pending.map(({ _id }) => _id));
    return this.records().filter(({ _id }) => !isTemporaryId(_id) && !ids.has(_id));
  });

  protected readonly menuOptions = { refresh: this };

  constructor() {
    super();
    this.show(this.leads, 'c.leads');
  }

  /**
   * The name of the signed-in user comes from the user's own record, so `estimator` is read only
   * for leads of others.
   */
  protected estimatorOf({ estimatorId, estimator }: LeadModel): string | undefined {
    const me = this.users.user();
    return areIdsEqual(estimatorId, me.id) ? me.name : estimator.fullName;
  }

  /** The lead's tags, without those that the company no longer has. */
  protected tagsOf(lead: LeadModel) {
    // An unknown name yields an empty array, which `flatMap` flattens away: three tags of which
    // one is unknown give two, without a gap.
    return lead.tags.flatMap((tag) => this.tags.tagByName(tag) ?? []);
  }
}
