import { instantIn, minutesEast, ZonedDate } from './zones';

export type DateInput = Date | string | number | null | undefined;

/** Converts dates into those that show a zone's wall clock for the same instant. */
export const toTzDate =
  (zone: string) =>
  (input: Date | string | number): Date =>
    new ZonedDate(+new Date(input), zone);

// ── reading ──

/**
 * Reads a date from what records and fields hold: "2024-03-05", "2024.3.5", "03/05/2024", the same without day or
 * month, or what `Date` itself reads. Without input it is now. The zone counts for a calendar day and for now.
 */
export function parseDate(input?: DateInput, zone?: string): Date {
  if (!input) return zone ? toTzDate(zone)(Date.now()) : new Date();
  try {
    const date = read(input, zone);
    if (isNaN(+date)) throw new Error();
    return date;
  } catch (error) {
    throw new Error(`Invalid Date object provided. ${error}`, { cause: error });
  }
}

/**
 * Reads a date to show it: unlike `parseDate`, it gives an invalid date for missing input and for what can't be read.
 */
export function readDate(input: DateInput): Date {
  if (typeof input === 'number') return new Date(input);
  if (typeof input === 'string' && isNoDay(input)) return new Date(NaN);
  try {
    return read(input);
  } catch {
    return new Date(NaN);
  }
}

/**
 * Whether a text names a day that doesn't exist, such as the 30th of February or a database's "0000-00-00". `Date`
 * would turn it into another day that looks right.
 */
function isNoDay(text: string): boolean {
  const [, year, month, day] = /^(\d{4})-(\d\d)-(\d\d)/.exec(text) ?? [];
  return !!year && new Date(+year, +month - 1, +day).getMonth() !== +month - 1;
}

function read(input: DateInput, zone?: string): Date {
  if (input instanceof Date) return input;
  const text = String(input);
  const yearFirst =
    /^(\d{4})(?:\.(\d{1,2}))?(?:\.(\d{1,2}))?$/.exec(text) ??
    /^(\d{4})(?:-(\d{1,2}))?(?:-(\d{1,2}))?$/.exec(text);
  if (yearFirst) {
    const [, year, month = 1, day = 1] = yearFirst;
    return calendarDate(+year, +month, +day, zone);
  }
  const monthFirst = /^(\d{1,2})(?:\/(\d{1,2}))?(?:\/(\d{4}))?$/.exec(text);
  if (monthFirst) {
    const [, month, day = 1, year = NaN] = monthFirst;
    return calendarDate(+year, +month, +day, zone);
  }
  if (typeof input !== 'string') return new Date(input ?? NaN);
  // older web views want the letter that the server leaves out
  return new Date(text.replace(/^(\d{4}-\d\d-\d\d) (\d\d:\S+)$/, '$1T$2'));
}

/** Midnight at the beginning of a calendar day. */
function calendarDate(year: number, month: number, day: number, zone?: string): Date {
  if (month > 12 || day > 31) throw new Error('Invalid date');
  if (!zone) return new Date(year, month - 1, day);
  return new ZonedDate(instantIn(zone, Date.UTC(year, month - 1, day)), zone);
}

// ── writing ──

const months =
  'January February March April May June July August September October November December'.split(
    ' ',
  );
const weekdays = 'Sunday Monday Tuesday Wednesday Thursday Friday Saturday'.split(' ');

const two = (value: number) => String(value).padStart(2, '0');
const hourOf12 = (date: Date) => date.getHours() % 12 || 12;

function offset(minutes: number): string {
  const way = Math.abs(minutes);
  return `${minutes < 0 ? '-' : '+'}${two(Math.floor(way / 60))}:${two(way % 60)}`;
}

/** A zone's present offset from Greenwich, such as "-04:00"; "+00:00" for an unknown zone. */
export const offsetOf = (zone: string) => offset(minutesEast(zone, Date.now()) || 0);

/** Formatters by the letters of a date pattern. Years, days and halves of the day may have small letters as well. */
const parts: Record<string, (date: Date) => string | number> = {
  YYYY: (date) => date.getFullYear(),
  Y: (date) => date.getFullYear(),
  MMMM: (date) => months[date.getMonth()],
  MMM: (date) => months[date.getMonth()].slice(0, 3),
  MM: (date) => two(date.getMonth() + 1),
  M: (date) => date.getMonth() + 1,
  DD: (date) => two(date.getDate()),
  D: (date) => date.getDate(),
  dddd: (date) => weekdays[date.getDay()],
  ddd: (date) => weekdays[date.getDay()].slice(0, 3),
  HH: (date) => two(date.getHours()),
  H: (date) => date.getHours(),
  hh: (date) => two(hourOf12(date)),
  h: hourOf12,
  mm: (date) => two(date.getMinutes()),
  ss: (date) => two(date.getSeconds()),
  A: (date) => (date.getHours() < 12 ? 'AM' : 'PM'),
  Z: (date) => offset(-date.getTimezoneOffset()),
};

