import {
  ChangeDetectorRef,
  Component,
  DestroyRef,
  ElementRef,
  inject,
  input,
  OnChanges,
  OnInit,
  output,
  signal,
  SimpleChanges,
  viewChild,
  ViewEncapsulation,
} from '@angular/core';
import { Router } from '@angular/router';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { DateTz, formatDate } from '../../../core/dates';
import { everyMinute } from '../../../core/every-minute';
import type { DialogOptions } from '../../../core/modal/dialog-options';
import { ModalService } from '../../../core/modal/modal.service';
import { onReturn } from '../../../core/on-return';
import { IconComponent } from '../../../core/ui/icon.component';
import { ConfigService } from '../../../company/config.service';
import { Day, StaticRange, staticRangeOf } from '../../../core/calendar';
import { dayNames } from './day-names';

const looks = { input: 'input _input', button: 'btn _light _button', link: 'link-btn _link' };

/** Picks one day, several days or a range in a calendar. Days are "YYYY-MM-DD". */
@Component({
  selector: 'date-picker',
  imports: [IconComponent, TranslatePipe],
  host: {
    class: 'date-picker form-label',
    '[class.is-req]': 'label() && required()',
    '[class._inline]': 'type() !== "input"',
  },
  templateUrl: './date-picker.component.html',
  styleUrl: './date-picker.component.css',
  encapsulation: ViewEncapsulation.None,
})
export class DatePickerComponent implements OnChanges, OnInit {
  private readonly host: HTMLElement = inject(ElementRef).nativeElement;
  private readonly config = inject(ConfigService);
  private readonly modal = inject(ModalService);
  private readonly translate = inject(TranslateService);

  readonly type = input<keyof typeof looks>('input');
  readonly label = input('');
  readonly required = input(false);
  readonly invalid = input(false);
  readonly disabled = input(false);

  readonly selectedDates = input<readonly Day[] | null | undefined>([]);
  readonly date = input<Day | null>();

  readonly isMultiple = input(false);
  readonly isRange = input(false);
  /** Whether a range from today to today is shown as "Today". */
  readonly showToday = input(false);
  /** Whether the picker may start empty; otherwise it starts with today. */
  readonly isAllowEmptyDate = input(false);
  /** Whether starting with today isn't reported as a change. */
  readonly noAutoUpdate = input(false);
  readonly isClearable = input(false);
  /** Whether the choice can be cleared with a cross in the field, which replaces the calendar icon. */
  readonly clearable = input(false);
  /** The first day that can be chosen. */
  readonly disableUnder = input<Day | null>();
  readonly disableAfter = input<Day | null>();
  /** Format of the shown days; "weekday" is such as "Wed, Mar 19". */
  readonly dateType = input<'date' | 'dayMonth' | 'weekday'>('date');
  /** A day in the month that the calendar shows while nothing is chosen. */
  readonly near = input<Day>();

  readonly selectedDatesChange = output<Day[]>();
  readonly dateFromChange = output<Day>();
  readonly dateToChange = output<Day>();
  /** Emits the chosen day; for a range, it only tells that both ends are chosen. */
  readonly dateChange = output<Day | undefined>();

  private readonly field = viewChild.required<ElementRef<HTMLElement>>('field');

  protected readonly looks = looks;
  protected readonly days = signal<readonly Day[]>([]);
  private readonly staticDateRanges: StaticRange[] = ['today', 'thisWeek', 'thisMonth'];
  private calendar?: DialogOptions;

  constructor() {
    // an estimator looks back at what is still to do
    if (inject(Router).url.includes('/estimator/agenda'))
      this.staticDateRanges.unshift('upToToday');
    inject(DestroyRef).onDestroy(() => this.calendar?.close?.());
    // after midnight, "Today" is another day, also when a form has been left open overnight
    const view = inject(ChangeDetectorRef);
    const redraw = () => view.markForCheck();
    everyMinute(redraw);
    onReturn(redraw);
  }

  ngOnChanges(changes: SimpleChanges<DatePickerComponent>): void {
    const date = this.date();
    if (changes.selectedDates) this.days.set(this.selectedDates() ?? []);
    if (changes.date) this.days.set(date ? [date] : []);
  }

  ngOnInit(): void {
    const [from, to] = [this.dateFrom(), this.dateTo()];
    if (from && to && !this.date()) this.days.set([from, to]);
    if (this.days().length || this.isAllowEmptyDate()) return;
    const today = this.today();
    this.days.set([today]);
    if (!this.noAutoUpdate()) this.dateChange.emit(today);
  }

  focus(): void {
    this.field().nativeElement.focus();
  }

  /** Clears the choice, and reports that. */
  resetDate(): void {
    this.days.set([]);
    if (!this.isRange()) return this.selectedDatesChange.emit([]);
    this.dateFromChange.emit('');
    this.dateToChange.emit('');
  }

  /** Text of the choice. It isn't a cached signal, as "Today" changes at midnight. */
  protected text(): string {
    const today = this.today();
    const days = this.isRange() || this.isMultiple() ? this.days() : this.days().slice(0, 1);
    const distinct = [...new Set(days)];
    const named = staticRangeOf(this.showToday() ? distinct : days, this.staticDateRanges, today);
    // two single days that happen to be Monday and Sunday aren't a week
    if (named && (named === 'today' || this.isRange())) return this.translate.instant('c.' + named);
    const type = this.dateType();
    const write =
      type === 'weekday'
        ? dayNames(this.config.lang(), { weekday: 'short', month: 'short', day: 'numeric' })
        : (day: Day) => formatDate(this.config, day, type);
    const texts = distinct.map(write);
    return texts.join(this.isRange() ? ' - ' : ', ') || this.translate.instant('c.notSelected');
  }

  protected canClear(): boolean {
    return this.clearable() && !this.disabled() && this.days().length > 0;
  }

  protected open(): void {
    this.calendar?.close?.();
    this.calendar = {
      component: 'calendar',
      class: '_datepicker',
      size: 'small',
      label: this.label(),
      selectedDates: this.days(),
      near: this.near(),
      isMultiple: this.isMultiple(),
      isRange: this.isRange(),
      disableUnder: this.disableUnder(),
      disableAfter: this.disableAfter(),
      staticDateRanges: this.staticDateRanges,
      onSelectedDatesChange: (days: Day[]) => this.report(days),
    };
    this.modal.show(this.calendar);
  }

  private report(days: Day[]): void {
    const [first, second] = days;
    this.days.set(days);
    this.selectedDatesChange.emit(days);
    // the surrounding form stores its values on this event, as for any input
    this.host.dispatchEvent(new Event('change', { bubbles: true }));
    if (!this.isRange()) return this.dateChange.emit(first);
    this.dateFromChange.emit(first);
    this.dateToChange.emit(second ?? first);
    if (second) this.dateChange.emit(undefined);
  }

  private today(): Day {
    return DateTz.getDateInTz(this.config.timezone());
  }

  // Part of the component's interface, not used by the app's screens.

  /** First day of the range. It is read only once at the start; use `resetDate` to clear it later. */
  readonly dateFrom = input<Day | null>();

  readonly dateTo = input<Day | null>();
}
