import { computed, inject, Service } from '@angular/core';
import { Subject } from 'rxjs';
import type { Task } from '../../../server/estimatorhome/records';
import type { ChainReply } from '../../../server/leads/records';
import { areIdsEqual, deepClone, deepEqual, isTemporaryId, newTemporaryId } from '../core/records';
import { TaskCache } from '../estimatorhome/task-cache.service';
import { EstimateCache } from '../estimates/list/estimate-cache.service';
import type { LeadFormRecord } from '../leads/lead-form.model';
import { getClientFromFullLeadPayload, LeadCompany } from '../leads/lead-payload';
import { LeadService } from '../leads/lead.service';
import type { WaitingPath } from '../offline/calls';
import type { ChangeOutcome } from '../offline/changes.service';
import { CreationsService } from '../offline/creations.service';
import { appendPage } from '../offline/lists/pager';
import { ClientDetailsCache } from '../offline/cache/client-details-cache.service';
import { newestFirst } from '../offline/lists/list-rules';
import { ProjectCache } from '../offline/cache/project-cache.service';
import type { RecordCache } from '../offline/cache/record-cache.store';
import { RecordListService } from '../offline/lists/record-list.base';
import { Payload, snapshot } from '../offline/queue/offline-request';
import { currentOwner } from '../offline/cache/own-records';
import { refusalMessage } from '../offline/replay/outcome';
import { ReplayService } from '../offline/replay/replay.service';
import { RequestQueueService } from '../offline/queue/request-queue.service';
import { SyncEndpoints } from '../offline/queue/sync-endpoints';
import type { Entry, Waiting } from '../offline/queue/waiting-work';
import { isUnanswered } from '../offline/ask.service';
import { ServiceCatalogService } from '../company/catalogue/service-catalog.service';
import { TagsService } from '../company/catalogue/tags.service';
import { ConfigService } from '../company/config.service';
import type { ClientFilters } from '../company/filters/filters.model';
import type { ClientModel, RawClient } from '../company/models/client.model';
import { clearUndefined, type Raw, toArray } from '../company/models/raw';
import { clientTexts } from '../company/models/searched-texts';
import { UxService } from '../company/ux.service';
import { WorkorderCache } from '../workorders/workorder-cache.service';
import { ClientDocumentsStore, RECENT_CLIENTS } from './client-documents';
import { clientListFilters, clientPasses } from './client-filters';
import {
  clientCreationPayload,
  ClientFormRecord,
  clientUpdatePayload,
  changedSince,
  editedCreation,
  updatedClient,
} from './client-payload';
import type { ClientDefaults } from './client-form/client-form-rules';
import { withPrimary } from './contacts/client-contacts';
import { cachedProject } from './cached-project';
import { InvoiceCache } from './invoices/invoice-cache.service';
import { clientIn, waitingChanges } from './waiting-clients';

const KEPT_CLIENTS = 1500;

/** Milliseconds for which a client's fetched details are used again. */
const FRESH_TIME = 10_000;

/** Milliseconds before a fetched client is cached, so that it is drawn first. */
const DRAWING_TIME = 100;

/** The company's clients: their list, and the calls that read, make and change them. */
@Service()
export class ClientService extends RecordListService<ClientModel, 'client'> {
  private readonly catalogue = inject(ServiceCatalogService);
  private readonly config = inject(ConfigService);
  private readonly creations = inject(CreationsService);
  private readonly requests = inject(RequestQueueService);
  private readonly replay = inject(ReplayService);
  private readonly ux = inject(UxService);
  private readonly leads = inject(LeadService);
  private readonly tags = inject(TagsService);
  /** No screen reads this cache: they show clients from `clientDetails`. */
  private readonly recentClients = inject(ClientDocumentsStore);
  private readonly clientDetails = inject(ClientDetailsCache);
  private readonly projects = inject(ProjectCache);
  private readonly tasks = inject(TaskCache);
  private readonly estimates = inject(EstimateCache);
  /** The caches whose records have a copy of their client. */
  private readonly cachesWithClient = [
    this.projects,
    this.estimates,
    inject(WorkorderCache),
    inject(InvoiceCache),
  ] as RecordCache<{ client?: Partial<ClientModel> }>[];
  private readonly fetches = new Map<number, Promise<ClientModel | null | undefined>>();

