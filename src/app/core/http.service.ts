import { HttpClient, HttpErrorResponse } from '@angular/common/http';
import { inject, Service } from '@angular/core';
import { Observable, ReplaySubject } from 'rxjs';
import { CORE_CONFIG } from './core-config';
import { isRecord } from './records';
import { StoreService } from './store.service';

/** The company server's usual reply. */
export interface Reply<T = unknown> {
  status: boolean | string;
  data: T;
  message?: string;
  error?: string;
}

export type ErrorHook = (error: HttpErrorResponse) => void;

export interface RequestOptions {
  err?: ErrorHook;
  /** Base address for this call only. */
  url?: string;
  /** Whether to send the request even while requests are locked. */
  skipLock?: boolean;
  /** Decides whether a reply is accepted; any other counts as a failure. */
  acceptance?: (reply: unknown) => boolean;
  /**
   * Called with the reply's record, or with each one of a list, so that the caller can change it. `data` says where it
   * is.
   */
  replace?: (record: unknown) => void;
  /** The members to keep of the reply's record, or of each one in a list. `data` says where it is. */
  fields?: string[];
  /** Name of the reply's member that `replace` and `fields` work on; without it they work on the whole reply. */
  data?: string;
}

type Method = 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE';
type Success<T> = (reply: T) => void;

/**
 * Sends requests to the company's server: adds its address and the saved headers, and hands the reply to a callback and
 * to a stream that replays its outcome. Address and headers survive a restart.
 */
@Service()
export class HttpService {
  private readonly client = inject(HttpClient);
  private readonly store = inject(StoreService);
  private readonly config = inject(CORE_CONFIG).http;

  url = '';
  locked = false;
  /** App-wide hooks that are called with each failure and a function that sends the request again. */
  readonly errors: ((error: HttpErrorResponse, retry: () => void) => void)[] = [];

  private headers: Record<string, string> = { ...this.config?.headers };
  /** The requests that are held back; each function sends one. */
  private readonly awaitLocked = new Set<() => void>();

  constructor() {
    this.store.get('http_url', (url) => (this.url = url || (this.config?.url ?? '')));
    this.store.getJson<Record<string, string>>('http_headers', (headers) =>
      Object.assign(this.headers, headers),
    );
  }

  get<T>(path: string, success?: Success<T>, options?: RequestOptions | ErrorHook): Observable<T> {
    return this.request('GET', path, undefined, success, options);
  }

  post<T>(
    path: string,
    body: unknown,
    success?: Success<T>,
    options?: RequestOptions | ErrorHook,
  ): Observable<T> {
    return this.request('POST', path, body, success, options);
  }

  /** Sets the server's address. Another address drops the token, which belongs to the server that issued it. */
  setUrl(url: string): void {
    const { authorization: _, ...others } = this.headers;
    if (url !== this.url) this.headers = others;
    this.url = url;
    this.save();
  }

  removeUrl(): void {
    this.setUrl(this.config?.url ?? '');
  }

  set(name: string, value: string): void {
    this.headers = { ...this.headers, [name]: value };
    this.save();
  }

  header(name: string): string | undefined {
    return this.headers[name];
  }

  remove(name: string): void {
    const { [name]: _, ...rest } = this.headers;
    this.headers = rest;
    this.save();
  }

  /** Holds requests back until `unlock`; they are then sent with the address and headers of that moment. */
  lock(): void {
    this.locked = true;
  }

  unlock(): void {
    this.locked = false;
    const held = [...this.awaitLocked];
    this.awaitLocked.clear();
    held.forEach((send) => send());
  }

  /** Drops every request that is held back; its subscribers get neither a reply nor an error. */
  clearLocked(): void {
    this.awaitLocked.clear();
  }

  /** Whether an address belongs to the company's server. The token is sent nowhere else. */
  isCompanyServer(address: string): boolean {
    const company = this.url && originOf(this.url);
    return !!company && originOf(address) === company;
  }

  /** Hook for a subclass, called before each request. */
  protected prepare_handle(_address: string, _body: unknown): void {
    return;
  }

  /** Hook for a subclass, called with each reply before the caller gets it. */
  protected response_handle(_address: string, _reply: unknown, next: () => void): void {
    next();
  }

