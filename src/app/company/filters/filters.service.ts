import { inject, Service } from '@angular/core';
import { Subject } from 'rxjs';
import { CoreService } from '../../core/core.service';
import { HttpService } from '../../core/http.service';
import { isRecord } from '../../core/records';
import { StoreService } from '../../core/store.service';
import { currentOwner } from '../../offline/cache/own-records';
import { ConfigService } from '../config.service';
import { OWN_RECORDS } from '../../signin/user.model';
import { UserService } from '../../signin/user.service';
import {
  AppliedFilters,
  FILTER_ENTITIES_TYPES,
  Filters,
  FILTERS_HOLDS,
  FilterType,
  firstFilters,
  getDefaultFiltersForType,
  type ListFilters,
} from './filters.model';

/**
 * Key under which the device stores whose filters it has. Nobody else may see them, as they name records and the
 * company's statuses.
 */
const OWNER = 'filters_owner';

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

  private current: Partial<Filters> = {};

  constructor() {
    this.core.on('logout').subscribe(() => (this.current = {}));
    this.core.on('config').subscribe(() => this.configureFiltersByType());
    if (this.core.completed('config')) this.configureFiltersByType();
  }

  /** Returns the current filters themselves, not a copy: a screen changes them, and stores them when it searches. */
  getFilters<Type extends FilterType>(type: Type): Filters[Type] {
    return (this.current[type] ??= this.getStoredFilters(type) ?? getDefaultFiltersForType(type));
  }

  storeFilters<Type extends FilterType>(filters: Filters[Type], type: Type): void {
    const owner = currentOwner(this.http);
    if (!filters || !type || !owner) return;
    this.current[type] = filters;
    const failed = (error: unknown) => console.error('Error while storing filters:', error);
    if (!this.areOwn()) {
      for (const key of Object.values(FILTERS_HOLDS)) void this.store.remove(key);
      this.store.set(OWNER, owner, undefined, failed);
    }
    this.store.setJson(FILTERS_HOLDS[type], filters, undefined, failed);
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
    let stored: unknown;
    if (this.areOwn()) this.store.getJson(FILTERS_HOLDS[type], (value) => (stored = value));
    return isRecord(stored) ? (stored as unknown as Filters[Type]) : undefined;
  }

  /** Sets the first filters for a list, or for all lists, if none are saved. */
  configureFiltersByType(only?: FilterType): void {
    const confirmed = this.config.getConfirmedStatusId();
    for (const type of only ? [only] : this.filtersTypes) {
      if (this.getStoredFilters(type)) continue;
      const open = this.config.getDefaultLeadsStatuses();
      this.storeFilters(firstFilters(type, confirmed, open, this.users.UserId()), type);
    }
  }

  private areOwn(): boolean {
    let owner = '';
    this.store.get(OWNER, (text) => (owner = text));
    return owner === currentOwner(this.http);
  }

  // Part of the service's interface, not used by the app's screens.

  readonly getDefaultFiltersForType = getDefaultFiltersForType;
}
