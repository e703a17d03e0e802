import { signal } from '@angular/core';
import { areIdsEqual, deepEqual } from '../../core/records';

export interface Listed {
  _id: number;
}

export interface Page<T> {
  rows: T[];
  total: number;
  hasMore: boolean;
}

/** Source of a pager's rows. None of its methods fails. */
export interface PageSource<T, Query> {
  online(): boolean;
  /**
   * Loads a page; undefined when it didn't come. `isWanted` says whether the pager still waits for it. If `isQuiet`,
   * the user needn't know why it failed.
   */
  page(
    query: Query,
    page: number,
    isWanted: () => boolean,
    isQuiet: boolean,
  ): Promise<Page<T> | undefined>;
  /** All cached records that answer the query. */
  stored(query: Query): Promise<T[]>;
}

interface Run<Query> {
  query: Query;
  /** Number of the next page to load. It is 1 as long as the rows aren't the server's answer to this query. */
  next: number;
  /** Whether the listed rows are loaded again, and not the next page. */
  isRefresh?: boolean;
  /** Whether the listed rows are the device's copies, which the user sees without network. */
  isFromDevice?: boolean;
  /** Whether a refresh also loads the next page, because that was under way before. */
  goesOn?: boolean;
  /** Whether the user hasn't asked for the load, and sees neither that it is under way nor that it has failed. */
  isQuiet?: boolean;
  underWay?: Promise<boolean>;
}

type Answer<T> = Page<T> & { next: number };

/** How many rows are loaded at most so that a user who sees the device's copies keeps their place when the network is back. */
const MOST_COPIES = 100;

const oldestOf = ({ rows }: Page<Listed>) => rows.at(-1)?._id ?? 0;

/**
 * Loads the answer to a query a page at a time, newest first, or without network the cached records. The rows of the
 * former query stay until the new ones are there, and a late answer to an older query is dropped.
 */
export class Pager<T extends Listed, Query> {
  readonly rows = signal<T[]>([]);
  readonly total = signal(0);
  readonly loading = signal(false);
  /** Whether the last page that was asked for didn't come: `more` asks for it again. */
  readonly failed = signal(false);
  readonly hasMore = signal(false);
  /** The query that the rows belong to. */
  readonly shownFor = signal<Query | undefined>(undefined);
  /**
   * Becomes another object each time the list begins anew. A refresh does that only if it replaces the device's copies, and lacks
   * the row that the user sees.
   */
  readonly beginning = signal({});
  /** The places of the first and the last row that the user sees. */
  seen: readonly [first: number, last: number] = [0, 0];

  private run?: Run<Query>;
  /** The `total` of the server's last answer, which still counts the records that the user has deleted since. */
  private counted = 0;

  constructor(private readonly source: PageSource<T, Query>) {}

  get query(): Query | undefined {
    return this.run?.query;
  }

  /** Loads the first page of a query. False when it didn't come, or another query has taken its place. */
  start(query: Query): Promise<boolean> {
    this.run = { query, next: 1 };
    return this.more();
  }

  /**
   * Loads the newest rows again, and those that the user sees, however far down that is. Rows between them stay; those
   * below come when the user scrolls there. All change at once, so that the user keeps their place.
   */
  refresh(): Promise<boolean> {
    const { run } = this;
    if (!run) return Promise.resolve(false);
    const goesOn = run.isRefresh ? run.goesOn : !!run.underWay;
    this.run = { ...this.renewalOf(run), goesOn };
    return this.more();
  }

  /** Refreshes the rows without a sign of it, and only if nothing is under way. After a failure all stays as it was. */
  async refreshQuietly(): Promise<boolean> {
    const { run } = this;
    if (!run || run.underWay || !this.source.online()) return false;
    const quiet: Run<Query> = { ...this.renewalOf(run), isQuiet: true };
    this.run = quiet;
    const isDone = await this.more();
    if (!isDone && quiet.isQuiet && this.run === quiet) this.run = run;
    quiet.isQuiet = false;
    return isDone;
  }

  /** Loads the next page, if there is one. Calls while it's under way wait for the same page. */
  async more(): Promise<boolean> {
    const { run } = this;
    if (!run || (run.next > 1 && !run.isRefresh && !this.hasMore())) return false;
    if (run.underWay && run.isQuiet) {
      // the user has scrolled to the end during a quiet refresh, and waits for the next page now
      run.isQuiet = false;
      run.goesOn = true;
      this.loading.set(true);
    }
    return (run.underWay ??= this.load(run).finally(() => (run.underWay = undefined)));
  }

  /** Takes out a record that the user has deleted. */
  remove(id: number): void {
    const rows = this.rows().filter(({ _id }) => !areIdsEqual(_id, id));
    if (rows.length === this.rows().length) return;
    this.rows.set(rows);
    this.total.update((total) => Math.max(total - 1, 0));
  }

  clear(): void {
    this.run = undefined;
    this.show({ rows: [], total: 0, hasMore: false });
    this.shownFor.set(undefined);
    this.beginning.set({});
    this.loading.set(false);
    this.failed.set(false);
  }

  private renewalOf({ query, next, isFromDevice }: Run<Query>): Run<Query> {
    // from far down in the copies it would take too many requests
    const replacesCopies = isFromDevice && this.seen[1] < MOST_COPIES;
    return { query, next, isRefresh: next > 1 || replacesCopies, isFromDevice };
  }