  /**
   * Stores the address and the headers. Always both, so that this tab's token never lies beside an address that another
   * tab has stored.
   */
  private save(): void {
    const saveHeaders = () => this.store.setJson('http_headers', this.headers);
    if (this.url === (this.config?.url ?? '')) void this.store.remove('http_url', saveHeaders);
    else this.store.set('http_url', this.url, saveHeaders);
  }

  private request<T>(
    method: Method,
    path: string,
    body: unknown,
    success?: Success<T>,
    options: RequestOptions | ErrorHook = {},
  ): Observable<T> {
    const settings = typeof options === 'function' ? { err: options } : options;
    const send = () => this.send(method, path, body, success, settings);
    return this.locked && !settings.skipLock ? this.held(send) : send();
  }

  private send<T>(
    method: Method,
    path: string,
    body: unknown,
    success: Success<T> | undefined,
    settings: RequestOptions,
  ): Observable<T> {
    const outcome = new ReplaySubject<T>(1);
    // a failure that nobody subscribes to has been told to the hooks already
    outcome.subscribe({ error: () => undefined });
    const fail = (error: HttpErrorResponse, retry: () => void) => {
      try {
        settings.err?.(error);
        this.errors.forEach((hook) => hook(error, retry));
      } finally {
        outcome.error(error);
      }
    };

    const address = (settings.url ?? this.url) + path;
    this.prepare_handle(address, body);
    this.client.request<T>(method, address, { body, headers: this.headersFor(address) }).subscribe({
      next: (answer) => {
        let reply: T;
        try {
          reply = accepted(answer, settings);
        } catch (error) {
          console.error(address, error);
          const refusal = new HttpErrorResponse({ error: 'Acceptance failed', status: 400 });
          return fail(refusal, () => undefined);
        }
        try {
          this.response_handle(address, reply, () => success?.(reply));
        } finally {
          outcome.next(reply);
          outcome.complete();
        }
      },
      error: (error: HttpErrorResponse) =>
        fail(error, () => void this.request(method, path, body, success, settings)),
    });
    return outcome.asObservable();
  }

  private headersFor(address: string): Record<string, string> {
    if (this.isCompanyServer(address)) return this.headers;
    const { authorization: _, ...others } = this.headers;
    return others;
  }

  /** Sends a request once somebody subscribes and requests aren't locked, and only once for all its subscribers. */
  private held<T>(send: () => Observable<T>): Observable<T> {
    const outcome = new ReplaySubject<T>(1);
    let isSubscribed = false;
    const sendHeld = () => void send().subscribe(outcome);
    return new Observable((subscriber) => {
      if (!isSubscribed) {
        isSubscribed = true;
        if (this.locked) this.awaitLocked.add(sendHeld);
        else sendHeld();
      }
      return outcome.subscribe(subscriber);
    });
  }

  // Part of the service's interface, not used by the app's screens.

  delete<T>(
    path: string,
    success?: Success<T>,
    options?: RequestOptions | ErrorHook,
  ): Observable<T> {
    return this.request('DELETE', path, undefined, success, options);
  }

  put<T>(
    path: string,
    body: unknown,
    success?: Success<T>,
    options?: RequestOptions | ErrorHook,
  ): Observable<T> {
    return this.request('PUT', path, body, success, options);
  }

  patch<T>(
    path: string,
    body: unknown,
    success?: Success<T>,
    options?: RequestOptions | ErrorHook,
  ): Observable<T> {
    return this.request('PATCH', path, body, success, options);
  }
}

function originOf(address: string): string | null {
  try {
    return new URL(address, document.baseURI).origin;
  } catch {
    return null;
  }
}

/** Applies `replace` and `fields` to a reply. Fails when `acceptance` refuses it, or when the caller can't read it. */
function accepted<T>(reply: T, { acceptance, replace, fields, data }: RequestOptions): T {
  if (acceptance?.(reply) === false) throw new Error('Acceptance failed');
  const holder = reply as Record<string, unknown> | null;
  let records = data ? holder?.[data] : reply;
  if (!holder || records === undefined || records === null) return reply;
  if (replace) (Array.isArray(records) ? records : [records]).forEach((record) => replace(record));
  if (fields) {
    const reduce = (record: unknown) =>
      Object.fromEntries(fields.map((name) => [name, isRecord(record) ? record[name] : undefined]));
    records = Array.isArray(records) ? records.map(reduce) : reduce(records);
    if (!data) return records as T;
    holder[data] = records;
  }
  return reply;
}
