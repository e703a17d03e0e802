import { fromEvent, map } from 'rxjs';
import { DATABASE, DatabaseAbility } from './database';

/** Test database that keeps every key in the web view's storage, where a test can set and read it without waiting. */
const database: DatabaseAbility = {
  writtenElsewhere$: fromEvent<StorageEvent>(window, 'storage').pipe(map(({ key }) => key ?? '')),
  open: async () => undefined,
  isOpen: async () => false,
  get: async (key) => localStorage.getItem(key),
  set: async (key, text) => localStorage.setItem(key, text),
  setAtExit: (key, text) => localStorage.setItem(key, text),
  remove: async (keys) => keys.forEach((key) => localStorage.removeItem(key)),
  keys: async () => Object.keys(localStorage),
  clear: async () => localStorage.clear(),
  persist: () => undefined,
};

/** Providers that angular.json gives to every unit test. */
export default [{ provide: DATABASE, useFactory: () => ({ ...database }) }];
