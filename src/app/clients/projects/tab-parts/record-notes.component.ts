/*
 * Shows up to three notes of an estimate, and no card at all if there is none to show. Each note
 * is bound as HTML and passes a pipe first: cleanHtml for the client's text, editFont for those of
 * crew and office.
 */
import { Component, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { CleanHtmlPipe } from '../../../core/ui/clean-html.pipe';
import { EditFontPipe } from '../../../formengine/controls/textarea/edit-font.pipe';
import type { EstimateModel } from '../../../company/models/estimate.model';

/** The notes of an estimate, in a card of their own. */
@Component({
  selector: 'record-notes',
  imports: [CleanHtmlPipe, EditFontPipe, TranslatePipe],
  template: `
    @let notes = estimate();
    @let ofClient = withClient() && notes.estimateClientNotes;
    @if (ofClient || notes.crewNotes || notes.officeNotes) {
      <section class="card card-in">
        @if (ofClient) {
          <div>
            <span class="muted">{{ 'e.notesFromClientInline' | translate }}</span>&ngsp;
            <bdi [innerHTML]="ofClient | cleanHtml"></bdi>
          </div>
        }
        @if (notes.crewNotes) {
          <div>
            <span class="muted">{{ 'e.crewNotes' | translate }}</span>&ngsp;
            <bdi [innerHTML]="notes.crewNotes | editFont"></bdi>
          </div>
        }
        @if (notes.officeNotes) {
          <div>
            <span class="muted">{{ 'e.officeNotes' | translate }}</span>&ngsp;
            <bdi [innerHTML]="notes.officeNotes | editFont"></bdi>
          </div>
        }
      </section>
    }
  `,
})
export class RecordNotesComponent {
  /**
   * An empty text counts as no note. Client notes alone don't bring up the card unless withClient
   * is set, as the same condition decides about the card and about their row.
   */
  readonly estimate = input.required<EstimateModel>();
  /** Whether the client's notes from the portal are shown too. */
  readonly withClient = input(false);
}
