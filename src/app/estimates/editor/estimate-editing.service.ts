import { inject, Service } from '@angular/core';
import { NavigationEnd, Router } from '@angular/router';
import { filter } from 'rxjs';
import { EstimateService } from '../estimate.service';
import { draftFieldsOf, EditorFields } from './draft-fields';

/** The screens between which an estimate stays open: the editor, its lines, its scheme, and a document to look at. */
const EDITING = /^\/((estimator|fieldworker)\/(estimate\/create|service)|pdf)\b/;

/** Takes what the user changes on the editor's page, and keeps the estimate open until they have left it. */
@Service()
export class EstimateEditing {
  private readonly estimates = inject(EstimateService);

  /** How far the page was scrolled when the user left it for a line. */
  scrollTop = 0;

  constructor() {
    inject(Router)
      .events.pipe(filter((event) => event instanceof NavigationEnd))
      .subscribe(({ urlAfterRedirects }) => {
        if (!EDITING.test(urlAfterRedirects) && this.estimates.estimate()) this.estimates.close();
      });
  }

  change(fields: EditorFields): void {
    const estimate = this.estimates.estimate();
    if (!estimate) return;
    Object.assign(estimate, fields);
    this.estimates.redraw();
    void this.estimates.setDraftField(draftFieldsOf(fields));
  }
}
