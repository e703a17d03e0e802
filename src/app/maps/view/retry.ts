import { fromEvent, interval, merge, type Observable } from 'rxjs';

/**
 * Emits when a map should retry what it couldn't load: when the network is back, and every 15 seconds for a poor
 * connection.
 */
export const timesToRetry = (): Observable<unknown> =>
  merge(fromEvent(window, 'online'), interval(15_000));
