import { isRecord } from '../records';

export const isFilled = (value: unknown) => (Array.isArray(value) ? value.length > 0 : !!value);

/** Counts the filters that are active in a list's filter record. */
export function countFilters(record: unknown): number {
  if (!isRecord(record)) return 0;
  const has = (key: string) => isFilled(record[key]);
  const ignored = new Set(['search', 'clientsTaxes', 'leadsTaxes', 'estimator']);
  // what says the same thing twice counts once
  if (has('dateFrom')) ignored.add('dateTo');
  if (has('tagNames')) ignored.add('tagsId');
  if (record['userType'] === '0') ignored.add('userType');
  return Object.keys(record).filter(
    (key) =>
      !ignored.has(key) && (has(key) || (key === 'statusId' && Number.isInteger(record[key]))),
  ).length;
}
