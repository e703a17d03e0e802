import { Component, input } from '@angular/core';
import { ClientNotesComponent } from '../../../messaging/notes/client-notes.component';
import type { ClientModel } from '../../../company/models/client.model';
import type { LeadModel } from '../../../company/models/lead.model';

/** The notes of a project, and those of its client that are about no project. */
@Component({
  selector: 'app-client-project-note',
  imports: [ClientNotesComponent],
  template: `<client-notes [clientId]="client()._id" [leadId]="lead()._id" [clientOnly]="false" />`,
})
export class ClientProjectNoteComponent {
  readonly client = input.required<ClientModel>();
  readonly lead = input.required<LeadModel>();
}
