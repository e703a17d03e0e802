import { inject } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { EMPTY, firstValueFrom, from, mergeAll, Observable, takeUntil } from 'rxjs';
import { AlertService } from '../core/alert/alert.service';
import { CoreService } from '../core/core.service';
import { DataStoreService } from '../core/data-store.service';
import { ErrorHook, HttpService, RequestOptions } from '../core/http.service';
import { NetworkService } from '../core/network.service';
import { anyPath, deedOf, keyOf } from './calls';
import { CachedDocuments } from './cache/cached-documents';
import { DocumentReader, ReadOptions } from './cache/document-reader';
import { HeldCallsService } from './queue/held-calls.service';
import type { MergeMode } from './cache/merge-documents';
import { isPayment, isSecret, OfflineRequest, Payload } from './queue/offline-request';
import { currentOwner, docsPrefix } from './cache/own-records';
import { isSilence } from './replay/outcome';
import { QueueOptions, RequestQueueService } from './queue/request-queue.service';
import { isTemporaryName, namesIn, payloadOf } from './queue/temporary-ids';
import { isDeletion } from './queue/waiting-work';
import { WaitingWorkService } from './queue/waiting-work.service';

/**
 * Base of the services that cache lists and work without network. Each caches the records of its module; calls and
 * requests that wait for the network stand in lists that all of them share.
 */
export abstract class OfflineCrudService<T extends object = Record<string, unknown>> {
  protected readonly http = inject(HttpService);
  protected readonly store = inject(DataStoreService);
  protected readonly core = inject(CoreService);
  protected readonly alert = inject(AlertService);
  protected readonly translate = inject(TranslateService);
  protected readonly work = inject(WaitingWorkService);
  private readonly queue = inject(RequestQueueService);

  readonly online = inject(NetworkService).isOnline;

  private readonly documents = new CachedDocuments<T>(this.http, this.store, () => this.docsHold);
  private reader = this.newReader('_id');

  protected constructor(readonly _module: string) {
    this.core.on('logout').subscribe(() => {
      this.documents.forget();
      this.reader.forget();
    });
    const restore = () => this.core.afterWhile(this.docsHold, () => void this.documents.restore());
    this.core.on('config').subscribe(restore);
    void this.core.onComplete('config').then(restore);
  }

  // ── the records that the module keeps on the device ──

  get _docs(): T[] {
    return this.documents.list;
  }

  get holdPrefix(): string {
    return docsPrefix(this.http);
  }

  get docsHold(): string {
    return this.holdPrefix + this._module;
  }

  getDocuments(filter?: (record: T) => boolean): T[] {
    return filter ? this._docs.filter(filter) : this._docs;
  }

  /** The cached records, once they have been read from the device. */
  restoreDocuments(): Promise<T[]> {
    return this.documents.restore();
  }

  /** Merges records into the cache at once. Resolves to whether the device stored them. */
  setDocuments(list: T[], mode?: MergeMode): Promise<boolean> {
    return this.documents.merge(list, mode);
  }

  // ── requests that wait for the network ──

  /** Queues a request and tells the user that it waits. False when it wasn't queued. */
  storeRequestOffline(
    path: string,
    method: 'post',
    payload?: Payload,
    options?: QueueOptions,
  ): Promise<boolean> {
    return this.queue.storeRequestOffline(anyPath(path), method, payload, options);
  }

  /** Queued requests of a path. Null for a path that isn't looked up. */
  getStoredRequestsByURL(path: string, remove = false): Promise<OfflineRequest[] | null> {
    return this.queue.getStoredRequestsByURL(path, remove);
  }

  // Part of the service's interface, not used by the app's screens.

  private readonly calls = inject(HeldCallsService);

  new(): Partial<T> {
    return {};
  }

  /** Removes a queued request. Resolves to false when nothing was removed. */
  removeStoredUnit(id: number | string, byLeadId = false): Promise<boolean> {
    return this.queue.removeStoredUnit(id, byLeadId);
  }

  /** Removes the first cached record that passes the test. The device stores that with the next save. */
  removeDocument(test: (record: T) => boolean): void {
    const found = this._docs.find(test);
    if (found) this.documents.list = this._docs.filter((record) => record !== found);
  }

  save(): Promise<boolean> {
    return this.documents.save();
  }

  /** The member by which `read` knows a record. */
  set_id(name: string): void {
    this.reader = this.newReader(name);
  }

  /** Loads one record or a list; the stream gives it once. */
  read(options: ReadOptions<T> & { _id: number | string }): Observable<T | undefined>;
  read(options?: ReadOptions<T>): Observable<T[]>;
  read(options: ReadOptions<T> = {}): Observable<T | T[] | undefined> {
    return from(this.reader.read(options));
  }

  private newReader(idKey: string): DocumentReader<T> {
    return new DocumentReader(this.http, this.documents, idKey);
  }

