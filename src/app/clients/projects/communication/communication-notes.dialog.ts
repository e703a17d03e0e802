/*
 * Shows the notes about a project and sends a new one through `ChangesService`. The text lives in
 * a signal that is also registered with `keepInput`, together with the flag that marks a note as
 * being sent. A successful or queued note calls the opener's callback and closes the dialog; a
 * failed one leaves it open.
 */
import { Component, inject, input, signal, ViewEncapsulation } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { injectIsWanted } from '../../../core/modal/open-dialog';
import { typedHtml } from '../../../core/text';
import { AvatarComponent } from '../../../core/ui/avatar.component';
import { CleanHtmlPipe } from '../../../core/ui/clean-html.pipe';
import { WTextareaComponent } from '../../../formengine/controls/textarea/wtextarea.component';
import { ChangesService } from '../../../offline/changes.service';
import { DateFormatPipe } from '../../../company/format/date-format.pipe';
import type { NoteModel } from '../../../company/models/note.model';
import { UserService } from '../../../signin/user.service';
import { inSignals, keepInput } from '../../../formengine/kept-input.effect';

/** The dialog with the notes on what was said with the client about a project, and a field for a new one. */
@Component({
  selector: 'app-communication-notes',
  imports: [AvatarComponent, CleanHtmlPipe, DateFormatPipe, TranslatePipe, WTextareaComponent],
  templateUrl: './communication-notes.dialog.html',
  styleUrl: './communication-notes.dialog.css',
  encapsulation: ViewEncapsulation.None,
})
export class CommunicationNotesModalComponent {
  private readonly changes = inject(ChangesService);
  private readonly isWanted = injectIsWanted();
  protected readonly users = inject(UserService);

  readonly clientId = input.required<number>();
  readonly leadId = input.required<number>();
  /** The notes, the newest first. */
  readonly notes = input<NoteModel[]>([]);
  /** Called once the server has the new note, or the note is queued. */
  readonly onNoteCreated = input<() => unknown>();
  readonly close = input.required<() => void>();

  protected readonly note = signal('');
  protected readonly isNoteCreating = signal(false);

  constructor() {
    keepInput({
      // A function, because required inputs can't be read yet while the constructor runs. The
      // lead's id in the name keeps the texts of different projects apart.
      name: () => `communication ${this.leadId()}`,
      ...inSignals({ note: this.note }),
      isSending: this.isNoteCreating,
    });
  }

  protected async submit(): Promise<void> {
    // A second tap while the first note is still on its way would add the note twice.
    if (this.isNoteCreating()) return;
    this.isNoteCreating.set(true);
    const note = {
      client_id: this.clientId(),
      description: typedHtml(this.note()),
      lead_id: this.leadId(),
      log_name: 'client_info',
    };
    const { changes, isWanted } = this;
    const path = '/clientsNotes/addNote';
    const outcome = await changes.send(path, note, undefined, undefined, { isWanted });
    // Reset before the outcome is looked at, so that the user can submit again after a failure.
    this.isNoteCreating.set(false);
    // The dialog stays open with the text still in `note`.
    if (outcome === 'failed') return;
    // The callback is optional and runs before the dialog closes. Its result isn't awaited, so a
    // slow reload by the opener doesn't hold the dialog open.
    this.onNoteCreated()?.();
    this.close()();
  }
}
