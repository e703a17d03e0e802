/*
 * Draws the events of a day as bars on a line and lets the user move either end of the selected
 * one by pointer or arrow keys. Both ways arrive at a time in minutes since midnight, which `pull`
 * applies to the event and emits through `moved`. The component doesn't change `events` itself:
 * the parent is expected to pass the moved event back, and the bars follow from that. Until then
 * `latest` holds the moved event, so that quick successive inputs build on each other.
 */
import {
  Component,
  computed,
  ElementRef,
  inject,
  input,
  linkedSignal,
  output,
  viewChild,
  ViewEncapsulation,
} from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { ConfigService } from '../../../company/config.service';
import { SCHEDULE_STEP } from '../../../company/configuration.model';
import { DateFormatPipe } from '../../../company/format/date-format.pipe';
import type { ScheduleEventModel } from '../../../company/models/schedule.model';
import { clockAt, clockOf, minutesOf, spanOf } from '../schedule-times';
import { pullSide, Side } from './appointment-plan';

/** Shows a crew's day as a line, with a handle at each end of the selected event. */
@Component({
  selector: 'slider',
  imports: [DateFormatPipe, TranslatePipe],
  template: `
    <div class="slider">
      <span class="num" dir="ltr">{{ steps()[0] | dateFormat: 'time' }}</span>
      <span class="num" dir="ltr">{{ steps()[steps().length - 1] | dateFormat: 'time' }}</span>
      <div #line class="slider-line" [style.--hours]="hours()">
        @for (bar of bars(); track bar.id) {
          <i
            [class._active]="bar.id === selectedEventId()"
            [class._clash]="bar.isClash"
            [style.inset-inline-start.%]="bar.start"
            [style.width.%]="bar.end - bar.start"
            [style.background-color]="bar.colour"
          ></i>
        }
        @if (selectedBar(); as bar) {
          @for (side of sides; track side) {
            <button
              type="button"
              role="slider"
              [id]="side + 'Pin'"
              [style.inset-inline-start.%]="bar[side]"
              [style.--half]="(bar.end - bar.start) / 2"
              [attr.aria-label]="(side === 'start' ? 'c.from' : 'c.to') | translate"
              [attr.aria-valuemin]="minutes().first"
              [attr.aria-valuemax]="minutes().last"
              [attr.aria-valuenow]="bar.span[side]"
              [attr.aria-valuetext]="bar.times[side] | dateFormat: 'time'"
              (pointerdown)="handleMouseDown($event, side)"
              (pointermove)="handleMouseMove($event)"
              (pointerup)="handleMouseUp()"
              (pointercancel)="handleMouseUp()"
              (keydown)="step($event, side)"
            ></button>
          }
        }
      </div>
      @if (selectedBar(); as bar) {
        <p class="slider-times" [style.--start]="bar.start" [style.--end]="bar.end">
          <b class="num" dir="ltr">{{ bar.times.start | dateFormat: 'time' }}</b>
          <b class="num" dir="ltr">{{ bar.times.end | dateFormat: 'time' }}</b>
        </p>
      }
    </div>
  `,
  styleUrl: './slider.component.css',
  encapsulation: ViewEncapsulation.None,
})
export class SliderComponent {
  private readonly config = inject(ConfigService);
  private readonly line = viewChild.required<ElementRef<HTMLElement>>('line');

  readonly events = input.required<ScheduleEventModel[]>();
  readonly selectedEventId = input<ScheduleEventModel['_id']>();
  /** The events that overlap with others. */
  readonly overlapping = input<ScheduleEventModel[]>([]);
  /**
   * Called for each event whenever the bars are computed; it may return undefined, which leaves
   * the bar without a colour of its own.
   */
  readonly colourOf = input.required<(event: ScheduleEventModel) => string | undefined>();
  /** Emits the selected event with its new times. */
  readonly moved = output<ScheduleEventModel>();

  protected readonly sides: Side[] = ['start', 'end'];
  /** The end of the event that is being dragged. */
  private held?: Side;

  protected readonly steps = this.config.timeSteps;
  /**
   * The first and last step bound the day, so `timeSteps` has to be in ascending order and not
   * empty.
   */
  protected readonly minutes = computed(() => {
    const steps = this.steps();
    return { first: minutesOf(steps[0]), last: minutesOf(steps[steps.length - 1]) };
  });
  /**
   * Length of the day for the style sheet: from 480 to 1080 minutes it is 10 hours.
   */
  protected readonly hours = computed(() => (this.minutes().last - this.minutes().first) / 60);

