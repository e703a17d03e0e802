import { Components, Utils } from '@formio/js/form';
import flatpickr from 'flatpickr';
import { Arabic } from 'flatpickr/dist/l10n/ar.js';
import { French } from 'flatpickr/dist/l10n/fr.js';
import { Spanish } from 'flatpickr/dist/l10n/es.js';
import { latinDigits } from '../../../core/text';

Object.assign(flatpickr.l10ns, { es: Spanish, fr: French, ar: Arabic });

/** The renderer's value for a date or time that can't be read, with which a form isn't sent. */
const INVALID = 'Invalid date';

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
    const calendar = flatpickr(input, { ...options, ...place });
    keepInScreen(calendar);
    readTypedDates(calendar, options);
    calendar.config.onOpen.push(() => {
      followScroll(calendar);
      takeTypedNumbers(calendar);
    });
    calendar.timeContainer?.addEventListener('mousedown', keepSelection);
    return calendar;
  },
});

/** Keeps a calendar within the screen. In the middle below a narrow field, it would hang over the left edge. */
function keepInScreen(calendar: flatpickr.Instance): void {
  const { config, calendarContainer } = calendar;
  const { position } = config;
  config.position = function place(_, field) {
    config.position = position;
    calendar._positionCalendar(field);
    config.position = place;
    if (calendarContainer.getBoundingClientRect().left >= 0) return;
    const start = calendar.altInput!.getBoundingClientRect().left;
    const last = document.body.offsetWidth - calendarContainer.offsetWidth;
    calendarContainer.style.left = `${Math.max(0, Math.min(start, last))}px`;
  };
}

/**
 * Keeps the hour or minute selected that a mouse clicks again, as after the choice of a day has selected the hour. The
 * browser would put the cursor into the number, and a 4 in the middle of 12 would make it 142.
 */
function keepSelection(event: MouseEvent): void {
  if (event.target === document.activeElement) event.preventDefault();
}

/**
 * Reads the text in a field as people write dates: "2/3/2027" for 02/03/2027. The calendar would make another date of a text
 * that it can't read, and looks for AM, PM and months in its own language, though the renderer writes them in English: in
 * Arabic, 3:45 PM became 3:45 AM. What is no date, or none that the form allows, stays in the field, which is then wrong.
 */
function readTypedDates(calendar: flatpickr.Instance, { format, altFormat }: CalendarOptions) {
  const pattern = Utils.convertFormatToMoment(format);
  const { setDate } = calendar;
  calendar.setDate = (date, isReported, asked) => {
    const isUnreadable = date instanceof Date && isNaN(+date);
    const isText = asked === altFormat && (isUnreadable || typeof date === 'string');
    if (!isText) return setDate(isUnreadable ? '' : date, isReported, asked);
    const field = calendar.altInput!;
    const text = field.value.trim();
    const [shown] = calendar.selectedDates;
    if (shown && text === calendar.formatDate(shown, altFormat)) return;
    const read = readDate(text, pattern);
    if (!text || (read && calendar.isEnabled(read))) return setDate(read ?? '', isReported);
    setDate('', false);
    field.value = text;
    if (isReported) report();
  };
  const report = () => {
    calendar.input.value = INVALID;
    calendar.input.dispatchEvent(new Event('input'));
  };
  // a calendar that closes reports an empty field
  calendar.config.onClose.push(() => {
    if (!calendar.selectedDates.length && calendar.altInput!.value.trim()) report();
  });
}

/** Undefined for what is no full date: "2027-03" would become the first of March, and "2/3/202" a day in the Middle Ages. */
function readDate(text: string, pattern: string): Date | undefined {
  const date = Utils.moment(inEnglish(text), pattern);
  const { unusedInput, unusedTokens } = date.parsingFlags();
  // of "2/3/2027", the pattern "YYYY-MM-DD" would leave the 27
  const isWhole = !unusedInput.some((part) => /[\p{L}\p{N}]/u.test(part));
  const isFull = date.year() > 999 && !unusedTokens.some((token) => /^[YMDhH]/.test(token));
  return date.isValid() && isWhole && isFull ? date.toDate() : undefined;
}

/** Replaces the digits and the halves of the day that an Arabic keyboard writes. */
const inEnglish = (text: string) =>
  latinDigits(text).replace(Arabic.amPM![0], 'AM').replace(Arabic.amPM![1], 'PM');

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
  readTypedTimes();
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

interface TimeField {
  component: { format: string };
  addEventListener(element: HTMLElement, event: string, listener: () => void): void;
  getStringAsValue(text: string): string;
  getValueAsString(value: string): string;
}

/**
 * Reads a typed time by the field's own pattern also when the user leaves it. The renderer takes it for a stored value then:
 * "03:15 PM" became "03:15 AM", though 15:15 was sent.
 */
function readTypedTimes(): void {
  const field = Components.components.time.prototype;
  const { getStringAsValue } = field;
  field.getStringAsValue = function (this: TimeField, text: string) {
    return getStringAsValue.call(this, text && inHoursOf(this.component.format, inEnglish(text)));
  };
  const { addFocusBlurEvents } = Components.components.textfield.prototype;
  field.addFocusBlurEvents = function (this: TimeField, input: HTMLInputElement) {
    addFocusBlurEvents.call(this, input);
    this.addEventListener(input, 'blur', () => {
      const value = this.getStringAsValue(input.value);
      if (value !== INVALID) input.value = this.getValueAsString(value);
    });
  };
}

/** Writes "3:15 PM" as "15:15" for a pattern with 24 hours, which would read only the "3:15". */
function inHoursOf(pattern: string, text: string): string {
  const hasHalf = /\d\s*[ap]\.?\s?m\b/i.test(text);
  if (!hasHalf || !pattern.includes('H')) return text;
  return Utils.moment(text, `${pattern.replace(/H+/, 'h')} A`).format(pattern);
}

const withOffset = (date: unknown): unknown =>
  typeof date === 'string' && /T.*Z$/.test(date) ? Utils.moment(date).format() : date;
