import { inject, Service } from '@angular/core';
import { Router } from '@angular/router';
import type { FormDescriptor } from '../../../../server/fieldwork/records';
import { DataStoreService } from '../../core/data-store.service';
import { formUrl } from './company-forms';

/** Address of the screen to which a form returns. Whoever opens a form writes it. */
export const NAVIGATED_FROM = 'navigatedFrom';

interface Run {
  /** Those still to come, the open one first. */
  forms: FormDescriptor[];
  end: (isDone: boolean) => void;
}

/** Leads the user through the forms that they owe, one after another. */
@Service()
export class FormRunService {
  private readonly router = inject(Router);
  private readonly store = inject(DataStoreService);
  private run?: Run;

  /** True once none of them is left, false when the user has gone elsewhere. */
  async fill(forms: FormDescriptor[]): Promise<boolean> {
    if (!forms.length) return true; // others may be open, such as those of a clock-in
    this.abandon();
    const { url } = this.router;
    const isInForm = url.startsWith('/form/'); // the app has started there
    if (!isInForm) await this.store.setJson(NAVIGATED_FROM, url);
    return new Promise((end) => {
      const run = (this.run = { forms, end });
      if (url !== formUrl(forms[0])) void this.open(run, isInForm);
    });
  }

  /** After a form was sent, queued or passed over: opens the next one, or lets the page leave. */
  async goOn(formId: string, leave: () => Promise<unknown>): Promise<void> {
    const { run } = this;
    if (run?.forms[0].form_id !== formId) return void (await leave());
    run.forms = run.forms.slice(1);
    if (run.forms.length) return this.open(run, true);
    this.run = undefined;
    await leave();
    run.end(true);
  }

  /** The user has left the forms half-way. */
  abandon(): void {
    const { run } = this;
    this.run = undefined;
    run?.end(false);
  }

  private async open(run: Run, replaceUrl: boolean): Promise<void> {
    const isOpen = await this.router
      .navigateByUrl(formUrl(run.forms[0]), { replaceUrl })
      .catch(() => false); // the frame tells of a screen that can't be had
    if (!isOpen && this.run === run) this.abandon();
  }
}
