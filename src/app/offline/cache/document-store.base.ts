import { inject, signal } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { CoreService } from '../../core/core.service';
import { DataStoreService } from '../../core/data-store.service';
import { HttpService } from '../../core/http.service';
import { copy } from '../../core/records';
import { currentOwner, readUserList, writeUserList } from './own-records';

/**
 * Cache of the records of one kind that a user has loaded, for work without network and for the next start. No other
 * user gets to see them.
 */
export abstract class DocumentStore<T extends object> {
  private readonly store = inject(DataStoreService);
  private readonly http = inject(HttpService);

  /** The most records that are cached. Beyond it, those that came first are removed. */
  protected readonly limit: number = Infinity;

  private documents: T[] = [];
  private readonly loaded = signal(false);
  private owner = '';
  private loading = Promise.resolve();

  protected constructor(
    readonly type: string,
    private defaultIdKey = 'id',
  ) {
    inject(CoreService)
      .on('logout')
      .subscribe(() => this.start(''));
    // another tab of the browser has written: its records count too
    this.store.writtenElsewhere$.pipe(takeUntilDestroyed()).subscribe((key) => {
      if (key !== this.key) return;
      this.start('');
      void this.waitForDocumentsLoading();
    });
    void this.waitForDocumentsLoading();
  }

  /** Copies of all cached records, or of the first ones. */
  async getAll(limit?: number): Promise<T[]> {
    await this.waitForDocumentsLoading();
    return structuredClone(this.documents.slice(0, limit));
  }

  /** Finds a cached record. Like `getBy` and `getMany`, it gives the record itself and not a copy. */
  async get(id: unknown, key = this.defaultIdKey): Promise<T | undefined> {
    await this.waitForDocumentsLoading();
    return this.find(id, key);
  }

  /**
   * Finds a record among those that have been read from the device already, so that a screen's first frame can show it.
   */
  getNow(id: unknown, key = this.defaultIdKey): T | undefined {
    return this.owner === currentOwner(this.http) ? this.find(id, key) : undefined;
  }

  async getMany(test: (record: T) => boolean): Promise<T[]> {
    await this.waitForDocumentsLoading();
    return this.documents.filter(test);
  }

  /** Adds a record, or merges it into the cached one. Resolves to false when the device hasn't stored it. */
  async mutate(record: T, key = this.defaultIdKey, store = true): Promise<boolean> {
    await this.waitForDocumentsLoading();
    this.put(record, key);
    return store && this.write();
  }

  /** Adds or merges several records like `mutate`, with one write for all. */
  async mutateMany(records: T[], key = this.defaultIdKey): Promise<boolean> {
    await this.waitForDocumentsLoading();
    for (const record of records.slice(-this.limit)) this.put(record, key);
    return this.write();
  }

  /** Changes a cached record. Does nothing when there is none with this id. */
  async change(id: unknown, changed: (record: T) => T): Promise<void> {
    const record = await this.get(id);
    if (record) await this.mutate(changed(record));
  }

  /** Replaces all cached records by these. */
  async replaceAll(records: T[]): Promise<boolean> {
    await this.waitForDocumentsLoading();
    this.documents = records;
    return this.write();
  }

  /** Deletes a cached record. Resolves to false when there is no such record. */
  async delete(id: unknown, key = this.defaultIdKey): Promise<boolean> {
    await this.waitForDocumentsLoading();
    const found = this.find(id, key);
    if (!found) return false;
    this.documents = this.documents.filter((record) => record !== found);
    await this.write();
    return true;
  }

  /** Deletes several cached records like `delete`, with one write for all. */
  async deleteMany(ids: unknown[], key = this.defaultIdKey): Promise<void> {
    await this.waitForDocumentsLoading();
    const gone = new Set(ids);
    const kept = this.documents.filter((record) => !gone.has(valueOf(record, key)));
    if (kept.length === this.documents.length) return;
    this.documents = kept;
    await this.write();
  }

  /** Resolves when the cached records of the signed-in user have been read. */
  async waitForDocumentsLoading(): Promise<void> {
    const owner = currentOwner(this.http);
    if (owner !== this.owner) {
      this.start(owner);
      this.loading = readUserList<T>(this.store, this.http, this.type, this.key).then(
        (documents) => {
          if (this.owner !== owner) return; // the user has left meanwhile
          this.documents = documents;
          this.loaded.set(true);
        },
      );
    }
    await this.loading;
  }

  private get key(): string {
    return `${this.type}Documents`;
  }

  private start(owner: string): void {
    this.owner = owner;
    this.documents = [];
    this.loaded.set(false);
  }

  private find(id: unknown, key: string): T | undefined {
    return this.documents.find((record) => valueOf(record, key) === id);
  }

  private put(record: T, key: string): void {
    if (isMissing(record, this.defaultIdKey)) {
      console.warn("Document don't have default key value", record);
    }
    const known = this.find(valueOf(record, key), key);
    if (known && !isMissing(known, this.defaultIdKey)) copy(record, known);
    else if (this.documents.push(record) > this.limit) this.documents.shift();
  }

  private write(): Promise<boolean> {
    return writeUserList(this.store, this.http, this.documents, this.type, this.key);
  }

  // Part of the service's interface, not used by the app's screens.

  readonly isDocumentsLoaded = this.loaded.asReadonly();

  new(): { localId: number } {
    return { localId: Date.now() };
  }

  setDefaultIdKey(name: string): void {
    this.defaultIdKey = name;
  }

  async getBy(test: (record: T) => boolean): Promise<T | undefined> {
    await this.waitForDocumentsLoading();
    return this.documents.find(test);
  }
}

const valueOf = (record: object, key: string) => (record as Record<string, unknown>)[key];
const isMissing = (record: object, key: string) => (valueOf(record, key) ?? '') === '';
