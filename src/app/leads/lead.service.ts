import { computed, inject, Service, signal } from '@angular/core';
import { Subject } from 'rxjs';
import type { AgendaEntry } from '../../../server/fieldwork/records';
import { InvoiceCache } from '../clients/invoices/invoice-cache.service';
import {
  ProjectDecisions,
  type Seen,
} from '../clients/projects/decisions/project-decisions.service';
import { whenUserPauses } from '../core/idle';
import { areIdsEqual, deepClone, deepEqual, isTemporaryId, newTemporaryId } from '../core/records';
import { addressIn, convertAddress } from '../core/text';
import { placeKey } from '../formengine/controls/address/address-rules';
import { GeocodingService } from '../maps/geocoding.service';
import type { ChangeOutcome } from '../offline/changes.service';
import { CreationsService } from '../offline/creations.service';
import { digest } from '../core/digest';
import {
  FormattedLeadDocuments,
  JobDocumentsStore,
  LocalTaxDocuments,
} from '../offline/cache/document-stores';
import { newestFirst } from '../offline/lists/list-rules';
import { ClientDetailsCache } from '../offline/cache/client-details-cache.service';
import { ProjectCache } from '../offline/cache/project-cache.service';
import { RecordCache } from '../offline/cache/record-cache.store';
import { RecordListService } from '../offline/lists/record-list.base';
import { Payload, snapshot } from '../offline/queue/offline-request';
import { currentOwner } from '../offline/cache/own-records';
import { changedMembers } from '../offline/merge/three-way';
import { ReplayService } from '../offline/replay/replay.service';
import { SyncEndpoints } from '../offline/queue/sync-endpoints';
import type { Waiting } from '../offline/queue/waiting-work';
import { isUnclear } from '../offline/ask.service';
import { ServiceCatalogService } from '../company/catalogue/service-catalog.service';
import { TagsService } from '../company/catalogue/tags.service';
import { ConfigService } from '../company/config.service';
import type { ClientReference } from '../company/configuration.model';
import { defaultLeadFilters, LeadFilters, LeadMapFilters } from '../company/filters/filters.model';
import { FiltersService } from '../company/filters/filters.service';
import type { ClientModel, RawClient } from '../company/models/client.model';
import type { ContactModel } from '../company/models/contact.model';
import type { RawFile } from '../company/models/file.model';
import type { LeadModel, RawLead } from '../company/models/lead.model';
import { estimatorModel, PersonModel } from '../company/models/person.model';
import { leadTexts } from '../company/models/searched-texts';
import { withLeadAt } from '../company/models/task.model';
import { NOT_ASSIGNED, OWN_RECORDS } from '../signin/user.model';
import { UserService } from '../signin/user.service';
import { UxService } from '../company/ux.service';
import { TaskCache } from '../estimatorhome/task-cache.service';
import { EstimateCache } from '../estimates/list/estimate-cache.service';
import { WorkorderCache } from '../workorders/workorder-cache.service';
import { leadDocument, LeadDocuments } from './lead-documents';
import { leadListBody, leadPasses } from './lead-filters';
import { jobPlaceIn } from './job-place';
import type { LeadFormRecord } from './lead-form.model';
import { withItemsByKind } from './lead-items';
import {
  convertLeadToPartialLeadCreatePayload,
  convertPartialLeadPayloadToLead,
  creationPayload,
  draftsIn,
  editedLead,
  LeadCompany,
  People,
  placeOf,
  updatePayload,
} from './lead-payload';
import { LeadMapService } from './lead-map/lead-map.service';
import { leadShape, shownPayload } from './shown-lead';
import { ASSIGN, LEAD_CHANGES, waitingChanges, withOtherEdits } from './waiting-leads';

const KEPT_LEADS = 300;

/** Milliseconds that a page of the list waits for positions of its leads. Later ones are used the next time. */
const POSITIONS_WAIT = 1500;

/** A cached lead with what its queued creation says. Only the cached one has all of its client. */
const draftOver = (copy: LeadModel | undefined, draft: LeadModel): LeadModel =>
  copy ? { ...copy, ...draft, client: copy.client } : draft;

/** A cached lead as the server has it now. Not each answer has its client. */
const renewed = <T extends LeadModel>(copy: T, lead: LeadModel): T => ({
  ...copy,
  ...lead,
  client: lead.client ?? copy.client,
});

interface LeadReply {
  lead: RawLead;
  client?: RawClient | null;
  primary_contact?: RawClient['primary_contact'];
  files?: RawFile[] | null;
}

interface LeadChange {
  id: number;
  patched: <T extends LeadModel>(lead: T) => T;
}

