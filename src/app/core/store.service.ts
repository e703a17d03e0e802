import { inject, Service } from '@angular/core';
import { CORE_CONFIG } from './core-config';

type Done = () => void;
type Failed = (error: unknown) => void;

/** Small values that must be there at once, such as the server's address: the web view's storage, with a prefix. */
@Service()
export class StoreService {
  private readonly configuredPrefix = inject(CORE_CONFIG).store?.prefix ?? '';
  private _prefix = '';

  setPrefix(prefix: string): void {
    this._prefix = prefix;
  }

  applyPrefix(key: string): string {
    return this._prefix + this.configuredPrefix + key;
  }

  set(key: string, value: string, done?: Done, failed?: Failed): void {
    try {
      localStorage.setItem(this.applyPrefix(key), value);
    } catch (error) {
      failed?.(error);
      return;
    }
    done?.();
  }

  setAsync(key: string, value: string): Promise<boolean> {
    return new Promise((resolve) =>
      this.set(
        key,
        value,
        () => resolve(true),
        (error) => {
          console.error(error);
          resolve(false);
        },
      ),
    );
  }

  /** Calls back before it returns; an absent key gives the empty text. */
  get(key: string, callback: (value: string) => void): void {
    callback(localStorage.getItem(this.applyPrefix(key)) ?? '');
  }

  getAsync(key: string): Promise<string> {
    return new Promise((resolve) => this.get(key, resolve));
  }

  setJson(key: string, value: unknown, done?: Done, failed?: Failed): void {
    this.set(key, JSON.stringify(value), done, failed);
  }

  setJsonAsync(key: string, value: unknown): Promise<boolean> {
    return this.setAsync(key, JSON.stringify(value));
  }

  /** A text that isn't JSON gives null. */
  getJson<T>(key: string, callback: (value: T | null) => void): void {
    this.get(key, (text) => {
      let value: T | null = null;
      try {
        value = text ? (JSON.parse(text) as T) : null;
      } catch {
        // not JSON: as if nothing were stored
      }
      callback(value);
    });
  }

  getJsonAsync<T>(key: string): Promise<T | null> {
    return new Promise((resolve) => this.getJson<T>(key, resolve));
  }

  async remove(key: string, done?: Done): Promise<boolean> {
    localStorage.removeItem(this.applyPrefix(key));
    done?.();
    return true;
  }

  /** Empties the whole web view storage, every owner's keys. */
  async clear(done?: Done): Promise<boolean> {
    localStorage.clear();
    done?.();
    return true;
  }

  async has(key: string): Promise<boolean> {
    return !!(await this.getAsync(key));
  }
}
