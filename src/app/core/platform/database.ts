import { InjectionToken } from '@angular/core';
import { NEVER, Observable } from 'rxjs';
import { browserDatabase } from './browser-database';
import type { PhoneDatabase } from './phone-database';
import { isNative } from './platform';

/** Lasting texts by their keys: on a phone in a database, in a browser in IndexedDB and the web view's storage. */
export interface DatabaseAbility {
  /** The keys of the copies and drafts that another tab of the browser has written. */
  readonly writtenElsewhere$: Observable<string>;
  /** Ends when texts can be read and written, fails when that isn't to be had. */
  open(): Promise<void>;
  /** Whether the phone's database is open; false in a browser, which has none. */
  isOpen(): Promise<boolean>;
  get(key: string): Promise<string | null>;
  set(key: string, text: string): Promise<void>;
  /** For a page that is being left, which waits for nothing any more. */
  setAtExit(key: string, text: string): void;
  remove(keys: string[]): Promise<void>;
  /** All keys, or those that share their room with the given one. In a browser they are those of every owner. */
  keys(beside?: string): Promise<string[]>;
  /** Empties everything, and can be used again afterwards. In a browser that is the storage of every owner. */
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