/** The company's leads: their list, and the calls that read, make and change them. */
@Service()
export class LeadService extends RecordListService<LeadModel, 'lead'> {
  private readonly config = inject(ConfigService);
  private readonly decisions = inject(ProjectDecisions);
  private readonly users = inject(UserService);
  private readonly ux = inject(UxService);
  private readonly catalogue = inject(ServiceCatalogService);
  private readonly saved = inject(FiltersService);
  private readonly tags = inject(TagsService);
  private readonly creations = inject(CreationsService);
  private readonly replay = inject(ReplayService);
  private readonly geocoding = inject(GeocodingService);
  private readonly recentLeads = inject(FormattedLeadDocuments);
  private readonly map = inject(LeadMapService);
  private readonly leadPlaces = inject(LeadDocuments);
  private readonly localTaxes = inject(LocalTaxDocuments);
  private readonly jobs = inject(JobDocumentsStore);
  private readonly projects = inject(ProjectCache);
  private readonly clientDetails = inject(ClientDetailsCache);
  private readonly visits = inject(TaskCache);
  /** The caches whose records have a copy of their lead, by which they show where the work is. */
  private readonly cachesWithLead = [
    inject(EstimateCache),
    inject(WorkorderCache),
    inject(InvoiceCache),
  ] as RecordCache<{ lead?: LeadModel }>[];
  private readonly openedLeads = new RecordCache<LeadModel>('lead', 100);

  readonly leadListFilters = this.listFilters;
  /** The filters of the lead map. */
  readonly filters = signal(defaultLeadFilters());

  /** Ids of the leads that have got an estimate on this device: the server's or temporary ones. */
  readonly estimatedLeadsIds = signal<number[]>([]);
  /** Emits each change of a lead, for the screens that show it. */
  readonly patched$ = new Subject<LeadChange>();

  private readonly company: LeadCompany & People = {
    timezone: () => this.config.timezone(),
    person: (id) => this.estimator(id),
    office: () => this.config.office(),
    getReference: (id) => this.getRefferedBy(id),
    service: (id) => this.catalogue.service(id, true),
  };

  /**
   * The leads with queued work of the user's, newest first, whatever the filters say: those that were made on the
   * device and those that were changed there.
   */
  readonly leadsEdited = computed(() => {
    const isWaiting = ({ _id }: LeadModel) =>
      isTemporaryId(_id) || this.replay.records().has(`lead_${_id}`);
    const waiting = { entries: this.replay.waiting(), ids: {} };
    const copies = new Map(this._docs.filter(isWaiting).map((lead) => [lead._id, lead]));
    for (const entry of waiting.entries) {
      for (const draft of draftsIn(entry, this.company)) {
        const copy = copies.get(draft._id);
        // what is changed later goes into the lead's own creation, but not into that of its client
        const isLatest = entry.path === SyncEndpoints.lead.create;
        if (!copy || isLatest) copies.set(draft._id, draftOver(copy, draft));
      }
    }
    const changed = waitingChanges(waiting, this.company, this.edited);
    return newestFirst([...copies.values()]).map((lead) => ({ ...changed(lead), pending: true }));
  });
  private readonly underWay: { body: Payload; end: Promise<number | undefined> }[] = [];
  /** The last creation that has failed. The server may have it all the same, so a retry keeps its id. */
  private failed?: { content: string; id: number };

  constructor() {
    super('leads', 'lead');
    this.core.on('config').subscribe(() => this.setLeadsFilters());
    this.core.on('logout').subscribe(() => {
      this.filters.set(defaultLeadFilters());
      this.estimatedLeadsIds.set([]);
    });
    if (this.core.completed('config')) this.setLeadsFilters();
    this.replay.refusalOver$.subscribe(({ path, body }) => {
      if (LEAD_CHANGES.includes(path)) void this.renew(Number(body.lead_id));
    });
  }

  /** Loads the saved filters of the list and of the map. */
  setLeadsFilters(): void {
    this.refreshFilters();
    const filters = deepClone(this.saved.getFilters('leadMap'));
    if (this.config.permissions().CL === OWN_RECORDS) {
      const id = this.users.UserId();
      filters.tasks.estimator = id ? [id] : [];
    }
    this.filters.set(filters);
  }

