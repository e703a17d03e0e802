import type { DataStoreService } from '../core/data-store.service';
import { OfflineRequest, projectHold } from './offline-request';
import { idOf, isTemporaryName, kindOf, namesMadeBy } from './temporary-ids';

/** The store keys of what the device keeps only until the server has a request. */
const holdsOf = (request: OfflineRequest): string[] => [
  ...(request.nextToSync?.clearOptions?.holds ?? []),
  ...namesMadeBy(request),
  ...[projectHold(request)?.key ?? []].flat(),
];

/** Removes the holds of requests that leave the queue, unless one that still waits needs them. */
export async function clearAfterSync(
  store: DataStoreService,
  gone: OfflineRequest[],
  waiting: OfflineRequest[],
): Promise<void> {
  const needed = new Set(waiting.flatMap(holdsOf));
  const keys = new Set(gone.flatMap(holdsOf).filter((key) => !needed.has(key)));
  const records = [...keys].filter(isTemporaryName);
  // A client's copy is the only one whose key isn't the record's name.
  const details = records.filter((name) => kindOf(name) === 'client').map(idOf);
  await store.removeMany([...keys, ...details.map((id) => `client_details${id}`)]);

  for (const kind of new Set(records.map(kindOf))) {
    const ids = await store.getJsonAsync<unknown[]>(`${kind}_ids`);
    if (!Array.isArray(ids)) continue;
    const kept = ids.filter((id) => !keys.has(`${kind}_${id}`));
    await store.setJson(`${kind}_ids`, kept);
  }
}
