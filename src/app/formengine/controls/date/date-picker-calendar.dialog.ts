/*
 * Shows one month as a grid of days, and turns taps and keys into a choice of one day, several
 * days or a range. `currentDate` drives the view: the month, its title and the weeks derive from
 * it, so keys and month turns work by moving that day. Accepted taps end in `report`, which hands
 * the whole new choice to the opener and closes the calendar once the choice is complete. Days are
 * YYYY-MM-DD strings, so comparing them as text follows their order in time.
 */
import {
  afterNextRender,
  Component,
  computed,
  DestroyRef,
  ElementRef,
  inject,
  Injector,
  input,
  linkedSignal,
  signal,
  viewChild,
  ViewEncapsulation,
} from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { DateTz, format, readDate } from '../../../core/dates';
import { hangOnOpener } from '../../../core/ui/hang-on';
import { IconComponent } from '../../../core/ui/icon.component';
import { ConfigService } from '../../../company/config.service';
import {
  addMonths,
  Day,
  dayByKey,
  dayOf,
  EARLIEST_DAY,
  firstOfMonth,
  getStaticDateRangeValues,
  StaticRange,
  staticRangeOf,
  weeksAround,
} from '../../../core/calendar';
import { dayNames } from './day-names';

/** A calendar to choose days in. Every change is reported at once, so closing it doesn't undo anything. */
@Component({
  selector: 'date-picker-calendar',
  imports: [IconComponent, TranslatePipe],
  templateUrl: './date-picker-calendar.dialog.html',
  styleUrl: './date-picker-calendar.dialog.css',
  encapsulation: ViewEncapsulation.None,
})
export class DatePickerCalendarComponent {
  private readonly config = inject(ConfigService);
  private readonly injector = inject(Injector);

  readonly label = input('');
  readonly selectedDates = input<readonly string[]>([]);
  readonly isMultiple = input(false);
  readonly isRange = input(false);
  readonly disableUnder = input<string | null>();
  readonly disableAfter = input<string | null>();
  readonly near = input<Day>();
  readonly staticDateRanges = input<StaticRange[]>([]);
  readonly onSelectedDatesChange = input.required<(days: Day[]) => void>();
  readonly close = input.required<() => void>();

  private readonly grid = viewChild.required<ElementRef<HTMLElement>>('grid');

  protected readonly today = DateTz.getDateInTz(this.config.timezone());
  private readonly given = computed(() => this.selectedDates().map(dayOf).filter(Boolean));
  /**
   * Taps change this copy at once, while a new `selectedDates` from the opener replaces it.
   */
  protected readonly chosen = linkedSignal(this.given);
  private readonly min = computed(() => dayOf(this.disableUnder()));
  private readonly max = computed(() => dayOf(this.disableAfter()));

  /** The day that the keys move; the calendar shows its month. */
  protected readonly currentDate = linkedSignal(
    () =>
      this.given().find((day) => day !== EARLIEST_DAY) ??
      this.nearestAllowed(this.near() ?? this.today),
  );
  protected readonly hoverDate = signal('');

  private readonly names = computed(() => {
    const names = (options: Intl.DateTimeFormatOptions) => dayNames(this.config.lang(), options);
    return {
      month: names({ month: 'long', year: 'numeric' }),
      weekday: names({ weekday: 'short' }),
      day: names({ dateStyle: 'full' }),
    };
  });

  private readonly month = computed(() => firstOfMonth(this.currentDate()));
  protected readonly title = computed(() =>
    this.names()
      .month(this.month())
      .replace(/^./, (letter) => letter.toUpperCase()),
  );
  protected readonly weeks = computed(() =>
    weeksAround(this.month()).map((week) =>
      week.map((day) => ({
        day,
        id: format(readDate(day), '[date]DD/M/YYYY'),
        number: +day.slice(8),
        name: this.names().day(day),
        isOther: firstOfMonth(day) !== this.month(),
        isDisabled: this.nearestAllowed(day) !== day,
      })),
    ),
  );
  protected readonly weekdays = computed(() =>
    this.weeks()[0].map(({ day }) => this.names().weekday(day).replace('.', '').toUpperCase()),
  );