  /** Reads a lead. Without an answer, or if the server doesn't have it yet, from the cache. */
  async fetch(id: number | string, withEstimateSuffix = true): Promise<LeadModel | undefined> {
    if (!id) return undefined;
    const serverId = isTemporaryId(id) && (await this.serverIdOf(id));
    if (serverId) return this.fetch(serverId, withEstimateSuffix);
    if (!this.online() || isTemporaryId(id)) return this.fromCache(id);

    const withTax = withEstimateSuffix && this.config.autocompleteRestriction() === 'us';
    const path = `/leads/fetch/${id}${withTax ? '/new_estimate' : ''}`;
    const before = await this.work.readToShow();
    const answer = await this.ask.get<LeadReply>(path);
    if (isUnclear(answer)) return this.fromCache(id);
    const { data } = answer;
    if (!data?.lead) return undefined;
    const client = data.client && { ...data.client, primary_contact: data.primary_contact };
    const found = this.ux.getFormattedLead({ ...data.lead, client }, data.files);
    // another lead there may get its estimate without network
    if (withTax)
      void this.localTaxes.mutate({ id: placeKey(found), tax: found.locationTax ?? null });
    const [lead] = await this.withWaiting([found], before);
    void this.recentLeads.mutate({ ...deepClone(lead), id: lead._id, localId: Date.now() });
    void this.renewCopies([lead]);
    return lead;
  }

  /**
   * Adds the user's queued changes to leads, so that who opens a lead again goes on from there. `before`: what was
   * queued when the leads were asked for.
   */
  async withWaiting<T extends LeadModel>(leads: T[], before?: Waiting): Promise<T[]> {
    const waiting = await this.work.readToShow(before);
    return leads.map(waitingChanges(waiting, this.company, this.edited));
  }

  /** Caches each lead, independently of the list. */
  storeLeads(leads: LeadModel[]): Promise<void> {
    return this.openedLeads.put(leads, ({ _id }) => _id);
  }

  /**
   * Brings the copies of leads into line with what the server has just sent, in a list, alone, or with their client or project.
   * The estimator would otherwise drive to the former address without network, and make the estimate for what the client has
   * wanted before, or a second one beside a colleague's. A lead without the member `estimate` leaves that of the copies.
   */
  async renewCopies(leads: LeadModel[]): Promise<void> {
    const listed = (await this.differing(leads)).flatMap(({ lead, copy }) =>
      copy ? [renewed(copy, lead)] : [],
    );
    if (listed.length) await this.keepDocuments(listed, KEPT_LEADS);
    for (const lead of leads) {
      const id = lead._id;
      // each write takes long enough to be felt
      const isOld = (copy?: LeadModel) => !!copy && !this.saysSame(copy, lead);
      if (isOld(await this.openedLeads.get(id)))
        await this.openedLeads.change(id, (copy) => renewed(copy, lead));
      if (isOld(await this.recentLeads.get(id)))
        await this.recentLeads.change(id, (copy) => renewed(copy, lead));
      if (isOld((await this.projects.get(id))?.lead))
        await this.projects.change(id, (project) => ({
          ...project,
          lead: renewed(project.lead, { ...lead, client: undefined }),
        }));
    }
    await this.renewInClients(leads);
  }

  /** Brings the projects that cached clients came with into line with these leads. */
  private async renewInClients(leads: LeadModel[]): Promise<void> {
    const now = new Map(leads.map((lead) => [lead._id, { ...lead, client: undefined }]));
    const isOld = (copy: LeadModel) =>
      now.has(copy._id) && !this.saysSame(copy, now.get(copy._id)!);
    const latest = (copy: LeadModel) => (isOld(copy) ? renewed(copy, now.get(copy._id)!) : copy);
    for (const id of new Set(leads.map(({ clientId }) => Number(clientId)))) {
      if (!(await this.clientDetails.get(id))?.leads?.some(isOld)) continue;
      await this.clientDetails.change(id, (client) => ({
        ...client,
        leads: client.leads?.map(latest),
      }));
    }
  }

  /** The leads that the cached list lacks, or has otherwise. */
  private async differing(leads: LeadModel[]): Promise<{ lead: LeadModel; copy?: LeadModel }[]> {
    const documents = await this.restoreDocuments();
    return leads
      .map((lead) => ({ lead, copy: documents.find(({ _id }) => areIdsEqual(_id, lead._id)) }))
      .filter(({ lead, copy }) => !copy || !this.saysSame(copy, lead));
  }

  private saysSame(one: LeadModel, other: LeadModel): boolean {
    const [before, now] = [one, other].map((lead) => shownPayload(lead, this.company));
    return one.statusId === other.statusId && deepEqual(before, now);
  }