  readonly types = [
    { value: 1, name: 'Residential' },
    { value: 2, name: 'Commercial' },
    { value: 3, name: 'Municipal' },
  ];
  /** Names of the client types to filter by. A filter's `userType` is the index in this list. */
  readonly filterTypes = ['Any', ...this.types.map(({ name }) => name)];

  private readonly company: LeadCompany = {
    office: () => this.config.office(),
    getReference: (id) => this.config.getReference(id),
    service: (id) => this.catalogue.service(id, true),
  };

  readonly filters = this.listFilters;

  /** The clients whom the server doesn't have yet, newest first, whatever the filters say. */
  readonly clientsEdited = computed(() =>
    newestFirst(this.replay.waiting().flatMap((entry) => clientIn(entry) ?? [])),
  );
  /** Emits each change of a client, for the services and screens that have a record of their own. */
  readonly patched$ = new Subject<{
    id: number;
    patched: (client: ClientModel) => ClientModel;
  }>();
  private making?: {
    content: string;
    end: Promise<Pick<ChainReply, 'client_id' | 'lead_id'> | undefined>;
  };

  constructor() {
    super('clients', 'client');
    this.setClientsFilters(true);
    this.core.on('logout').subscribe(() => this.forgetDetails());
    this.core.on('leadCreated').subscribe(() => this.forgetDetails());
  }

  /** Loads the saved filters again. */
  setClientsFilters(clearSearch = false): void {
    this.refreshFilters();
    if (clearSearch) this.filters().search = '';
  }

  /**
   * Puts clients who wait to be made, and match the search, before the server's results: a refused creation may wait
   * for long, and its client is needed meanwhile.
   */
  withWaiting(found: ClientModel[], search = '', filters?: ClientFilters): ClientModel[] {
    const wouldBe = (client: ClientModel) =>
      this.holds(client, search) && (!filters || this.passes(client, filters));
    return appendPage(this.clientsEdited().filter(wouldBe), found);
  }

  /**
   * Reads a client with contacts and projects. Without an answer, or if the server lacks them, from the cache. `isShown`: the
   * client is on the screen, which may be newer than the cache, so that is left alone when the server has an error of its own.
   */
  async fetch(clientId: number | string, isShown = false): Promise<ClientModel | null> {
    const id = Number(clientId);
    if (!id) return null;
    const serverId = isTemporaryId(id) && (await this.serverIdOf(id));
    if (serverId) return this.fetch(serverId, isShown);
    if (!this.online() || isTemporaryId(id)) return this.fromCache(id);

    const client = await this.fetchDetails(id);
    if (client !== undefined) return client;
    const hasCopy = !isShown && !!(await this.clientDetails.get(id));
    return hasCopy ? this.fromCache(id) : null;
  }

  /** Undefined when the server has had an error of its own, and null when it doesn't have the client. */
  private async fetchDetails(id: number): Promise<ClientModel | null | undefined> {
    const known = this.fetches.get(id);
    if (known) return known;
    const fetch = this.askDetails(id);
    this.fetches.set(id, fetch);
    const forget = () => this.fetches.get(id) === fetch && this.fetches.delete(id);
    const client = await fetch.finally(() => setTimeout(forget, FRESH_TIME));
    if (!client) forget(); // a failure may be tried again at once
    return client;
  }

  /** Drops fetched details. Call it after a change of a client's projects or tasks, which these lack. */
  forgetDetails(): void {
    this.fetches.clear();
  }

  /** Keeps the details of clients on the device; if there is only one, the projects too. */
  async storeClients(clients: ClientModel[]): Promise<void> {
    const [first] = clients;
    const leads = clients.length === 1 ? (first.leads ?? []) : [];
    await Promise.all([
      this.keepDocuments(clients.map(withoutProjects), KEPT_CLIENTS),
      this.clientDetails.put(clients, ({ _id }) => _id),
      this.projects.keep(...leads.map((lead) => cachedProject(first, lead))),
    ]);
  }

