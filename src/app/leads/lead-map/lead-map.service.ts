import { computed, inject, Service, signal } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { merge } from 'rxjs';
import type { Task } from '../../../../server/estimatorhome/records';
import type { Lead } from '../../../../server/leads/records';
import type { UserPosition } from '../../../../server/maps/records';
import { DateTz, formatDate } from '../../core/dates';
import { deepEqual } from '../../core/records';
import { convertAddress } from '../../core/text';
import { MarkersBaseService, type StoredMarker } from '../../maps/markers/markers.base';
import { Answer, AskService } from '../../offline/ask.service';
import type { LeadMapFilters } from '../../company/filters/filters.model';
import type { LeadModel } from '../../company/models/lead.model';
import type { Raw } from '../../company/models/raw';
import { UserService } from '../../signin/user.service';
import { leadDocument, LeadDocuments } from '../lead-documents';
import { asMappedLead, leadMarker, type MappedLead } from '../lead-marker';
import { mapFilter } from './lead-map-filters';
import { isOnMap, type MapPin, taskMarker, userMarker, type UserPin } from './map-pins';
import { taskDocument, TaskDocuments } from './task-documents';

interface MapReply {
  leads?: Raw<Lead>[] | null;
  tasks?: Raw<Task>[] | null;
}

/** Milliseconds for which loaded leads and tasks count as new. */
const FRESH_FOR = 10_000;

/**
 * The leads that the server lists for the map (none that is declined or estimated), the tasks and the users' last
 * positions, as markers. For an estimator they are loaded as soon as the company's configuration is there, so that the map
 * opens with them. Each load of leads and tasks raises "LeadMapLoaded", as a signal and as a latch.
 */
@Service()
export class LeadMapService extends MarkersBaseService<MapPin> {
  private readonly ask = inject(AskService);
  private readonly leadDocuments = inject(LeadDocuments);
  private readonly taskDocuments = inject(TaskDocuments);
  private readonly translate = inject(TranslateService);
  private readonly users = inject(UserService);

  /** Whether leads and tasks are being loaded. */
  readonly loading = signal(false);
  /** The failed answer to the last load of leads and tasks; undefined if it worked. */
  readonly failure = signal<Answer<unknown> | undefined>(undefined);
  /** The filters that were applied last; undefined before a map has opened. */
  private readonly filters = signal<LeadMapFilters | undefined>(undefined);

  /** Numbers of markers that are shown, by their kinds; before a map has opened, of all markers. */
  readonly counters = computed(() => {
    const counts = { leads: 0, tasks: 0, users: 0 };
    for (const { metaData } of this.filters() ? this.markers() : this.allMarkers()) {
      const { tab } = metaData as Partial<MapPin>;
      if (tab) counts[`${tab}s`]++;
    }
    return counts;
  });

  private loadedAt = -Infinity;
  /** The users' positions in the last answer. */
  private positions?: UserPosition[];

  constructor() {
    super({ storeId: 'LeadMap' });
    this.core.on('config').subscribe(() => this.start());
    this.core.on('logout').subscribe(() => {
      this.filters.set(undefined);
      this.failure.set(undefined);
      this.loadedAt = -Infinity;
      this.positions = undefined;
    });
    // A new lead has its marker when the map opens next.
    merge(this.core.on('leadCreated'), this.core.on('sync')).subscribe(() => {
      this.loadedAt = -Infinity;
    });
    if (this.core.completed('config')) this.start();
  }

  /**
   * Loads leads and tasks, unless that is being done or has just been done. With `force` they are loaded in any case,
   * after a load that is under way.
   */
  async loadLeadsTasks(force = false): Promise<void> {
    // the configuration has the office's position and the company's time zone
    await this.core.onComplete('config');
    const isFresh = this.loading() || Date.now() - this.loadedAt < FRESH_FOR;
    if (force || !isFresh) await this.loadAll();
  }

  /** Loads the users' last positions. */
  async loadUsers(): Promise<void> {
    await Promise.all([this.core.onComplete('usersLoaded'), this.restored]);
    await this.loadPositions();
  }

  addLead(lead: MappedLead, today = this.today()): void {
    const { lat, lon } = this.config.office();
    const marker = leadMarker(lead, { lat: Number(lat), lng: Number(lon) }, today);
    const coordinate = { lat: Number(lead.latitude), lng: Number(lead.longitude) };
    if (!coordinate.lat) this.addMarker(marker); // at the office, until its address is found
    this.addAt(lead, { ...marker, coordinate });
  }

  addTask(task: Raw<Task>): void {
    this.addMarker(taskMarker(task));
  }