  /** The clients of the leads and projects that this device has shown. */
  async knownClients(): Promise<ClientModel[]> {
    const leads = [...(await this.restoreDocuments()), ...(await this.openedLeads.all())];
    const clients = leads.flatMap(({ client }) => client ?? []);
    // one who was made on the device may have got the server's id since; a lead that was made there may only name its client's
    // id, and an empty client would pass for what the user has seen
    return clients.filter(({ _id, name }) => !!name && !isTemporaryId(_id));
  }

  // ── changes ──

  /**
   * Makes a lead, and gives its id: the server's, or a temporary one while it is queued. Undefined after a failure, of
   * which the user has been told. A second call with the same record while the first is under way makes no second lead:
   * it gets the first one's id, and its callback isn't called. With `sync` false a lead made without network isn't
   * queued: the caller queues a save that names it as `tmp_lead_id`.
   */
  create(
    { sync = true, ...lead }: LeadFormRecord & { sync?: boolean },
    callback?: (ids: { leadId: number; clientId: number }) => void,
  ): Promise<number | undefined> {
    const body = creationPayload(lead, this.company);
    const same = this.underWay.find((other) => deepEqual(other.body, body));
    if (same) return same.end;
    const end = this.make(lead, body, sync).then((ids) => {
      if (!ids) return undefined;
      this.tags.learn(lead.tags);
      this.core.emit('leadCreated');
      callback?.(ids);
      return ids.leadId;
    });
    const call = { body, end };
    this.underWay.push(call);
    return end.finally(() => this.underWay.splice(this.underWay.indexOf(call), 1));
  }

  /**
   * Saves what the user has changed. `seen`: the lead as they saw it when they began; without it the whole record is
   * saved. What the record leaves out stays. Unless it fails, list and caches show the change, and what colleagues have
   * changed meanwhile. `destroyAlert` removes earlier messages. `isWanted`: see `ChangesService.update`.
   */
  async update(
    record: LeadFormRecord,
    seen?: LeadFormRecord,
    destroyAlert = true,
    isWanted?: () => boolean,
  ): Promise<ChangeOutcome> {
    if (destroyAlert) this.alert.destroy();
    const { update } = SyncEndpoints.lead;
    const queued = seen && (await this.asQueued(record));
    // another tab may have changed it too
    const lead = queued ? withOtherEdits(record, seen, queued, this.company) : record;
    const body = updatePayload(lead, this.company);
    const before = seen && shownPayload(seen, this.company);
    let saved: Payload | undefined;
    const outcome =
      (await this.changeQueued(lead)) ??
      (before
        ? await this.changes.update(update, {
            body,
            seen: before,
            onTaken: (_, now) => (saved = now),
            isWanted,
          })
        : await this.changes.send(update, body, undefined, undefined, { isWanted }));
    const isUnchanged = before && !saved && outcome === 'taken';
    if (outcome === 'failed' || isUnchanged) return outcome;
    this.tags.learn(lead.tags);
    // an address that a colleague has corrected is news to the user's crew
    const isMoved =
      !!body.lead_address && addressIn(body, 'lead') !== addressIn(before ?? {}, 'lead');
    if (isMoved) await this.moveJobs(lead._id, saved ?? body);
    await this.patchLead(lead);
    const known = { ...before, ...snapshot(body) };
    const isShared = saved && changedMembers(saved, known, leadShape).length > 0;
    // the position may have been found on the way to the server
    const isUnplaced = outcome === 'taken' && !!body.lead_address && !Number(body.latitude);
    if (isShared || isUnplaced) await this.renew(lead._id!);
    return outcome;
  }

  /**
   * Gives the project another contact. `seen`: the one that the user saw there; if a colleague has chosen another since, the
   * user is asked. Resolves to the contact that the project has then; undefined if the change fails.
   */
  async changeContact(
    leadId: number,
    contact: Partial<ContactModel>,
    seen?: Partial<ContactModel>,
    isWanted?: () => boolean,
  ): Promise<Partial<ContactModel> | undefined> {
    const before = seen && { ...(await this.fromCache(leadId)), _id: leadId, projectContact: seen };
    const change = { _id: leadId, projectContact: contact };
    const outcome = await this.update(change, before, true, isWanted);
    if (outcome === 'failed') return undefined;
    const now = (await this.fromCache(leadId))?.projectContact;
    return now?._id ? now : contact;
  }

  /**
   * Deletes a lead after asking the user. True once the server has deleted it; only then `done` is called. By that time
   * the lead has left the list, its total and the caches. `seen`: the lead as the user's screen shows it.
   */
  async delete(id: number, done?: () => void, seen?: Seen): Promise<boolean> {
    const ask = () => this.decisions.mayDelete('lead', id, id, 'a.confirmDeletionLead', seen);
    if (!(await this.deleteRecord('/leads/delete', id, ask))) return false;
    await this.restoreDocuments();
    await this.setDocuments(
      this.getDocuments(({ _id }) => !areIdsEqual(_id, id)),
      'replace',
    );
    done?.();
    return true;
  }

