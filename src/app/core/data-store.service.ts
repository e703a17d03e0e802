import { inject, Service } from '@angular/core';
import { BehaviorSubject } from 'rxjs';
import { CoreService } from './core.service';

const PREFIX = 'quorvin_';

type Done = () => void;
type Failed = () => void;

/** The app's main store on the device, open from the signal `dbInit` on. */
@Service()
export class DataStoreService {
  private readonly core = inject(CoreService);

  readonly dbReady$ = new BehaviorSubject(false);

  async init(): Promise<void> {
    this.core.emit('dbInit');
    this.dbReady$.next(true);
  }

  async set(key: string, value: string, done?: Done, failed?: Failed): Promise<boolean> {
    try {
      localStorage.setItem(PREFIX + key, value);
    } catch {
      failed?.();
      return false;
    }
    done?.();
    return true;
  }

  async get(
    key: string,
    callback?: (value: string | null) => void,
    _failed?: Failed,
  ): Promise<string | null> {
    const value = localStorage.getItem(PREFIX + key);
    callback?.(value);
    return value;
  }

  /** A text is stored as it is. */
  setJson(key: string, value: unknown, done?: Done, failed?: Failed): Promise<boolean> {
    return this.set(key, typeof value === 'string' ? value : JSON.stringify(value), done, failed);
  }

  async getJson<T>(
    key: string,
    callback?: (value: T | null) => void,
    _failed?: Failed,
  ): Promise<T | null> {
    const value = await this.getJsonAsync<T>(key);
    callback?.(value);
    return value;
  }

  async getJsonAsync<T>(key: string): Promise<T | null> {
    const text = await this.get(key);
    return text ? (JSON.parse(text) as T) : null;
  }

  async remove(key: string, done?: Done, _failed?: Failed): Promise<boolean> {
    localStorage.removeItem(PREFIX + key);
    done?.();
    return true;
  }

  async clear(done?: Done, _failed?: Failed): Promise<boolean> {
    localStorage.clear();
    done?.();
    return true;
  }
}
