/** Tags of clients and leads, shared by the whole company. */
import { forEverybody } from '../core/access.ts';
import { type Domain, text } from '../core/domain.ts';
import { listOf, objectOf } from '../core/fields.ts';
import { type Row, type Store, table } from '../core/store.ts';
import type { Tag } from './records.ts';

const tags = table<Row & { name: string }>('tags');

const tagRow = ({ id, name }: Row & { name: string }): Tag => ({
  tag_id: id,
  id,
  name,
  text: name,
});

export const tagRows = (store: Store, ids: number[]): Tag[] =>
  ids.flatMap((id) => store.get(tags, id) ?? []).map(tagRow);

/**
 * Reads the names of sent tags, which may be texts or records. The id of a new tag is the app's own, so only the name
 * counts.
 */
const namesOf = (sent: unknown): string[] =>
  listOf(sent)
    .map((tag) => (text(tag) || text(objectOf(tag).name) || text(objectOf(tag).text)).trim())
    .filter(Boolean);

const tagNamed = (store: Store, name: string) =>
  store.list(tags).find((tag) => tag.name.toLowerCase() === name.toLowerCase());

/** Finds the ids of sent tags, and creates those that don't exist. */
export function tagsFor(store: Store, sent: unknown): number[] {
  const ids = namesOf(sent).map((name) => (tagNamed(store, name) ?? store.add(tags, { name })).id);
  return [...new Set(ids)];
}

/** Finds the ids of tags for a filter. An unknown name becomes 0, which no record has. */
export function tagsNamed(store: Store, sent: unknown): number[] {
  return namesOf(sent).map((name) => tagNamed(store, name)?.id ?? 0);
}

export const tagsDomain: Domain = {
  calls: {
    'GET /tags': forEverybody(({ store }) => ({
      tags: store
        .list(tags)
        .map(tagRow)
        .sort((one, other) => one.name.localeCompare(other.name)),
    })),
  },
  seed(store) {
    for (const name of [
      ...['Storm', 'Power line', 'Permit', 'Repeat client', 'Commercial', 'School'],
      ...['Hedge', 'Stump', 'Heritage tree', 'Narrow gate', 'Dog in the yard', 'Pays by cheque'],
    ]) {
      store.add(tags, { name });
    }
  },
};