  protected readonly bars = computed(() => {
    const { first, last } = this.minutes();
    // Position on the line in percent: in a day from 480 to 1080, minute 630 is at 25. Times
    // outside the day are held at 0 or 100, so a bar never leaves the line.
    const percent = (time: number) =>
      Math.max(0, Math.min(((time - first) / (last - first)) * 100, 100));
    // `span` has the unclamped minutes for the handles' values, and `times` the clock times for
    // display. A clash is found by object identity, so `overlapping` must hold the same objects as
    // `events`.
    return this.events().map((event) => {
      const span = spanOf(event);
      return {
        event,
        span,
        id: event._id,
        colour: this.colourOf()(event),
        start: percent(span.start),
        end: percent(span.end),
        times: { start: clockOf(event.startDate), end: clockOf(event.endDate) },
        isClash: this.overlapping().includes(event),
      };
    });
  });
  /**
   * Undefined if the selected id isn't among the events, in which case the template shows neither
   * handles nor times.
   */
  protected readonly selectedBar = computed(() =>
    this.bars().find(({ id }) => id === this.selectedEventId()),
  );
  /**
   * The selected event with the user's latest change, as a busy device handles the next key or move before it redraws.
   */
  private readonly latest = linkedSignal(() => this.selectedBar()?.event);

  protected handleMouseDown(event: PointerEvent, side: Side): void {
    // Ignores buttons other than the main one, and further fingers while one is already touching.
    if (event.button || !event.isPrimary) return;
    // Capturing the pointer keeps its moves coming to this handle when it slides off the small
    // button.
    (event.target as HTMLElement).setPointerCapture(event.pointerId);
    this.held = side;
  }

  /**
   * Also runs when the browser cancels the pointer, as otherwise later moves over a handle would
   * go on dragging.
   */
  protected handleMouseUp(): void {
    this.held = undefined;
  }

  protected handleMouseMove({ clientX }: PointerEvent): void {
    // `held` decides which end moves, not the handle that has the pointer. Once the start is
    // dragged past the end and they swap, the same drag goes on with the other end.
    if (this.held) this.held = this.pull(this.held, this.findStep(clientX));
  }

  protected step(event: KeyboardEvent, side: Side): void {
    // Left and right follow the reading direction, while up is always later and down always
    // earlier.
    const forward = this.isRightToLeft() ? 'ArrowLeft' : 'ArrowRight';
    const back = this.isRightToLeft() ? 'ArrowRight' : 'ArrowLeft';
    const ways: Record<string, number> = { [forward]: 1, ArrowUp: 1, [back]: -1, ArrowDown: -1 };
    const way = ways[event.key];
    const latest = this.latest();
    // Other keys return before `preventDefault`, so that Tab, for example, still moves the focus.
    if (!way || !latest) return;
    event.preventDefault();
    // Rounds to the grid before stepping, so a time between two steps lands on the grid. With a
    // step of 15 minutes, 487 rounds to 480, and one step forward gives 495.
    const time = (Math.round(spanOf(latest)[side] / SCHEDULE_STEP) + way) * SCHEDULE_STEP;
    const { first, last } = this.minutes();
    // A step beyond either end of the day is dropped, not clamped.
    if (first <= time && time <= last) this.pull(side, time);
  }

  /** Minutes since midnight of the step that is nearest to a horizontal position on the screen. */
  private findStep(clientX: number): number {
    const { left, right, width } = this.line().nativeElement.getBoundingClientRect();
    const part = (this.isRightToLeft() ? right - clientX : clientX - left) / width;
    const { first, last } = this.minutes();
    const steps = Math.round((Math.max(0, Math.min(part, 1)) * (last - first)) / SCHEDULE_STEP);
    return first + steps * SCHEDULE_STEP;
  }

  /** Moves an end of the selected event, and returns the end that moves from now on, as they may have swapped. */
  private pull(side: Side, time: number): Side {
    const latest = this.latest();
    // Many pointer moves fall on the same step; these end here without emitting anything.
    if (!latest || spanOf(latest)[side] === time) return side;
    const pulled = pullSide(latest, side, clockAt(time));
    // Stored before emitting, so the next move starts from this event even if the parent's answer
    // isn't drawn yet. A new event from the inputs replaces it.
    this.latest.set(pulled.event);
    // If `pullSide` hands back the same object, nothing has changed and the parent isn't told.
    if (pulled.event !== latest) this.moved.emit(pulled.event);
    return pulled.side;
  }

  /**
   * Asks the rendered element each time, so the direction may be inherited from the page and may
   * change while the slider is shown.
   */
  private isRightToLeft(): boolean {
    return getComputedStyle(this.line().nativeElement).direction === 'rtl';
  }
}