  /**
   * Makes the client and the first lead. If the creation is queued, the reply has the temporary id that `client` bears,
   * and no lead id. Undefined after a failure, of which the user has been told: a retry has the same `_id`, whatever
   * has been changed since. A second call while the first is under way makes no second client.
   */
  create(
    client: ClientFormRecord,
    lead: LeadFormRecord,
    isLeft?: () => boolean,
  ): Promise<Pick<ChainReply, 'client_id' | 'lead_id'> | undefined> {
    const payload = (id: number) => clientCreationPayload(client, lead, this.company, id);
    const given = Number(client._id) || 0;
    const content = JSON.stringify([currentOwner(this.http), payload(given)]);
    if (this.making?.content !== content) {
      const end = this.make(payload(given || newTemporaryId()), isLeft);
      this.making = { content, end };
      const forget = () => this.making?.end === end && (this.making = undefined);
      end.then(forget, forget);
    }
    return this.making.end;
  }

  /** The values with which a new client's form begins. */
  formDefaults(): ClientDefaults {
    const { types, config } = this;
    const [{ value: type }, { id: brandId }] = [types[0], config.defaultBrand()];
    return { type, brandId, tax: config.defaultTax() };
  }

  /**
   * Saves those of the client's own fields that the user has changed; while the client still waits to be made, the
   * contacts too. `seen`: the client as the user saw them at first; without it the whole record is saved.
   */
  async update(client: ClientFormRecord, seen?: ClientFormRecord): Promise<ChangeOutcome> {
    const id = await this.idNow(Number(client._id));
    const payload = { ...clientUpdatePayload(client), client_id: id };
    const before = seen && clientUpdatePayload(seen);
    let saved: Payload | undefined;
    const edited = seen ? changedSince(client, seen) : client;
    const contacts = edited.contacts?.map((one) => ({ _id: newTemporaryId(), ...one }));
    const queued = await this.changeCreation(id, (body) =>
      editedCreation(body, { ...edited, contacts }, this.company),
    );
    const path: WaitingPath = `/clients/update/${id}`;
    const outcome =
      queued ??
      (before
        ? await this.changes.update(path, {
            body: payload,
            seen: before,
            onTaken: (_, now) => (saved = now),
          })
        : await this.changes.send(path, payload));
    const isUnchanged = before && !saved && outcome === 'taken';
    if (outcome !== 'failed' && !isUnchanged) {
      this.tags.learn(client.tags);
      const people = queued && contacts && withPrimary(contacts);
      const now = queued ? { ...clientUpdatePayload(edited), client_id: id } : payload;
      const sent = snapshot({ ...now, ...saved });
      if (queued) await this.moveRecords(id, sent);
      await this.patch(id, (before) => ({ ...updatedClient(before, sent), ...people }));
    }
    return outcome;
  }

  /** Changes the queued creation of a client. Undefined for any other client. */
  async changeCreation(
    id: number,
    changed: (body: Payload) => Payload,
  ): Promise<'waiting' | 'failed' | undefined> {
    if (!isTemporaryId(id)) return undefined;
    return this.requests.changeCreation(SyncEndpoints.clients.create, `client_${id}`, changed);
  }

  /** The server's id of a record that was made without network, once there is one; any other id as it is. */
  async idNow(id: number, kind: 'client' | 'contact' = 'client'): Promise<number> {
    return (isTemporaryId(id) && (await this.settledIds(kind)).get(id)) || id;
  }

