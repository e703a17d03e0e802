import { computed, effect, inject, signal, untracked } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { filter, merge } from 'rxjs';
import { CoreService } from '../../core/core.service';
import { DateTz } from '../../core/dates';
import { everyMinute } from '../../core/every-minute';
import { onReturn } from '../../core/on-return';
import type { Day } from '../../core/calendar';
import { refreshOnReturn } from '../../offline/lists/refresh-on-return.effect';
import { ConfigService } from '../../company/config.service';

/** Loads an agenda's records for a range of days. */
export interface AgendaSource<T> {
  /** Reads the cached records; undefined for days that were never loaded. */
  stored(from: Day, to: Day): Promise<T[] | undefined>;
  /** Reads what the user has added to these days and the server doesn't know. It is shown also on days that were never loaded. */
  notSent?(from: Day, to: Day): Promise<T[]>;
  /** Loads the records from the server; undefined when it doesn't answer, or refuses. */
  load(from: Day, to: Day): Promise<T[] | undefined>;
}

/** The days that the user has chosen, and the day on which they did so (in the company's zone). */
export interface ChosenDays {
  date: Day;
  dates: readonly Day[];
}

/**
 * The days with which an agenda opens. A choice is valid only on its own day: the next morning the agenda shows that
 * day's work.
 */
export function daysToOpen(chosen: Partial<ChosenDays> | null | undefined, today: Day): Day[] {
  const { date, dates } = chosen ?? {};
  const days = Array.isArray(dates) ? dates.filter((day) => typeof day === 'string' && day) : [];
  return date === today && days.length ? days : [today];
}

/**
 * The records of the chosen days: first the cached ones, then the server's. An answer for days that are no longer
 * chosen is dropped. An instance lives as long as the screen that creates it.
 */
export class AgendaDays<T> {
  private readonly config = inject(ConfigService);

  readonly chosen = signal<ChosenDays>({ date: '', dates: [] });
  /** The chosen days: one, or the first and the last of several. */
  readonly dates = computed(() => this.chosen().dates);
  readonly records = signal<readonly T[]>([]);
  /** The day on which the records were loaded, in the company's zone. */
  readonly loadedOn = computed(() => {
    this.records();
    return this.today();
  });
  /** Whether there is something to show: the cached records have been read, or the server has answered. */
  readonly isOpen = signal(false);
  /** Whether the records are those of the chosen days. Without network, days that were never loaded aren't known. */
  readonly isKnown = signal(false);
  readonly loading = signal(true);
  readonly failed = signal(false);

  private last?: object;

  constructor(private readonly source: AgendaSource<T>) {
    const core = inject(CoreService);
    const isBack$ = core.on('online').pipe(filter(Boolean));
    merge(core.on('sync'), isBack$)
      .pipe(takeUntilDestroyed())
      .subscribe(() => this.dates().length && void this.load());
    // a new day begins without network too
    onReturn(() => this.leaveFormerDay());
    everyMinute(() => this.leaveFormerDay());
    // a crew may have it before them all day, and starts its travel from here
    refreshOnReturn(() => this.refreshQuietly(), { whileOpen: true });
  }

  /** Today in the company's zone, wherever the device is. */
  today(): Day {
    return DateTz.getDateInTz(this.config.timezone());
  }

  /** Updates the pins whenever the records change: it resets them, and calls `add` for each record. */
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
    this.chosen.set({ date: this.today(), dates });
    this.records.set([]);
    this.isKnown.set(false);
    this.isOpen.set(false);
    await this.load();
  }

  async load(): Promise<void> {
    if (this.isOutdated()) return this.choose([this.today()]);
    const [from, to = from] = this.dates();
    const load = (this.last = {});
    const show = (records?: readonly T[], isKnown = true) => {
      if (records) {
        this.records.set(records);
        this.isKnown.set(isKnown);
      }
      this.isOpen.set(true);
    };
    this.loading.set(true);
    this.failed.set(false);
    const isShown = this.records().length > 0;
    const answer = this.source.load(from, to);
    let isAnswered = false;
    const stored = async () => {
      const known = await this.source.stored(from, to);
      // a full device may not have stored what is shown
      if (known || this.isKnown()) return { records: known };
      return { records: await this.source.notSent?.(from, to), isKnown: false };
    };
    // What is shown is as new as the copy, unless the user has changed or given up something since.
    const copy = isShown ? answer.then((records) => (records ? undefined : stored())) : stored();
    const shown = copy.then((found) => {
      if (this.last === load && !isAnswered) show(found?.records, found?.isKnown);
    });
    const records = await answer;
    if (!records) await shown;
    if (this.last !== load) return;
    isAnswered = true;
    if (records) show(records);
    this.failed.set(!records && this.config.online());
    this.loading.set(false);
  }

  /** Whether the screen has stayed open past midnight: a choice is valid only on its own day. */
  private isOutdated(): boolean {
    return this.chosen().date !== this.today();
  }

  private leaveFormerDay(): void {
    if (this.dates().length && this.isOutdated()) void this.choose([this.today()]);
  }

  /** Refreshes the records without being asked by the user: what is shown stays until there is an answer. */
  private async refreshQuietly(): Promise<void> {
    if (!this.dates().length || this.loading()) return;
    const [from, to = from] = this.dates();
    const load = (this.last = {});
    const records = await this.source.load(from, to);
    if (!records || this.last !== load) return;
    this.records.set(records);
    this.isKnown.set(true);
    this.failed.set(false);
  }
}
