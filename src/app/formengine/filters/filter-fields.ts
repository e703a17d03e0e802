import type { ListFilters, ListType } from '../../company/filters/filters.model';

/** The filter fields that have a control in the form, with the values that filter nothing. */
const unsetFields = () => ({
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

/** Reads the filter fields from a record or from the form's values, in which a cleared select is null. */
export function fieldsOf(values: Partial<Record<keyof FilterFields, unknown>>): FilterFields {
  const fields = Object.entries(unsetFields()).map(([name, unset]) => [
    name,
    values[name as keyof FilterFields] || unset,
  ]);
  return Object.fromEntries(fields);
}

/** Removes the suggested dates except for work orders, and defaults `servicesId` to an empty list. */
export function forPage(filters: ListFilters, page: ListType): ListFilters {
  const { suggestDateFrom, suggestDateTo, ...others } = filters;
  return { servicesId: [], ...(page === 'workorder' ? filters : others) };
}

/** Clears all filters, except the search text, which belongs to the list. */
export function cleared(filters: ListFilters): ListFilters {
  const kept = Object.entries(filters).flatMap(([name, value]): [string, unknown][] => {
    if (Array.isArray(value)) return [[name, []]];
    return name === 'search' ? [[name, value]] : [];
  });
  return { ...Object.fromEntries(kept), ...unsetFields() };
}