  /**
   * Shows a client's change in the list, in the caches and in an open profile, and drops fetched details. A new cache whose
   * records show their client needs its line here or in `patchCopies`, or it shows the client as they were.
   */
  async patch(id: number, patched: (client: ClientModel) => ClientModel): Promise<void> {
    const isPatched = ({ _id }: ClientModel) => areIdsEqual(_id, id);
    const ifPatched = (client: ClientModel) =>
      isPatched(client) ? { ...client, ...patched(client) } : client;
    this.forgetDetails();
    this.patched$.next({ id, patched });
    this.list.rows.update((rows) => rows.map(ifPatched));
    // a client who was known only by a project gets a cached record of their own
    const isListed = (await this.restoreDocuments()).some(isPatched);
    const added = isListed ? [] : (await this.clientsOfLeads()).filter(isPatched).slice(-1);
    await Promise.all([
      this.setDocuments([...this.getDocuments(), ...added].map(ifPatched), 'replace'),
      this.clientDetails.change(id, patched),
      this.recentClients.change(id, (client) => ({ ...client, ...patched(client) })),
      this.patchCopies(id, patched),
    ]);
  }

  /** Changes the client in the cached records of other kinds, whose lists show the client's name. */
  private async patchCopies(
    id: number,
    patched: (client: ClientModel) => ClientModel,
  ): Promise<void> {
    await Promise.all([
      this.leads.patchClient(id, patched),
      this.tasks.changeAll(
        ({ client_id }) => areIdsEqual(client_id, id),
        (task) => withClient(task, patched),
      ),
      ...this.cachesWithClient.map((cache) =>
        cache.changeAll(
          ({ client }) => areIdsEqual(client?._id, id),
          (record) => ({ ...record, client: patched(record.client as ClientModel) }),
        ),
      ),
    ]);
  }

  protected request(filters: ClientFilters, page: number): [string, unknown] {
    return [`/clients/get/${page}`, { filters: clientListFilters(filters) }];
  }

  protected async recordsOf(data: RawClient[], before?: Waiting): Promise<ClientModel[]> {
    // a change that is being sent for the first time is left out, as callers hear of it by `patched$`
    const isFirstTry = ({ note }: Entry) => before?.firstTries?.includes(note.mark);
    const held = before && { ...before, entries: before.entries.filter((it) => !isFirstTry(it)) };
    const changed = waitingChanges(await this.work.readToShow(held));
    return data.map((raw) => changed(this.ux.getFormattedClient(raw)));
  }

  protected keep(clients: ClientModel[]): Promise<unknown> {
    const recent = clients.slice(0, RECENT_CLIENTS);
    return Promise.all([
      this.keepDocuments(clients, KEPT_CLIENTS),
      this.recentClients.mutateMany(
        recent.map((client) => ({ ...deepClone(client), id: client._id })),
      ),
    ]);
  }

  /** The clients that the device knows. Those who wait to be made are as in their queued creations. */
  protected async cachedRecords(): Promise<ClientModel[]> {
    const { entries } = await this.work.readToShow();
    const waiting = entries.flatMap((entry) => clientIn(entry) ?? []);
    const known = appendPage(await this.clientsOfLeads(), await this.restoreDocuments());
    return appendPage(known, waiting);
  }

  /** The clients whom the device knows by their leads, with the changes that wait. */
  private async clientsOfLeads(): Promise<ClientModel[]> {
    const clients = await this.leads.knownClients();
    return clients.map(waitingChanges(await this.work.readToShow()));
  }

  protected async dropCached(ids: number[]): Promise<void> {
    await Promise.all([this.clientDetails.remove(...ids), this.recentClients.deleteMany(ids)]);
    // A confirmation that waits finds the temporary id of its work order in the cached project.
    const statuses = await this.work.read('wo_update_status_payload_holds').catch(() => undefined);
    if (statuses?.length === 0)
      await this.projects.remove(...(await this.settledIds('lead')).keys());
  }

  protected override async keepSent(
    made: ClientModel[],
    ids: Map<number, number | undefined>,
  ): Promise<void> {
    const leadIds = await this.settledIds('lead');
    for (const listed of made) {
      const _id = ids.get(listed._id)!;
      if (await this.clientDetails.get(_id)) continue;
      const copy = await this.clientDetails.get(listed._id);
      const leads = copy?.leads?.map((lead) => ({
        ...lead,
        ...{ _id: leadIds.get(lead._id) ?? lead._id, clientId: _id },
      }));
      const [known] = this.getDocuments((client) => client._id === _id);
      await this.storeClients([{ ...copy, ...listed, ...known, _id, leads }]);
    }
  }

