import { Component, inject, input, linkedSignal, signal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { injectIsWanted } from '../core/modal/open-dialog';
import { WTextareaComponent } from '../formengine/controls/textarea/wtextarea.component';
import type { WorkorderModel } from '../company/models/workorder.model';
import { WorkorderService } from './workorder.service';
import { inSignals, keepInput } from '../formengine/kept-input.effect';

/** Edits the notes of a work order for the crew and for the office. */
@Component({
  selector: 'app-edit-notes',
  imports: [TranslatePipe, WTextareaComponent],
  templateUrl: './edit-notes.dialog.html',
})
export class EditNotesComponent {
  private readonly isWanted = injectIsWanted();
  private readonly workorders = inject(WorkorderService);

  readonly workorderId = input.required<number>();
  readonly crewNotes = input<WorkorderModel['crewNotes']>();
  readonly officeNotes = input<WorkorderModel['officeNotes']>();
  /** Whether the office's notes are shown, which crews may not see. */
  readonly showOfficeNotes = input(true);
  readonly onChange = input<(crewNotes: string, officeNotes: string) => unknown>();
  /**
   * Called when nothing was saved. Resolves to the id of the project's present work order, if it is known: a colleague may
   * have deleted this one and made another, which gets the notes at the next try.
   */
  readonly onRefused = input<() => Promise<number | undefined>>();
  readonly close = input.required<() => void>();

  private readonly presentId = linkedSignal(() => this.workorderId());

  protected readonly crew = linkedSignal(() => this.crewNotes() ?? '');
  protected readonly office = linkedSignal(() => this.officeNotes() ?? '');
  protected readonly isSaving = signal(false);
  private readonly kept = keepInput({
    name: () => `workorderNotes ${this.workorderId()}`,
    ...inSignals({ crew: this.crew, office: this.office }),
    seen: () => ({ crewNotes: this.crewNotes(), officeNotes: this.officeNotes() }),
    isSending: this.isSaving,
  });

  protected async save(): Promise<void> {
    if (this.isSaving()) return;
    this.isSaving.set(true);
    const [crewNotes, officeNotes] = [this.crew(), this.office()];
    const notes = this.showOfficeNotes() ? { crewNotes, officeNotes } : { crewNotes };
    const before = this.kept.seen<Partial<WorkorderModel>>();
    const { isWanted, workorders } = this;
    const saved = await workorders.updateNote(this.presentId(), notes, before, undefined, isWanted);
    this.isSaving.set(false);
    if (!saved) {
      const id = await this.onRefused()?.();
      if (id) this.presentId.set(id);
      return;
    }
    this.close()();
    this.onChange()?.(saved.crewNotes ?? crewNotes, saved.officeNotes ?? officeNotes);
  }
}
