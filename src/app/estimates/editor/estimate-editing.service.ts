import { inject, Service } from '@angular/core';
import { NavigationEnd, Router } from '@angular/router';
import { filter } from 'rxjs';
import { areIdsEqual } from '../../core/records';
import { EstimateService } from '../estimate.service';
import type { WorkingEstimate } from '../working-estimate.model';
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

  /** `estimate`: for a late answer, whose estimate may no longer be the open one. */
  change(fields: EditorFields, estimate = this.estimates.estimate()): void {
    if (!estimate) return;
    Object.assign(estimate, fields);
    this.estimates.redraw();
    void this.estimates.setDraftField(draftFieldsOf(fields), estimate);
  }

  /** Takes over the lead's new contact, who gets the estimate from now on. */
  setContact(estimate: WorkingEstimate, id: number): void {
    const contact = estimate.client.contacts?.find(({ _id }) => areIdsEqual(_id, id));
    Object.assign(estimate.lead, { projectContactId: id, projectContact: contact });
    estimate.client.primaryContact = contact;
    const { email, phone } = contact ?? {};
    this.change({ ...(email && { emails: [email] }), ...(phone && { phones: [phone] }) }, estimate);
  }
}