  protected readonly passes = clientPasses;

  protected texts(client: ClientModel) {
    // not the country: nearly all clients share it, and "Ana" is in "Canada"
    return [client.address, client.city, client.zip, ...clientTexts(client)];
  }

  /**
   * Moves leads and visits to the new address of their unsent client. The server puts a lead without a place of its own there,
   * but a visit keeps the address that it is made with.
   */
  private async moveRecords(id: number, update: Payload): Promise<void> {
    const client = await this.clientDetails.get(id);
    if (!client) return;
    const { address, city, state, zip, country, latitude, longitude } = updatedClient(
      client,
      update,
    );
    const position = { latitude: String(latitude || ''), longitude: String(longitude || '') };
    const place = clearUndefined({ address, city, state, zip, country, ...position }) as object;
    const [lat, lng] = [latitude, longitude].map((degrees) => Number(degrees) || 0);
    await this.changeVisits(client, update, { address, city, state, zip, country, lat, lng });
    const { leads = [] } = (await this.fromCache(id)) ?? {};
    for (const { _id, ...lead } of leads) {
      // the creation of a further lead has a copy of the client, which says where the lead is
      await this.requests.changeCreation(SyncEndpoints.lead.create, `lead_${_id}`, (body) => ({
        ...body,
        client: { ...(body.client as Payload), ...update },
      }));
      if (lead.address !== client.address || lead.city !== client.city) continue;
      await this.leads.patch(_id, (moved) => ({ ...moved, ...place }));
    }
  }

  private async changeVisits(client: ClientModel, update: Payload, place: Payload): Promise<void> {
    const visits = (await this.requests.getStoredRequestsByURL('/tasks/create_task')) ?? [];
    for (const { id, obj } of visits) {
      if (!areIdsEqual(obj?.client_id, client._id)) continue;
      const isAtClient = obj!.address === client.address && obj!.city === client.city;
      await this.requests.editRequest(id, ({ obj: task }) => ({
        obj: {
          ...task,
          ...(isAtClient && place),
          task_client: { ...(task!.task_client as Payload), ...update },
        },
      }));
    }
  }

  private async make(
    payload: Payload,
    isLeft?: () => boolean,
  ): Promise<Pick<ChainReply, 'client_id' | 'lead_id'> | undefined> {
    const path = SyncEndpoints.clients.create;
    const made = await this.creations.create(path, payload, {
      queue: () => this.storeRequestOffline(path, 'post', { ...payload, pending: true }),
      isLeft,
      onRefused: (reply) => {
        if (refusalMessage(reply)) return false;
        this.alert.error(this.translate.instant('cl.saveClientFail'));
        return true;
      },
    });
    if (made === 'failed') return undefined;
    const names = [payload.tag_names, payload.lead_tags].flat() as (string | undefined)[];
    this.tags.learn(names.map((name) => ({ name })));
    if (made === 'waiting') {
      const sent = snapshot(payload);
      const leads = (await this.leads.getLeadDraftsFromStorage()).filter(
        ({ _id }) => _id === payload.tmp_lead_id,
      );
      await this.storeClients([{ ...getClientFromFullLeadPayload(sent), leads }]);
      // from there it goes on to the server's id, should the network go again as soon as it was sent
      await this.leads.setDocuments(leads);
    }
    this.core.emit('leadCreated');
    return made === 'waiting' ? { client_id: Number(payload.client_id), lead_id: 0 } : made;
  }

