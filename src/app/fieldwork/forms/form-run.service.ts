import { inject, Service } from '@angular/core';
import { NavigationEnd, Router } from '@angular/router';
import { filter, firstValueFrom, map, startWith } from 'rxjs';
import type { FormDescriptor } from '../../../../server/fieldwork/records';
import { DataStoreService } from '../../core/data-store.service';
import { formUrl } from './company-forms';

/** Storage key for the URL to which a form returns. Write it before you open a form. */
export const NAVIGATED_FROM = 'navigatedFrom';

interface Run {
  /** The remaining forms; the first one is open. */
  forms: FormDescriptor[];
  end: (isDone: boolean) => void;
}

/** Leads the user through all forms that are due, one after another. */
@Service()
export class FormRunService {
  private readonly router = inject(Router);
  private readonly store = inject(DataStoreService);
  private run?: Run;
  private last: Promise<unknown> = Promise.resolve();

  /**
   * Opens these forms in turn, after those that are open already. Returns true once all are done, false if the user has
   * gone elsewhere.
   */
  async fill(forms: FormDescriptor[]): Promise<boolean> {
    if (!forms.length) return true;
    const filling = this.last.then(async () => {
      await this.untilFree(forms);
      return this.begin(forms);
    });
    this.last = filling;
    return filling;
  }

  /** Waits until no form is open, such as one that the app's last run has left open. One of `forms` may be. */
  async untilFree(forms: FormDescriptor[] = []): Promise<void> {
    const isFree = () =>
      !this.router.url.startsWith('/form/') ||
      forms.some((form) => formUrl(form) === this.router.url);
    await firstValueFrom(
      this.router.events.pipe(
        filter((event) => event instanceof NavigationEnd),
        map(() => true),
        startWith(!this.router.currentNavigation()),
        filter((isSettled) => isSettled && isFree()),
      ),
    );
  }

  private async begin(forms: FormDescriptor[]): Promise<boolean> {
    const { url } = this.router;
    const isInForm = url.startsWith('/form/'); // the app has started there
    if (!isInForm) await this.store.setJson(NAVIGATED_FROM, url);
    return new Promise((end) => {
      const run = (this.run = { forms, end });
      if (url !== formUrl(forms[0])) void this.open(run, isInForm);
    });
  }

  /** Opens the next form after one was sent, queued or skipped. After the last, it calls `leave`. */
  async goOn(formId: string, leave: () => Promise<unknown>): Promise<void> {
    const { run } = this;
    if (run?.forms[0].form_id !== formId) return void (await leave());
    run.forms = run.forms.slice(1);
    if (run.forms.length) return this.open(run, true);
    this.run = undefined;
    await leave();
    run.end(true);
  }

  /** Ends the series of forms, because the user has left it. */
  abandon(): void {
    const { run } = this;
    this.run = undefined;
    run?.end(false);
  }

  private async open(run: Run, replaceUrl: boolean): Promise<void> {
    const isOpen = await this.router
      .navigateByUrl(formUrl(run.forms[0]), { replaceUrl })
      .catch(() => false); // the shell reports a screen that can't be loaded
    if (!isOpen && this.run === run) this.abandon();
  }
}
