import { inject, Service } from '@angular/core';
import { BehaviorSubject } from 'rxjs';
import { CoreService } from './core.service';
import { DATABASE } from './platform/database';

const PREFIX = 'quorvin_';

type Done = () => void;
type Failed = (error: unknown) => void;

/**
 * The app's main store on the device. It is open from the signal `dbInit` on; what is asked earlier waits. Nothing
 * fails towards the caller: a write says whether it was kept, a read gives null.
 */
@Service()
export class DataStoreService {
  private readonly core = inject(CoreService);
  private readonly database = inject(DATABASE);

  readonly dbReady$ = new BehaviorSubject(false);

  /** Fails when the phone's database doesn't open. */
  async init(): Promise<void> {
    await this.database.open();
    this.ready();
  }

  /** Whether the phone's database is open; false in a browser. */
  async checkConnection(): Promise<boolean> {
    try {
      return await this.database.isOpen();
    } catch (error) {
      console.error(error);
      return false;
    }
  }

  set(key: string, text: string, done?: Done, failed?: Failed): Promise<boolean> {
    return settle(this.database.set(PREFIX + key, text), done, failed);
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

  /** A text is stored as it is. */
  setJson(key: string, value: unknown, done?: Done, failed?: Failed): Promise<boolean> {
    const text = typeof value === 'string' ? value : JSON.stringify(value ?? null);
    return this.set(key, text, done, failed);
  }

  /** A text that isn't JSON goes to the callback as it is, and the promise gives null. */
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

  /** A text that isn't JSON comes as it is. */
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
    return settle(this.database.remove(PREFIX + key), done, failed);
  }

  /** In a browser this empties the whole web view storage, every owner's keys. */
  clear(done?: Done, failed?: Failed): Promise<boolean> {
    const cleared = this.database.clear().then(async () => {
      // the phone's database is a new one now
      if (await this.checkConnection()) this.ready();
    });
    return settle(cleared, done, failed);
  }

  /** For texts that are written into a statement; what this store keeps needs no escaping. */
  doubleUpQuotesForSQLite<T>(value: T): T {
    const double = (text: string) => text.replace(/['‘]/g, "''");
    if (typeof value === 'string') return double(value) as T;
    return JSON.parse(double(JSON.stringify(value ?? null))) as T;
  }

  private ready(): void {
    this.core.emit('dbInit');
    this.dbReady$.next(true);
  }
}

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