  /**
   * Gives the lead to another estimator; `null` for nobody. `seen`: who had it when the user looked. If a colleague has
   * given it to somebody else since, the user is asked, and `onTaken` gets who has it now. Unless it fails, the list and
   * the caches show them.
   */
  async changeEstimator(
    leadId: number,
    estimatorId: number | null,
    seen?: number | null,
    onTaken?: (estimatorId: number | null) => void,
    isWanted?: () => boolean,
  ): Promise<ChangeOutcome> {
    const bodyOf = (lead_estimator: number | null) => ({ lead_estimator, lead_id: leadId });
    const record = { _id: leadId, estimatorId: estimatorId ?? NOT_ASSIGNED };
    const take = (estimator: number | null) => {
      record.estimatorId = estimator ?? NOT_ASSIGNED;
      onTaken?.(estimator);
    };
    const body = bodyOf(estimatorId);
    const outcome =
      (await this.changeQueued(record)) ??
      (seen === undefined
        ? await this.changes.send(ASSIGN, body, undefined, undefined, { isWanted })
        : await this.changes.update(ASSIGN, {
            body,
            seen: bodyOf(seen),
            onTaken: (_, saved = body) => take(saved.lead_estimator as number | null),
            isWanted,
          }));
    if (outcome !== 'failed') await this.patchLead(record);
    return outcome;
  }

  /**
   * Shows a lead's change in the list, in the caches and on open screens. Every cache that holds leads has its line here,
   * so that none of them shows the lead as it was.
   */
  async patch(id: number, patched: LeadChange['patched']): Promise<void> {
    const ifIt = <T extends LeadModel>(lead: T) =>
      areIdsEqual(lead._id, id) ? patched(lead) : lead;
    this.list.rows.update((rows) => rows.map(ifIt));
    const clientId = (await this.fromCache(id))?.clientId;
    const listed = (await this.cachedRecords()).find(({ _id }) => areIdsEqual(_id, id));
    await Promise.all([
      listed && this.keepDocuments([patched(listed)], KEPT_LEADS),
      this.openedLeads.change(id, patched),
      this.recentLeads.change(id, patched),
      this.leadPlaces.change(id, (place) =>
        leadDocument(patched(this.ux.getFormattedLead(place as RawLead))),
      ),
      this.projects.change(id, (project) => ({ ...project, lead: patched(project.lead) })),
      this.clientDetails.change(clientId ?? 0, (client) => ({
        ...client,
        leads: client.leads?.map(ifIt),
      })),
      ...this.cachesWithLead.map((cache) =>
        cache.changeAll(
          ({ lead }) => areIdsEqual(lead?._id, id),
          (record) => ({ ...record, lead: patched(record.lead!) }),
        ),
      ),
    ]);
    this.patched$.next({ id, patched });
  }

  /** Shows a client's change in the client's leads, in the list and in the caches. */
  async patchClient(
    clientId: number,
    patched: (client: ClientModel) => ClientModel,
  ): Promise<void> {
    const isTheirs = ({ client }: LeadModel) => areIdsEqual(client?._id, clientId);
    const ifTheirs = <T extends LeadModel>(lead: T): T =>
      isTheirs(lead) ? { ...lead, client: patched(lead.client!) } : lead;
    this.list.rows.update((rows) => rows.map(ifTheirs));
    const isListed = (await this.restoreDocuments()).some(isTheirs);
    const recent = await this.recentLeads.getMany(isTheirs);
    await Promise.all([
      isListed && this.setDocuments(this.getDocuments().map(ifTheirs), 'replace'),
      recent.length && this.recentLeads.mutateMany(recent.map(ifTheirs)),
      this.openedLeads.changeAll(isTheirs, ifTheirs),
    ]);
  }

  /** The leads that queued requests will make, newest first. */
  async getLeadDraftsFromStorage(): Promise<LeadModel[]> {
    const { entries } = await this.work.readAll();
    return newestFirst(entries.flatMap((entry) => draftsIn(entry, this.company)));
  }

  // ── for the screens of a lead ──

  /** Without network, whether the lead has got an estimate on this device. With network the server tells. */
  leadEstimated({ _id, tmp_lead_id }: Pick<LeadModel, '_id' | 'tmp_lead_id'>): boolean {
    const ids = this.estimatedLeadsIds();
    return (
      !this.online() && ids.some((id) => [_id, tmp_lead_id].some((own) => areIdsEqual(own, id)))
    );
  }