const letters =
  /\[([^\]]*)\]|YYYY|yyyy|[Yy]|MMMM|MMM|MM|M|dddd|ddd|DD|dd|[Dd]|HH|H|hh|h|mm|ss|[AaZ]/g;

/**
 * Formats a date by a pattern such as "YYYY-MM-DD hh:mm A" or "yyyy-MM-dd HH:mm". Text in square brackets is copied,
 * names are English. Without a pattern it is the full form with the offset.
 */
export function format(date: Date, pattern: string): string {
  if (isNaN(+date)) return 'Invalid date';
  return (pattern || 'YYYY-MM-DDTHH:mm:ssZ').replace(letters, (letter, copied?: string) =>
    String(copied ?? (parts[letter] ?? parts[letter.toUpperCase()])(date)),
  );
}

interface DateOptions {
  tz?: string;
  asFormat?: string;
  asDate?: boolean;
}

/** Reads a date as `parseDate` does, and formats it if there is a format and no `Date` is asked for. */
export function newDate(
  options: { tz?: string; asFormat: string; asDate?: false },
  input?: DateInput,
): string;
export function newDate(
  options?: { tz?: string } | (DateOptions & { asDate: true }),
  input?: DateInput,
): Date;
export function newDate(
  { tz, asFormat, asDate }: DateOptions = {},
  input?: DateInput,
): Date | string {
  const date = parseDate(input, tz);
  return asDate || !asFormat ? date : format(date, asFormat);
}

const DAY = 'yyyy-MM-dd';
const TIME = 'yyyy-MM-dd HH:mm:ss';

/** Makes the texts of dates and times that are stored in records. */
export const DateTz = {
  /** The calendar day in a zone: today without input. */
  getDateInTz: (tz: string, input?: DateInput) => newDate({ tz, asFormat: DAY }, input),
  /** The present date and time in a zone. */
  getDateTimeInTz: (tz: string) => newDate({ tz, asFormat: TIME }),
  /** A date and time by the device's clock: now without input. */
  getDateTime: (input?: DateInput) => newDate({ asFormat: TIME }, input),
};

// ── as the company writes it ──

/** The company's date patterns and time zone, which its configuration holds. */
export interface DateSettings {
  dateFormat(): string;
  timeFormat(): string;
  timezone(): string;
}

/** How `formatDate` shows a date. "expire" is the number of days that have passed, below zero for days to come. */
export type DateMode = 'all' | 'date' | 'time' | 'dayMonth' | 'dateChat' | 'expire';

const dayMonths: Record<string, string> = {
  'MM/DD/YYYY': 'MM/DD',
  'DD/MM/YYYY': 'DD/MM',
  'MMM DD, YYYY': 'MMM DD',
};

/** Formats a record's date or time of day by the device's clock. Numbers are seconds since 1970. */
export function formatDate(
  settings: DateSettings,
  value: DateInput,
  mode?: Exclude<DateMode, 'expire'>,
): string;
export function formatDate(
  settings: DateSettings,
  value: DateInput,
  mode: DateMode,
): string | number;
export function formatDate(
  settings: DateSettings,
  value: DateInput,
  mode: DateMode = 'all',
): string | number {
  if (!value) return '';
  const isTimeOfDay = mode === 'time' && /^\d\d:\d\d(:\d\d)?$/.test(String(value));
  const isNumber = !(value instanceof Date) && !isNaN(+value);
  const date = readDate(isTimeOfDay ? `2000-01-01 ${value}` : isNumber ? +value * 1000 : value);
  switch (mode) {
    case 'all':
      return format(date, `${settings.dateFormat()} ${settings.timeFormat()}`);
    case 'date':
      return format(date, settings.dateFormat());
    case 'time':
      return format(date, settings.timeFormat());
    case 'dayMonth':
      return format(date, dayMonths[settings.dateFormat()] ?? 'DD MMM');
    case 'dateChat':
      return format(date, 'DD MMM');
    case 'expire':
      return daysSince(date, settings.timezone());
  }
}

/** Whole days since a date on a zone's clock, which may have been put forward or back meanwhile. */
function daysSince(date: Date, zone: string): number {
  const wallClock = (instant: number) => instant + (minutesEast(zone, instant) || 0) * 60_000;
  return Math.trunc((wallClock(Date.now()) - wallClock(+date)) / 86_400_000);
}
