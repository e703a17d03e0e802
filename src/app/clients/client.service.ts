import { computed, inject, Service } from '@angular/core';
import type { ChainReply } from '../../../server/leads/records';
import { areIdsEqual, deepClone, isTemporaryId, newTemporaryId } from '../core/records';
import type { LeadFormRecord } from '../leads/lead-form.model';
import {
  convertFullLeadPayloadToLead,
  getClientFromFullLeadPayload,
  LeadCompany,
} from '../leads/lead-payload';
import { LeadService } from '../leads/lead.service';
import type { ChangeOutcome } from '../offline/changes.service';
import { CreationsService } from '../offline/creations.service';
import { appendPage } from '../offline/lists/pager';
import { ClientDetailsCopies } from '../offline/lists/client-details-copies.service';
import { newestFirst } from '../offline/lists/list-rules';
import { ProjectCopies } from '../offline/lists/project-copies.service';
import { RecordListService } from '../offline/lists/record-list.base';
import { roomFor } from '../offline/lists/room';
import { snapshot } from '../offline/offline-request';
import { ReplayService } from '../offline/replay/replay.service';
import { SyncEndpoints } from '../offline/sync-endpoints';
import { isUnanswered } from '../signin/ask.service';
import { ServiceCatalogService } from '../signin/catalogue/service-catalog.service';
import { ConfigService } from '../signin/config.service';
import type { ClientFilters } from '../signin/filters/filters.model';
import type { ClientModel, RawClient } from '../signin/models/client.model';
import type { LeadModel } from '../signin/models/lead.model';
import { UxService } from '../signin/ux.service';
import { ClientDocumentsStore } from './client-documents';
import { clientListFilters, clientPasses } from './client-filters';
import {
  clientCreationPayload,
  ClientFormRecord,
  clientIn,
  clientUpdatePayload,
  editedClient,
} from './client-payload';
import { projectCopy } from './project-copy';

const KEPT_CLIENTS = roomFor(300);

/** Milliseconds for which a client's details aren't asked for again. */
const FRESH_TIME = 10_000;

/** The company's clients. */
@Service()
export class ClientService extends RecordListService<ClientModel, 'client'> {
  private readonly catalogue = inject(ServiceCatalogService);
  private readonly config = inject(ConfigService);
  private readonly creations = inject(CreationsService);
  private readonly replay = inject(ReplayService);
  private readonly ux = inject(UxService);
  private readonly leads = inject(LeadService);
  private readonly recent = inject(ClientDocumentsStore);
  private readonly details = inject(ClientDetailsCopies);
  private readonly projects = inject(ProjectCopies);
  private readonly fetches = new Map<number, Promise<ClientModel | null>>();

  readonly types = [
    { value: 1, name: 'Residential' },
    { value: 2, name: 'Commercial' },
    { value: 3, name: 'Municipal' },
  ];
  /** A filter's `userType` is the place in this list. */
  readonly filterTypes = ['Any', ...this.types.map(({ name }) => name)];

  private readonly company: LeadCompany = {
    office: () => this.config.office(),
    getReference: (id) => this.config.getReference(id),
    service: (id) => this.catalogue.service(id),
  };

  readonly clients = this.list.rows.asReadonly();
  readonly currentClientListTotal = this.list.total;
  readonly filters = this.listFilters;

  /** The clients whom the server doesn't have yet, newest first, whatever the filters say. */
  readonly clientsEdited = computed(() =>
    newestFirst(this.replay.waiting().flatMap((entry) => clientIn(entry) ?? [])),
  );
  private readonly pendingIds = computed(() => new Set(this.clientsEdited().map(({ _id }) => _id)));

  constructor() {
    super('clients', 'client');
    this.setClientsFilters(true);
    this.core.on('logout').subscribe(() => this.forgetDetails());
    this.core.on('leadCreated').subscribe(() => this.forgetDetails());
    this.leads.patched$.subscribe(({ id, patched }) => void this.patchCopies(id, patched));
  }

  /** Takes the saved filters again. */
  setClientsFilters(clearSearch = false): void {
    this.refreshFilters();
    if (clearSearch) this.filters().search = '';
  }

  /** Whether the client's creation waits on the device. One whom the server knows isn't pending, whatever waits for them. */
  isPending({ _id }: Pick<ClientModel, '_id'>): boolean {
    return this.pendingIds().has(_id);
  }

  /** With contacts and projects. Without an answer, and for a client that the server doesn't have yet, the device's copy. */
  async fetch(clientId: number | string): Promise<ClientModel | null> {
    const id = Number(clientId);
    if (!id) return null;
    const serverId = isTemporaryId(id) && (await this.serverIdOf(id));
    if (serverId) return this.fetch(serverId);
    if (!this.online() || isTemporaryId(id)) return this.copyOf(id);

    const known = this.fetches.get(id);
    if (known) return known;
    const fetch = this.askDetails(id);
    this.fetches.set(id, fetch);
    const forget = () => this.fetches.get(id) === fetch && this.fetches.delete(id);
    const client = await fetch.finally(() => setTimeout(forget, FRESH_TIME));
    if (!client) forget(); // a failure may be tried again at once
    return client;
  }

  /** Call it after a change of a client's projects: what was fetched just before lacks it. */
  forgetDetails(): void {
    this.fetches.clear();
  }

