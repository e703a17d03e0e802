import { DestroyRef, inject, Service, signal } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { BehaviorSubject, debounceTime, distinctUntilChanged, tap } from 'rxjs';
import { NETWORK, NetworkStatus } from './platform/network';

/** A connection that comes and goes within this time counts as unchanged. */
const SETTLE_TIME = 500;

/** Whether the device is connected. */
@Service()
export class NetworkService {
  private readonly network = inject(NETWORK);
  private readonly connected = new BehaviorSubject(navigator.onLine);
  private readonly settled = signal(navigator.onLine);

  readonly isOnline$ = this.connected.pipe(
    distinctUntilChanged(),
    debounceTime(SETTLE_TIME),
    distinctUntilChanged(),
    // each listener has a timer of its own: whoever hears it first must not read the old `isOnline`
    tap((online) => this.settled.set(online)),
  );
  readonly isOnline = this.settled.asReadonly();

  constructor() {
    this.isOnline$.pipe(takeUntilDestroyed()).subscribe();
    inject(DestroyRef).onDestroy(
      this.network.onChange((status) => this.handleStatusChange(status)),
    );
  }

  /** Asks the platform, and takes its answer over. */
  async status(): Promise<NetworkStatus> {
    const status = await this.network.status();
    this.connected.next(status.connected);
    return status;
  }

  handleStatusChange({ connected }: NetworkStatus): void {
    document.body.classList.toggle('qvn-offline', !connected);
    this.connected.next(connected);
  }
}
