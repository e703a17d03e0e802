import { inject, Service } from '@angular/core';
import { Router } from '@angular/router';
import { DataStoreService } from '../../core/data-store.service';
import type { ClockKind } from './company-forms';
import { FormRunService } from './form-run.service';
import { FormsService } from './forms.service';

/**
 * Storage keys for the time at which the user tapped to clock in or out. They are set while the user fills the forms
 * for it, as a phone may end the app meanwhile.
 */
const BEGUN: Record<ClockKind, string> = { in: 'start_tracker', out: 'stop_tracker' };

/** The forms that the company asks for before a user clocks in or out. */
@Service()
export class ClockFormsService {
  private readonly forms = inject(FormsService);
  private readonly router = inject(Router);
  private readonly runs = inject(FormRunService);
  private readonly store = inject(DataStoreService);

  /**
   * Opens the forms that are due before clocking in or out. Returns true once all are filled, queued or skipped, or if
   * none is due; false if the user has left them, and then the clock doesn't change.
   */
  async fill(kind: ClockKind, time: string): Promise<boolean> {
    await this.forms.load();
    const owed = await this.forms.clockForms(kind);
    if (owed.length) await this.store.set(BEGUN[kind], time);
    return this.runs.fill(owed);
  }

  /** Makes all clock forms due again, after the user has clocked in or out. */
  async renew(): Promise<void> {
    await this.forms.forgetClockForms();
  }

  /** Forgets the clock-in or clock-out that was under way. */
  async end(): Promise<void> {
    await this.store.removeMany(Object.values(BEGUN));
  }

  /** The clock-in or clock-out that the app's last run didn't finish: its forms are open again, or were all filled. */
  async begun(): Promise<{ kind: ClockKind; time?: string } | undefined> {
    for (const kind of ['in', 'out'] as const) {
      const kept = await this.store.get(BEGUN[kind]);
      if (!kept) continue;
      const time = kept === 'true' ? undefined : kept; // an earlier version of the app stored no time
      await this.forms.load();
      const isInForms = this.router.url.startsWith(`/form/tracker/${kind}/`);
      if (isInForms || !(await this.forms.clockForms(kind)).length) return { kind, time };
    }
    return undefined;
  }
}
