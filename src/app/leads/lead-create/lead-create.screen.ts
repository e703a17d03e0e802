import { Component, DestroyRef, inject, signal, viewChild } from '@angular/core';
import { Router } from '@angular/router';
import { TranslateService } from '@ngx-translate/core';
import { UiService } from '../../core/ui/ui.service';
import { CreationDraftsService } from '../creation-drafts.service';
import { CoreLeadCreateComponent } from '../lead-form/lead-form.component';
import type { LeadFormRecord } from '../lead-form.model';
import { LeadMenuService } from '../lead-menu.service';
import { LeadService } from '../lead.service';

/** A new lead, for the client that `client_id` names or one that the user chooses. */
@Component({
  selector: 'lead-create',
  imports: [CoreLeadCreateComponent],
  template: `@if (draft() !== undefined) {
    <core-lead-create [lead]="draft()" (wSubmit)="create($event)" />
  }`,
})
export class LeadCreateComponent {
  private readonly leads = inject(LeadService);
  private readonly menu = inject(LeadMenuService);
  private readonly drafts = inject(CreationDraftsService);
  private readonly destroyRef = inject(DestroyRef);
  private readonly form = viewChild(CoreLeadCreateComponent);

  /** What was typed before the user looked at a PDF; null for a new lead. */
  protected readonly draft = signal<LeadFormRecord | null | undefined>(undefined);

  constructor() {
    inject(UiService).pageTitle.set(inject(TranslateService).instant('s.newLead'));
    const { currentNavigation, lastSuccessfulNavigation } = inject(Router);
    // a screen in a frame that is drawn anew comes when its navigation has ended
    const navigation = currentNavigation() ?? lastSuccessfulNavigation();
    if (navigation?.trigger === 'popstate') void this.restore();
    else {
      this.draft.set(null);
      this.drafts.remove('leadCreation');
    }
  }

  protected async create(lead: LeadFormRecord): Promise<void> {
    const id = await this.leads.create(lead);
    if (!id) this.form()?.clearSubmition();
    // who has gone on to another screen stays there
    else if (!this.destroyRef.destroyed) void this.menu.openNewLead(id);
  }

  private async restore(): Promise<void> {
    this.draft.set(await this.drafts.read<LeadFormRecord>('leadCreation'));
    this.drafts.remove('leadCreation');
  }
}
