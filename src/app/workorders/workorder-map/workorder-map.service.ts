import { computed, inject, Service, signal } from '@angular/core';
import { firstValueFrom, merge, Subject, timer } from 'rxjs';
import type { WorkorderRow } from '../../../../server/workorders/records';
import { hasAllWords } from '../../core/text';
import { MarkersBaseService, type StoredMetaData } from '../../maps/markers/markers.base';
import { workorderLabel } from '../../maps/pins/pin-ids';
import { Answer, AskService } from '../../offline/ask.service';
import { TagsService } from '../../company/catalogue/tags.service';
import { FiltersService } from '../../company/filters/filters.service';
import type { WorkorderFilters } from '../workorder-filters';
import { workorderSearchBody } from '../workorder-search';

export interface WorkorderPin extends StoredMetaData {
  leadId: number;
  address: string;
}

const PAGE_SIZE = 100;
/** Milliseconds between the requests for two pages. */
const PAUSE = 250;
/**
 * Milliseconds after which the second page is requested although the map hasn't drawn the first, as it may be hidden.
 */
const LONGEST_DRAWING = 5000;

/** Whether a work order has a real position. Phones without a position have sent 0.1, 0.1. */
const hasPlace = ({ latitude, longitude }: WorkorderRow) =>
  [latitude, longitude].every((degrees) => Number(degrees) && Number(degrees) !== 0.1);

const textsOf = (row: WorkorderRow) => [
  ...[row.workorder_no, row.client_name, row.lead_address, row.lead_city, row.lead_add_info],
];

/**
 * Loads the work orders that pass a filter, as rows and as markers. The search screens share this service: each passes
 * its filters to `filter`, and calls `stop` when it closes.
 */
@Service()
export class WorkorderMapService extends MarkersBaseService<WorkorderPin> {
  private readonly ask = inject(AskService);
  private readonly saved = inject(FiltersService);
  private readonly tags = inject(TagsService);

  /** The found work orders that have a position. They stay while a new search is loading. */
  readonly workorders = signal<WorkorderRow[]>([]);
  /** The text in the search box, for which the search may not have begun yet. */
  readonly sought = signal('');
  /** The text of the search whose answer is shown. */
  private readonly answered = signal('');
  /** The rows to show: while a search is under way, only those that its text finds. */
  readonly rows = computed(() =>
    this.sought() === this.answered()
      ? this.workorders()
      : this.workorders().filter((row) => hasAllWords(textsOf(row), this.sought())),
  );
  /** A new object whenever a new list begins. */
  readonly beginning = signal({});
  /** Whether the first page of a search is loading. */
  readonly filtering = signal(false);
  /** Whether the rows still belong to another search. */
  readonly isOutdated = computed(
    () => this.filtering() || (!this.failure() && this.sought() !== this.answered()),
  );
  /** Why the last search failed, or is incomplete. */
  readonly failure = signal<Answer<unknown> | undefined>(undefined);
  /** Number of work orders on the map. */
  readonly total = computed(() => this.markers().filter(({ id }) => id !== 'office').length);

  /**
   * Emits when the map has drawn its markers, or can't. The second page waits for it, so that the first one shows soon.
   */
  readonly pinsShown$ = new Subject<void>();

  /** The last request as JSON, to recognise a repeated search; "" when it must be sent again. */
  private request = '';
  /** Id of the search whose pages are being loaded; 0 when there is none. */
  private filteringId = 0;
  private lastId = 0;

  constructor() {
    super({ storeId: 'WorkorderMap' });
    this.core.on('logout').subscribe(() => {
      this.stop();
      this.request = '';
      this.workorders.set([]);
      this.failure.set(undefined);
    });
    merge(this.core.on('serverChanged'), this.core.on('sync')).subscribe(() => (this.request = ''));
  }

  /** Loads the work orders that pass the filters, page by page. An unchanged search is repeated only with `force`. */
  filter(filters: WorkorderFilters, force = false): void {
    this.sought.set((filters.search ?? '').trim());
    const body = workorderSearchBody(
      this.saved.ofSales(filters),
      (name) => this.tags.tagByName(name)?.id,
    );
    const request = JSON.stringify(body);
    if (request === this.request && !force) return;
    this.request = request;
    this.filteringId = ++this.lastId;
    this.filtering.set(true);
    this.failure.set(undefined);
    void this.load(body, this.filteringId, this.sought());
  }

  /** Cancels the current search. The same filters are loaded again next time. */
  stop(): void {
    if (!this.filteringId) return;
    this.filteringId = 0;
    this.request = '';
    this.filtering.set(false);
  }

  private async load(body: Record<string, unknown>, id: number, search: string): Promise<void> {
    // it has the office's position and the currency
    await this.core.onComplete('config');
    for (let page = 1, isFull = true; isFull; page++) {
      if (page === 2) await firstValueFrom(merge(this.pinsShown$, timer(LONGEST_DRAWING)));
      if (page > 1) await firstValueFrom(timer(PAUSE));
      if (id !== this.filteringId) return;
      const path = `/workorders/list/${page}/${PAGE_SIZE}` as const;
      const answer = await this.ask.post<WorkorderRow[]>(path, body);
      if (id !== this.filteringId) return;
      if (!Array.isArray(answer.data)) {
        this.stop();
        this.failure.set(answer);
        return this.loadEnded('failed');
      }
      this.answered.set(search);
      this.take(answer.data, page === 1);
      isFull = answer.data.length >= PAGE_SIZE;
    }
    this.filteringId = 0;
  }

  private take(rows: WorkorderRow[], isFirst: boolean): void {
    if (isFirst) {
      this.beginning.set({});
      this.allMarkers.set([]);
    }
    const byId = new Map((isFirst ? [] : this.workorders()).map((row) => [row.id, row]));
    for (const row of rows.filter(hasPlace)) {
      byId.set(row.id, row);
      this.addWorkorder(row);
    }
    this.workorders.set([...byId.values()]);
    this.markers.set(this.withOffice(this.allMarkers()));
    this.filtering.set(false);
    void this.loadEnded('loaded');
  }

  private addWorkorder(row: WorkorderRow): void {
    const mId = `wo${row.id}`;
    this.addMarker({
      mId,
      id: mId,
      markerId: '',
      coordinate: { lat: Number(row.latitude), lng: Number(row.longitude) },
      metaData: {
        id: row.id,
        leadId: row.lead_id,
        address: row.lead_address,
        iconUrl: 'woPin',
        iconUrlParams: [workorderLabel(this.config.currency(), row)],
      },
      iconId: this.mapService.wo_pin_id(row),
      iconSize: { width: 120, height: 40 },
      iconAnchor: { x: 60, y: 40 },
    });
  }
}
