import { inject, Service } from '@angular/core';
import { NavigationEnd, Router } from '@angular/router';
import { TranslateService } from '@ngx-translate/core';
import { filter } from 'rxjs';
import { AlertService } from '../../core/alert/alert.service';
import { checkBeforeLeaving } from '../../core/leaving';
import { reportBegunWork } from '../../core/unsaved';
import { EstimateChanges } from '../drafts/estimate-changes.service';
import { EstimateService } from '../estimate.service';
import type { ContactModel } from '../../company/models/contact.model';
import type { WorkingEstimate } from '../working-estimate.model';
import { draftFieldsOf, EditorFields } from '../drafts/draft-fields';

/** The addresses between which an estimate stays open: the editor, its lines, its scheme, and a document to look at. */
const EDITING = /^\/((estimator|fieldworker)\/(estimate\/create|service)|pdf)\b/;

/** Applies what the user changes on the editor's page, and closes the estimate once they have left it. */
@Service()
export class EstimateEditing {
  private readonly alert = inject(AlertService);
  private readonly changes = inject(EstimateChanges);
  private readonly estimates = inject(EstimateService);
  private readonly translate = inject(TranslateService);

  /** How far the page was scrolled when the user left it for a line. */
  scrollTop = 0;

  constructor() {
    inject(Router)
      .events.pipe(filter((event) => event instanceof NavigationEnd))
      .subscribe(({ urlAfterRedirects }) => {
        const estimate = this.estimates.estimate();
        if (EDITING.test(urlAfterRedirects) || !estimate) return;
        void this.changes.forget(estimate);
        this.estimates.close();
      });
    checkBeforeLeaving((url) => EDITING.test(url) || this.mayClose());
    reportBegunWork(() => this.hasChanges());
  }

  private hasChanges(): boolean {
    const estimate = this.estimates.estimate();
    return !!estimate && this.changes.hasChanges(estimate);
  }

  /** Asks before the user leaves a saved estimate with changes, as these would be lost. A new one stays as a draft. */
  private mayClose(): boolean | Promise<boolean> {
    if (!this.hasChanges()) return true;
    return this.alert.confirm(this.translate.instant('x.leaveWithoutSaving'));
  }

  /** Changes fields of the open estimate. A late answer gives its own `estimate`, as another may be open by then. */
  change(fields: EditorFields, estimate = this.estimates.estimate()): void {
    if (!estimate) return;
    Object.assign(estimate, fields);
    this.estimates.redraw();
    void this.estimates.setDraftField(draftFieldsOf(fields), estimate);
  }

  /** Sets the lead's new contact, who gets the estimate from now on. */
  setContact(estimate: WorkingEstimate, id: number, contact: Partial<ContactModel>): void {
    Object.assign(estimate.lead, { projectContactId: id, projectContact: contact });
    estimate.client.primaryContact = contact;
    const { email, phone } = contact;
    this.change({ ...(email && { emails: [email] }), ...(phone && { phones: [phone] }) }, estimate);
  }
}
