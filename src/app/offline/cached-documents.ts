import { signal } from '@angular/core';
import type { DataStoreService } from '../core/data-store.service';
import type { HttpService } from '../core/http.service';
import { mergeDocuments, MergeMode } from './merge-documents';
import { currentOwner, readUserList, writeUserList } from './own-records';

/** A service's records in memory and on the device, for the signed-in user only. */
export class CachedDocuments<T extends object> {
  private readonly cache = signal<{ owner: string; list: T[] }>({ owner: '', list: [] });
  /** For whom the device's copy has been brought back. */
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
    if (mode === 'replace') this.restoredFor = currentOwner(this.http); // the device's copy has had its day
    this.list = mergeDocuments(this.list, list, mode);
    return this.save();
  }

  /** False when the device didn't keep them. */
  async save(): Promise<boolean> {
    await this.restore();
    return writeUserList(this.store, this.http, this.list, this.key());
  }

  /** Brings the device's copy back, updated by what has been loaded since. */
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
