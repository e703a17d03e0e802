import { inject, Service } from '@angular/core';
import { NavigationEnd, Router } from '@angular/router';
import { filter } from 'rxjs';
import { EstimateService } from '../estimate.service';
import type { WorkingEstimate } from '../working-estimate.model';
import { draftFieldsOf, EditorFields } from './draft-fields';

/** Milliseconds without a keystroke after which a text goes to the server's draft. */
const PAUSE = 500;

/** The screens between which an estimate stays open: the editor, its lines, its scheme, and a document to look at. */
const EDITING = /^\/((estimator|fieldworker)\/(estimate\/create|service)\b|pdf\b)/;

/** Takes the changes that the user makes on the editor's page, and holds the estimate open until they leave it. */
@Service()
export class EstimateEditing {
  private readonly estimates = inject(EstimateService);

  /** How far the page was scrolled when the user left it for a line. */
  scrollTop = 0;

  private waiting?: {
    estimate: WorkingEstimate;
    fields: EditorFields;
    timer: ReturnType<typeof setTimeout>;
  };

  constructor() {
    inject(Router)
      .events.pipe(filter((event) => event instanceof NavigationEnd))
      .subscribe(({ urlAfterRedirects }) => {
        if (EDITING.test(urlAfterRedirects)) return;
        this.scrollTop = 0;
        if (this.estimates.estimate()) this.estimates.close();
      });
  }

  /** The estimate has the changes at once. `isTyped`: its draft gets them when the user pauses. */
  change(fields: EditorFields, isTyped = false): void {
    const estimate = this.estimates.estimate();
    if (!estimate) return;
    Object.assign(estimate, fields);
    for (const field of Object.keys(fields) as (keyof EditorFields)[]) {
      this.estimates.changedFields.add(field);
    }
    this.estimates.redraw();
    if (this.waiting && this.waiting.estimate !== estimate) void this.flush();
    clearTimeout(this.waiting?.timer);
    const timer = setTimeout(() => void this.flush(), PAUSE);
    this.waiting = { estimate, fields: { ...this.waiting?.fields, ...fields }, timer };
    if (!isTyped) void this.flush();
  }

  /** Sends what waits for a pause. */
  async flush(): Promise<void> {
    const { waiting } = this;
    if (!waiting) return;
    this.waiting = undefined;
    clearTimeout(waiting.timer);
    await this.estimates.setDraftField(draftFieldsOf(waiting.fields));
  }
}
