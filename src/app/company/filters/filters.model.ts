import { deepEqual, isRecord } from '../../core/records';
import type { TaxModel } from '../configuration.model';

/** Storage keys of the lists' filters. */
export const FILTERS_HOLDS = Object.freeze({
  client: 'client_filters',
  lead: 'lead_list_filters',
  leadMap: 'lead_filters',
  estimate: 'estimate_filters',
  workorder: 'workorder_filters',
  invoice: 'invoice_filters',
  workorderListMapFilters: 'workorderListMapFilters',
  workorderSelectFilters: 'workorderSelectFilters',
});

export type FilterType = keyof typeof FILTERS_HOLDS;

export const FILTER_ENTITIES_TYPES = Object.keys(FILTERS_HOLDS) as FilterType[];

/** Filters that every list has. An empty text or list doesn't filter. */
interface CommonFilters {
  dateFrom: string;
  dateTo: string;
  brandsIds: number[];
  /** Ids of the estimators; null stands for records without one. */
  estimatorsId: (number | null)[];
  servicesId: number[];
  status_ids: number[];
  tagsId: number[];
  priority?: string;
  search?: string;
}

interface SalesFilters extends CommonFilters {
  brandId?: number | '';
  isConfirmed: boolean;
  isOverpaid: boolean;
  isScheduled: boolean;
  tagNames: string[];
  totalFrom?: number;
  totalTo?: number;
  userType: string;
  workorderDescription: string;
}

export interface ClientFilters extends SalesFilters {
  /** Titles of the chosen taxes, such as "HST (13%)". */
  clientsTaxes: string[];
  /** The chosen taxes as they are sent to the server. */
  clientsTaxesObj?: TaxModel[];
}

/** A project's tax in the form that the request for invoices needs. */
export interface LeadTax {
  lead_tax_name: string;
  lead_tax_value: number;
  lead_tax_title: string;
  lead_tax_rate?: number;
}

/** Filters of the lists of estimates, work orders and invoices. */
export interface EntityFilters extends SalesFilters {
  leadsTaxes: string[];
  leadsTaxesObj?: LeadTax[];
  productsId?: number[];
  bundlesId?: number[];
  crewsId?: number[];
  statusId?: number;
  suggestDateFrom?: string;
  suggestDateTo?: string;
}

/** Filters of the work orders that can be scheduled for a crew's day. */
export interface WorkorderSelectFilters extends Omit<EntityFilters, 'status_ids'> {
  status_ids?: number[];
  statusIds?: number[];
}

export interface LeadFilters extends CommonFilters {
  period: string;
  productsId: number[];
  bundlesId: number[];
}

export interface LeadMapFilters {
  /** The kinds of records that the map shows. */
  tabs: { leads: boolean; tasks: boolean; users: boolean };
  leads: LeadFilters;
  tasks: { estimator: number[]; categories: number[]; date: string[]; dateOption: number };
  search: string;
  estimatorsId?: number[];
}

export interface Filters {
  client: ClientFilters;
  lead: LeadFilters;
  leadMap: LeadMapFilters;
  estimate: EntityFilters;
  workorder: EntityFilters;
  invoice: EntityFilters;
  workorderListMapFilters: EntityFilters;
  workorderSelectFilters: WorkorderSelectFilters;
}

/** The kinds of records that have a list screen. */
export type ListType = 'client' | 'lead' | 'estimate' | 'workorder' | 'invoice';

/** The filters of any of those lists. */
export type ListFilters = Partial<ClientFilters & EntityFilters & LeadFilters>;

/** The filters that the user has just applied to a list. */
export interface AppliedFilters {
  list: ListType;
  filters: ListFilters;
  /** Whether the list loads its records again; false when the screen searches by itself. */
  reloads: boolean;
}

const common = (): CommonFilters => ({
  dateFrom: '',
  dateTo: '',
  brandsIds: [],
  estimatorsId: [],
  servicesId: [],
  status_ids: [],
  tagsId: [],
});

const sales = (): SalesFilters => ({
  ...common(),
  isConfirmed: false,
  isOverpaid: false,
  isScheduled: false,
  tagNames: [],
  userType: '',
  workorderDescription: '',
});

