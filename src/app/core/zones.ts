import { tzOffset } from '@date-fns/tz';

/** Offsets of a zone in minutes east of Greenwich, in order; `ends` has the instant at which each of them ends. */
interface ZoneOffsets {
  name: string;
  east: number[];
  ends: number[];
}

/** The company's zone. A device that is no longer updated may have old rules for it. */
let known: ZoneOffsets | undefined;

/** Takes a zone's offsets from its packed row, as the file `assets/momenttz/latest.json` has it, in place of the device's. */
export function useZone(name: string, row: string): void {
  const [, , offsets = '', order = '', changes = ''] = row.split('|');
  const west = offsets.split(' ').map(fromBase60);
  let end = 0;
  known = {
    name,
    east: [...order].map((place) => 0 - west[fromBase60(place)]),
    ends: changes ? changes.split(' ').map((minutes) => (end += fromBase60(minutes) * 60_000)) : [],
  };
}

const DIGITS = '0123456789abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWX';

/** Reads a number such as "-1q.s", whose digits behind the point are sixtieths. */
function fromBase60(text: string): number {
  const [whole, part = ''] = text.replace('-', '').split('.');
  const value = [...(whole + part)].reduce((sum, digit) => sum * 60 + DIGITS.indexOf(digit), 0);
  return ((text.startsWith('-') ? -1 : 1) * value) / 60 ** part.length;
}

/** A zone's offset at an instant, in minutes east of Greenwich; NaN for an unknown zone. */
export function minutesEast(zone: string, instant: number): number {
  if (known?.name !== zone) return tzOffset(zone, new Date(instant));
  const place = known.ends.findIndex((end) => instant < end);
  return known.east.at(place)!;
}

/**
 * The instant at which a zone's clock shows a time, which is given as if it were Greenwich's. A time that the clock skips
 * is that much later, and one that it shows twice is the first of both.
 */
export function instantIn(zone: string, shown: number): number {
  const day = 24 * 60 * 60_000;
  const [before, after] = [shown - day, shown + day].map(
    (near) => minutesEast(zone, near) * 60_000,
  );
  const isRight = (offset: number) => minutesEast(zone, shown - offset) * 60_000 === offset;
  return shown - (isRight(after) && !isRight(before) ? after : before);
}

/** A date to read, whose fields are those of a zone's clock. */
export class ZonedDate extends Date {
  private readonly shown: Date;

  constructor(
    instant: number,
    readonly timeZone: string,
  ) {
    const east = minutesEast(timeZone, instant);
    super(isNaN(east) ? NaN : instant);
    this.shown = new Date(instant + east * 60_000);
  }

  override getTimezoneOffset(): number {
    return (+this - +this.shown) / 60_000;
  }

  override getFullYear(): number {
    return this.shown.getUTCFullYear();
  }

  override getMonth(): number {
    return this.shown.getUTCMonth();
  }

  override getDate(): number {
    return this.shown.getUTCDate();
  }

  override getDay(): number {
    return this.shown.getUTCDay();
  }

  override getHours(): number {
    return this.shown.getUTCHours();
  }

  override getMinutes(): number {
    return this.shown.getUTCMinutes();
  }

  override getSeconds(): number {
    return this.shown.getUTCSeconds();
  }
}