  /** Whether the lead has an estimate, by its status or by what the device knows. It can't get another one. */
  isEstimated(lead: Pick<LeadModel, '_id' | 'tmp_lead_id' | 'statusId' | 'status'>): boolean {
    return (
      !!this.config.leadStatus(lead.statusId).estimated ||
      !!lead.status?.lead_status_estimated ||
      this.leadEstimated(lead)
    );
  }

  /** Prepares a lead for its form, with the client's contacts to choose from, and an address. */
  setLeadContactsForEditor<T extends LeadFormRecord>(lead: T, client: ClientModel): T {
    const contacts = client.contacts ?? [];
    const { address, city, state, zip, country, additionalInfo, latitude, longitude } = lead.address
      ? lead
      : client;
    return Object.assign(lead, {
      client,
      contacts: [...(lead.contacts ?? []), ...contacts],
      projectContact: contacts.at(0),
      projectContactId: contacts.at(0)?._id,
      addressInfo: {
        fullAddress: convertAddress(address, city, state, zip),
        address: address ?? '',
        city: city ?? '',
        state: state ?? '',
        zip: zip ?? '',
        country: country ?? '',
        additionalInfo: additionalInfo ?? '',
        latitude: Number(latitude),
        longitude: Number(longitude),
      },
    });
  }

  getRefferedBy(id: number | undefined): Partial<ClientReference> {
    return this.config.getReference(id ?? 0);
  }

  /** Finds the position of an address; 0, 0 if it is unknown. Found positions are cached. */
  async setLatLon(address: string): Promise<{ lat: string | 0; lon: string | 0 }> {
    const known = await this.geocoding.getKnownPosition(address).catch(() => undefined);
    return known ?? { lat: 0, lon: 0 };
  }

  protected request(filters: LeadFilters, page: number): [string, unknown] {
    return [`/leads/list/${page}`, leadListBody(filters)];
  }

  protected async recordsOf(data: { leads: RawLead[] }, before?: Waiting): Promise<LeadModel[]> {
    const found = data.leads.map((raw) => this.ux.getFormattedLead(raw));
    // a lead may get another address while its position is looked up
    const changes: LeadChange[] = [];
    const heard = this.patched$.subscribe((change) => changes.push(change));
    const leads = await this.withWaiting(found, before);
    const late = new Promise<undefined>((resolve) => setTimeout(resolve, POSITIONS_WAIT));
    const placed = await Promise.all(
      leads.map(async (lead) => (await Promise.race([this.placed(lead), late])) ?? lead),
    );
    heard.unsubscribe();
    return placed.map((lead) =>
      changes
        .filter(({ id }) => areIdsEqual(id, lead._id))
        .reduce((now, { patched }) => patched(now), lead),
    );
  }

  protected async keep(leads: LeadModel[], isFresh: boolean, isAll = false): Promise<void> {
    const gone = isFresh ? await this.missingIn(leads, isAll) : [];
    const changed = await this.differing(leads);
    await Promise.all([
      this.keepDocuments(leads, KEPT_LEADS, isFresh),
      this.recentLeads.mutateMany(leads.map((lead) => ({ ...deepClone(lead), id: lead._id }))),
      this.leadPlaces.mutateMany(leads.map(leadDocument)),
    ]);
    // the list has no more than the number and the status of an estimate
    await this.renewCopies(changed.map(({ lead: { estimate: _, ...lead } }) => lead));
    for (const { _id, clientId } of gone) {
      await whenUserPauses();
      if (!(await this.fetch(_id, false))) await this.forget(_id, clientId ?? 0);
    }
  }

  /** Removes all copies of a lead that a colleague has deleted. */
  private async forget(id: number, clientId: number): Promise<void> {
    await Promise.all([
      this.dropCached([id]),
      this.projects.remove(id),
      this.clientDetails.change(clientId, (client) => ({
        ...client,
        leads: client.leads?.filter(({ _id }) => _id !== id),
      })),
    ]);
  }

  /**
   * The cached leads that the list's first page should have, and lacks: a colleague has estimated, declined or deleted them. Their
   * other copies, such as those with their client, would stay new without network.
   */
  private async missingIn(leads: LeadModel[], isAll: boolean): Promise<LeadModel[]> {
    // the device doesn't know the brand of a lead
    if (this.listFilters().brandsIds?.length) return [];
    const known = this.offlineFilter(await this.restoreDocuments());
    const oldest = isAll ? 0 : (leads.at(-1)?._id ?? 0);
    return known.filter(
      ({ _id }) => !isTemporaryId(_id) && _id > oldest && !leads.some((lead) => lead._id === _id),
    );
  }

