import { signal } from '@angular/core';
import type { DataStoreService } from '../../core/data-store.service';
import type { HttpService } from '../../core/http.service';
import { mergeDocuments, MergeMode } from './merge-documents';
import { currentOwner, readUserList, writeUserList } from './own-records';

/** Cache of a service's records, in memory and on the device, for the signed-in user only. */
export class CachedDocuments<T extends object> {
  private readonly cache = signal<{ owner: string; list: T[] }>({ owner: '', list: [] });
  /** Owner whose cached records have been read from the device. */
  private restoredFor = '';

  constructor(
    private readonly http: HttpService,
    private readonly store: DataStoreService,
    private readonly key: () => string,
  ) {}

  get list(): T[] {
    const { owner, list } = this.cache();
    return owner === currentOwner(this.http) ? list : [];
  }

  set list(list: T[]) {
    this.cache.set({ owner: currentOwner(this.http), list });
  }

  merge(list: T[], mode: MergeMode = 'append'): Promise<boolean> {
    if (mode === 'replace') this.restoredFor = currentOwner(this.http); // what the device has cached is outdated
    this.list = mergeDocuments(this.list, list, mode);
    return this.save();
  }

  /** Stores the cached records on the device. Resolves to false when that fails. */
  async save(): Promise<boolean> {
    await this.restore();
    return writeUserList(this.store, this.http, this.list, this.key());
  }

  /** Reads the cached records from the device, and merges what has been loaded since into them. */
  async restore(): Promise<T[]> {
    const owner = currentOwner(this.http);
    if (this.restoredFor !== owner) {
      const stored = await readUserList<T>(this.store, this.http, this.key());
      if (this.restoredFor !== owner && currentOwner(this.http) === owner) {
        this.restoredFor = owner;
        this.list = mergeDocuments(stored, this.list, 'append');
      }
    }
    return this.list;
  }

  forget(): void {
    this.list = [];
    this.restoredFor = '';
  }
}
