import type { DataStoreService } from '../../core/data-store.service';
import { DATA_PREFIX, kindOfKey } from '../../core/stored-keys';
import { readText } from '../queue/stored-work';

/**
 * Reads what the device keeps of unsaved forms, whoever has filled them. The returned function says whether one of them
 * names something, such as a file by its `uuid`, or a record by its temporary id.
 */
export async function readDrafts(store: DataStoreService): Promise<(name: string) => boolean> {
  const all = await store.keys('');
  const keys = all.filter((key) => kindOfKey(DATA_PREFIX + key) === 'draft');
  const texts = await Promise.all(keys.map((key) => readText(store, key)));
  // Without any keys, the device couldn't be read. A draft without a text has just moved to another key. In both cases
  // nobody knows what the drafts name, so all counts as named.
  const isUnknown = !all.length || texts.includes(null);
  return (name) => isUnknown || [...keys, ...texts].some((text) => text?.includes(name));
}
