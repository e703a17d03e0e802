import { inject, Service } from '@angular/core';
import { NavigationExtras, Router } from '@angular/router';
import { TranslateService } from '@ngx-translate/core';
import { AlertService } from '../core/alert/alert.service';
import { areIdsEqual } from '../core/records';
import { ClientDetailsCache } from '../offline/cache/client-details-cache.service';
import { ConfigService } from '../company/config.service';
import type { ClientModel } from '../company/models/client.model';
import type { LeadModel } from '../company/models/lead.model';
import { ClientService } from './client.service';

/** Gives one client with contacts and projects, and opens the client's profile. The records are `ClientService`'s. */
@Service()
export class ClientDetailsService {
  private readonly alert = inject(AlertService);
  private readonly clients = inject(ClientService);
  private readonly config = inject(ConfigService);
  private readonly cache = inject(ClientDetailsCache);
  private readonly router = inject(Router);
  private readonly translate = inject(TranslateService);

  /** Reads a client; without network, from the cache. */
  fetch(clientId: number): Promise<ClientModel | null> {
    return this.clients.fetch(clientId);
  }

  /** Opens a client's profile, without network only if the device knows the client. */
  async navigateToProfile(clientId?: number | null, extras?: NavigationExtras): Promise<void> {
    if (!clientId) return;
    if (this.config.online() || (await this.fetch(clientId))) {
      const path = `/estimator/client/profile/${clientId}`;
      await this.router.navigate([path], { ...extras, queryParams: { tab: 1 } });
    } else this.alert.error(this.translate.instant('a.clientInfoNotAvailable'));
  }

  /** Puts a lead that was changed without network into its cached client. */
  async updateClientLeadOffline(lead: LeadModel): Promise<void> {
    const { client: _, ...own } = lead;
    const isIt = ({ _id }: LeadModel) => areIdsEqual(_id, lead._id);
    await this.cache.change(lead.clientId ?? 0, ({ leads, ...client }) => {
      const all = leads?.some(isIt)
        ? leads.map((other) => (isIt(other) ? own : other))
        : leads && [...leads, own];
      return { ...client, leads: all };
    });
  }
}
