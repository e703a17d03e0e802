/*
 * Shows the list control filled with leads from the lead service, which also holds the filters and
 * does the searching. The screen sets the default filters and then searches once at the start and
 * again whenever the service's `online` signal changes. The rows themselves are laid out in the
 * separate template.
 */
import { Component, effect, inject, signal, untracked, ViewEncapsulation } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { AvatarComponent } from '../app/core/ui/avatar.component';
import { IconComponent } from '../app/core/ui/icon.component';
import { ViewAddressComponent } from '../app/formengine/controls/address/view-address.component';
import { ItemDirective } from '../app/formengine/controls/list/item.directive';
import { ListComponent } from '../app/formengine/controls/list/list.component';
import { PullToRefreshDirective } from '../app/formengine/controls/list/pull-to-refresh.directive';
import { PhonePipe } from '../app/formengine/controls/phone/phone.pipe';
import { LeadService } from '../app/leads/lead.service';
import { DateFormatPipe } from '../app/signin/format/date-format.pipe';
import { getDefaultFiltersForType } from '../app/signin/filters/filters.model';
import type { LeadModel } from '../app/signin/models/lead.model';

/**
 * The styles are those of the real lead list. With encapsulation off, their rules also reach
 * elements inside child components, and the rest of the page.
 */
@Component({
  selector: 'bench-lists',
  imports: [
    AvatarComponent,
    DateFormatPipe,
    IconComponent,
    ItemDirective,
    ListComponent,
    PhonePipe,
    PullToRefreshDirective,
    TranslatePipe,
    ViewAddressComponent,
  ],
  templateUrl: './lists.screen.html',
  styleUrl: '../app/leads/lead-list/lead-list.screen.css',
  encapsulation: ViewEncapsulation.None,
})
export default class ListsScreen {
  protected readonly leads = inject(LeadService);

  protected readonly columns = [
    'ID',
    'c.priority',
    'c.client',
    '',
    'c.address',
    'l.leadDate',
    'c.assignedTo',
  ];
  protected readonly showTags = signal(false);
  /**
   * Identifies a lead by its id, so a lead fetched again as a new object still has the same key.
   */
  protected readonly idOf = ({ _id }: LeadModel) => _id;

  constructor() {
    // everybody's leads, for a long list
    this.leads.leadListFilters.set(getDefaultFiltersForType('lead'));
    // The effect first runs after the constructor, when the filters are already set. `online` is
    // read only to be tracked; `untracked` keeps signals that `search` reads from becoming
    // triggers, since a search that changed one of them would start itself again.
    effect(() => {
      this.leads.online();
      untracked(() => void this.leads.search());
    });
  }
}
