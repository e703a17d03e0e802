import { inject, Service } from '@angular/core';
import type { FormDescriptor } from '../../../../server/fieldwork/records';
import { briefly } from '../../core/briefly';
import type { ClockKind } from './company-forms';
import { FormRunService } from './form-run.service';
import { FormsService } from './forms.service';

/** The forms that the company asks for before a user clocks in or out. */
@Service()
export class ClockFormsService {
  private readonly forms = inject(FormsService);
  private readonly runs = inject(FormRunService);

  /** The forms that are due before clocking in or out. */
  async due(kind: ClockKind): Promise<FormDescriptor[]> {
    const loading = this.forms.load();
    await (this.forms.config() ? briefly(loading) : loading);
    return this.forms.clockForms(kind);
  }

  /**
   * Opens the forms that are due. Returns true once all are filled, queued or skipped, or if none is due; false if the user
   * has left them, and then the clock doesn't change.
   */
  fill(forms: FormDescriptor[]): Promise<boolean> {
    return this.runs.fill(forms);
  }

  /** Makes all clock forms due again, after the user has clocked in or out. */
  async renew(): Promise<void> {
    await this.forms.forgetClockForms();
  }
}
