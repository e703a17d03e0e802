import { firstValueFrom, from, timeout } from 'rxjs';

/** Milliseconds. */
const LONGEST_DOWNLOAD = 30_000;

/** A download that hangs counts as failed. */
export function withTimeLimit<T>(download: Promise<T>, limit = LONGEST_DOWNLOAD): Promise<T> {
  return firstValueFrom(from(download).pipe(timeout(limit)));
}
