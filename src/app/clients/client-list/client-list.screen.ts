/*
 * Decides which clients a list screen shows. With network the loaded records are joined with the
 * clients that wait to be made; without it the screen shows either those drafts or the records, by
 * the user's choice or else by whether there are drafts. The values are computed from signals, so
 * they follow the network, the choice and the service.
 */
import { Component, computed, inject, linkedSignal, ViewEncapsulation } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { IconComponent } from '../../core/ui/icon.component';
import { ViewAddressComponent } from '../../formengine/controls/address/view-address.component';
import { ItemDirective } from '../../formengine/controls/list/item.directive';
import { ListBarComponent } from '../../formengine/controls/list/list-bar.component';
import { ListComponent } from '../../formengine/controls/list/list.component';
import { ListScreenBase } from '../../formengine/controls/list/list-screen.base';
import { PullToRefreshDirective } from '../../formengine/controls/list/pull-to-refresh.directive';
import { PhonePipe } from '../../formengine/controls/phone/phone.pipe';
import { ClientModel, tagsOfClient } from '../../company/models/client.model';
import { ClientTypeComponent } from '../client-card/client-type.component';
import { ClientDetailsService } from '../client-details.service';
import { ClientMenuService } from '../client-menu.service';
import { ClientService } from '../client.service';

/** The list of the company's clients; without network those on the device, or those that wait to be made. */
@Component({
  selector: 'client-list',
  imports: [
    ClientTypeComponent,
    IconComponent,
    ItemDirective,
    ListBarComponent,
    ListComponent,
    PhonePipe,
    PullToRefreshDirective,
    TranslatePipe,
    ViewAddressComponent,
  ],
  templateUrl: './client-list.screen.html',
  styleUrl: './client-list.screen.css',
  encapsulation: ViewEncapsulation.None,
})
export class ClientListComponent extends ListScreenBase<ClientModel> {
  protected readonly clients = inject(ClientService);
  protected readonly details = inject(ClientDetailsService);
  protected readonly menu = inject(ClientMenuService);

  /** The list that the user has chosen without network. By default clients that wait to be made come first. */
  protected readonly choice = linkedSignal<boolean, boolean | undefined>({
    source: this.config.online,
    // Each change of the network state drops the choice, so the next time without network begins
    // with the default again.
    computation: () => undefined,
  });
  private readonly drafts = this.clients.clientsEdited;
  /**
   * Without a choice, one draft gives false and none gives true. A chosen false stays, since `??`
   * replaces only null and undefined.
   */
  protected readonly showClients = computed(
    () => this.config.online() || (this.choice() ?? !this.drafts().length),
  );
  protected readonly rows = computed(() => {
    if (!this.showClients()) return this.drafts();
    if (!this.config.online()) return this.records();
    const filters = this.clients.list.shownFor() ?? this.clients.filters();
    return this.clients.withWaiting(this.records(), this.clients.sought(), filters);
  });

  constructor() {
    super();
    // The fields are set right after `super()`, so the injected service is there to be passed on.
    this.show(this.clients, 'c.clients');
  }

  /**
   * A template reaches only members of its component, so the imported function needs a field.
   */
  protected readonly tagsOf = tagsOfClient;
}
