/*
 * Draws a date picker over the field's stored value. Data goes in a circle: the setting or the
 * user's choice is written to the submission, `days` turns what is stored there into a list for
 * the picker, and an effect writes that list back where the two differ.
 */
import { Component, computed, effect, inject, untracked } from '@angular/core';
import { DateTz } from '../../core/dates';
import { ConfigService } from '../../company/config.service';
import { Day } from '../../core/calendar';
import { DatePickerComponent } from '../controls/date/date-picker.component';
import { FaultComponent } from '../fault.component';
import { ControlKind } from './control-kind';

/**
 * A missing value gives an empty list, a bare day a list with that day, and empty entries are
 * dropped.
 */
const listed = (days?: Day[] | Day | null) => [days ?? []].flat().filter(Boolean);

/**
 * Picks a day, stored as a list with one element. The setting `selectedDates` replaces it whenever it changes; without
 * a value, it is today.
 */
@Component({
  selector: 'form-date',
  imports: [DatePickerComponent, FaultComponent],
  template: `<div class="form-label">
    <date-picker
      #control
      [id]="'formDatepicker_' + key()"
      [label]="label()"
      [required]="isRequired()"
      [disabled]="isDisabled()"
      [invalid]="isAtFault()"
      [selectedDates]="days()"
      (selectedDatesChange)="choose($event)"
    />
    <app-fault [text]="faultText()" />
  </div>`,
})
export class DateField extends ControlKind {
  private readonly timezone = inject(ConfigService).timezone;

  protected readonly days = computed(() => listed(this.stored()));

  constructor() {
    super();
    const given = computed(() => this.setting<Day[]>('selectedDates'));
    effect(() => {
      const days = given();
      // Untracked, so that nothing read while writing can run this effect again and put the
      // setting back over the user's choice.
      if (days) untracked(() => this.write(listed(days)));
    });
    // what the field shows is what the form sends
    effect(() => {
      const days = this.days().length ? this.days() : [DateTz.getDateInTz(this.timezone())];
      // As strings, a bare day and a list of just that day are equal, so neither is rewritten, and
      // the effect comes to rest after its own write.
      if (String(days) !== String(this.stored())) this.write(days);
    });
  }

  protected choose(days: Day[]): void {
    this.write(days);
    if (!this.call('onChange', days)) this.context().wChange();
  }
}
