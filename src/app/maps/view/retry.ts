import { fromEvent, interval, merge, type Observable } from 'rxjs';

/** When to ask again for what a map could not load: when the network is back, and now and then on a poor one. */
export const timesToRetry = (): Observable<unknown> =>
  merge(fromEvent(window, 'online'), interval(15_000));
