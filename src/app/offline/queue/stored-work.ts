import type { DataStoreService } from '../../core/data-store.service';
import { isStorageFull } from '../../core/storage-full';
import { ASIDE_KEY, UNREAD_KEY } from './waiting-lists';

// A failed read or write throws: unreadable work must not pass for none, nor unstored work for stored.

export async function readText(store: DataStoreService, key: string): Promise<string | null> {
  let failure: unknown;
  const text = await store.get(key, undefined, (error) => (failure = error ?? key));
  if (failure) throw failure;
  return text;
}

/** Failure of a value that is there but damaged: no other try will read it. */
export class Damaged extends Error {}

export async function readStored<T>(store: DataStoreService, key: string): Promise<T | null> {
  const text = await readText(store, key);
  try {
    return text ? (JSON.parse(text) as T) : null;
  } catch {
    throw new Damaged(`"${key}" is damaged`);
  }
}

/**
 * Handles a failed read: in the place of a damaged value, `instead` gives another one. Any other failure is passed on.
 */
export const ifDamaged =
  <T>(instead: () => T | Promise<T>) =>
  (error: unknown): T | Promise<T> => {
    if (!(error instanceof Damaged)) throw error;
    console.error(error);
    return instead();
  };

/** Handles a failed read of a value that the queue can do without: a damaged one counts as missing. */
export const asNone = ifDamaged(() => null);

/** Moves damaged values to keys of their own, where somebody may still make something of them. The user has to be told. */
export async function putAside(store: DataStoreService, keys: string[]): Promise<void> {
  const texts = await Promise.all(keys.map((key) => readText(store, key)));
  for (const [place, key] of keys.entries())
    if (texts[place]) await writeStored(store, `${ASIDE_KEY}${Date.now()}_${key}`, texts[place]);
  await writeStored(store, UNREAD_KEY, '1');
  for (const key of keys) await writeStored(store, key, null);
}

/** Stores a value: null removes the key, and a text is stored as it is. Fails when that doesn't work. */
export async function writeStored(
  store: DataStoreService,
  key: string,
  value: unknown,
): Promise<void> {
  let failure: unknown = new Error(`"${key}" could not be stored`);
  const failed = (error: unknown) => (failure = error ?? failure);
  const isKept = await (value
    ? store.setJson(key, value, undefined, failed)
    : store.remove(key, undefined, failed));
  if (!isKept) throw failure;
}

/** The key of the text that tells the user why their work wasn't kept. */
export const notKeptText = (error: unknown) =>
  isStorageFull(error) ? 'x.deviceFull' : 'a.somethingWrong';
