import { isRecord } from '../../core/records';

/** Whether the calendar is synchronised; "pending" while this isn't known. */
export type SyncStatus = 'true' | 'false' | 'pending';

/** Reads the status from the server's reply, or from the stored value. */
export function syncStatusOf(value?: unknown): SyncStatus {
  if (value === undefined || value === null) return 'pending';
  if (!isRecord(value)) return value === 'true' || value === 'pending' ? value : 'false';
  if (!('google_synchronisation' in value)) return 'pending';
  return value['google_synchronisation'] === 1 ? 'true' : 'false';
}
