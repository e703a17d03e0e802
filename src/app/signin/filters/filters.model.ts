import type { TaxModel } from '../configuration.model';

/** The lists that keep a filter, and the keys under which they do. */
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

/** What every list can be narrowed by. An empty text or list lets everything through. */
interface CommonFilters {
  dateFrom: string;
  dateTo: string;
  brandsIds: number[];
  /** Null stands for those without an estimator. */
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
  /** Titles: "HST (13%)". */
  clientsTaxes: string[];
  /** The chosen taxes as the server gets them. */
  clientsTaxesObj?: TaxModel[];
}

/** A project's tax, as the list of invoices is asked for it. */
export interface LeadTax {
  lead_tax_name: string;
  lead_tax_value: number;
  lead_tax_title: string;
  lead_tax_rate?: number;
}

/** Of estimates, work orders and invoices. */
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

/** Of the work orders that are offered for a crew's day. */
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
  /** The layers that the map shows. */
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

/** What the user has applied to a list. */
export interface AppliedFilters {
  list: ListType;
  filters: ListFilters;
  /** False when the screen searches by itself. */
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

/** A new record that lets everything through. */
export function getDefaultFiltersForType<Type extends FilterType>(type: Type): Filters[Type] {
  return defaults[type]();
}

/** What a list shows to somebody who has never filtered it: his own records, and of the leads the open ones. */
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

const RANGES = [
  ['totalFrom', 'totalTo'],
  ['suggestDateFrom', 'suggestDateTo'],
] as const;

/** Turns a range that was entered the wrong way round: nothing lies between 5,000 and 100. */
export function withRangesInOrder<T extends Partial<EntityFilters>>(filters: T): T {
  const turned = RANGES.flatMap(([from, to]) => {
    const [start, end] = [filters[from], filters[to]];
    return start && end && start > end ? [{ [from]: end, [to]: start }] : [];
  });
  return Object.assign({}, filters, ...turned);
}
