/** Short labels on clients and leads, shared by the whole company. */
import type { Domain } from './domain.ts';
import type { Tag } from './records.ts';
import { type Row, table } from './store.ts';

const tags = table<Row & { name: string }>('tags');

/**
 * The id and the name each go out under two member names, which have to stay equal.
 */
const tagRow = ({ id, name }: Row & { name: string }): Tag => ({
  tag_id: id,
  id,
  name,
  text: name,
});

export const tagsDomain: Domain = {
  calls: {
    'GET /tags': ({ store }) => ({
      tags: store
        .list(tags)
        .map(tagRow)
        .sort((one, other) => one.name.localeCompare(other.name)),
    }),
  },
  // The order here doesn't show in the app's list, because `GET /tags` sorts by name: "Commercial"
  // comes first there, though it is added fifth.
  seed(store) {
    for (const name of [
      ...['Storm', 'Power line', 'Permit', 'Repeat client', 'Commercial', 'School'],
      ...['Hedge', 'Stump', 'Heritage tree', 'Narrow gate', 'Dog in the yard', 'Pays by cheque'],
    ]) {
      store.add(tags, { name });
    }
  },
};
