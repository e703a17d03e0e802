import { computed, DestroyRef, inject, Service, signal } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { BehaviorSubject, combineLatest, debounceTime, distinctUntilChanged, map, tap } from 'rxjs';
import { NETWORK, NetworkStatus } from './platform/network';
import { ServerProbeService } from './server-probe.service';

/** Milliseconds for which a change of the connection must last before it counts, for the whole app. */
const SETTLE_TIME = 500;

/** Knows whether the app is online: the device is connected, and the company's server answers. */
@Service()
export class NetworkService {
  private readonly network = inject(NETWORK);
  private readonly probe = inject(ServerProbeService);
  private readonly connected = new BehaviorSubject(navigator.onLine);
  private readonly settled = signal(navigator.onLine);
  private readonly silent = signal(false);

  private readonly settled$ = this.connected.pipe(
    distinctUntilChanged(),
    debounceTime(SETTLE_TIME),
    // each listener has a timer of its own: whoever hears it first must not read the old `isOnline`
    tap((connected) => this.settled.set(connected)),
  );
  readonly isOnline$ = combineLatest([this.settled$, this.probe.isSilent$]).pipe(
    map(([connected, silent]) => connected && !silent),
    distinctUntilChanged(),
  );
  readonly isOnline = computed(() => this.settled() && !this.silent());
  /** Whether the device has a connection, even if the server doesn't answer. */
  readonly isConnected = this.settled.asReadonly();

  constructor() {
    this.probe.isSilent$.pipe(takeUntilDestroyed()).subscribe((silent) => {
      if (silent === this.silent()) return;
      this.silent.set(silent);
      this.markPage();
    });
    this.settled$.pipe(takeUntilDestroyed()).subscribe();
    inject(DestroyRef).onDestroy(
      this.network.onChange((status) => this.handleStatusChange(status)),
    );
  }

  handleStatusChange({ connected }: NetworkStatus): void {
    this.setConnected(connected);
    this.markPage();
  }

  private setConnected(connected: boolean): void {
    this.connected.next(connected);
    this.probe.setConnected(connected);
  }

  private markPage(): void {
    document.body.classList.toggle('qvn-offline', !this.connected.value || this.silent());
  }

  // Part of the service's interface, not used by the app's screens.

  /** Reads the connection's state from the platform, and updates the signals with it. */
  async status(): Promise<NetworkStatus> {
    const status = await this.network.status();
    this.setConnected(status.connected);
    return status;
  }
}
