/*
 * Shows one date picker in several modes: as a button, a field, a link, a range, a set of days and
 * a disabled field. The class holds no state, so a picked date goes only to the report list and
 * isn't bound back.
 */
import { Component } from '@angular/core';
import { DatePickerComponent } from '../app/formengine/controls/date/date-picker.component';
import { ReportsComponent } from './reports.component';

/**
 * The due date starts within its limits, 14 March between 10 March and 20 April. The range reports
 * its two ends through separate outputs, hence the separate names `from` and `to`.
 */
@Component({
  selector: 'bench-dates',
  imports: [DatePickerComponent, ReportsComponent],
  template: `<div class="sub">
      <date-picker type="button" dateType="dayMonth" (dateChange)="reports.add('day', $event)" />
    </div>
    <div class="scroll-box">
      <div class="pad">
        <date-picker
          label="Due"
          date="2025-03-14"
          disableUnder="2025-03-10"
          disableAfter="2025-04-20"
          [required]="true"
          (dateChange)="reports.add('due', $event)"
        />
        <date-picker
          label="Created"
          dateFrom="2025-03-18"
          dateTo="2025-03-22"
          [isRange]="true"
          [isAllowEmptyDate]="true"
          [isClearable]="true"
          (dateFromChange)="reports.add('from', $event)"
          (dateToChange)="reports.add('to', $event)"
        />
        <date-picker
          label="Copy crew"
          [isMultiple]="true"
          [isAllowEmptyDate]="true"
          [isClearable]="true"
          (selectedDatesChange)="reports.add('copy', $event)"
        />
        <date-picker label="Locked" date="2025-03-14" [disabled]="true" />
        <p>Invoiced <date-picker type="link" date="2025-03-14" /></p>
        <bench-reports #reports />
      </div>
    </div>`,
})
export default class DatesScreen {}
