import { computed, effect, inject, signal, untracked } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { filter, merge } from 'rxjs';
import { CoreService } from '../../core/core.service';
import { DateTz } from '../../core/dates';
import type { Day } from '../../formengine/controls/date/calendar';
import { refreshOnReturn } from '../../offline/refresh-on-return.effect';
import { ConfigService } from '../../signin/config.service';

/** Where an agenda's records come from, for the days from the first to the last. */
export interface AgendaSource<T> {
  /** The device's copy; nothing for days that were never loaded. */
  stored(from: Day, to: Day): Promise<T[] | undefined>;
  /** Nothing when the server doesn't answer, or refuses. */
  load(from: Day, to: Day): Promise<T[] | undefined>;
}

/** The days that the user chose, and the company's day on which they did. */
export interface ChosenDays {
  date: Day;
  dates: readonly Day[];
}

/** A choice counts on its own day: the next morning an agenda opens with that day's work. */
export function daysToOpen(chosen: Partial<ChosenDays> | null | undefined, today: Day): Day[] {
  const { date, dates } = chosen ?? {};
  const days = Array.isArray(dates) ? dates.filter((day) => typeof day === 'string' && day) : [];
  return date === today && days.length ? days : [today];
}

/**
 * The records of the chosen days: at first those that the device has, then the server's. An answer for days that are no
 * longer chosen is dropped. It lives with the screen that makes it.
 */
export class AgendaDays<T> {
  private readonly config = inject(ConfigService);

  /** One day, or the first and the last of several. */
  readonly dates = signal<readonly Day[]>([]);
  readonly records = signal<readonly T[]>([]);
  /** The company's day on which the records came. */
  readonly loadedOn = computed(() => {
    this.records();
    return this.today();
  });
  /** The device's copy has been read, or the server has answered. */
  readonly isOpen = signal(false);
  readonly loading = signal(true);
  readonly failed = signal(false);

  private last?: object;

  constructor(private readonly source: AgendaSource<T>) {
    const core = inject(CoreService);
    const isBack$ = core.on('online').pipe(filter(Boolean));
    merge(core.on('sync'), isBack$)
      .pipe(takeUntilDestroyed())
      .subscribe(() => this.dates().length && void this.load());
    refreshOnReturn(() => this.refreshQuietly());
  }

  /** The company's, wherever the device is. */
  today(): Day {
    return DateTz.getDateInTz(this.config.timezone());
  }

  /** Has the pins follow the records: `add` is called for each, after the former ones have gone. */
  pinWith(pins: { reset(): void }, add: (record: T) => void): void {
    effect(() => {
      const records = this.records();
      untracked(() => {
        pins.reset();
        records.forEach((record) => add(record));
      });
    });
  }

  async choose(dates: readonly Day[]): Promise<void> {
    if (!dates.length) return;
    this.dates.set(dates);
    this.records.set([]);
    this.isOpen.set(false);
    await this.load();
  }

  async load(): Promise<void> {
    const [from, to = from] = this.dates();
    const load = (this.last = {});
    const show = (records?: readonly T[]) => {
      if (records) this.records.set(records);
      this.isOpen.set(true);
    };
    this.loading.set(true);
    this.failed.set(false);
    const isKnown = this.records().length > 0;
    const answer = this.source.load(from, to);
    let isAnswered = false;
    const copy = isKnown ? Promise.resolve(undefined) : this.source.stored(from, to);
    const shown = copy.then((records) => {
      if (this.last === load && !isAnswered) show(records);
    });
    const records = await answer;
    if (!records) await shown;
    if (this.last !== load) return;
    isAnswered = true;
    if (records) show(records);
    this.failed.set(!records && this.config.online());
    this.loading.set(false);
  }

  /** For a user who hasn't asked for it: what is shown stays until there is an answer. */
  private async refreshQuietly(): Promise<void> {
    if (!this.dates().length || this.loading()) return;
    const [from, to = from] = this.dates();
    const load = (this.last = {});
    const records = await this.source.load(from, to);
    if (!records || this.last !== load) return;
    this.records.set(records);
    this.failed.set(false);
  }
}