  /** The ends of the marked range. Until the second is chosen, it is the day under the pointer. */
  protected readonly band = computed(() => {
    // With one day chosen, the range runs to the hovered day. An empty choice or an empty
    // `hoverDate` makes `from < to` false, so nothing is marked.
    const [from, to = this.hoverDate()] = this.chosen();
    return this.isRange() && from < to ? { from, to } : undefined;
  });
  protected readonly activeRange = computed(() =>
    staticRangeOf(this.chosen(), this.staticDateRanges(), this.today),
  );

  constructor() {
    // Taken here because the callback below runs outside the injection context.
    const destroyRef = inject(DestroyRef);
    afterNextRender(() => {
      const sheet = this.grid().nativeElement.closest<HTMLElement>('.modal-content');
      if (sheet) destroyRef.onDestroy(hangOnOpener(sheet));
    });
    this.focusCurrent();
  }

  protected turn(months: number): void {
    this.currentDate.update((day) => addMonths(day, months));
  }

  protected move(event: KeyboardEvent): void {
    const isRtl = getComputedStyle(this.grid().nativeElement).direction === 'rtl';
    const day = dayByKey(this.currentDate(), event, isRtl);
    // Keys that don't move the day keep their normal effect, as do those with Alt or Meta, which
    // belong to browser shortcuts.
    if (!day || event.altKey || event.metaKey) return;
    event.preventDefault();
    this.currentDate.set(day);
    this.hoverDate.set(day);
    this.focusCurrent();
  }

  protected tap(day: Day): void {
    // Keys can reach a disabled day, so the bounds are checked here.
    if (this.nearestAllowed(day) !== day) return;
    // a tap on a day of the previous or next month doesn't change the shown month
    if (firstOfMonth(day) === this.month()) this.currentDate.set(day);
    const chosen = this.chosen();
    // Two chosen days, or none, also begin a new range. After the 20th, the 18th starts again, and
    // the 18th once more gives a range of one day.
    if (this.isRange()) {
      // a day before the start begins the range anew
      if (chosen.length !== 1 || day < chosen[0]) this.report([day], false);
      else this.report([chosen[0], day], true);
    } else if (this.isMultiple()) {
      // A second tap on a day takes it out again.
      const others = chosen.filter((other) => other !== day);
      this.report(chosen.includes(day) ? others : [...others, day].sort(), false);
    } else {
      this.report([day], true);
    }
  }

  protected tapRange(range: StaticRange): void {
    this.report(getStaticDateRangeValues(range, this.today), true);
  }

  /**
   * The opener has the choice before the calendar closes, and gets its own copy, so a change to
   * that list can't reach `chosen`.
   */
  private report(days: Day[], isComplete: boolean): void {
    this.chosen.set(days);
    this.onSelectedDatesChange()([...days]);
    if (isComplete) this.close()();
  }

  /**
   * An empty bound sets no limit. Comparing with an empty minimum is false anyway, but a day is
   * greater than an empty text, so the maximum is tested first. With bounds of the 10th and 20th,
   * the 9th gives the 10th; a result other than the day itself marks it as disabled.
   */
  private nearestAllowed(day: Day): Day {
    if (day < this.min()) return this.min();
    return this.max() && day > this.max() ? this.max() : day;
  }

  /**
   * Waits for the next render, so that the template has taken up the new `currentDate` before the
   * focusable cell is looked up. The injector is passed because key events arrive outside the
   * injection context.
   */
  private focusCurrent(): void {
    afterNextRender(
      () => this.grid().nativeElement.querySelector<HTMLElement>('[tabindex="0"]')?.focus(),
      { injector: this.injector },
    );
  }
}
