import { DestroyRef, inject, Service } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { BehaviorSubject, debounceTime, distinctUntilChanged } from 'rxjs';
import { NETWORK, NetworkStatus } from './platform/network';

/** A connection that comes and goes within this time counts as unchanged. */
const SETTLE_TIME = 500;

/** Whether the device is connected. */
@Service()
export class NetworkService {
  private readonly network = inject(NETWORK);
  private readonly connected = new BehaviorSubject(navigator.onLine);

  readonly isOnline$ = this.connected.pipe(
    distinctUntilChanged(),
    debounceTime(SETTLE_TIME),
    distinctUntilChanged(),
  );
  readonly isOnline = toSignal(this.isOnline$, { initialValue: navigator.onLine });

  constructor() {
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
