import { isRecord } from '../../core/records';

/** "pending" while nobody knows. */
export type SyncStatus = 'true' | 'false' | 'pending';

/** The status in the server's reply, or in what the device has kept. */
export function syncStatusOf(value?: unknown): SyncStatus {
  if (value === undefined || value === null) return 'pending';
  if (!isRecord(value)) return value === 'true' || value === 'pending' ? value : 'false';
  if (!('google_synchronisation' in value)) return 'pending';
  return value['google_synchronisation'] === 1 ? 'true' : 'false';
}
