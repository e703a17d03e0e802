import type { DataStoreService } from '../core/data-store.service';
import { OfflineRequest, projectHold } from './offline-request';
import { isTemporaryName } from './temporary-ids';

/** The store keys of what the device keeps only until the server has a request. The copies of its records have owners. */
const holdsOf = (request: OfflineRequest): string[] =>
  [
    ...(request.nextToSync?.clearOptions?.holds ?? []),
    ...[projectHold(request)?.key ?? []].flat(),
  ].filter((key) => !isTemporaryName(key));

/** Removes the holds of requests that leave the queue, unless one that still waits needs them. */
export async function clearAfterSync(
  store: DataStoreService,
  gone: OfflineRequest[],
  waiting: OfflineRequest[],
): Promise<void> {
  const needed = new Set(waiting.flatMap(holdsOf));
  await store.removeMany(gone.flatMap(holdsOf).filter((key) => !needed.has(key)));
}
