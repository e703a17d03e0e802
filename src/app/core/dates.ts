import { TZDateMini } from '@date-fns/tz';

export type DateInput = Date | string | number | null | undefined;

/** Turns dates into those of the same instant that show the wall clock of a zone. */
export const toTzDate =
  (zone: string) =>
  (input: Date | string | number): Date =>
    new TZDateMini(+new Date(input), zone);

// ── reading ──

/**
 * A date from what records and fields hold: "2024-03-05", "2024.3.5", "03/05/2024", the same without day or month,
 * or what `Date` itself reads. Without input it is now. The zone counts for a calendar day and for now.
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

/** The same for what is shown: nothing, and what can't be read, is an invalid date. */
export function readDate(input: DateInput): Date {
  if (typeof input === 'number') return new Date(input);
  if (typeof input === 'string' && isNoDay(input)) return new Date(NaN);
  try {
    return read(input);
  } catch {
    return new Date(NaN);
  }
}

/** Such as the 30th of February or a database's "0000-00-00", which would roll over into a day that looks right. */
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

/** Midnight at the beginning of the day. */
function calendarDate(year: number, month: number, day: number, zone?: string): Date {
  if (month > 12 || day > 31) throw new Error('Invalid date');
  return zone ? new TZDateMini(year, month - 1, day, zone) : new Date(year, month - 1, day);
}

// ── writing ──

const months =
  'January February March April May June July August September October November December'.split(
    ' ',
  );
const weekdays = 'Sunday Monday Tuesday Wednesday Thursday Friday Saturday'.split(' ');

const two = (value: number) => String(value).padStart(2, '0');
const hourOf12 = (date: Date) => date.getHours() % 12 || 12;
const minutesEast = (date: Date) => -date.getTimezoneOffset();

function offset(minutes: number): string {
  const way = Math.abs(minutes);
  return `${minutes < 0 ? '-' : '+'}${two(Math.floor(way / 60))}:${two(way % 60)}`;
}

/** How far a zone's clock is from Greenwich at present, such as "-04:00"; no way for a zone that nobody knows. */
export const offsetOf = (zone: string) => offset(minutesEast(toTzDate(zone)(Date.now())) || 0);

/** What the letters of a pattern stand for. Years, days and halves of the day may have small letters as well. */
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
  Z: (date) => offset(minutesEast(date)),
};

const letters =
  /\[([^\]]*)\]|YYYY|yyyy|[Yy]|MMMM|MMM|MM|M|dddd|ddd|DD|dd|[Dd]|HH|H|hh|h|mm|ss|[AaZ]/g;

/**
 * A date by a pattern such as "YYYY-MM-DD hh:mm A" or "yyyy-MM-dd HH:mm". What stands in square brackets is copied,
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

/** The date of `parseDate`, as a text when there is a format for it and no date is asked for. */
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

/** The texts that records are stamped with. */
export const DateTz = {
  /** The day in a zone: today without input. */
  getDateInTz: (tz: string, input?: DateInput) => newDate({ tz, asFormat: DAY }, input),
  /** The wall clock of a zone, now. */
  getDateTimeInTz: (tz: string) => newDate({ tz, asFormat: TIME }),
  /** The device's wall clock. */
  getDateTime: (input?: DateInput) => newDate({ asFormat: TIME }, input),
};

// ── as the company writes it ──

/** The company's patterns and zone; its configuration has them. */
export interface DateSettings {
  dateFormat(): string;
  timeFormat(): string;
  timezone(): string;
}

/** "expire" is the number of days that have passed, below zero for days to come. */
export type DateMode = 'all' | 'date' | 'time' | 'dayMonth' | 'dateChat' | 'expire';

const dayMonths: Record<string, string> = {
  'MM/DD/YYYY': 'MM/DD',
  'DD/MM/YYYY': 'DD/MM',
  'MMM DD, YYYY': 'MMM DD',
};

/** A record's date or time of day, by the device's clock. Numbers are seconds since 1970. */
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

/** Whole days on the clock of a zone, which may have been put forward or back meanwhile. */
function daysSince(date: Date, zone: string): number {
  const wallClock = (instant: number) =>
    instant + (minutesEast(toTzDate(zone)(instant)) || 0) * 60_000;
  return Math.trunc((wallClock(Date.now()) - wallClock(+date)) / 86_400_000);
}
