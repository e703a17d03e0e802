import { inject, Service } from '@angular/core';
import { Autosave } from '../../../offline/input/autosave.store';
import { KeptInputService } from '../../../offline/input/kept-input.service';
import type { WorkorderNotes } from '../../shared-notes.service';
import { WorkorderService } from '../../workorder.service';

interface KeptNotes {
  notes: WorkorderNotes;
  /** The notes before the user typed. */
  before: WorkorderNotes;
}

interface TypedNotes extends KeptNotes {
  /** The work order's id. */
  id: number;
}

/** Name under which the device keeps the typed notes of a work order. */
const formOf = (id: number | string) => `appointmentNotes ${id}`;

/** Saves the notes of work orders that the user types while they plan a crew's day. */
@Service()
export class AppointmentNotesService {
  private readonly input = inject(KeptInputService);
  private readonly workorders = inject(WorkorderService);

  private readonly autosave = new Autosave<TypedNotes>({
    name: 'appointmentNotes',
    keyOf: ({ id }) => String(id),
    join: (earlier, later) => ({
      id: later.id,
      notes: { ...earlier.notes, ...later.notes },
      before: { ...later.before, ...earlier.before },
    }),
    save: (typed, { queued, refused }) => this.send(typed, queued, refused),
    keep: (id, typed) => {
      const { notes, before } = typed ?? {};
      return typed ? this.input.keep(formOf(id), { notes, before }) : this.input.drop(formOf(id));
    },
  });

  /** Changes some notes of a work order. `before` are the same notes as the user saw them. */
  change(id: number, notes: WorkorderNotes, before: WorkorderNotes): void {
    this.autosave.change({ id, notes, before });
  }

  /** The notes that were typed and aren't saved yet, or couldn't be. They are sent again when the user pauses. */
  async resume(id: number): Promise<WorkorderNotes> {
    const typed = this.autosave.typed(String(id)) ?? (await this.input.read<KeptNotes>(formOf(id)));
    if (typed) this.change(id, typed.notes, typed.before);
    return typed?.notes ?? {};
  }

  /** Saves what is typed, and tries again what was refused, because the user leaves the screen. */
  saveNow(): void {
    for (const { value } of this.autosave.unsaved()) void this.autosave.saveNow(String(value.id));
  }

  /** Saves what is typed, and waits for the answers, before something that needs the notes on the server. */
  settle(): Promise<unknown> {
    return this.autosave.settle();
  }

  private async send(
    typed: TypedNotes,
    onStored: () => void,
    keepTexts: (typed: TypedNotes) => void,
  ): Promise<void> {
    const { id, notes, before } = typed;
    if (await this.workorders.updateNote(id, notes, before, onStored)) return;
    // a note that the user has typed on since is on its way already
    const later = this.autosave.sending(String(id)).filter((one) => one !== typed);
    const left = Object.entries(notes).filter(([name]) => !later.some((one) => name in one.notes));
    if (left.length) keepTexts({ ...typed, notes: Object.fromEntries(left) });
  }
}
