/*
 * Draws a week as an hour scale and a button for each day. The days and today's running time come
 * in separately, and columns merges them before the template shows them. A click only passes the
 * day to TrackerService; the highlighted column follows that service's selectedDay signal, so the
 * chart keeps no selection of its own.
 */
import { Component, computed, inject, input, ViewEncapsulation } from '@angular/core';
import { percentageOfDay, secondsOf, TrackerDay } from '../../fieldwork/tracker/tracker.model';
import { TrackerService } from '../../fieldwork/tracker/tracker.service';
import { DateFormatPipe } from '../../company/format/date-format.pipe';

/**
 * A chart of a week's working time, with a column for each day. Today's time is passed in minutes, so that the chart
 * isn't redrawn every second.
 */
@Component({
  selector: 'app-tracker-chart',
  imports: [DateFormatPipe],
  host: { class: 'hours' },
  template: `<ul class="hours-scale" aria-hidden="true">
      @for (line of scale; track line) {
        <li>{{ line }}</li>
      }
    </ul>
    @for (day of columns(); track $index) {
      @let isSelected = day.fullDate === selectedDay();
      <button
        type="button"
        class="hours-day"
        [class._active]="day.isToday || isSelected"
        [style.grid-column]="$index + 2"
        [attr.aria-pressed]="isSelected"
        [attr.aria-current]="day.isToday ? 'date' : null"
        (click)="markAsSelected(day)"
      >
        <span class="hours-name">
          <span>{{ day.name }}</span>
          <span class="num">{{ day.fullDate | dateFormat: 'dayMonth' }}</span>
        </span>
        <span
          class="hours-bar"
          [class._short]="day.percentage < 15"
          [style.--part.%]="day.percentage"
        >
          <span class="num">{{ day.workTime }}</span>
        </span>
      </button>
    }`,
  styleUrl: './tracker-chart.component.css',
  encapsulation: ViewEncapsulation.None,
})
export class TrackerChartComponent {
  private readonly tracker = inject(TrackerService);

  /**
   * The position in the list decides the grid column: the first day goes to column 2, next to the
   * scale.
   */
  readonly days = input.required<TrackerDay[]>();
  /** Today's working time, "hh:mm". */
  readonly todayTracked = input.required<string>();

  protected readonly scale = ['0h', '4h', '8h', '12h', '16h', '20h'];
  protected readonly selectedDay = this.tracker.selectedDay;
  /**
   * Runs again when the days or today's time change.
   */
  protected readonly columns = computed(() => {
    const workTime = this.todayTracked();
    const today = { workTime, percentage: percentageOfDay(secondsOf(workTime)) };
    // Today's values are spread last and so replace those in the list. The result is a copy, which
    // leaves the input unchanged; the other days stay the same objects.
    return this.days().map((day) => (day.isToday ? { ...day, ...today } : day));
  });

  protected markAsSelected(day: TrackerDay): void {
    this.tracker.getDayDetails(day);
  }
}
