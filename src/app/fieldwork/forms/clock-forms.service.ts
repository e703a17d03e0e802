import { inject, Service } from '@angular/core';
import { Router } from '@angular/router';
import { DataStoreService } from '../../core/data-store.service';
import type { ClockKind } from './company-forms';
import { FormRunService } from './form-run.service';
import { FormsService } from './forms.service';

/**
 * Under these keys lies the time of the tap while the user fills the forms of a clock-in or a clock-out: a phone may end the
 * app meanwhile.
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
   * True once all of them are filled, queued or passed over, and at once when none is owed; false when the user has left
   * them, and then nobody is clocked in or out.
   */
  async fill(kind: ClockKind, time: string): Promise<boolean> {
    await this.forms.load();
    const owed = await this.forms.clockForms(kind);
    if (owed.length) await this.store.set(BEGUN[kind], time);
    return this.runs.fill(owed);
  }

  /** The user has clocked in or out, and owes the next ones. */
  async renew(): Promise<void> {
    await this.forms.forgetClockForms();
  }

  /** Nothing is left to be taken up. */
  async end(): Promise<void> {
    await this.store.removeMany(Object.values(BEGUN));
  }

  /** What the last run of the app has left half-way: in its forms, which are open again, or behind them. */
  async begun(): Promise<{ kind: ClockKind; time?: string } | undefined> {
    for (const kind of ['in', 'out'] as const) {
      const kept = await this.store.get(BEGUN[kind]);
      if (!kept) continue;
      const time = kept === 'true' ? undefined : kept; // an earlier version has kept no time
      await this.forms.load();
      const isInForms = this.router.url.startsWith(`/form/tracker/${kind}/`);
      if (isInForms || !(await this.forms.clockForms(kind)).length) return { kind, time };
    }
    return undefined;
  }
}
