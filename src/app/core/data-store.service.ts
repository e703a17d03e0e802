import { inject, Service } from '@angular/core';
import { BehaviorSubject, map } from 'rxjs';
import { DATABASE } from './platform/database';
import { isStorageFull } from './storage-full';
import { DATA_PREFIX as PREFIX, isOfCrewsDay, kindOfKey } from './stored-keys';

type Done = () => void;
type Failed = (error: unknown) => void;

/**
 * The app's main store on the device. It is open once `dbReady$` is true; earlier reads and writes wait. They never
 * throw: a write returns whether the value was stored, a failed read gives null.
 */
@Service()
export class DataStoreService {
  private readonly database = inject(DATABASE);

  readonly dbReady$ = new BehaviorSubject(false);
  /** The keys of the caches and drafts that another tab of the browser has written. */
  readonly writtenElsewhere$ = this.database.writtenElsewhere$.pipe(
    map((key) => key.slice(PREFIX.length)),
  );
  private keepsCache = () => true;

  /** Opens the store. Fails when the phone's database doesn't open. */
  async init(): Promise<void> {
    await this.database.open();
    this.dbReady$.next(true);
  }

  /** Sets the condition for writing to caches, so that a late answer leaves nothing of a user who has signed out. */
  keepCacheWhile(test: () => boolean): void {
    this.keepsCache = test;
  }

  async set(key: string, text: string, done?: Done, failed?: Failed): Promise<boolean> {
    const write = () => this.database.set(PREFIX + key, text);
    if (!isCached(PREFIX + key)) return settle(this.withRoom(write, key), done, failed);
    return this.keepsCache() && settle(write(), done, failed);
  }

  /** Stores a value while the page is being left (event `pagehide`), when an ordinary write wouldn't be finished. */
  setJsonAtExit(key: string, value: unknown): void {
    try {
      this.database.setAtExit(PREFIX + key, JSON.stringify(value));
    } catch (error) {
      console.error(error); // storage full
    }
  }

  /**
   * Runs a write that matters more than caches: on a full device it removes these and tries again. What a crew needs on the
   * same day goes last. With a `key`, it removes only the caches that share that key's storage.
   */
  async withRoom(write: () => Promise<void>, key?: string): Promise<void> {
    const isSpare = (name: string) => isCached(name) && !isOfCrewsDay(name);
    for (const isGone of [isSpare, isCached]) {
      try {
        return await write();
      } catch (error) {
        if (!isStorageFull(error)) throw error;
      }
      await this.removeWhere(isGone, key);
    }
    await write();
  }

  /**
   * Asks the browser not to evict the app's data. Call it when the device first holds something that exists nowhere
   * else.
   */
  askForLastingStorage(): void {
    this.database.persist();
  }

  async get(
    key: string,
    callback?: (text: string | null) => void,
    failed?: Failed,
  ): Promise<string | null> {
    let text: string | null;
    try {
      text = await this.database.get(PREFIX + key);
    } catch (error) {
      console.error(error);
      failed?.(error);
      return null;
    }
    callback?.(text);
    return text;
  }

  /** Stores a value as JSON, but a text as it is. */
  setJson(key: string, value: unknown, done?: Done, failed?: Failed): Promise<boolean> {
    const text = typeof value === 'string' ? value : JSON.stringify(value ?? null);
    return this.set(key, text, done, failed);
  }

  /** Reads a JSON value. A text that isn't JSON goes to the callback as it is, and the promise gives null. */
  async getJson<T>(
    key: string,
    callback?: (value: T | null) => void,
    failed?: Failed,
  ): Promise<T | null> {
    const text = await this.get(key, undefined, failed);
    let value: T | null = null;
    try {
      if (text) value = JSON.parse(text) as T;
    } catch (error) {
      console.error(key, error);
      callback?.(text as T);
      return null;
    }
    callback?.(value);
    return value;
  }

  /** Reads a JSON value. A text that isn't JSON is returned as it is. */
  async getJsonAsync<T>(key: string): Promise<T | null> {
    const text = await this.get(key);
    if (!text) return null;
    try {
      return JSON.parse(text) as T;
    } catch {
      return text as T;
    }
  }

  remove(key: string, done?: Done, failed?: Failed): Promise<boolean> {
    return settle(this.database.remove([PREFIX + key]), done, failed);
  }

  removeMany(keys: string[]): Promise<boolean> {
    return settle(this.database.remove(keys.map((key) => PREFIX + key)));
  }

  /** Lists the stored keys that begin with a text. */
  async keys(beginning: string): Promise<string[]> {
    const all = await this.database.keys(PREFIX + beginning).catch(() => []);
    return all.flatMap((key) =>
      key.startsWith(PREFIX + beginning) ? key.slice(PREFIX.length) : [],
    );
  }

  /**
   * Removes the values whose key passes the test. `isGone` gets keys with their prefix; in a browser also those of
   * other users of the web view's storage.
   */
  removeWhere(isGone: (key: string) => boolean, beside?: string): Promise<boolean> {
    const keys = this.database.keys(beside && PREFIX + beside);
    return settle(keys.then((all) => this.database.remove(all.filter(isGone))));
  }

  removeCached(): Promise<boolean> {
    return this.removeWhere(isCached);
  }

  // Part of the service's interface, not used by the app's screens.

  /** Whether the phone's database is open; false in a browser. */
  async checkConnection(): Promise<boolean> {
    try {
      return await this.database.isOpen();
    } catch (error) {
      console.error(error);
      return false;
    }
  }

  /** Removes everything. In a browser this empties the whole web view storage, whoever has written to it. */
  clear(done?: Done, failed?: Failed): Promise<boolean> {
    const cleared = this.database.clear().then(async () => {
      // the phone's database is a new one now
      if (await this.checkConnection()) this.dbReady$.next(true);
    });
    return settle(cleared, done, failed);
  }

  /** Doubles the quotes in a value that is written into an SQL statement. What this store keeps needs no escaping. */
  doubleUpQuotesForSQLite<T>(value: T): T {
    const double = (text: string) => text.replace(/['‘]/g, "''");
    if (typeof value === 'string') return double(value) as T;
    return JSON.parse(double(JSON.stringify(value ?? null))) as T;
  }
}

const isCached = (key: string) => kindOfKey(key) === 'cache';

async function settle(work: Promise<void>, done?: Done, failed?: Failed): Promise<boolean> {
  try {
    await work;
  } catch (error) {
    console.error(error);
    failed?.(error);
    return false;
  }
  done?.();
  return true;
}
