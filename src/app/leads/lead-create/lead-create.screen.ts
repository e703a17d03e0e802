import { Component, DestroyRef, inject, signal, viewChild } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { whenChosenAgain } from '../../core/chosen-again';
import { FrameService } from '../../core/frame.service';
import { CoreLeadCreateComponent } from '../lead-form/core-lead-create.component';
import type { LeadFormRecord } from '../lead-form.model';
import { LeadMenuService } from '../lead-menu.service';
import { LeadService } from '../lead.service';

/** The screen for a new lead, for the client that `client_id` names or one that the user chooses. */
@Component({
  selector: 'lead-create',
  imports: [CoreLeadCreateComponent],
  template: `@for (visit of [visit()]; track visit) {
    <core-lead-create (wSubmit)="create($event)" />
  }`,
})
export class LeadCreateComponent {
  private readonly leads = inject(LeadService);
  private readonly menu = inject(LeadMenuService);
  private readonly destroyRef = inject(DestroyRef);
  private readonly form = viewChild.required(CoreLeadCreateComponent);

  /** Identifies the form. It is replaced when the user begins the next lead while this one is still being sent. */
  protected readonly visit = signal({});
  private readonly untilSent = whenChosenAgain(() => this.visit.set({}));

  constructor() {
    inject(FrameService).pageTitle.set(inject(TranslateService).instant('s.newLead'));
  }

  protected async create(lead: LeadFormRecord): Promise<void> {
    const [form, visit] = [this.form(), this.visit()];
    const id = await this.untilSent(this.leads.create(lead));
    if (!id) return form.clearSubmition();
    form.finish();
    // who has gone on to another screen, or to the next lead, stays there
    if (!this.destroyRef.destroyed && visit === this.visit()) void this.menu.openNewLead(id);
  }
}
