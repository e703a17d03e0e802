import { copy, deepClone } from '../../core/records';

export type MergeMode = 'append' | 'prepend' | 'replace';

interface Ids {
  id?: number;
  _id?: number;
}

// a missing id is never the higher one
const isNewer = (a: Ids, b: Ids) => a._id! > b._id! || a.id! > b.id!;

/**
 * Merges records into a cached list. A known record is replaced by an updated copy, so that it is drawn again. Of the
 * others "append" puts those first that are newer than the first record, and the rest last; "prepend" puts all of them
 * first.
 */
export function mergeDocuments<T extends object>(cached: T[], list: T[], mode: MergeMode): T[] {
  const added = list.filter((record) => record && Object.keys(record).length);
  if (mode === 'replace') return added;
  const merged = [...cached];
  for (const record of added) {
    const { id, _id }: Ids = record;
    const known = merged.findIndex(
      (document: Ids) => (id && id === document.id) || (_id && _id === document._id),
    );
    if (known >= 0) copy(record, (merged[known] = deepClone(merged[known])));
    else if (mode === 'prepend' || (merged.length && isNewer(record, merged[0])))
      merged.unshift(record);
    else merged.push(record);
  }
  return merged;
}
