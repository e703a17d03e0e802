import { inject, Service, signal } from '@angular/core';
import { areIdsEqual, deepClone, isTemporaryId } from '../core/records';
import { convertAddress } from '../core/text';
import { GeocodingService } from '../maps/geocoding.service';
import { ChangeOutcome, ChangesService } from '../offline/changes.service';
import { RecordCopies } from '../offline/lists/record-copies.store';
import { RecordListService } from '../offline/lists/record-list.base';
import { roomFor } from '../offline/lists/room';
import { isUnanswered } from '../signin/ask.service';
import { ServiceCatalogService } from '../signin/catalogue/service-catalog.service';
import { ConfigService } from '../signin/config.service';
import { defaultLeadFilters, LeadFilters, LeadMapFilters } from '../signin/filters/filters.model';
import { FiltersService } from '../signin/filters/filters.service';
import type { RawClient } from '../signin/models/client.model';
import type { RawFile } from '../signin/models/file.model';
import type { LeadModel, RawLead } from '../signin/models/lead.model';
import { estimatorModel } from '../signin/models/person.model';
import { UserService } from '../signin/user.service';
import { UxService } from '../signin/ux.service';
import { FormattedLeadDocuments, leadDocument, LeadDocuments } from './lead-documents';
import { leadListBody, leadPasses } from './lead-filters';
import { withItemsByKind } from './lead-items';

const KEPT_LEADS = roomFor(60);

/** Milliseconds that a page waits for the positions of its leads. Those that come later serve the next time. */
const POSITIONS_WAIT = 1500;

/** The access level of those who work with their own records only. */
const OWN_RECORDS = 2;

interface LeadReply {
  lead: RawLead;
  client?: RawClient | null;
  primary_contact?: RawClient['primary_contact'];
  files?: RawFile[] | null;
}

/** The company's leads. */
@Service()
export class LeadService extends RecordListService<LeadModel, 'lead'> {
  private readonly config = inject(ConfigService);
  private readonly users = inject(UserService);
  private readonly ux = inject(UxService);
  private readonly catalogue = inject(ServiceCatalogService);
  private readonly saved = inject(FiltersService);
  private readonly changes = inject(ChangesService);
  private readonly geocoding = inject(GeocodingService);
  private readonly formatted = inject(FormattedLeadDocuments);
  private readonly places = inject(LeadDocuments);
  private readonly single = new RecordCopies<LeadModel>('lead', roomFor(20));

  /** The first is every new lead's. */
  readonly priorities = ['Regular', 'Priority', 'Emergency'];

  readonly leadList = this.list.rows.asReadonly();
  readonly currentLeadListTotal = this.list.total;
  readonly leadListFilters = this.listFilters;
  /** The map's. */
  readonly filters = signal(defaultLeadFilters());

  constructor() {
    super('leads', 'lead');
    this.core.on('config').subscribe(() => this.setLeadsFilters());
    this.core.on('logout').subscribe(() => this.filters.set(defaultLeadFilters()));
    if (this.core.completed('config')) this.setLeadsFilters();
  }

  /** Takes the saved filters of the list and of the map. */
  setLeadsFilters(): void {
    this.refreshFilters();
    const filters = deepClone(this.saved.getFilters('leadMap'));
    if (this.config.permissions().CL === OWN_RECORDS) {
      const id = this.users.UserId();
      filters.tasks.estimator = id ? [id] : [];
    }
    this.filters.set(filters);
  }

  getLeadsFiltersCopy(kind?: 'map'): LeadMapFilters;
  getLeadsFiltersCopy(kind: 'list'): LeadFilters;
  getLeadsFiltersCopy(kind = 'map'): LeadMapFilters | LeadFilters {
    return deepClone(kind === 'map' ? this.filters() : this.leadListFilters());
  }

  loadLeadsWithFilters(reset = false): Promise<boolean> {
    return this.load(reset);
  }

  /** Without an answer, and for a lead that the server doesn't have yet, the device's copy. */
  async fetch(id: number | string, withEstimateSuffix = true): Promise<LeadModel | undefined> {
    if (!id) return undefined;
    const serverId = isTemporaryId(id) && (await this.serverIdOf(id));
    if (serverId) return this.fetch(serverId, withEstimateSuffix);
    if (!this.online() || isTemporaryId(id)) return this.copyOf(id);

    const withTax = withEstimateSuffix && this.config.autocompleteRestriction() === 'us';
    const path = `/leads/fetch/${id}${withTax ? '/new_estimate' : ''}`;
    const answer = await this.ask.get<LeadReply>(path);
    if (isUnanswered(answer)) return this.copyOf(id);
    const { data } = answer;
    if (!data?.lead) return undefined;
    const client = data.client && { ...data.client, primary_contact: data.primary_contact };
    const lead = this.ux.getFormattedLead({ ...data.lead, client }, data.files);
    void this.formatted.mutate({ ...deepClone(lead), id: lead._id, localId: Date.now() });
    return lead;
  }

