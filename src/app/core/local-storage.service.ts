import { inject, Service } from '@angular/core';
import { CoreService } from './core.service';

const PREFIX = 'quorv_';

/** Stores values of any kind in the web view's storage: records are kept as JSON and come back as records. */
@Service()
export class LocalStorageService {
  private readonly storage = inject(CoreService).storage;

  /** Stores a value. Returns false when there was no room for it. */
  set(key: string, value: unknown, unprefixed = false): boolean {
    try {
      this.storage.setItem(fullKey(key, unprefixed), textOf(value));
      return true;
    } catch (error) {
      console.error(error);
      return false;
    }
  }

  /** Reads a value. An absent key gives null, a text that isn't JSON is returned as it is. */
  get<T>(key: string, unprefixed = false): T | null {
    const text = this.storage.getItem(fullKey(key, unprefixed));
    if (!text) return text as T | null;
    try {
      return JSON.parse(text) as T;
    } catch {
      return text as T;
    }
  }

  setUnprefixed(key: string, value: unknown): boolean {
    return this.set(key, value, true);
  }

  getUnprefixed<T>(key: string): T | null {
    return this.get<T>(key, true);
  }

  removeItem(key: string, unprefixed = false): void {
    this.storage.removeItem(fullKey(key, unprefixed));
  }

  // Part of the service's interface, not used by the app's screens.

  /** Empties the whole web view storage, whoever has written to it. */
  clear(): void {
    this.storage.clear();
  }
}

const fullKey = (key: string, unprefixed: boolean) => (unprefixed ? key : PREFIX + key);

function textOf(value: unknown): string {
  if (typeof value !== 'object') return String(value ?? '');
  try {
    return value ? JSON.stringify(value) : '';
  } catch {
    return String(value);
  }
}
