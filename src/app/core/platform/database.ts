import { InjectionToken } from '@angular/core';
import { isNative } from './platform';

/** Lasting texts by their keys: on a phone in a database, in a browser in the web view's storage. */
export interface DatabaseAbility {
  /** Ends when texts can be read and written, fails when that isn't to be had. */
  open(): Promise<void>;
  /** Whether the phone's database is open; false in a browser, which has none. */
  isOpen(): Promise<boolean>;
  get(key: string): Promise<string | null>;
  set(key: string, text: string): Promise<void>;
  remove(key: string): Promise<void>;
  /** Empties everything, and can be used again afterwards. In a browser that is the storage of every owner. */
  clear(): Promise<void>;
}

const browser: DatabaseAbility = {
  open: async () => undefined,
  isOpen: async () => false,
  get: async (key) => localStorage.getItem(key),
  set: async (key, text) => localStorage.setItem(key, text),
  remove: async (key) => localStorage.removeItem(key),
  clear: async () => localStorage.clear(),
};

let loading: Promise<DatabaseAbility> | undefined;
const load = () =>
  (loading ??= import('./phone-database').then(({ phoneDatabase }) => phoneDatabase()));

const phone: DatabaseAbility = {
  open: async () => (await load()).open(),
  isOpen: async () => (await load()).isOpen(),
  get: async (key) => (await load()).get(key),
  set: async (key, text) => (await load()).set(key, text),
  remove: async (key) => (await load()).remove(key),
  clear: async () => (await load()).clear(),
};

export const DATABASE = new InjectionToken<DatabaseAbility>('database', {
  factory: () => (isNative ? phone : browser),
});