  private async askDetails(id: number): Promise<ClientModel | null | undefined> {
    // the answer may be older than what is changed meanwhile
    const changes: ((client: ClientModel) => ClientModel)[] = [];
    const heard = this.patched$.subscribe((it) => it.id === id && changes.push(it.patched));
    const changed = (client: ClientModel) =>
      changes.splice(0).reduce((before, patched) => patched(before), client);
    const waiting = await this.work.readToShow();
    const answer = await this.ask.get<RawClient>(`/clients/details/${id}`);
    const { data } = answer;
    if (!data) {
      heard.unsubscribe();
      if (!isUnanswered(answer)) return answer.isFault ? undefined : null;
      this.fetches.delete(id); // the next one asks the server again
      return this.fromCache(id);
    }
    await this.estimates.recognise(
      ...toArray(data.leads).flatMap(({ estimate }) => estimate ?? []),
    );
    const [found] = await this.recordsOf([data], waiting);
    const leads = found.leads && (await this.leads.withWaiting(found.leads, waiting));
    const client = changed({ ...found, leads });
    this.answers.add(client);
    const owner = currentOwner(this.http);
    setTimeout(() => {
      if (owner !== currentOwner(this.http)) return heard.unsubscribe();
      // the caller may change the record before the device has cached it
      const copy = deepClone(changed(client));
      void this.recentClients.mutate({
        ...deepClone(withoutProjects(copy)),
        id,
        localId: Date.now(),
      });
      void this.storeFetched(copy, changed).finally(() => heard.unsubscribe());
      // each opens from the client's list, also without network
      void this.tasks.put(data.tasks ?? [], ({ task_id }) => Number(task_id));
    }, DRAWING_TIME);
    return client;
  }

  /**
   * Caches a client as the server has them, who may have another name than the device knew. `changed` adds what has been
   * changed since, also while this is under way.
   */
  private async storeFetched(
    fetched: ClientModel,
    changed: (client: ClientModel) => ClientModel,
  ): Promise<void> {
    const known = await this.clientDetails.get(fetched._id);
    const client = changed(fetched);
    const now = shownInLists(client);
    // the cached client lacks the members that are undefined
    if (known && !deepEqual(snapshot(shownInLists(known)), snapshot(now)))
      await this.patchCopies(client._id, (copy) => ({ ...copy, ...now }));
    // last, as it tells the next call which names the copies have
    await this.storeClients([changed(client)]);
    await this.leads.renewCopies((client.leads ?? []).map(({ estimate: _, ...lead }) => lead));
  }

  /** The cached client, with all leads of theirs that the device knows. Undefined `leads` mean that it can't know them. */
  private async fromCache(id: number): Promise<ClientModel | null> {
    const copy = await this.clientDetails.get(id);
    const listed = (await this.cachedRecords()).find(({ _id }) => areIdsEqual(_id, id));
    const client = isTemporaryId(id) && copy ? { ...copy, ...listed } : (copy ?? listed);
    if (!client) return null;
    const own = client.leads ?? [];
    const leads = [
      ...(await this.leads.getLeadDraftsFromStorage()),
      ...(await this.leads.restoreDocuments()),
    ].filter((lead) => areIdsEqual(lead.clientId, id));
    const settled = await this.settledIds('lead');
    const all = appendPage(appendPage(own, leads), own).filter(({ _id }) => !settled.has(_id));
    return { ...client, leads: client.leads || all.length ? all : undefined };
  }

  // Part of the service's interface, not used by the app's screens.

  readonly clients = this.list.rows.asReadonly();
  readonly currentClientListTotal = this.list.total;
}

/** What the lists of leads, estimates, work orders and invoices show of a client. */
const shownInLists = ({ name, primaryContact }: ClientModel) => ({ name, primaryContact });

/** Changes the client of a task, which has only some of the client's fields, beside its own. */
function withClient(task: Raw<Task>, patched: (client: ClientModel) => ClientModel): Raw<Task> {
  const before = { _id: Number(task.client_id), name: task.client_name };
  const { name, type } = patched({ ...before, type: Number(task.client_type) } as ClientModel);
  return { ...task, client_name: name, client_type: type as Task['client_type'] };
}

/** A client without projects and tasks, for the lists: these keep many clients, and only the details need them. */
const withoutProjects = ({ leads: _, tasks: __, ...client }: ClientModel): ClientModel => client;