  /** Sends a GET request. Without network or an answer it waits in the queue, and the callback is never called. */
  get<R>(
    path: string,
    callback?: (reply: R) => void,
    options?: RequestOptions | ErrorHook,
  ): Observable<R> | void {
    const canWait = this.canWait(path);
    if (canWait && !this.online()) return void this.calls.hold('get', { url: path });
    if (!canWait) return this.untilLogout(this.http.get(path, undefined, options), callback);

    const owner = currentOwner(this.http);
    const send = (settings: RequestOptions) => this.http.get<R>(path, undefined, settings);
    const answer = attempt(send, options).then(async (reply) => {
      if (reply || owner !== currentOwner(this.http)) return reply ?? EMPTY;
      const isHeld = await this.calls.hold('get', { url: path });
      if (isHeld && isDeletion(path)) this.calls.tellWaiting();
      return EMPTY;
    });
    return this.untilLogout(from(answer).pipe(mergeAll()), callback);
  }

  /**
   * Sends a POST request. Without network it waits in the queue, as with `get`. A request that can't wait, such as a
   * payment, is sent all the same, and its caller hears that it fails.
   * With network, a call waits too if it gets no answer, or if earlier work on its record waits. Then the user is told,
   * and the stream ends without a reply.
   */
  post<R>(
    path: string,
    body: unknown,
    callback?: (reply: R) => void,
    options?: RequestOptions | ErrorHook,
  ): Observable<R> | void {
    if (!this.canWait(path) || body instanceof FormData) {
      return this.untilLogout(this.http.post(path, body, undefined, options), callback);
    }
    const call = { url: anyPath(path), doc: body };
    if (!this.online()) return void this.calls.hold('post', call);

    const send = (url: string, doc: unknown) =>
      attempt((settings) => this.http.post<R>(url, doc, undefined, settings), options);
    const answer = this.calls
      .tryOrHold(call, send, { mayOvertake: !keepsOrder(path, body) })
      .then((reply) => (typeof reply === 'string' ? EMPTY : reply));
    return this.untilLogout(from(answer).pipe(mergeAll()), callback);
  }

  /** Sends a GET request that never waits in the queue. Does nothing without network. */
  getSync<R>(path: string, callback?: (reply: R) => void): Observable<R> | void {
    if (this.online()) return this.untilLogout(this.http.get(path), callback);
  }

  /** Sends a POST request. Does nothing without network. When no answer comes, only a change of a record is held. */
  postSync<R>(path: string, body: unknown, callback?: (reply: R) => void): Observable<R> | void {
    if (!this.online()) return;
    if (keepsOrder(path, body)) return this.post(path, body, callback);
    return this.untilLogout(this.http.post(path, body), callback);
  }

  /** Sends a POST request like `post`, but without network only tells the user so. */
  postForce<R>(path: string, body: unknown, callback?: (reply: R) => void): Observable<R> | void {
    if (this.online()) return this.post(path, body, callback);
    this.alert.warning(this.translate.instant('a.youOffline'));
  }

  private canWait(path: string): boolean {
    return !!this.http.header('authorization') && !isSecret(path) && !isPayment(path);
  }

  /** Drops an answer that comes after its user has signed out. */
  private untilLogout<R>(answer: Observable<R>, callback?: (reply: R) => void): Observable<R> {
    const heard = answer.pipe(takeUntil(this.core.on('logout')));
    // `http` has told the error hook in the request's options of a failure already.
    if (callback) heard.subscribe({ next: callback, error: () => undefined });
    return heard;
  }

  getStoredUnitById(id: number | string): Promise<OfflineRequest | undefined> {
    return this.queue.getStoredUnitById(id);
  }

  getStoredObjects(requests: OfflineRequest[]): (Payload | undefined)[] {
    return requests.map(({ obj }) => obj);
  }

  /** Changes a queued request. Resolves to false when nothing was changed. */
  editRequest(id: number | string, patch: Partial<OfflineRequest>): Promise<boolean> {
    return this.queue.editRequest(id, patch);
  }
}

/** Whether a call must not go past earlier work on its record. */
function keepsOrder(path: string, body: unknown): boolean {
  const call = { path, body: payloadOf(body) };
  const isChange = !!keyOf(path) && deedOf(call) !== 'adds';
  return isChange || namesIn(call).some(isTemporaryName);
}

/**
 * Sends a request. Undefined when neither a reply nor a refusal has come: the call then waits in the queue, so the
 * caller's error hook isn't told of a failure.
 */
async function attempt<R>(
  send: (settings: RequestOptions) => Observable<R>,
  options: RequestOptions | ErrorHook = {},
): Promise<Observable<R> | undefined> {
  const settings = typeof options === 'function' ? { err: options } : options;
  const err: ErrorHook = (failure) => isSilence(failure.status) || settings.err?.(failure);
  const answer = send({ ...settings, err });
  const isAnswered = await firstValueFrom(answer).then(
    (reply) => reply !== null,
    ({ status }) => !isSilence(status),
  );
  return isAnswered ? answer : undefined;
}
