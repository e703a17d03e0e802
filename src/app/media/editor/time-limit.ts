import { firstValueFrom, from, timeout } from 'rxjs';

/** Milliseconds after which a download times out. */
const LONGEST_DOWNLOAD = 30_000;

/** Makes a download fail when it takes too long. */
export function withTimeLimit<T>(download: Promise<T>, limit = LONGEST_DOWNLOAD): Promise<T> {
  return firstValueFrom(from(download).pipe(timeout(limit)));
}
