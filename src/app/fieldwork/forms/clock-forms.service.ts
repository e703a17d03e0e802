import { inject, Service } from '@angular/core';
import type { ClockKind } from './company-forms';
import { FormRunService } from './form-run.service';
import { FormsService } from './forms.service';

/** The forms that the company asks for before a user clocks in or out. */
@Service()
export class ClockFormsService {
  private readonly forms = inject(FormsService);
  private readonly runs = inject(FormRunService);

  /**
   * True once all of them are filled, queued or passed over, and at once when none is owed; false when the user has left
   * them, and then nobody is clocked in or out.
   */
  async fill(kind: ClockKind): Promise<boolean> {
    await this.forms.load();
    return this.runs.fill(await this.forms.clockForms(kind));
  }

  /** The user has clocked in or out, and owes the next ones. */
  async renew(): Promise<void> {
    await this.forms.forgetClockForms();
  }
}
