import { inject, Signal } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { from, Observable } from 'rxjs';
import { AlertService } from '../core/alert/alert.service';
import { CoreService } from '../core/core.service';
import { DataStoreService } from '../core/data-store.service';
import { ErrorHook, HttpService, RequestOptions } from '../core/http.service';
import { CachedDocuments } from './cached-documents';
import type { DocumentReader, ReadOptions } from './document-reader';
import type { MergeMode } from './merge-documents';
import type { OfflineQueue, OfflineRequest, Payload } from './offline-request';
import { OfflineStateService } from './offline-state.service';
import type { RequestQueueService } from './request-queue.service';

/** What the offline services need to know of the company. */
export interface OfflineConfig {
  /** Web address of the company's server, ends with "/". */
  readonly url: Signal<string>;
  isOnline(): boolean;
}

/** The sign-in carries a password: it is never kept on the device. */
const isSecret = (path: string) => /^\/auth\b/.test(path);

/** A copy that later changes by the caller don't reach. */
const snapshot = <T>(value: T): T =>
  value === undefined ? value : (JSON.parse(JSON.stringify(value)) as T);

/**
 * Base of the services that cache lists and work without network. Each keeps the records of its module on the device;
 * calls and requests that wait for the network stand in lists that all of them share.
 */
export abstract class OfflineCrudService<T extends object = Record<string, unknown>> {
  protected readonly http = inject(HttpService);
  protected readonly store = inject(DataStoreService);
  protected readonly core = inject(CoreService);
  protected readonly alert = inject(AlertService);
  protected readonly translate = inject(TranslateService);
  private readonly state = inject(OfflineStateService);

  /** Set by the configuration service, which needs these services itself. */
  config?: OfflineConfig;
  readonly online = this.state.online;

  private readonly documents: CachedDocuments<T>;
  private reader?: DocumentReader<T>;
  private _id = '_id';

