import { TZDateMini } from '@date-fns/tz';
import { format } from 'date-fns/format';

export type DateInput = Date | string | number | null | undefined;

/** Turns dates into those of the same instant that show the wall clock of a zone. */
export const toTzDate =
  (zone: string) =>
  (input: Date | string | number): Date =>
    new TZDateMini(+new Date(input), zone);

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

function read(input: Date | string | number, zone?: string): Date {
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
  return new Date(input);
}

/** Midnight at the beginning of the day. */
function calendarDate(year: number, month: number, day: number, zone?: string): Date {
  if (month > 12 || day > 31) throw new Error('Invalid date');
  return zone ? new TZDateMini(year, month - 1, day, zone) : new Date(year, month - 1, day);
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
