import { inject } from '@angular/core';
import { ConfigService } from '../company/config.service';
import { CoreService } from '../core/core.service';
import { DataStoreService } from '../core/data-store.service';
import { createMutex } from '../core/mutex';
import { APP_LIFE } from '../core/platform/app-life';
import { deepEqual } from '../core/records';
import type { Entry } from './queue/waiting-work';
import { WaitingWorkService } from './queue/waiting-work.service';

/**
 * Notes on changes that wait for the network, about which the user is asked once the server has them. They are kept on the device,
 * as the app may end until then.
 */
export class AfterSending<T extends object> {
  private readonly config = inject(ConfigService);
  private readonly store = inject(DataStoreService);
  private readonly work = inject(WaitingWorkService);
  private readonly turn = createMutex();

  /**
   * `key`: the storage key of the notes. `isOf`: whether a waiting call is the change that is noted. `ask`: asks the user; false if
   * the server doesn't answer now.
   */
  constructor(
    private readonly key: string,
    private readonly isOf: (entry: Entry, noted: T) => boolean,
    private readonly ask: (noted: T) => Promise<boolean>,
  ) {
    inject(CoreService)
      .on('sync')
      .subscribe(() => void this.follow());
    // the network may have come back while the phone was in a pocket
    inject(APP_LIFE).onActive((isActive) => isActive && void this.follow());
  }

  note(noted: T): Promise<boolean> {
    return this.change((all) => [...all, noted]);
  }

  /** Notes a change if it still waits. */
  async noteIfWaiting(noted: T): Promise<void> {
    const { entries } = await this.work.readToShow();
    if (entries.some((entry) => this.isOf(entry, noted))) await this.note(noted);
  }

  /** Asks about the changes that have been sent. */
  async follow(): Promise<void> {
    // nobody would see the question in the background
    const canAsk = () => this.config.online() && !document.hidden;
    if (!canAsk() || !(await this.all()).length) return;
    await this.turn(`${this.key}_asked`, async () => {
      for (const sent of canAsk() ? await this.sent() : []) {
        // the app may end before the answer, and asks again when it starts
        if (await this.ask(sent))
          await this.change((all) => all.filter((one) => !deepEqual(one, sent)));
      }
    });
  }

  private async all(): Promise<T[]> {
    return (await this.store.getJsonAsync<T[]>(this.key)) ?? [];
  }

  private async sent(): Promise<T[]> {
    const { entries } = await this.work.readToShow();
    return (await this.all()).filter((noted) => !entries.some((entry) => this.isOf(entry, noted)));
  }

  private change(change: (all: T[]) => T[]): Promise<boolean> {
    return this.turn(this.key, async () => this.store.setJson(this.key, change(await this.all())));
  }
}
