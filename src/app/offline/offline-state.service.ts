import { inject, Injector, Service, signal } from '@angular/core';
import { CoreService } from '../core/core.service';
import { DataStoreService } from '../core/data-store.service';
import { HttpService } from '../core/http.service';
import type { SyncStep } from './offline-request';
import type { OfflineWorkService } from './offline-work.service';

/** Builds chains of requests that need one another's server ids. */
export interface ChainBuilder {
  /** The step of the request that is about to be queued under this id; nothing when it belongs to no chain. */
  takeStep(id: number): SyncStep | undefined | Promise<SyncStep | undefined>;
}

/** What the offline services share while the app runs. */
@Service()
export class OfflineStateService {
  private readonly http = inject(HttpService);
  private readonly injector = inject(Injector);

  private readonly connected = signal(true);
  readonly online = this.connected.asReadonly();
  private named = '';
  /** Keys of what the device keeps only until the server has the queued work. */
  readonly holdsToCleanAfterSuccessSync = new Set<string>();
  nextToSyncService?: ChainBuilder;
  /** Another number after each sign-out. */
  session = 0;

  constructor() {
    const core = inject(CoreService);
    core.on('logout').subscribe(() => this.forget());
    core.on<boolean>('online').subscribe((online) => {
      this.connected.set(online);
      void this.sendHeldCalls();
    });
    inject(DataStoreService).dbReady$.subscribe((ready) => ready && this.sendHeldCalls());
  }

  /** What only works with stored requests. Fetched as soon as somebody is signed in, as offline it can't be. */
  async work(): Promise<OfflineWorkService> {
    return this.injector.get((await import('./offline-work.service')).OfflineWorkService);
  }

  /** The first part of the address of the company's server. */
  get companyName(): string {
    return this.named || nameIn(this.http.url);
  }

  /** Says it before anybody is signed in; it doesn't change while somebody is. */
  setCompany(nameOrAddress: string): void {
    if (!this.http.header('authorization')) this.named = nameIn(nameOrAddress);
  }

  private async sendHeldCalls(): Promise<void> {
    if (!this.online() || !this.http.header('authorization')) return;
    try {
      await (await this.work()).calls.send();
    } catch (error) {
      console.error(error); // they wait for the next time
    }
  }

  private forget(): void {
    this.session++;
    this.named = '';
    this.holdsToCleanAfterSuccessSync.clear();
  }
}

const nameIn = (address: string) =>
  address
    .replace(/^.*?\/\//, '')
    .split(/[./]/)[0]
    .toLowerCase();
