/*
 * Shows a crew's notes in text areas and hands each edit to the schedule service as it is typed.
 * What the fields display is the team's text overlaid with the one being edited, from focus until
 * blur.
 */
import { Component, computed, inject, input, signal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { WTextareaComponent } from '../../../formengine/controls/textarea/wtextarea.component';
import type { TeamModel } from '../../../company/models/schedule.model';
import { TeamNotes, ScheduleService } from '../schedule.service';

/** Edits the two notes of a crew on one day. */
@Component({
  selector: 'team-notes',
  imports: [TranslatePipe, WTextareaComponent],
  template: `
    @for (field of fields; track field.name) {
      <wtextarea
        [id]="field.id + team()._id"
        [label]="field.label | translate"
        [placeholder]="'c.typeHere' | translate"
        [rows]="2"
        [disabled]="!!team().isClosed"
        [set]="notes()[field.name]"
        (focusin)="keep(field.name)"
        (wChangeTextarea)="write(field.name, $event)"
        (wBlur)="release(field.name)"
      />
    }
  `,
})
export class TeamNotesComponent {
  private readonly schedule = inject(ScheduleService);

  readonly team = input.required<TeamModel>();

  protected readonly fields = [
    { name: 'note', id: 'teamNote', label: 'c.teamNote' },
    { name: 'hiddenNote', id: 'hiddenTeamNote', label: 'c.hiddenTeamNote' },
  ] as const;
  /** The text that the user is editing. Colleagues' changes to it show once the user has left the field. */
  private readonly kept = signal<Partial<TeamNotes>>({});
  protected readonly notes = computed((): TeamNotes => {
    const { note, hiddenNote } = this.team();
    // The kept text is spread last, so it wins over the team's.
    return { note: note ?? '', hiddenNote: hiddenNote ?? '', ...this.kept() };
  });

  protected keep(name: keyof TeamNotes): void {
    // Freezes the text on focus, before anything is typed. This replaces the whole record, so one
    // field at most is kept.
    this.kept.set({ [name]: this.notes()[name] });
  }

  protected write(name: keyof TeamNotes, text: string): void {
    // Has to be read before the kept text is set, or it would already contain the edit. Typing "b"
    // after "a" passes "ab" with "a" as seen.
    const seen = this.notes();
    this.kept.set({ [name]: text });
    this.schedule.changeTeamNotes(this.team(), { ...seen, [name]: text }, seen);
  }

  protected release(name: keyof TeamNotes): void {
    // Drops this field alone, so a late blur doesn't discard the text of a field that has since
    // gained focus.
    this.kept.update(({ [name]: _, ...others }) => others);
  }
}