  /** Gives each a copy of its own, whatever the list holds. */
  storeLeads(leads: LeadModel[]): Promise<void> {
    return this.single.put(leads, ({ _id }) => _id);
  }

  /** Null for nobody. Unless it fails, the list and the device's copy show the new estimator. */
  async changeEstimator(leadId: number, estimatorId: number | null): Promise<ChangeOutcome> {
    const body = { lead_estimator: estimatorId, lead_id: leadId };
    const outcome = await this.changes.send('/leads/assign_lead', body);
    if (outcome === 'failed') return outcome;

    // the stored users, who are there without network too
    const { name, shortName, color } = this.users.getUser(estimatorId ?? 0);
    const [firstname, ...rest] = name.split(' ');
    const person = estimatorModel({ firstname, lastname: rest.join(' ') }, this.ux);
    const estimator = {
      ...person,
      _id: estimatorId,
      initials: shortName || person.initials,
      color,
    };
    const isIt = ({ _id }: LeadModel) => areIdsEqual(_id, leadId);
    const assigned = (lead: LeadModel) => ({ ...lead, estimatorId: estimatorId ?? 0, estimator });
    this.list.rows.update((rows) => rows.map((lead) => (isIt(lead) ? assigned(lead) : lead)));
    await this.keepDocuments((await this.copies()).filter(isIt).map(assigned), KEPT_LEADS);
    return outcome;
  }

  /** Where an address lies; 0, 0 when nobody knows. What was found once isn't asked for again. */
  async setLatLon(address: string): Promise<{ lat: string | 0; lon: string | 0 }> {
    const key = `latLong${address}`;
    const known = await this.store.getJson<{ lat: string; lon: string }>(key);
    if (known) return known;
    const { lat, lng } = await this.geocoding.getPosition(address);
    if (!lat) return { lat: 0, lon: 0 };
    const found = { lat: String(lat).slice(0, 9), lon: String(lng).slice(0, 9) };
    await this.store.setJson(key, found);
    return found;
  }

  protected request(filters: LeadFilters, page: number): [string, unknown] {
    return [`/leads/list/${page}`, leadListBody(filters)];
  }

  protected async recordsOf(data: { leads: RawLead[] }): Promise<LeadModel[]> {
    const leads = data.leads.map((raw) => this.ux.getFormattedLead(raw));
    const late = new Promise<undefined>((resolve) => setTimeout(resolve, POSITIONS_WAIT));
    return Promise.all(
      leads.map(async (lead) => (await Promise.race([this.placed(lead), late])) ?? lead),
    );
  }

  protected keep(leads: LeadModel[], isFresh: boolean): Promise<unknown> {
    return Promise.all([
      this.keepDocuments(leads, KEPT_LEADS, isFresh),
      this.formatted.mutateMany(leads.map((lead) => ({ ...deepClone(lead), id: lead._id }))),
      this.places.mutateMany(leads.map(leadDocument)),
    ]);
  }

  protected copies(): Promise<LeadModel[]> {
    return this.restoreDocuments();
  }

  protected dropCopies(ids: number[]): Promise<unknown> {
    return Promise.all([
      this.single.remove(...ids),
      this.formatted.deleteMany(ids),
      this.places.deleteMany(ids),
    ]);
  }

  protected readonly passes = leadPasses;

  protected texts({ no, address, city, zip, client }: LeadModel) {
    return [no, address, city, zip, client?.name];
  }

  private async placed(lead: LeadModel): Promise<LeadModel> {
    if (lead.latitude || !lead.address) return lead;
    const { country } = this.config.office();
    const { lat, lon } = await this.setLatLon(convertAddress(lead.address, lead.city, country));
    return lat ? { ...lead, latitude: String(lat), longitude: String(lon) } : lead;
  }

  private async copyOf(id: number | string): Promise<LeadModel | undefined> {
    const listed = (await this.copies()).find((lead) =>
      [lead._id, lead.tmp_lead_id].some((own) => areIdsEqual(own, id)),
    );
    const lead = listed ?? (await this.single.get(id)) ?? (await this.formatted.get(Number(id)));
    return lead && withItemsByKind(lead, (item) => this.catalogue.service(item));
  }
}
