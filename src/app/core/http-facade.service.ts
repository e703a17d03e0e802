// Part of the app's interface, not used by its screens.

import { inject, Service } from '@angular/core';
import { Observable } from 'rxjs';
import { ErrorHook, HttpService, RequestOptions } from './http.service';

/** The part of `HttpService` that the chat needs. */
@Service()
export class HttpFacadeService {
  private readonly http = inject(HttpService);

  get<T>(
    path: string,
    callback?: (reply: T) => void,
    options?: RequestOptions | ErrorHook,
  ): Observable<T> {
    return this.http.get(path, callback, options);
  }

  post<T>(
    path: string,
    body: unknown,
    callback?: (reply: T) => void,
    options?: RequestOptions | ErrorHook,
  ): Observable<T> {
    return this.http.post(path, body, callback, options);
  }

  header(name: string): string | undefined {
    return this.http.header(name);
  }
}
