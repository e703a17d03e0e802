/*
 * Runs the picker with the real calendar dialog, and compares the field's text and the order of
 * its events. `show` creates a picker and logs its outputs as lines such as "from 2025-03-20";
 * `tap` presses a day in the open calendar and returns the lines not yet returned. The clock
 * stands at a time when Auckland is a day ahead of UTC, so a "today" taken from UTC would fail.
 */
import { TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';
import { MODAL_CONFIG } from '../../../core/modal/modal-config';
import { ModalService } from '../../../core/modal/modal.service';
import { ConfigService } from '../../../company/config.service';
import { startApp } from '../../../signin/session.testing';
import { DatePickerCalendarComponent } from './date-picker-calendar.dialog';
import { DatePickerComponent } from './date-picker.component';

beforeEach(() => {
  // in Auckland it is Saturday the 15th already
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2025-03-14T13:00:00Z') });
  const modals = { calendar: async () => DatePickerCalendarComponent };
  startApp({}, [{ provide: MODAL_CONFIG, useValue: { modals } }]);
  TestBed.inject(ConfigService).timezone.set('Pacific/Auckland');
  TestBed.inject(ConfigService).dateFormat.set('MM/DD/YYYY');
});
afterEach(() => vi.useRealTimers());

function show(inputs: Record<string, unknown>) {
  const fixture = TestBed.createComponent(DatePickerComponent);
  const picker = fixture.componentInstance;
  const field = () => (fixture.nativeElement as HTMLElement).querySelector('button')!;
  const reports: string[] = [];
  // Subscribed before the inputs are set and the first render, because starting with today is
  // reported in `ngOnInit`.
  picker.selectedDatesChange.subscribe((days) => reports.push(`list ${days}`));
  picker.dateFromChange.subscribe((day) => reports.push(`from ${day}`));
  picker.dateToChange.subscribe((day) => reports.push(`to ${day}`));
  picker.dateChange.subscribe((day) => reports.push(`date ${day}`));
  for (const [name, value] of Object.entries(inputs)) fixture.componentRef.setInput(name, value);
  fixture.detectChanges();
  return {
    fixture,
    reports,
    text: () => (TestBed.tick(), field().textContent.trim()),
    async open() {
      field().click();
      // The dialog is loaded asynchronously, so its days appear some time after the click.
      await vi.waitUntil(() => document.querySelector('.day'));
    },
    /** Taps a day of March, and returns what was reported. */
    tap(day: string) {
      // The calendar's ids have two digits for the day but one for March, as in `date09/3/2025`.
      document.getElementById(`date${day}/3/2025`)!.click();
      TestBed.tick();
      return reports.splice(0);
    },
  };
}
const isOpen = () => TestBed.inject(ModalService).opened.size > 0;

// 2025-03-10 is a Monday and the 16th the Sunday after it. As a range they read as this week, but
// as two single days they stay dates.
it.each([
  [{}, 'c.today', ['date 2025-03-15']],
  [{ noAutoUpdate: true }, 'c.today', []],
  [{ isAllowEmptyDate: true }, 'c.notSelected', []],
  [{ date: '2025-03-14', dateType: 'dayMonth' }, '03/14', []],
  [{ date: '2025-03-14', dateType: 'weekday' }, 'Fri, Mar 14', []],
  [{ isRange: true, dateFrom: '2025-03-10', dateTo: '2025-03-16' }, 'c.thisWeek', []],
  [{ isRange: true, dateFrom: '2025-03-10', dateTo: '2025-03-11' }, '03/10/2025 - 03/11/2025', []],
  [{ isRange: true, selectedDates: ['2025-03-15', '2025-03-15'], showToday: true }, 'c.today', []],
  [{ isMultiple: true, selectedDates: ['2025-03-10', '2025-03-16'] }, '03/10/2025, 03/16/2025', []],
])('started with %j it reads %s and reports %j', (inputs, text, reports) => {
  const picker = show(inputs);
  expect([picker.text(), picker.reports]).toEqual([text, reports]);
});

it.each([
  ['while the form is open', () => vi.advanceTimersByTime(60_000)],
  [
    'before the user returns',
    () => {
      // Setting the clock runs no timers, so the redraw has to come from the focus event.
      vi.setSystemTime(new Date('2025-03-16T13:00:00Z'));
      window.dispatchEvent(new Event('focus'));
    },
  ],
])('names a day that was today when midnight has passed %s', (_, pass) => {
  // In Auckland it is 23:59:30 on the 15th. One minute later it is 00:00:30 on the 16th.
  vi.useFakeTimers({ toFake: ['Date', 'setInterval'], now: new Date('2025-03-15T10:59:30Z') });
  const picker = show({ date: '2025-03-15' });
  expect(picker.text()).toBe('c.today');
  pass();
  expect(picker.text()).toBe('03/15/2025');
});

it('follows a date that it is given, and keeps to the bounds', async () => {
  const picker = show({
    date: '2025-01-05',
    disableUnder: '2025-03-10 14:30:00',
    disableAfter: '2025-03-20',
  });
  picker.fixture.componentRef.setInput('date', '2025-03-12');
  expect(picker.text()).toBe('03/12/2025');
  await picker.open();
  // The 9th and 21st lie outside the bounds. The 10th can be chosen although its bound has a time
  // of 14:30, as bounds count by day.
  expect([...picker.tap('09'), ...picker.tap('21')]).toEqual([]);
  expect(picker.tap('10')).toEqual(['list 2025-03-10', 'date 2025-03-10']);
  expect([picker.text(), isOpen()]).toEqual(['03/10/2025', false]);
});

it('reports a range step by step, starts it anew before its start, and empties it', async () => {
  const picker = show({ isRange: true, dateFrom: '2025-03-03', dateTo: '2025-03-04' });
  await picker.open();
  // Both ends are chosen at the start, so this tap begins a new range. Until a second day follows,
  // "to" repeats the first.
  expect(picker.tap('20')).toEqual(['list 2025-03-20', 'from 2025-03-20', 'to 2025-03-20']);
  expect(picker.tap('18')).toEqual(['list 2025-03-18', 'from 2025-03-18', 'to 2025-03-18']);
  expect(picker.tap('18')).toEqual([
    'list 2025-03-18,2025-03-18',
    'from 2025-03-18',
    'to 2025-03-18',
    'date undefined',
  ]);
  expect([picker.text(), isOpen()]).toEqual(['03/18/2025', false]);
  picker.fixture.componentInstance.resetDate();
  expect([picker.text(), picker.reports]).toEqual(['c.notSelected', ['from ', 'to ']]);
});

it('adds and removes days in order, in a calendar that stays until the picker goes', async () => {
  // Frozen, so that changing the given list in place would throw.
  const picker = show({ isMultiple: true, selectedDates: Object.freeze(['2025-03-20']) });
  await picker.open();
  expect(picker.tap('05')[0]).toBe('list 2025-03-05,2025-03-20');
  expect(picker.tap('20')[0]).toBe('list 2025-03-05');
  expect(isOpen()).toBe(true);
  picker.fixture.destroy();
  expect(isOpen()).toBe(false);
});

it('offers "up to today" on the estimator’s agenda, and doesn’t open in the year 2000 for it', async () => {
  // The picker reads the route in its constructor, so the navigation has to come first.
  await TestBed.inject(Router).navigateByUrl('/estimator/agenda');
  const picker = show({ isRange: true, noAutoUpdate: true });
  await picker.open();
  document.querySelector<HTMLElement>('.calendar-quick button')!.click();
  expect([picker.text(), picker.reports[0]]).toEqual(['c.upToToday', 'list 2000-01-01,2025-03-14']);
  await picker.open();
  // The range starts at 2000-01-01, which is passed over when the calendar looks for a day to
  // show, so it opens at the 14th of March.
  expect(document.querySelector('.calendar-head')!.textContent).toContain('March 2025');
});
