import { inject, Service } from '@angular/core';
import { CORE_CONFIG } from './core-config';
import { CoreService } from './core.service';

type Done = () => void;
type Failed = (error: unknown) => void;

/**
 * The storage behind `StoreService`. Returned promises are awaited; a failure is thrown when there is no callback for
 * it.
 */
export interface StoreBackEnd {
  set(key: string, text: string, done?: Done, failed?: Failed): unknown;
  get(key: string, callback?: (text: string) => void, failed?: Failed): unknown;
  remove(key: string, done?: Done, failed?: Failed): unknown;
  clear(): unknown;
}

const webView = (storage: Storage): StoreBackEnd => ({
  set(key, text, done, failed) {
    try {
      storage.setItem(key, text);
    } catch (error) {
      if (!failed) throw error;
      return failed(error);
    }
    done?.();
  },
  get(key, callback) {
    const text = storage.getItem(key) ?? '';
    callback?.(text);
    return text;
  },
  remove(key, done) {
    storage.removeItem(key);
    done?.();
  },
  clear: () => storage.clear(),
});

/**
 * Stores small values that must be readable at once, such as the server's address, in the web view's storage with a
 * prefix.
 */
@Service()
export class StoreService {
  private readonly settings = inject(CORE_CONFIG).store;
  private readonly backEnd = { ...webView(inject(CoreService).storage), ...this.settings };
  private _prefix = '';

  applyPrefix(key: string): string {
    return this._prefix + (this.settings?.prefix ?? '') + key;
  }

  set(key: string, text: string, done?: Done, failed: Failed = console.error): void {
    this.backEnd.set(this.applyPrefix(key), text, done, failed);
  }

  /** Reads a text, and calls back before it returns; an absent key gives the empty text. */
  get(key: string, callback: (text: string) => void, failed?: Failed): void {
    this.backEnd.get(this.applyPrefix(key), callback, failed);
  }

  setJson(key: string, value: unknown, done?: Done, failed?: Failed): void {
    this.set(key, JSON.stringify(value), done, failed);
  }

  /** Reads a JSON value. An absent key and a text that isn't JSON give null. */
  getJson<T>(key: string, callback: (value: T | null) => void, failed?: Failed): void {
    this.get(key, (text) => callback(parse<T>(text)), failed);
  }

  remove(key: string, done?: Done, failed?: Failed): Promise<boolean> {
    return attempt(() => this.backEnd.remove(this.applyPrefix(key), done, failed), failed);
  }

  // Part of the service's interface, not used by the app's screens.

  setPrefix(prefix: string): void {
    this._prefix = prefix;
  }

  setAsync(key: string, text: string): Promise<boolean> {
    return attempt(() => this.backEnd.set(this.applyPrefix(key), text));
  }

  async getAsync(key: string): Promise<string> {
    let text: unknown;
    await attempt(async () => (text = await this.backEnd.get(this.applyPrefix(key))));
    return typeof text === 'string' ? text : '';
  }

  setJsonAsync(key: string, value: unknown): Promise<boolean> {
    return this.setAsync(key, JSON.stringify(value));
  }

  async getJsonAsync<T>(key: string): Promise<T | null> {
    return parse<T>(await this.getAsync(key));
  }

  /** Empties the whole web view storage, whoever has written to it. */
  async clear(done?: Done, failed?: Failed): Promise<boolean> {
    const cleared = await attempt(() => this.backEnd.clear(), failed);
    if (cleared) done?.();
    return cleared;
  }

  async has(key: string): Promise<boolean> {
    return !!(await this.getAsync(key));
  }
}

async function attempt(work: () => unknown, failed?: Failed): Promise<boolean> {
  try {
    await work();
    return true;
  } catch (error) {
    console.error(error);
    failed?.(error);
    return false;
  }
}

function parse<T>(text: string): T | null {
  try {
    return text ? (JSON.parse(text) as T) : null;
  } catch (error) {
    console.error(error);
    return null;
  }
}