export const defaultClientsFilters = (): ClientFilters => ({
  ...sales(),
  clientsTaxes: [],
  priority: '',
  search: '',
});

export const defaultEntityFilters = (): EntityFilters => ({
  ...sales(),
  brandId: '',
  leadsTaxes: [],
});

export const defaultLeadFilters = (): LeadMapFilters => ({
  tabs: { leads: true, tasks: true, users: true },
  leads: { ...common(), period: '', productsId: [], bundlesId: [] },
  tasks: { estimator: [], categories: [], date: [], dateOption: -1 },
  search: '',
});

const defaults: { [Type in FilterType]: () => Filters[Type] } = {
  client: defaultClientsFilters,
  lead: () => defaultLeadFilters().leads,
  leadMap: defaultLeadFilters,
  estimate: defaultEntityFilters,
  workorder: defaultEntityFilters,
  invoice: defaultEntityFilters,
  workorderListMapFilters: defaultEntityFilters,
  workorderSelectFilters: defaultEntityFilters,
};

/** Makes filters that let every record through. */
export function getDefaultFiltersForType<Type extends FilterType>(type: Type): Filters[Type] {
  return defaults[type]();
}

/** The filters of a list that the user has never filtered: their own records, and only the open leads. */
export function firstFilters(
  type: FilterType,
  confirmedStatusId: number | undefined,
  leadStatusIds: number[],
  userId: number | undefined,
): Filters[FilterType] {
  if (type === 'client') return defaultClientsFilters();
  if (type === 'workorderSelectFilters') {
    const { status_ids, ...filters } = defaultEntityFilters();
    return { ...filters, statusIds: confirmedStatusId ? [confirmedStatusId] : [] };
  }
  return {
    ...getDefaultFiltersForType(type),
    ...(userId ? { estimatorsId: [userId] } : {}),
    ...(type === 'lead' ? { status_ids: leadStatusIds } : {}),
    ...(type === 'leadMap' ? { leads: { ...defaults.lead(), status_ids: leadStatusIds } } : {}),
  };
}

/**
 * Brings filters up to date when the first filters of their list change, as with the company's statuses: what the user has
 * left as it was follows, what they have chosen stays.
 */
export function withFirstFilters<T extends object>(filters: T, former: T, first: T): T {
  const members = Object.entries(first).map(([name, value]) => {
    const key = name as keyof T;
    const [chosen, before] = [filters[key], former[key]];
    if (isRecord(value) && isRecord(chosen) && isRecord(before)) {
      return [name, withFirstFilters(chosen, before, value)];
    }
    return [name, deepEqual(chosen, before) ? value : chosen];
  });
  return { ...filters, ...Object.fromEntries(members) };
}

/**
 * Removes the ids that a filter can't name: the company has given up that status or brand, so that no dialog would show
 * it. `known`: the present ids, by member. The same record comes back if it has nothing to remove.
 */
export function withoutUnknown<T extends object>(filters: T, known: Record<string, number[]>): T {
  const members = Object.entries(filters).map(([name, value]: [string, unknown]) => {
    if (name === 'leads' && isRecord(value)) return [name, withoutUnknown(value, known)];
    const ids = known[name];
    const isIds = !!ids && Array.isArray(value);
    return [name, isIds ? value.filter((id) => ids.includes(Number(id))) : value];
  });
  const current = { ...filters, ...Object.fromEntries(members) };
  return deepEqual(current, filters) ? filters : current;
}

const RANGES = [
  ['totalFrom', 'totalTo'],
  ['suggestDateFrom', 'suggestDateTo'],
] as const;

/** Swaps the ends of ranges that were entered the wrong way round, such as 5,000 to 100. */
export function withRangesInOrder<T extends Partial<EntityFilters>>(filters: T): T {
  const turned = RANGES.flatMap(([from, to]) => {
    const [start, end] = [filters[from], filters[to]];
    return start && end && start > end ? [{ [from]: end, [to]: start }] : [];
  });
  return Object.assign({}, filters, ...turned);
}
