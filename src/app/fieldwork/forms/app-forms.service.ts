import { effect, inject, Service, untracked } from '@angular/core';
import { DateTz } from '../../core/dates';
import { injectLazy } from '../../core/inject-lazy';
import { untilNothingIsOpen } from '../../core/platform/close-on-back';
import { ConfigService } from '../../company/config.service';
import { UserService } from '../../signin/user.service';
import { FormRunService } from './form-run.service';
import { FormsService } from './forms.service';

/** Asks the user for the company's forms that are due whenever the app starts, or a user signs in. */
@Service()
export class AppFormsService {
  private readonly company = inject(ConfigService);
  private readonly forms = inject(FormsService);
  private readonly runs = inject(FormRunService);
  private readonly users = inject(UserService);
  private readonly events = injectLazy(
    async () => (await import('../events.service')).EventsService,
  );

  constructor() {
    effect(() => {
      if (!this.forms.isUsed()) return;
      untracked(() => {
        void this.ask();
        this.loadJobs().catch(console.error);
      });
    });
  }

  private async ask(): Promise<void> {
    await this.forms.load();
    // a form that the last run of the app has left open comes first, and may be one of these
    await this.runs.untilFree();
    const due = this.forms.isUsed() ? await this.forms.appForms() : [];
    await untilNothingIsOpen(); // the user may be signing out
    if (this.forms.isUsed()) await this.runs.fill(due);
  }

  /** Loads today's jobs, as only their list says which forms a job needs, and a job may be started from any screen. */
  private async loadJobs(): Promise<void> {
    if (!this.users.user().isFieldworker) return;
    const today = DateTz.getDateInTz(this.company.timezone());
    await (await this.events()).loadMany(today, today);
  }
}
