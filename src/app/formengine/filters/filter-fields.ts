import type { ListFilters, ListType } from '../../signin/filters/filters.model';

/** The fields that the form has a control for, as they are when they let everything through. */
export const unsetFields = () => ({
  clientsTaxes: [] as string[],
  leadsTaxes: [] as string[],
  userType: '0',
  priority: '',
  brandsIds: [] as number[],
  status_ids: [] as number[],
  isConfirmed: false,
  isOverpaid: false,
  isScheduled: false,
  workorderDescription: '',
});

export type FilterFields = ReturnType<typeof unsetFields>;

/** Those fields of a record, or of what the form reports, in which an emptied select has null. */
export function fieldsOf(values: Partial<Record<keyof FilterFields, unknown>>): FilterFields {
  const fields = Object.entries(unsetFields()).map(([name, unset]) => [
    name,
    values[name as keyof FilterFields] || unset,
  ]);
  return Object.fromEntries(fields);
}

/** Only work orders have a suggested date. */
export function forPage(filters: ListFilters, page: ListType): ListFilters {
  const { suggestDateFrom, suggestDateTo, ...others } = filters;
  return { servicesId: [], ...(page === 'workorder' ? filters : others) };
}

/** The search text is the list's own. */
export function cleared(filters: ListFilters): ListFilters {
  const kept = Object.entries(filters).flatMap(([name, value]): [string, unknown][] => {
    if (Array.isArray(value)) return [[name, []]];
    return name === 'search' ? [[name, value]] : [];
  });
  return { ...Object.fromEntries(kept), ...unsetFields() };
}
