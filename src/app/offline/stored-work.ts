import type { DataStoreService } from '../core/data-store.service';
import { isStorageFull } from '../core/storage-full';

// A failed read or write throws: unreadable work must not pass for none, nor unstored work for stored.

export async function readText(store: DataStoreService, key: string): Promise<string | null> {
  let failure: unknown;
  const text = await store.get(key, undefined, (error) => (failure = error ?? key));
  if (failure) throw failure;
  return text;
}

export async function readStored<T>(store: DataStoreService, key: string): Promise<T | null> {
  const text = await readText(store, key);
  return text ? (JSON.parse(text) as T) : null;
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
