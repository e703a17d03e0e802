import type { DataStoreService } from '../../core/data-store.service';

/** Stores a list of the company's, for use without network. A device without room goes on without it. */
export function keepCached(store: DataStoreService, key: string, value: unknown): void {
  void store.setJson(key, value, undefined, (error) =>
    console.error('Save to local Store fail with error: ', (error as Error)?.message ?? error),
  );
}
