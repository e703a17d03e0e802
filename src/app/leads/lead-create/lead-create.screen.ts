import { Component, DestroyRef, inject, viewChild } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { FrameService } from '../../core/frame.service';
import { CoreLeadCreateComponent } from '../lead-form/core-lead-create.component';
import type { LeadFormRecord } from '../lead-form.model';
import { LeadMenuService } from '../lead-menu.service';
import { LeadService } from '../lead.service';

/** The screen for a new lead, for the client that `client_id` names or one that the user chooses. */
@Component({
  selector: 'lead-create',
  imports: [CoreLeadCreateComponent],
  template: `<core-lead-create (wSubmit)="create($event)" />`,
})
export class LeadCreateComponent {
  private readonly leads = inject(LeadService);
  private readonly menu = inject(LeadMenuService);
  private readonly destroyRef = inject(DestroyRef);
  private readonly form = viewChild.required(CoreLeadCreateComponent);

  constructor() {
    inject(FrameService).pageTitle.set(inject(TranslateService).instant('s.newLead'));
  }

  protected async create(lead: LeadFormRecord): Promise<void> {
    const form = this.form();
    const id = await this.leads.create(lead);
    if (!id) return form.clearSubmition();
    form.finish();
    // who has gone on to another screen stays there
    if (!this.destroyRef.destroyed) void this.menu.openNewLead(id);
  }
}
