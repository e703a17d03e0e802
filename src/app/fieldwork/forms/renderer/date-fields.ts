import { Components, Utils } from '@formio/js/form';
import flatpickr from 'flatpickr';
import { Arabic } from 'flatpickr/dist/l10n/ar.js';
import { French } from 'flatpickr/dist/l10n/fr.js';
import { Spanish } from 'flatpickr/dist/l10n/es.js';

Object.assign(flatpickr.l10ns, { es: Spanish, fr: French, ar: Arabic });

interface CalendarOptions {
  /** The pattern of the field, and the same one as the calendar writes it. */
  format: string;
  altFormat: string;
}

/** The renderer's calendars, each made for the field of a date or time. */
export const Calendar = new Proxy(flatpickr, {
  construct: (_, [input, options]: [HTMLElement, CalendarOptions]) => {
    // the calendar of a field that isn't in the page, as in the warm-up, stays out of it too
    const place = input.isConnected ? {} : { appendTo: input.parentElement! };
    const calendar = flatpickr(input, { ...options, ...place, parseDate: dateReader(options) });
    calendar.config.onOpen.push(() => {
      followScroll(calendar);
      takeTypedNumbers(calendar);
    });
    calendar.timeContainer?.addEventListener('mousedown', keepSelection);
    return calendar;
  },
});

/**
 * Keeps the hour or minute selected that a mouse clicks again, as after the choice of a day has selected the hour. The
 * browser would put the cursor into the number, and a 4 in the middle of 12 would make it 142.
 */
function keepSelection(event: MouseEvent): void {
  if (event.target === document.activeElement) event.preventDefault();
}

/**
 * Reads what stands in a field when the user leaves it. The renderer writes months, AM and PM in English, but the calendar
 * would read them in its own language: in Arabic, 3:45 PM became 3:45 AM.
 */
function dateReader({ format, altFormat }: CalendarOptions) {
  const pattern = Utils.convertFormatToMoment(format);
  return (text: string, asked: string): Date =>
    asked === altFormat ? Utils.moment(text, pattern).toDate() : flatpickr.parseDate(text, asked)!;
}

/** Calls a listener for events in the whole page as long as a calendar is open. */
function whileOpen(calendar: flatpickr.Instance, events: string[], run: (event: Event) => void) {
  const closed = new AbortController();
  const listener = (event: Event) => (calendar.isOpen ? run(event) : closed.abort());
  for (const event of events)
    addEventListener(event, listener, { capture: true, passive: true, signal: closed.signal });
}

/** Moves an open calendar with its field while the page scrolls. */
const followScroll = (calendar: flatpickr.Instance) =>
  whileOpen(calendar, ['scroll'], () => calendar._positionCalendar());

/**
 * Takes over the hour or minute that is being typed when the user taps elsewhere. The calendar closes before its number
 * loses the focus, and would write back the time before.
 */
const takeTypedNumbers = (calendar: flatpickr.Instance) =>
  whileOpen(calendar, ['touchstart', 'mousedown'], ({ target }) => {
    const typed = document.activeElement;
    const isElsewhere = !calendar.calendarContainer.contains(target as Node);
    if (isElsewhere && calendar.timeContainer?.contains(typed))
      typed!.dispatchEvent(new Event('blur'));
  });

/**
 * Writes dates that the form proposes or works out by the device's clock, as those that the user picks. The renderer writes
 * them in UTC: "today" would then be tomorrow on a document, if the form is opened in a Canadian evening.
 */
export function prepareDates(): void {
  const field = Components.components.datetime.prototype;
  const { get } = Object.getOwnPropertyDescriptor(field, 'defaultValue')!;
  Object.defineProperty(field, 'defaultValue', {
    get(): unknown {
      return withOffset(get!.call(this));
    },
  });
  const { doValueCalculation } = field;
  field.doValueCalculation = function (this: unknown, ...given: unknown[]) {
    return withOffset(doValueCalculation.apply(this, given));
  };
}

const withOffset = (date: unknown): unknown =>
  typeof date === 'string' && /T.*Z$/.test(date) ? Utils.moment(date).format() : date;
