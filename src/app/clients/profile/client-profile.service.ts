import { computed, inject, Service, signal } from '@angular/core';
import { merge } from 'rxjs';
import type { ClientAddress as RawAddress } from '../../../../server/clients/records';
import { CoreService } from '../../core/core.service';
import { areIdsEqual, isTemporaryId } from '../../core/records';
import { LeadService } from '../../leads/lead.service';
import { AskService } from '../../signin/ask.service';
import { ConfigService } from '../../signin/config.service';
import type { ClientAddress, ClientModel } from '../../signin/models/client.model';
import type { LeadModel } from '../../signin/models/lead.model';
import { UxService } from '../../signin/ux.service';
import { ClientService } from '../client.service';

/** A project of the client, with the name of the place where it stands. */
export type ClientProject = LeadModel & { addressName?: string | null };

/** The client whose profile is open. The record is replaced, never changed in place. */
@Service()
export class ClientProfileService {
  private readonly ask = inject(AskService);
  private readonly clients = inject(ClientService);
  private readonly config = inject(ConfigService);
  private readonly ux = inject(UxService);

  /** 0 when no profile is open. */
  readonly clientId = signal(0);
  private readonly _client = signal<ClientModel | undefined>(undefined);
  /** Nothing while another one is loaded for the first time, or when the client can't be had: then `isMissing` says so. */
  readonly client = this._client.asReadonly();
  readonly isMissing = signal(false);
  /** Where the client's projects stand. */
  readonly addresses = signal<ClientAddress[]>([]);

  readonly projects = computed((): ClientProject[] => {
    const names = new Map(
      this.addresses().flatMap(({ name, leads }) => leads.map(({ _id }) => [Number(_id), name])),
    );
    const leads = this.client()?.leads ?? [];
    return leads.map((lead) => ({ ...lead, addressName: names.get(lead._id) }));
  });

  /** The last load; the answer to an earlier one is dropped. */
  private last?: object;
  /** Made since then: the answer may be older than they are. */
  private changes: ((client: ClientModel) => ClientModel)[] = [];

  constructor() {
    const core = inject(CoreService);
    core.on('logout').subscribe(() => this.close());
    merge(core.on('sync'), core.on('online')).subscribe(() => {
      if (this.clientId()) void this.load();
    });
    this.clients.patched$.subscribe(({ id, patched }) => {
      if (areIdsEqual(id, this.clientId())) this.update(patched);
    });
    inject(LeadService).patched$.subscribe(({ id, patched }) => {
      if (!this.clientId()) return;
      this.update((client) => ({
        ...client,
        leads: client.leads?.map((lead) => (areIdsEqual(lead._id, id) ? patched(lead) : lead)),
      }));
    });
  }

  /**
   * Loads a client, or the open one anew, from the server if it can be asked. False when the client isn't there, or when
   * another one was asked for meanwhile.
   */
  async load(clientId = this.clientId(), withSpinner = false): Promise<boolean> {
    const load = (this.last = {});
    if (!areIdsEqual(clientId, this.clientId())) {
      this._client.set(undefined);
      this.addresses.set([]);
    }
    this.clientId.set(clientId);
    this.isMissing.set(false);
    this.changes = [];
    this.clients.forgetDetails();
    void this.loadAddresses(clientId, load);
    const found = await this.clients
      .fetch(clientId)
      .finally(withSpinner ? this.config.addSpinner() : undefined);
    if (this.last !== load) return false;
    this.isMissing.set(!found);
    if (!found) return false;
    this._client.set(this.changes.reduce((client, changed) => changed(client), found));
    // one that was made offline has got the server's id
    this.clientId.set(found._id);
    return true;
  }

  /** Shows a change that has been sent, or waits. What a load brings meanwhile is changed too. */
  update(changed: (client: ClientModel) => ClientModel): void {
    this.changes.push(changed);
    this._client.update((client) => client && changed(client));
  }

  /** Ends when its screen is left. */
  close(): void {
    this.last = undefined;
    this.clientId.set(0);
    this._client.set(undefined);
    this.addresses.set([]);
  }

  private async loadAddresses(client_id: number, load: object): Promise<void> {
    if (isTemporaryId(client_id)) return;
    const { reply } = await this.ask.post('/leads/addresses', { client_id });
    const { addresses } = (reply ?? {}) as { addresses?: RawAddress[] };
    if (addresses && this.last === load)
      this.addresses.set(addresses.map((one) => this.ux.getFormattedClientAddress(one)));
  }
}