  /** Keeps their details on the device; of a single one the projects too. */
  async storeClients(clients: ClientModel[]): Promise<void> {
    const [first] = clients;
    const leads = clients.length === 1 ? (first.leads ?? []) : [];
    await Promise.all([
      this.keepDocuments(clients.map(withoutProjects), KEPT_CLIENTS),
      this.details.put(clients, ({ _id }) => _id),
      this.projects.keep(...leads.map((lead) => projectCopy(first, lead))),
    ]);
  }

  /**
   * Makes the client and the first lead. A client who waits on the device has the temporary id that `client` bears, and no
   * lead id. Nothing after a failure, of which the user has been told: who tries again calls with the same id.
   */
  async create(
    client: ClientFormRecord,
    lead: LeadFormRecord,
  ): Promise<Pick<ChainReply, 'client_id' | 'lead_id'> | undefined> {
    const id = client._id ?? newTemporaryId();
    const payload = {
      ...clientCreationPayload(client, lead, this.company),
      ...{ id, client_id: id, tmp_lead_id: lead.tmp_lead_id ?? newTemporaryId() },
    };
    const path = SyncEndpoints.clients.create;
    const made = await this.creations.create(path, payload, {
      queue: () => this.storeRequestOffline(path, 'post', { ...payload, pending: true }),
    });
    if (made === 'failed') return undefined;
    this.core.emit('leadCreated');
    if (made !== 'waiting') return made;
    const sent = snapshot(payload);
    const first = convertFullLeadPayloadToLead(sent, {
      timezone: () => this.config.timezone(),
      person: () => ({}),
    });
    await this.storeClients([{ ...getClientFromFullLeadPayload(sent), leads: [first] }]);
    return { client_id: id, lead_id: 0 };
  }

  /** Saves the client's own fields; contacts have a service of their own. */
  async update(client: ClientFormRecord): Promise<ChangeOutcome> {
    const id = Number(client._id);
    const outcome = await this.changes.send(`/clients/update/${id}`, clientUpdatePayload(client));
    if (outcome === 'failed') return outcome;
    this.forgetDetails();
    await this.details.change(id, (copy) => editedClient(copy, client));
    return outcome;
  }

  protected request(filters: ClientFilters, page: number): [string, unknown] {
    return [`/clients/get/${page}`, { filters: clientListFilters(filters) }];
  }

  protected recordsOf(data: RawClient[]): ClientModel[] {
    return data.map((raw) => this.ux.getFormattedClient(raw));
  }

  protected keep(clients: ClientModel[]): Promise<unknown> {
    return Promise.all([
      this.keepDocuments(clients, KEPT_CLIENTS),
      this.recent.mutateMany(clients.map((client) => ({ ...deepClone(client), id: client._id }))),
    ]);
  }

  protected copies(): Promise<ClientModel[]> {
    return this.restoreDocuments();
  }

  protected async dropCopies(ids: number[]): Promise<void> {
    await Promise.all([this.details.remove(...ids), this.recent.deleteMany(ids)]);
    // A confirmation that waits finds the temporary id of its work order in the project's copy.
    const statuses = await this.work.read('wo_update_status_payload_holds').catch(() => undefined);
    if (statuses?.length === 0)
      await this.projects.remove(...(await this.settledIds('lead')).keys());
  }

  protected readonly passes = clientPasses;

  protected texts({ name, address, city, state, zip, country, primaryContact }: ClientModel) {
    return [name, address, city, state, zip, country, primaryContact?.phone, primaryContact?.email];
  }

  /** A project stands in its own copy and in that of its client. */
  private async patchCopies(id: number, patched: (lead: LeadModel) => LeadModel): Promise<void> {
    await this.projects.change(id, (project) => ({ ...project, lead: patched(project.lead) }));
    const { client, lead } = (await this.projects.get(id)) ?? {};
    const clientId = lead?.clientId || client?._id;
    if (!clientId) return;
    await this.details.change(clientId, (copy) => ({
      ...copy,
      leads: copy.leads?.map((own) => (areIdsEqual(own._id, id) ? patched(own) : own)),
    }));
  }

  private async askDetails(id: number): Promise<ClientModel | null> {
    const answer = await this.ask.get<RawClient>(`/clients/details/${id}`);
    const { data } = answer;
    if (isUnanswered(answer)) {
      this.fetches.delete(id); // the next one asks the server again
      return this.copyOf(id);
    }
    if (!data) return null;
    const client = this.ux.getFormattedClient(data);
    this.answers.add(client);
    // the caller may change his record before the device has written its own
    const copy = deepClone(client);
    void this.recent.mutate({ ...deepClone(withoutProjects(copy)), id, localId: Date.now() });
    void this.storeClients([copy]);
    return client;
  }

  /** With the leads of his that the device knows of. */
  private async copyOf(id: number): Promise<ClientModel | null> {
    const client =
      (await this.details.get(id)) ?? (await this.copies()).find(({ _id }) => areIdsEqual(_id, id));
    if (!client) return null;
    const own = client.leads ?? [];
    const listed = (await this.leads.restoreDocuments()).filter((lead) =>
      areIdsEqual(lead.clientId, id),
    );
    const settled = await this.settledIds('lead');
    const leads = appendPage(appendPage(own, listed), own).filter(({ _id }) => !settled.has(_id));
    return { ...client, leads };
  }
}

/** The lists keep many clients, and need none of this: it stands in the details. */
const withoutProjects = ({ leads: _, tasks: __, ...client }: ClientModel): ClientModel => client;
