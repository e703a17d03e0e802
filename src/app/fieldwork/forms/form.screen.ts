/*
 * Turns the URL's path, query and route data into one visit, and hands it to the component that
 * fills the form. While the screen exists, the app's frame is hidden. When it is destroyed, the
 * frame returns, a running series of forms ends, and the stored return URL is removed.
 */
import { Component, computed, DestroyRef, inject } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { ActivatedRoute } from '@angular/router';
import { DataStoreService } from '../../core/data-store.service';
import { UxService } from '../../company/ux.service';
import type { FormVisit, JobFormKind } from './company-forms';
import { FormFillComponent } from './form-fill.component';
import { FormRunService, NAVIGATED_FROM } from './form-run.service';

/** Shows the form that the URL names, full-screen without the app's menus. */
@Component({
  selector: 'app-form',
  imports: [FormFillComponent],
  template: `
    @for (visit of visits(); track visit) {
      <form-fill [visit]="visit" [previous]="previous" />
    }
  `,
})
export class FormPageComponent {
  private readonly route = inject(ActivatedRoute);
  private readonly ux = inject(UxService);
  /**
   * The route's observables emit on subscription, so `requireSync` gives signals that have a value
   * from the start.
   */
  private readonly path = toSignal(this.route.paramMap, { requireSync: true });
  private readonly query = toSignal(this.route.queryParamMap, { requireSync: true });
  private readonly data = toSignal(this.route.data, { requireSync: true });

  /** A list with the one form to show, so that each form gets a new component and late answers can't reach the next. */
  protected readonly visits = computed<FormVisit[]>(() => {
    const id = this.path().get('id') ?? '';
    const submissionId = this.query().get('form') ?? '';
    // A missing parameter gives `Number(null)`, which is 0, and so becomes undefined; `refused=17`
    // gives 17.
    const refusedAt = Number(this.query().get('refused')) || undefined;
    const jobForm = this.data()['jobForm'] as JobFormKind | undefined;
    // The route's data decides what `id` means: a form's id without `jobForm`, a job's id with it.
    if (!jobForm) return [{ formId: id, submissionId, refusedAt }];
    const clientId = Number(this.path().get('client_id'));
    return [{ formId: '', jobForm, jobId: Number(id), clientId, submissionId, refusedAt }];
  });

  protected readonly previous = this.ux.previousUrl();

  constructor() {
    this.ux.hideFrame(true);
    const runs = inject(FormRunService);
    const store = inject(DataStoreService);
    inject(DestroyRef).onDestroy(() => {
      this.ux.hideFrame(false);
      // After the last form, `goOn` has cleared the series before it leaves, so this does nothing
      // then. Leaving half-way ends the series with false.
      runs.abandon();
      void store.remove(NAVIGATED_FROM);
    });
  }
}
