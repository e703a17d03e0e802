import type { DataStoreService } from '../../core/data-store.service';

/** Keeps a list of the company's for the time without network. A device that has no room goes on without it. */
export function keepCopy(store: DataStoreService, key: string, value: unknown): void {
  void store.setJson(key, value, undefined, (error) =>
    console.error('Save to local Store fail with error: ', (error as Error)?.message ?? error),
  );
}