  /** Moves the markers of a lead and of its visits to the lead's new address. The next load brings the server's. */
  moveLead(lead: LeadModel): void {
    const address = convertAddress(lead.address, lead.city, lead.state, lead.zip);
    const coordinate = { lat: Number(lead.latitude), lng: Number(lead.longitude) };
    const markers = this.allMarkers();
    if (markers.some(({ mId }) => mId === `lead${lead._id}`)) this.addLead(asMappedLead(lead));
    // a lead that was made on the device has no number yet
    const visits = markers.filter(
      ({ metaData }) => metaData.tab === 'task' && !!lead.no && metaData.no === lead.no,
    );
    const ids = visits.map(({ mId }) => mId);
    if (!coordinate.lat) this.removeMarkers(({ mId }) => ids.includes(mId));
    else
      for (const visit of visits)
        this.addMarker({
          ...visit,
          coordinate,
          metaData: { ...visit.metaData, address } as MapPin,
        });
    this.filter();
  }

  /** Shows the markers that pass the filters, by default those that were applied last. */
  filter(filters = this.filters()): void {
    if (!filters) return;
    this.filters.set(filters);
    const passes = mapFilter(filters, this.today());
    this.markers.set(this.withOffice(this.allMarkers().filter(({ metaData }) => passes(metaData))));
    void this.findPlaces(() => this.filter());
  }

  private start(): void {
    if (this.users.role() !== 'estimator' || !this.config.permissions().CL) return;
    void this.loadLeadsTasks();
    void this.loadUsers();
  }

  private readonly loadAll = oneAtATime(async () => {
    this.loading.set(true);
    this.failure.set(undefined);
    this.loadedAt = Date.now();
    const answer = await this.ask.get<MapReply>('/leads/get');
    this.loading.set(false);
    // Nothing may be awaited before the answer is taken: by then another user might be signed in.
    if (answer.data) {
      this.take(answer.data);
      await this.loadEnded('loaded');
    } else if (answer.failure !== 'left') {
      this.loadedAt = -Infinity;
      this.failure.set(answer);
      await this.loadEnded('failed');
    }
  });

  private readonly loadPositions = oneAtATime(async () => {
    const { data } = await this.ask.get<UserPosition[]>('/gps/show_latest');
    // The map is drawn anew only when somebody has moved.
    if (!data || deepEqual(data, this.positions)) return;
    this.positions = data;
    const markers = data.flatMap((position) => this.markerOf(position) ?? []);
    const ids = new Set(markers.map(({ mId }) => mId));
    this.removeMarkers(({ mId, metaData }) => metaData?.tab === 'user' && !ids.has(mId));
    markers.forEach((marker) => this.addMarker(marker));
    this.filter();
  });

  private take({ leads, tasks }: MapReply): void {
    const [allLeads, allTasks] = [leads ?? [], tasks ?? []];
    const tasksOnMap = allTasks.filter(isOnMap);
    const today = this.today();
    this.unplaced.clear();

    void this.taskDocuments.replaceAll(allTasks.map(taskDocument));
    void this.leadDocuments.mutateMany(allLeads.map(documentOf));

    const ids = new Set([
      ...allLeads.map(({ id }) => `lead${id}`),
      ...tasksOnMap.map(({ task_id }) => `task${task_id}`),
    ]);
    this.removeMarkers(({ metaData }) => metaData?.tab !== 'user' && !ids.has(`${metaData?.id}`));
    tasksOnMap.forEach((task) => this.addTask(task));
    allLeads.forEach((lead) => this.addLead(lead, today));
    this.filter();
  }

  /** Makes a user's marker; undefined for an inactive user, and for 0.1, 0.1, as a device without a position sends. */
  private markerOf(position: UserPosition): StoredMarker<UserPin> | undefined {
    const { ut_user_id, ut_lat, ut_lng, ut_date } = position;
    const user = this.users._susers().get(ut_user_id);
    if (!user || [ut_lat, ut_lng].some((degrees) => !degrees || degrees === 0.1)) return undefined;
    const seen = `${this.translate.instant('c.date')}: ${formatDate(this.config, ut_date)}`;
    return userMarker(user, position, seen);
  }

  private today(): string {
    return DateTz.getDateInTz(this.config.timezone());
  }
}

const documentOf = (lead: Raw<Lead>) =>
  leadDocument({
    _id: Number(lead.id),
    no: lead.no,
    dateCreated: lead.lead_date_created || lead.date_created,
    address: lead.address,
    city: lead.city ?? '',
    state: lead.state ?? '',
    zip: lead.zip ?? '',
    additionalInfo: lead.add_info ?? '',
    clientId: lead.client_id || lead.client?.id,
  });

/** Runs the work once at a time. Calls during a run lead to one more run afterwards. */
function oneAtATime(work: () => Promise<void>): () => Promise<void> {
  let isRunning = false;
  let isWantedAgain = false;
  return async () => {
    isWantedAgain = true;
    if (isRunning) return;
    isRunning = true;
    try {
      while (isWantedAgain) {
        isWantedAgain = false;
        await work();
      }
    } finally {
      isRunning = false;
    }
  };
}