  private async load(run: Run<Query>): Promise<boolean> {
    const isWanted = () => this.run === run;
    if (!run.isQuiet) {
      this.loading.set(true);
      this.failed.set(false);
    }

    const wasOnline = this.source.online();
    const page = wasOnline ? await this.answer(run, isWanted) : undefined;
    if (!page && run.isQuiet) return false;
    const isOnline = wasOnline && this.source.online();
    // When the server doesn't answer, the user sees the cached records, as without network. But if the listed rows
    // already answer this query, these stay.
    const isShown = deepEqual(this.shownFor(), run.query);
    const fromDevice = !page && (!isOnline || !isShown || !this.rows().length);
    const stored = fromDevice ? await this.source.stored(run.query) : undefined;
    if (!isWanted()) return false;

    const firstSeen = this.idAt(this.seen[0]);
    const isInPlace = run.isRefresh && page?.rows.some(({ _id }) => _id === firstSeen);
    if (page ? run.next === 1 && !isInPlace : stored && !isShown) this.beginning.set({});
    if (page) {
      this.show(page);
      run.next = page.next;
      run.isFromDevice = false;
    } else if (stored) {
      this.show({ rows: stored, total: stored.length, hasMore: false });
      run.next = 1;
      run.isFromDevice = true;
    }
    if (page || stored) run.isRefresh = false;
    this.shownFor.set(run.query);
    this.failed.set(isOnline && !page);
    this.loading.set(false);
    return !this.failed();
  }

  /** The whole list with what the server has answered; undefined when a page didn't come. */
  private async answer(run: Run<Query>, isWanted: () => boolean): Promise<Answer<T> | undefined> {
    // The copies may have gaps: all pages down to what the user sees take their place. Behind the newest clients there may be
    // a copy of one from years ago, which thousands of others precede in the server's list.
    if (run.isFromDevice && run.isRefresh)
      return this.pages(run, isWanted, 1, () => this.idAt(this.seen[1]), MOST_COPIES);
    if (run.isRefresh) return this.renewed(run, isWanted);
    const page = await this.pages(run, isWanted, run.next);
    if (!page || run.next === 1) return page;
    const gone = page.total ? this.counted - page.total : 0;
    const skipped = await this.skippedRows(run, isWanted, gone);
    return skipped && { ...page, rows: appendPage([...this.rows(), ...skipped], page.rows) };
  }

  /**
   * Loads again the pages to which rows of the next one may have moved up, as so many records are `gone` from the list.
   */
  private async skippedRows(
    run: Run<Query>,
    isWanted: () => boolean,
    gone: number,
  ): Promise<T[] | undefined> {
    const pageSize = Math.max(this.rows().length / (run.next - 1), 1);
    const first = Math.max(run.next - Math.ceil(gone / pageSize), 1);
    const rows: T[] = [];
    for (let number = first; number < run.next; number++) {
      const page = await this.pages(run, isWanted, number);
      if (!page) return undefined;
      rows.push(...page.rows);
    }
    return rows;
  }

  /** The list with its newest rows and those that the user sees loaded again. */
  private async renewed(run: Run<Query>, isWanted: () => boolean): Promise<Answer<T> | undefined> {
    const top = await this.pages(run, isWanted, 1, () => this.idAt(0));
    let end = top && (await this.seenPages(run, isWanted, top));
    if (end?.hasMore && run.goesOn) {
      const next = await this.pages(run, isWanted, end.next);
      end = next && { ...next, rows: appendPage(end.rows, next.rows) };
    }
    if (!top || !end) return undefined;
    const newest = end.rows.at(0)?._id ?? 0;
    const between = this.rows().filter(({ _id }) => _id < oldestOf(top) && _id > newest);
    return { ...end, rows: appendPage([...top.rows, ...between], end.rows) };
  }

  /** Loads the pages with the rows that the user sees. Gives the newest ones, `top`, if they reach down to these. */
  private async seenPages(
    run: Run<Query>,
    isWanted: () => boolean,
    top: Answer<T>,
  ): Promise<Answer<T> | undefined> {
    const lastSeen = () => this.idAt(this.seen[1]);
    if (!top.hasMore || oldestOf(top) <= lastSeen()) return top;
    const pageSize = top.rows.length / (top.next - 1);
    // The user sees row 45. Since then, three leads were made and one was deleted. If that one stood above the row, the row is
    // the 47th now, otherwise the 48th. Loading begins at the smaller place, so that no row is missed that the user sees.
    const known = this.rows().filter(({ _id }) => _id >= oldestOf(top)).length;
    const moved = Math.min(top.rows.length - known, top.total - this.total());
    const first = Math.floor((this.seen[0] + moved) / pageSize) + 1;
    return this.pages(run, isWanted, Math.max(first, top.next), lastSeen);
  }

  private idAt(place: number): number {
    return this.rows()[place]?._id ?? Infinity;
  }

  /** Loads pages from this number on, until one reaches down to the id or there are `most` rows, and joins them. */
  private async pages(
    { query, isQuiet = false }: Run<Query>,
    isWanted: () => boolean,
    number: number,
    id = () => Infinity,
    most = Infinity,
  ): Promise<Answer<T> | undefined> {
    for (let rows: T[] = []; ; number++) {
      const page = await this.source.page(query, number, isWanted, isQuiet);
      if (!page) return undefined;
      rows = appendPage(rows, page.rows);
      const isEnough = oldestOf(page) <= id() || rows.length >= most;
      if (!page.hasMore || isEnough) return { ...page, rows, next: number + 1 };
    }
  }

  private show({ rows, total, hasMore }: Page<T>): void {
    this.rows.set(rows);
    this.total.set(total);
    this.counted = total;
    this.hasMore.set(hasMore);
  }
}

/**
 * Adds a page without repeated ids: a record created between two requests pushes a row onto the next page. Of two rows with
 * one id, the one in `more` stays.
 */
export function appendPage<T extends Listed>(rows: T[], more: T[]): T[] {
  return [...new Map([...rows, ...more].map((row) => [row._id, row])).values()];
}
