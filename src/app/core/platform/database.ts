import { InjectionToken } from '@angular/core';
import { NEVER, Observable } from 'rxjs';
import { browserDatabase } from './browser-database';
import type { PhoneDatabase } from './phone-database';
import { isNative } from './platform';

/** Stores texts by their keys: on a phone in a database, in a browser in IndexedDB and the web view's storage. */
export interface DatabaseAbility {
  /** The keys of the caches and drafts that another tab of the browser has written. */
  readonly writtenElsewhere$: Observable<string>;
  /** Opens the database. Resolves when texts can be read and written, and fails when it can't be opened. */
  open(): Promise<void>;
  /** Whether the phone's database is open; false in a browser, which has none. */
  isOpen(): Promise<boolean>;
  get(key: string): Promise<string | null>;
  set(key: string, text: string): Promise<void>;
  /** Stores a text while the page is being left, when an ordinary write wouldn't be finished. */
  setAtExit(key: string, text: string): void;
  remove(keys: string[]): Promise<void>;
  /**
   * Lists all keys, or those that share their storage with the given one. In a browser this includes keys that others
   * have written.
   */
  keys(beside?: string): Promise<string[]>;
  /**
   * Empties the database, which can be used again afterwards. In a browser this empties the whole storage, whoever has
   * written to it.
   */
  clear(): Promise<void>;
  /** Asks a browser not to evict the app's data when its disk fills up. Never fails. */
  persist(): void;
}

let loading: Promise<PhoneDatabase> | undefined;
const load = () =>
  (loading ??= import('./phone-database').then(({ phoneDatabase }) => phoneDatabase()));

const phone: DatabaseAbility = {
  writtenElsewhere$: NEVER,
  open: async () => (await load()).open(),
  isOpen: async () => (await load()).isOpen(),
  get: async (key) => (await load()).get(key),
  set: async (key, text) => (await load()).set(key, text),
  // a phone tells of the exit while there is still time
  setAtExit: (key, text) => void load().then((database) => database.set(key, text)),
  remove: async (keys) => (await load()).remove(keys),
  keys: async () => (await load()).keys(),
  clear: async () => (await load()).clear(),
  persist: () => undefined,
};

export const DATABASE = new InjectionToken<DatabaseAbility>('database', {
  factory: () => (isNative ? phone : browserDatabase()),
});
