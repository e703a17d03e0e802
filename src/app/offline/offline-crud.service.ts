import { inject, Signal, signal } from '@angular/core';
import { Observable } from 'rxjs';
import { CoreService } from '../core/core.service';
import { DataStoreService } from '../core/data-store.service';
import { ErrorHook, HttpService, RequestOptions } from '../core/http.service';

/** What the offline services need to know of the company. */
export interface OfflineConfig {
  /** Web address of the company's server, ends with "/". */
  readonly url: Signal<string>;
  isOnline(): boolean;
}

/** Base of the services that cache lists and work without network. */
export abstract class OfflineCrudService {
  protected readonly http = inject(HttpService);
  protected readonly store = inject(DataStoreService);
  protected readonly core = inject(CoreService);

  /** Set by the configuration service, which needs these services itself. */
  config?: OfflineConfig;
  readonly online = signal(true);

  protected constructor(readonly _module: string) {}

  async setCompany(_value?: string, _fromUser = true): Promise<void> {
    return;
  }

  get<T>(
    path: string,
    callback?: (reply: T) => void,
    options?: RequestOptions | ErrorHook,
  ): Observable<T> | void {
    return this.http.get(path, callback, options);
  }

  post<T>(
    path: string,
    body: unknown,
    callback?: (reply: T) => void,
    options?: RequestOptions | ErrorHook,
  ): Observable<T> | void {
    return this.http.post(path, body, callback, options);
  }
}
