import { inject, Service } from '@angular/core';
import { DataStoreService } from '../../core/data-store.service';
import { HttpService } from '../../core/http.service';
import { currentOwner } from '../../offline/cache/own-records';
import { WaitingWorkService } from '../../offline/queue/waiting-work.service';
import type { ClockKind } from '../forms/company-forms';

/** A tap on "Clock in" or "Clock out", at a time "YYYY-MM-DDTHH:mm:ss" in the company's time zone. */
export interface ClockTap {
  kind: ClockKind;
  time: string;
}

const KEYS: Record<ClockKind, string> = { in: 'start_tracker', out: 'stop_tracker' };

/**
 * Stores a tap on "Clock in" or "Clock out" until it is sent, queued or given up: a phone may end the app while a slow
 * line is asked which forms are due, or while the user fills them.
 */
@Service()
export class ClockTapsService {
  private readonly http = inject(HttpService);
  private readonly store = inject(DataStoreService);
  private readonly work = inject(WaitingWorkService);

  /** Stores a tap, and resolves to the function that forgets it. */
  async begin({ kind, time }: ClockTap): Promise<() => Promise<void>> {
    const owner = currentOwner(this.http);
    const key = keyOf(kind, owner);
    await this.store.set(key, time);
    const end = await this.work.firstTries.begin(key);
    return async () => {
      // when the session has ended meanwhile, the tap waits for its user's next sign-in
      if (owner === currentOwner(this.http)) await this.store.remove(key);
      await end();
    };
  }

  /** The tap during which the app or the session has ended, unless another tab is busy with it. */
  async interrupted(): Promise<ClockTap | undefined> {
    const owner = currentOwner(this.http);
    const busy = await this.work.firstTries.marks();
    for (const kind of ['in', 'out'] as const) {
      const time = await this.store.get(keyOf(kind, owner));
      if (time && !busy.includes(keyOf(kind, owner))) return { kind, time };
    }
    return undefined;
  }
}

const keyOf = (kind: ClockKind, owner: string) => `${KEYS[kind]} ${owner}`;