  /** The cached leads with the user's queued changes, which they may lack if the app was killed. */
  protected async cachedRecords(): Promise<LeadModel[]> {
    return this.withWaiting(await this.restoreDocuments());
  }

  protected dropCached(ids: number[]): Promise<unknown> {
    return Promise.all([
      this.openedLeads.remove(...ids),
      this.recentLeads.deleteMany(ids),
      this.leadPlaces.deleteMany(ids),
    ]);
  }

  protected override async keepSent(
    made: LeadModel[],
    ids: Map<number, number | undefined>,
  ): Promise<void> {
    const clientIds = await this.settledIds('client');
    const sent = made.map((lead) => {
      const clientId = clientIds.get(Number(lead.clientId)) ?? lead.clientId;
      const client = lead.client && { ...lead.client, _id: Number(clientId) };
      return { ...lead, _id: ids.get(lead._id)!, clientId, client };
    });
    const isKnown = ({ _id }: LeadModel) => this.getDocuments((one) => one._id === _id).length > 0;
    await this.keepDocuments(
      sent.filter((lead) => !isKnown(lead)),
      KEPT_LEADS,
    );
  }

  protected readonly passes = leadPasses;

  protected texts(lead: LeadModel) {
    return leadTexts(lead);
  }

  private async make(
    lead: LeadFormRecord,
    body: Payload,
    isQueued: boolean,
  ): Promise<{ leadId: number; clientId: number } | undefined> {
    const content = digest(currentOwner(this.http) + JSON.stringify(body));
    const again = this.failed?.content === content ? this.failed.id : undefined;
    const id = lead.tmp_lead_id ?? again ?? newTemporaryId();
    const payload = { ...body, tmp_lead_id: id };
    const made = await this.creations.create(SyncEndpoints.lead.create, payload, { isQueued });
    this.failed = made === 'failed' ? { content, id } : undefined;
    if (made === 'failed') return undefined;
    const draft = convertPartialLeadPayloadToLead(snapshot(payload), this.company);
    // the client's contacts, and all else that the payload lacks
    const { leads: _, tasks: __, ...client } = lead.client ?? draft.client!;
    draft.client = snapshot(client);
    if (made !== 'waiting') {
      const { lead_id: leadId, client_id: clientId } = made;
      // the network may go before the lead is read, and its estimate is begun all the same
      const known = { ...draft, _id: leadId, tmp_lead_id: undefined, clientId };
      await this.recentLeads.mutate({ ...known, id: leadId, localId: Date.now() });
      return { leadId, clientId };
    }
    await this.setDocuments([draft]);
    return { leadId: draft._id, clientId: Number(draft.clientId) };
  }

  /** Changes the lead's queued creation. Undefined for a lead that the server has, or is getting. */
  private async changeQueued(lead: LeadFormRecord): Promise<ChangeOutcome | undefined> {
    const path = SyncEndpoints.lead.create;
    const queued = await this.queuedCreation(lead);
    if (!queued) return undefined;
    const payload = convertLeadToPartialLeadCreatePayload(queued, lead, this.company);
    const change = { path: SyncEndpoints.lead.update, body: updatePayload(lead, this.company) };
    // the server may have taken it in this moment: only its body tells then what the user has changed
    const seen = [queued];
    const isStored = await this.storeRequestOffline(path, 'post', payload, { change, seen });
    return isStored ? 'waiting' : 'failed';
  }

  /** The body of the lead's queued creation. */
  private async queuedCreation({ _id }: LeadFormRecord): Promise<Payload | undefined> {
    if (!isTemporaryId(_id)) return undefined;
    const requests = await this.getStoredRequestsByURL(SyncEndpoints.lead.create);
    return requests?.find(({ obj }) => areIdsEqual(obj?.tmp_lead_id, _id))?.obj;
  }

  /**
   * A lead as its queued creation has it, with what has been changed since; undefined if none is queued. `copy`: the lead
   * as this tab has cached it. Another tab may have changed it after that.
   */
  private async asQueued(lead: LeadFormRecord, copy?: LeadModel): Promise<LeadModel | undefined> {
    const queued = await this.queuedCreation(lead);
    if (!queued) return undefined;
    const draft = convertPartialLeadPayloadToLead(queued, this.company);
    const [now] = await this.withWaiting([draftOver(copy, draft)]);
    return now;
  }

