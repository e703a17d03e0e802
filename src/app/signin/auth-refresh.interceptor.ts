import {
  HttpClient,
  HttpContext,
  HttpErrorResponse,
  HttpEvent,
  HttpHandlerFn,
  HttpInterceptorFn,
  HttpRequest,
} from '@angular/common/http';
import { inject, Service } from '@angular/core';
import {
  catchError,
  firstValueFrom,
  from,
  Observable,
  switchMap,
  takeUntil,
  throwError,
  timer,
} from 'rxjs';
import { CoreService } from '../core/core.service';
import { DataStoreService } from '../core/data-store.service';
import { HttpService, Reply } from '../core/http.service';
import { GivenUp, IS_REPLAY } from '../core/time-limit.interceptor';
import { DeviceRegistrationService } from './device-registration.service';
import { isExpired, readClaims } from './token';

const REFRESH_PATH = '/token/refresh';
/**
 * Path of sign-in, device registration and sign-out. Their failures go to the caller, without a token refresh or a
 * retry.
 */
const AUTH_PATH = '/auth';
/** Milliseconds after which a sign-in request times out. */
export const LONGEST_WAIT = 60_000;
const REFRESH_LIMIT = 30_000;
const RETRIES = 2;
const RETRY_DELAY = 1000;

/**
 * Handles failed requests to the company's server: renews an expired token once for all requests that failed for it and
 * sends them again, signs out when the server has ended the session, and retries reads that failed on the way.
 */
@Service()
export class AuthRefreshInterceptor {
  private readonly http = inject(HttpService);
  private readonly client = inject(HttpClient);
  private readonly core = inject(CoreService);
  private readonly store = inject(DataStoreService);
  private readonly registration = inject(DeviceRegistrationService);

  private refreshing?: Promise<void>;
  /** Number of sign-outs so far. A request of an earlier session isn't sent again in a later one. */
  private session = 0;

  constructor() {
    this.core.on('logout').subscribe(() => this.session++);
  }

  intercept(request: HttpRequest<unknown>, next: HttpHandlerFn): Observable<HttpEvent<unknown>> {
    const isAuth = request.url.startsWith(this.http.url + AUTH_PATH);
    if (!this.http.isCompanyServer(request.url)) return next(request);
    return isAuth
      ? next(request.clone({ timeout: LONGEST_WAIT }))
      : this.handleRequestWithRetry(request, next, this.session);
  }

  private handleRequestWithRetry(
    request: HttpRequest<unknown>,
    next: HttpHandlerFn,
    session: number,
    retries = RETRIES,
  ): Observable<HttpEvent<unknown>> {
    return next(request).pipe(
      catchError((failure: HttpErrorResponse) => {
        const fail = throwError(() => {
          console.error(`Backend returned code ${failure.status}, body was:`, failure);
          return failure;
        });
        const unlessSignedOut = (send: () => Observable<HttpEvent<unknown>>) =>
          switchMap(() => (session === this.session ? send() : fail));

        switch (session === this.session && this.remedy(request, failure)) {
          case 'sign out':
            this.core.emit('logout');
            this.core.emit('sessionEnded');
            this.core.emit('spinner', false);
            break;
          case 'renew':
            return from(this.refresh(request.headers.get('authorization'))).pipe(
              catchError((cause) =>
                cause instanceof HttpErrorResponse ? throwError(() => cause) : fail,
              ),
              unlessSignedOut(() => next(this.withCurrentToken(request))),
            );
          case 'repeat':
            if (!retries) break;
            return timer(RETRY_DELAY).pipe(
              unlessSignedOut(() =>
                this.handleRequestWithRetry(request, next, session, retries - 1),
              ),
            );
        }
        return fail;
      }),
    );
  }

  private remedy(
    request: HttpRequest<unknown>,
    failure: HttpErrorResponse,
  ): 'sign out' | 'renew' | 'repeat' | null {
    if (failure instanceof GivenUp) return null;
    // no answer: a request that writes may have been carried out
    if (failure.status === 0) return request.method === 'GET' ? 'repeat' : null;
    if (failure.status !== 401) return null;
    const message = (failure.error as Partial<Reply> | null)?.message;
    const isRefresh = request.url.endsWith(REFRESH_PATH);
    if (message === 'Unregistered Token') return 'sign out';
    if (isRefresh) return message === 'Incorrect Token' ? 'sign out' : null;
    const token = request.headers.get('authorization');
    if (!token) return 'repeat';
    const isOver =
      message === 'Expired Token' ||
      message === 'Incorrect Token' ||
      isExpired(token) ||
      token !== this.http.header('authorization');
    return isOver ? 'renew' : 'repeat';
  }

  private withCurrentToken(request: HttpRequest<unknown>): HttpRequest<unknown> {
    const authorization = this.http.header('authorization') ?? '';
    return request.clone({ setHeaders: { authorization } });
  }

  /** Makes sure that the token is newer than `old`. Simultaneous calls share one request. */
  private async refresh(old: string | null): Promise<void> {
    if (old !== this.http.header('authorization')) return;
    this.refreshing ??= this.renew().finally(() => (this.refreshing = undefined));
    await this.refreshing;
  }

  private async renew(): Promise<void> {
    const { session } = this;
    const old = this.http.header('authorization') ?? '';
    const headers = await this.registration.headers(old);
    if (session !== this.session) throw new Error('Signed out');

    const url = this.http.url + REFRESH_PATH;
    // a replay may hang behind it, so a new try ends it too
    const context = new HttpContext().set(IS_REPLAY, true);
    const reply = await firstValueFrom(
      this.client
        .get<Reply<{ Token?: string }>>(url, { headers, context, timeout: REFRESH_LIMIT })
        .pipe(takeUntil(this.core.on('logout'))),
    );
    const token = reply.data?.Token || (reply.status ? old : '');
    if (!token) throw new HttpErrorResponse({ status: 401, error: reply, url });
    this.http.set('authorization', token);
    this.http.set('version', headers.version);
    this.core.emit('tokenRenewed');
    void this.store.set('authorization', token);
    void this.store.set('token_expire', String(readClaims(token)?.exp ?? ''));
    // a push token that was sent with the expired access token has been refused
    void this.registration.registerAgain();
  }
}

export const authRefreshInterceptor: HttpInterceptorFn = (request, next) =>
  inject(AuthRefreshInterceptor).intercept(request, next);
