/*
 * Draws a date picker whose days come from a preset or, without one, from the submission. An
 * effect writes the days shown back to the submission, and a choice by the user drops the preset
 * before it is stored. The picker's focus is handed to the component's model, so that code outside
 * can call it.
 */
import {
  Component,
  computed,
  effect,
  inject,
  linkedSignal,
  OnInit,
  viewChild,
} from '@angular/core';
import { DateTz } from '../../core/dates';
import { ConfigService } from '../../signin/config.service';
import { Day } from '../controls/date/calendar';
import { DatePickerComponent } from '../controls/date/date-picker.component';
import { ControlKind } from './control-kind';

/** A day, as a list of one. A form that has none takes today. */
@Component({
  selector: 'form-date',
  imports: [DatePickerComponent],
  template: `<div class="form-label">
    <date-picker
      [id]="'formDatepicker_' + key()"
      [label]="label()"
      [required]="isRequired()"
      [disabled]="isDisabled()"
      [selectedDates]="days()"
      (selectedDatesChange)="choose($event)"
    />
    @if (faultText(); as fault) {
      <span class="fault" role="alert">{{ fault }}</span>
    }
  </div>`,
})
export class DateField extends ControlKind implements OnInit {
  private readonly picker = viewChild.required(DatePickerComponent);
  private readonly timezone = inject(ConfigService).timezone;

  private readonly given = computed(() => this.setting<Day[]>('selectedDates'));
  /** The setting counts until the user has chosen. */
  private readonly preset = linkedSignal(this.given);
  /**
   * A preset goes before the stored value. Either may be a bare day or a list; both end as a flat
   * list without empty entries.
   */
  protected readonly days = computed(() =>
    [this.preset() ?? this.stored<Day[] | Day>() ?? []].flat().filter(Boolean),
  );

  constructor() {
    super();
    // what the field shows is what the form sends
    effect(() => {
      // Today is taken in the configured timezone, which may be another date than on the device.
      const days = this.days().length ? this.days() : [DateTz.getDateInTz(this.timezone())];
      if (String(days) !== String(this.stored())) this.write(days);
    });
  }

  ngOnInit(): void {
    // The picker is looked up only when focus is called, because the view doesn't exist yet at
    // this point.
    this.component().focus = () => this.picker().focus();
  }

  protected choose(days: Day[]): void {
    // With the preset still there, `days` would go on showing it, and the effect would write it
    // over the choice. A later change of the setting fills it again.
    this.preset.set(undefined);
    this.write(days);
    if (!this.call('onChange', days)) this.context().wChange();
  }
}
