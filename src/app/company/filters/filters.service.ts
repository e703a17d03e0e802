import { inject, Service } from '@angular/core';
import { Subject } from 'rxjs';
import { CoreService } from '../../core/core.service';
import { DateTz } from '../../core/dates';
import { everyMinute } from '../../core/every-minute';
import { HttpService } from '../../core/http.service';
import { onReturn } from '../../core/on-return';
import { deepEqual, isRecord } from '../../core/records';
import { StoreService } from '../../core/store.service';
import { currentOwner } from '../../offline/cache/own-records';
import type { Day } from '../../core/calendar';
import { ConfigService } from '../config.service';
import { OWN_RECORDS } from '../../signin/user.model';
import { UserService } from '../../signin/user.service';
import { daysIn, withDaysOf } from './filter-days';
import {
  AppliedFilters,
  FILTER_ENTITIES_TYPES,
  Filters,
  FILTERS_HOLDS,
  FilterType,
  firstFilters,
  getDefaultFiltersForType,
  type ListFilters,
  withFirstFilters,
  withoutUnknown,
} from './filters.model';

/**
 * Key under which the device stores whose filters it has. Nobody else may see them, as they name records and the
 * company's statuses.
 */
const OWNER = 'filters_owner';

/** Key under which the device stores the first filters of all lists as they were when the filters were last configured. */
const FIRST = 'filters_first';

/** Key under which the device stores the day on which the dates of each list were chosen. */
const CHOSEN_ON = 'filters_chosen_on';

/** The company's statuses that each list can be filtered by. */
const STATUSES = {
  client: undefined,
  lead: 'leadStatuses',
  leadMap: 'leadStatuses',
  estimate: 'estimateStatuses',
  workorder: 'workorderStatuses',
  invoice: 'invoiceStatuses',
  workorderListMapFilters: 'workorderStatuses',
  workorderSelectFilters: 'workorderStatuses',
} as const satisfies Record<FilterType, unknown>;

type ChosenOn = Partial<Record<FilterType, { days: string; day: Day }>>;

/** Remembers the filters that the user last applied to each list. */
@Service()
export class FiltersService {
  private readonly core = inject(CoreService);
  private readonly http = inject(HttpService);
  private readonly store = inject(StoreService);
  private readonly config = inject(ConfigService);
  private readonly users = inject(UserService);

  readonly filtersTypes = FILTER_ENTITIES_TYPES;

  /** Emits the filters that are applied; each list's service subscribes to it. */
  readonly applied$ = new Subject<AppliedFilters>();
  /** Emits when another day has begun in an open app, so that "Today" in the saved filters has become another date. */
  readonly newDay$ = new Subject<void>();

  private current: Partial<Filters> = {};
  /** The first filters that `current` began with. Another tab may have stored newer ones. */
  private first?: Partial<Filters>;

  constructor() {
    this.core.on('logout').subscribe(() => {
      this.current = {};
      this.first = undefined;
    });
    this.core.on('config').subscribe(() => this.configure());
    if (this.core.completed('config')) this.configure();
    let day = this.today();
    const lookAtDay = () => {
      const before = day;
      day = this.today();
      if (day !== before) this.newDay$.next();
    };
    everyMinute(lookAtDay);
    onReturn(lookAtDay);
  }

  private today(): Day {
    return DateTz.getDateInTz(this.config.timezone());
  }

  /** Returns the current filters themselves, not a copy: a screen changes them, and stores them when it searches. */
  getFilters<Type extends FilterType>(type: Type): Filters[Type] {
    const filters = this.current[type] ?? this.getStoredFilters(type);
    const chosenOn = this.stored<ChosenOn>(CHOSEN_ON)?.[type]?.day;
    const followed = filters && chosenOn && withDaysOf(filters, chosenOn, this.today());
    if (followed && followed !== filters) this.storeFilters(followed, type);
    return (this.current[type] ??= filters ?? getDefaultFiltersForType(type));
  }

