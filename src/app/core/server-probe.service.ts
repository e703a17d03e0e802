import { HttpBackend, HttpClient, HttpErrorResponse } from '@angular/common/http';
import { inject, InjectionToken, Service } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import {
  BehaviorSubject,
  catchError,
  defer,
  distinctUntilChanged,
  EMPTY,
  filter,
  firstValueFrom,
  fromEvent,
  map,
  merge,
  mergeMap,
  Observable,
  of,
  repeat,
  Subject,
  switchMap,
  takeWhile,
  tap,
  timeout,
  timer,
} from 'rxjs';
import { CoreService } from './core.service';
import { HttpService } from './http.service';

/** Milliseconds that a probe may take on a usual connection; `LONG_PROBE` is for the slowest. */
const SHORT_PROBE = 5000;
const LONG_PROBE = 20_000;
/** Milliseconds before the next probe of a silent server, doubled each time up to `LONGEST_PAUSE`. */
const FIRST_PAUSE = 2000;
const LONGEST_PAUSE = 15_000;

/**
 * Sends a probe: whether the server at this address answers. A refusal is an answer; a gateway's error or a captive
 * portal's page is none.
 */
export const PROBE = new InjectionToken<(url: string) => Observable<boolean>>('probe', {
  factory() {
    const client = new HttpClient(inject(HttpBackend));
    return (url) =>
      client.get(`${url}/settings/online`, { cache: 'no-store' }).pipe(
        map((reply) => !!reply),
        catchError(({ status }: HttpErrorResponse) => of(status >= 300 && status <= 500)),
      );
  },
});

/** Finds out whether a network that is "online" reaches the company's server. Screens ask `NetworkService`. */
@Service()
export class ServerProbeService {
  private readonly http = inject(HttpService);
  private readonly send = inject(PROBE);

  private readonly silent = new BehaviorSubject(false);
  private readonly woken = new Subject<void>();
  /** Whether the server is silent: a request and a probe have had no answer, and no probe has had one since. */
  readonly isSilent$ = this.silent.pipe(distinctUntilChanged());
  /** Whether work waits for the network. A page in the background sends probes only while this returns true. */
  hasWork = () => false;

  private isConnected = navigator.onLine;
  private checking?: Promise<boolean>;
  private signsOfLife = 0;
  private limit = SHORT_PROBE;

  constructor() {
    merge(
      this.isSilent$.pipe(map(() => FIRST_PAUSE)),
      merge(this.woken, fromEvent(document, 'visibilitychange')).pipe(map(() => 0)),
    )
      .pipe(
        switchMap((pause) => (this.isSilent ? this.probes(pause) : EMPTY)),
        filter(Boolean),
        takeUntilDestroyed(),
      )
      .subscribe(() => this.silent.next(false));
    inject(CoreService)
      .on('logout')
      .pipe(takeUntilDestroyed())
      .subscribe(() => this.silent.next(false));
  }

  get isSilent(): boolean {
    return this.silent.value;
  }

  /**
   * Finds out, after a request without an answer, whether the server is reachable. Simultaneous calls share one probe.
   */
  async check(): Promise<boolean> {
    if (this.isSilent) return false;
    return (this.checking ??= this.decide().finally(() => (this.checking = undefined)));
  }

  /** Probes a silent server now, instead of after the pause. */
  wake(): void {
    this.woken.next();
  }

  /** Notes that bytes have gone to the server or come from it. */
  noteSignOfLife(): void {
    this.signsOfLife++;
  }

  setConnected(isConnected: boolean): void {
    this.isConnected = isConnected;
    this.wake();
  }

  private async decide(): Promise<boolean> {
    const signs = this.signsOfLife;
    // uploads that fill the line may leave no room for the probe
    const probe = this.probe(this.limit, () => this.signsOfLife !== signs);
    const isThere = this.isConnected && (await firstValueFrom(probe, { defaultValue: true }));
    if (!isThere && this.http.header('authorization')) this.silent.next(true);
    return isThere;
  }

  /**
   * Probes the server again and again, without waiting for a probe that hangs. Ends when the device is offline, or when
   * the page is in the background and no work waits.
   */
  private probes(first: number): Observable<boolean> {
    let pause = first;
    return defer(() => timer(pause)).pipe(
      tap(() => (pause = Math.min(2 * pause || FIRST_PAUSE, LONGEST_PAUSE))),
      repeat(),
      takeWhile(() => this.isConnected && (!document.hidden || this.hasWork())),
      mergeMap(() => this.probe(LONG_PROBE, () => false)),
    );
  }

  private probe(limit: number, whenLate: () => boolean): Observable<boolean> {
    const start = performance.now();
    return this.send(this.http.url).pipe(
      tap((isThere) => {
        // a line that is slow but alive must not be taken for dead again and again
        const took = performance.now() - start;
        if (isThere) this.limit = Math.min(Math.max(SHORT_PROBE, 2 * took), LONG_PROBE);
      }),
      timeout({ first: limit, with: () => of(whenLate()) }),
    );
  }
}
