import type { DataStoreService } from '../../core/data-store.service';
import { OfflineRequest, projectHold } from './offline-request';
import { isTemporaryName } from './temporary-ids';

/**
 * Storage keys that are needed only until the server has a request. A key that is the name of a record, such as
 * "lead_1709629200000", belongs to a cache, which removes it itself.
 */
const holdsOf = (request: OfflineRequest): string[] =>
  [
    ...(request.nextToSync?.clearOptions?.holds ?? []),
    ...[projectHold(request)?.key ?? []].flat(),
  ].filter((key) => !isTemporaryName(key));

/** Removes what was stored for requests that leave the queue, unless one that still waits needs it. */
export async function clearAfterSync(
  store: DataStoreService,
  gone: OfflineRequest[],
  waiting: OfflineRequest[],
): Promise<void> {
  const needed = new Set(waiting.flatMap(holdsOf));
  await store.removeMany(gone.flatMap(holdsOf).filter((key) => !needed.has(key)));
}
