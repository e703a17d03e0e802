/*
 * Checks what `AppointmentNotesService` keeps for another try when one of two overlapping saves is
 * refused. The stubbed `updateNote` leaves each request open until the test ends it, so a second
 * save can start before the first is answered.
 */
import { TestBed } from '@angular/core/testing';
import { KeptInputService } from '../../../offline/input/kept-input.service';
import { signedIn, startApp } from '../../../signin/session.testing';
import type { WorkorderNotes } from '../../shared-notes.service';
import { WorkorderService } from '../../workorder.service';
import { AppointmentNotesService } from './appointment-notes.service';

it('of two refused notes, the one that the user has typed on since is left to its later save', async () => {
  vi.useFakeTimers();
  const saves: { notes: WorkorderNotes; end: (saved?: WorkorderNotes) => void }[] = [];
  const updateNote = (_: number, notes: WorkorderNotes) =>
    new Promise((end) => saves.push({ notes, end }));
  let kept: unknown;
  const input = {
    keep: (_: string, typed: unknown) => (kept = typed),
    drop: () => (kept = undefined),
  };
  startApp(signedIn(), [
    { provide: WorkorderService, useValue: { updateNote } },
    { provide: KeptInputService, useValue: input },
  ]);
  const notes = TestBed.inject(AppointmentNotesService);
  notes.change(7, { officeNotes: 'Paid' }, { officeNotes: '' });
  notes.change(7, { crewNotes: 'Dog' }, { crewNotes: '' });
  notes.saveNow();
  notes.change(7, { crewNotes: 'Dog and cat' }, { crewNotes: 'Dog' });
  notes.saveNow();
  expect(saves.map((save) => save.notes)).toEqual([
    { officeNotes: 'Paid', crewNotes: 'Dog' },
    { crewNotes: 'Dog and cat' },
  ]);

  // Ending without a value makes `updateNote` resolve to undefined, which `send` takes as a
  // refusal. The second save is still under way and contains `crewNotes`, so only `officeNotes` is
  // kept for another try.
  saves[0].end();
  await vi.advanceTimersByTimeAsync(0);
  saves[1].end(saves[1].notes);
  await vi.advanceTimersByTimeAsync(0);
  expect(kept).toMatchObject({ notes: { officeNotes: 'Paid' } });
  notes.saveNow();
  // `toEqual` also proves that the older "Dog" isn't sent again over "Dog and cat".
  expect(saves[2].notes).toEqual({ officeNotes: 'Paid' });
  vi.useRealTimers();
});