  /** Reads a lead anew, and shows it in the list and the caches. */
  private async renew(id: number): Promise<void> {
    const now = await this.fetch(id, false);
    if (now) await this.patchLead(now);
  }

  /** Applies a form's record to the lead in the list, in the caches and on the map. */
  private async patchLead(record: LeadFormRecord): Promise<void> {
    // the lead may have been sent since its screen has got it
    const id = (await this.serverIdOf(record._id ?? 0)) ?? Number(record._id);
    const patched: LeadChange['patched'] = (lead) => this.edited(lead, record);
    await this.patch(id, patched);
    if (!placeOf(record).address) return;
    const moved = await this.fromCache(id);
    if (moved) this.map.moveLead(moved);
    await this.moveVisits(id, patched);
  }

  /**
   * Moves the user's own jobs at a lead to its new address. Sana plans and works in a crew: on her way she corrects the house number,
   * and needs no message that somebody has.
   */
  private async moveJobs(leadId: unknown, body: Payload): Promise<void> {
    const jobs = await this.jobs.getMany(({ lead_id }) => areIdsEqual(lead_id, leadId));
    const moved = jobs.map(({ id }) => ({ id, ...jobPlaceIn(body) }) as AgendaEntry);
    if (moved.length) await this.jobs.mutateMany(moved);
  }

  /** Moves the cached visits of a lead to its new address. */
  private async moveVisits(id: number, patched: LeadChange['patched']): Promise<void> {
    const visits = await this.visits.all();
    await Promise.all(
      visits
        .filter(({ task_lead_id }) => areIdsEqual(task_lead_id, id))
        .map(({ task_id }) =>
          this.visits.change(Number(task_id), (task) =>
            withLeadAt(task, patched(this.ux.getFormattedLead((task.lead ?? {}) as RawLead))),
          ),
        ),
    );
  }

  private readonly edited = <T extends LeadModel>(lead: T, record: LeadFormRecord): T => {
    const edited = editedLead(lead, record, this.company);
    const isSame = edited.estimatorId === lead.estimatorId;
    return isSame ? edited : { ...edited, estimator: this.estimator(edited.estimatorId) };
  };

  /** The estimator's data from the stored users, who are there without network too. `id`: 0 for nobody. */
  private estimator(id: number): Partial<PersonModel> {
    const { name, shortName, color } = this.users.getUser(id);
    const [firstname, ...rest] = name.split(' ');
    const person = estimatorModel({ firstname, lastname: rest.join(' ') }, this.ux);
    return { ...person, _id: id || null, initials: shortName || person.initials, color };
  }

  private async placed(lead: LeadModel): Promise<LeadModel> {
    if (lead.latitude || !lead.address) return lead;
    const { country } = this.config.office();
    const { lat, lon } = await this.setLatLon(convertAddress(lead.address, lead.city, country));
    return lat ? { ...lead, latitude: String(lat), longitude: String(lon) } : lead;
  }

  private async fromCache(id: number | string): Promise<LeadModel | undefined> {
    const listed = (await this.cachedRecords()).find((lead) =>
      [lead._id, lead.tmp_lead_id].some((own) => areIdsEqual(own, id)),
    );
    if (listed) {
      const now = (await this.asQueued(listed, listed)) ?? listed;
      return withItemsByKind(now, (item) => this.catalogue.service(item, true));
    }
    const found =
      (await this.openedLeads.get(id)) ??
      (await this.recentLeads.get(Number(id))) ??
      (await this.getLeadDraftsFromStorage()).find(({ _id }) => areIdsEqual(_id, id)) ??
      // the lead may have come with its client
      (await this.projects.get(id))?.lead;
    // without what the user has changed since, a later change would take that for a colleague's
    const [lead] = found ? await this.withWaiting([found]) : [];
    return lead && withItemsByKind(lead, (item) => this.catalogue.service(item, true));
  }

  // Part of the service's interface, not used by the app's screens.

  readonly leadList = this.list.rows.asReadonly();

  /** The priorities of leads. A new lead has the first. */
  readonly priorities = ['Regular', 'Priority', 'Emergency'];

  readonly currentLeadListTotal = this.list.total;

  getLeadsFiltersCopy(kind?: 'map'): LeadMapFilters;
  getLeadsFiltersCopy(kind: 'list'): LeadFilters;
  getLeadsFiltersCopy(kind = 'map'): LeadMapFilters | LeadFilters {
    return deepClone(kind === 'map' ? this.filters() : this.leadListFilters());
  }

  loadLeadsWithFilters(reset = false): Promise<boolean> {
    return this.load(reset);
  }
}