  protected constructor(readonly _module: string) {
    this.documents = new CachedDocuments(this.http, this.store, () => this.docsHold);
    this.core.on('logout').subscribe(() => {
      this.documents.forget();
      this.reader = undefined;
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
    return `docs_${this.state.companyName}_`;
  }

  get docsHold(): string {
    return this.holdPrefix + this._module;
  }

  new(): Partial<T> {
    return {};
  }

  getDocuments(filter?: (record: T) => boolean): T[] {
    return filter ? this._docs.filter(filter) : this._docs;
  }

  /** Takes records in at once. Resolves to whether the device kept them. */
  setDocuments(list: T[], mode?: MergeMode): Promise<boolean> {
    return this.documents.merge(list, mode);
  }

  /** The first that passes goes; the device's copy changes with the next save. */
  removeDocument(test: (record: T) => boolean): void {
    const found = this._docs.find(test);
    if (found) this.documents.list = this._docs.filter((record) => record !== found);
  }

  save(): Promise<boolean> {
    return this.documents.save();
  }

  /** Names the company, once its server is known to be there. */
  async setCompany(value?: string): Promise<void> {
    if (value) this.state.setCompany(value);
  }

  /** The member by which `read` knows a record. */
  set_id(name: string): void {
    this._id = name;
    this.reader = undefined;
  }

  /** Loads one record or a list; the stream gives it once. */
  read(options: ReadOptions<T> & { _id: number | string }): Observable<T | undefined>;
  read(options?: ReadOptions<T>): Observable<T[]>;
  read(options: ReadOptions<T> = {}): Observable<T | T[] | undefined> {
    return from(
      import('./document-reader').then(({ DocumentReader }) => {
        this.reader ??= new DocumentReader(this.http, this.documents, this._id);
        return this.reader.read(options);
      }),
    );
  }

  // ── plain calls ──

  /** Without network the call waits on the device, and the callback is never called. */
  get<R>(
    path: string,
    callback?: (reply: R) => void,
    options?: RequestOptions | ErrorHook,
  ): Observable<R> | void {
    if (this.online() || !this.http.header('authorization')) {
      return this.http.get(path, this.untilLogout(callback), options);
    }
    void this.hold('get', path);
  }

  /** As `get`. What can't wait on the device goes out all the same, and its caller hears how that ends. */
  post<R>(
    path: string,
    body: unknown,
    callback?: (reply: R) => void,
    options?: RequestOptions | ErrorHook,
  ): Observable<R> | void {
    const canWait =
      this.http.header('authorization') && !isSecret(path) && !(body instanceof FormData);
    if (this.online() || !canWait) {
      return this.http.post(path, body, this.untilLogout(callback), options);
    }
    void this.hold('post', path, snapshot(body));
  }

  /** Does nothing without network. */
  getSync<R>(path: string, callback?: (reply: R) => void): Observable<R> | void {
    if (this.online()) return this.get(path, callback);
  }

  /** Does nothing without network. */
  postSync<R>(path: string, body: unknown, callback?: (reply: R) => void): Observable<R> | void {
    if (this.online()) return this.post(path, body, callback);
  }

  /** Tells the user when there is no network. */
  postForce<R>(path: string, body: unknown, callback?: (reply: R) => void): Observable<R> | void {
    if (this.online()) return this.post(path, body, callback);
    this.alert.warning(this.translate.instant('a.youOffline'));
  }

  private async hold(method: 'get' | 'post', url: string, doc?: unknown): Promise<void> {
    try {
      const { calls } = await this.state.work();
      await calls.hold(method, { url, doc }, this._module === 'clients');
      if (this.online()) await calls.send(); // it came back meanwhile
    } catch (error) {
      this.tellNotKept('Error while holding a call: ', error);
    }
  }

  /** An answer that comes when its user has left goes nowhere. */
  private untilLogout<R>(callback?: (reply: R) => void): ((reply: R) => void) | undefined {
    const { session } = this.state;
    return callback && ((reply) => void (session === this.state.session && callback(reply)));
  }

  private tellNotKept(text: string, error: unknown): void {
    console.error(text, error);
    this.alert.error(this.translate.instant('a.somethingWrong'));
  }

  // ── requests that wait for the network ──

  /** Queues a request and tells the user that it waits. False when it wasn't queued. */
  async storeRequestOffline(path: string, method: 'post', payload?: Payload): Promise<boolean> {
    if (/draft/i.test(path) || isSecret(path)) return false;
    const obj = snapshot(payload);
    try {
      if (!this.config) throw new Error('config is not defined!');
      const url = `${this.config.url()}app${path}`;
      await (await this.queue()).storeRequestOffline(path, url, method, obj);
      return true;
    } catch (error) {
      this.tellNotKept('Error while storeRequest: ', error);
      return false;
    }
  }

  async getStoredUnitById(id: number | string): Promise<OfflineRequest | undefined> {
    return (await this.queue()).getStoredUnitById(id);
  }

  /** Null for a path that isn't looked up. */
  async getStoredRequestsByURL(path: string, remove = false): Promise<OfflineRequest[] | null> {
    return (await this.queue()).getStoredRequestsByURL(path, remove);
  }

  getStoredObjects(requests: OfflineRequest[]): (Payload | undefined)[] {
    return requests.map(({ obj }) => obj);
  }

  /** False when nothing was changed. */
  async editRequest(id: number | string, patch: Partial<OfflineRequest>): Promise<boolean> {
    return (await this.queue()).editRequest(id, patch);
  }

  /** False when nothing was removed. */
  async removeStoredUnit(id: number | string, byLeadId = false): Promise<boolean> {
    return (await this.queue()).removeStoredUnit(id, byLeadId);
  }

  /** Sends those of the requests that stand alone; only with a network. */
  async sendRequests(requests: OfflineQueue): Promise<void> {
    if (this.online()) await (await this.queue()).sendRequests(requests);
  }

  /** After a request of a chain has been accepted. */
  async cleanAfterSingleSync(request: OfflineRequest): Promise<void> {
    await (await this.queue()).cleanAfterSingleSync(request);
  }

  async clearAfterSync(): Promise<void> {
    await (await this.queue()).clearAfterSync();
  }

  private async queue(): Promise<RequestQueueService> {
    return (await this.state.work()).queue;
  }
}