  storeFilters<Type extends FilterType>(filters: Filters[Type], type: Type): void {
    const owner = currentOwner(this.http);
    if (!filters || !type || !owner) return;
    this.current[type] = filters;
    this.noteDays(filters, type);
    const failed = (error: unknown) => console.error('Error while storing filters:', error);
    if (!this.areOwn()) {
      for (const key of [...Object.values(FILTERS_HOLDS), FIRST]) void this.store.remove(key);
      this.store.set(OWNER, owner, undefined, failed);
    }
    this.store.setJson(FILTERS_HOLDS[type], filters, undefined, failed);
  }

  /** Notes the day on which the dates were chosen: from then on, "Today" goes with the days. */
  private noteDays(filters: Filters[FilterType], type: FilterType): void {
    const all = this.stored<ChosenOn>(CHOSEN_ON) ?? {};
    const days = daysIn(filters).join();
    if (days === (all[type]?.days ?? '')) return;
    const chosen = { days, day: this.today() };
    this.store.setJson(CHOSEN_ON, { ...all, [type]: chosen } satisfies ChosenOn);
  }

  /** Saves the filters for the list or for its map, and applies them. */
  apply(applied: AppliedFilters, savedAs: FilterType = applied.list): void {
    this.storeFilters(applied.filters as Filters[FilterType], savedAs);
    this.applied$.next(applied);
  }

  /**
   * The filters with which sales are asked for. Who sees only their own has no filter for estimators, and never gets
   * those of others, whatever is saved.
   */
  ofSales<F extends Pick<ListFilters, 'estimatorsId'>>(filters: F): F {
    const me = this.users.UserId();
    const seesOwn = this.users.currentUserCRMAccessPermission === OWN_RECORDS;
    return seesOwn && me ? { ...filters, estimatorsId: [me] } : filters;
  }

  getStoredFilters<Type extends FilterType>(type: Type): Filters[Type] | undefined {
    return this.stored(FILTERS_HOLDS[type]);
  }

  /** Sets the first filters for a list, or for all lists, if none are saved. */
  configureFiltersByType(only?: FilterType): void {
    for (const type of only ? [only] : this.filtersTypes) {
      if (!this.getStoredFilters(type)) this.storeFilters(this.firstFilters(type), type);
    }
  }

  /** Sets the filters of lists that have none, and lets the others follow the company's statuses. */
  private configure(): void {
    const former = this.first ?? this.stored<Partial<Filters>>(FIRST) ?? {};
    this.configureFiltersByType();
    this.first = Object.fromEntries(
      this.filtersTypes.map((type) => [type, this.firstFilters(type)]),
    );
    for (const type of this.filtersTypes) {
      const [before, first] = [former[type], this.first[type]!];
      const filters = this.getFilters(type);
      const isSame = !before || deepEqual(before, first);
      const followed = isSame ? filters : withFirstFilters(filters, before, first);
      const current = withoutUnknown(followed, this.knownIds(type));
      if (current !== filters) this.storeFilters(current, type);
    }
    this.store.setJson(FIRST, this.first);
  }

  /** The statuses and brands that the filters of a list offer. A single brand isn't offered. */
  private knownIds(type: FilterType): Record<string, number[]> {
    const idsOf = (records: { id: number }[]) => records.map(({ id }) => Number(id));
    const brands = idsOf(this.config.notDeletedBrands());
    const name = STATUSES[type];
    const statuses = name ? idsOf(this.config[name]()) : [];
    return {
      brandsIds: brands.length > 1 ? brands : [],
      ...(statuses.length && { status_ids: statuses, statusIds: statuses }),
    };
  }

  private firstFilters(type: FilterType): Filters[FilterType] {
    const { config, users } = this;
    const open = config.getDefaultLeadsStatuses();
    return firstFilters(type, config.getConfirmedStatusId(), open, users.UserId());
  }

  private stored<T>(key: string): T | undefined {
    let stored: unknown;
    if (this.areOwn()) this.store.getJson(key, (value) => (stored = value));
    return isRecord(stored) ? (stored as T) : undefined;
  }

  private areOwn(): boolean {
    let owner = '';
    this.store.get(OWNER, (text) => (owner = text));
    return owner === currentOwner(this.http);
  }

  // Part of the service's interface, not used by the app's screens.

  readonly getDefaultFiltersForType = getDefaultFiltersForType;
}
