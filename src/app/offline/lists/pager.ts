import { signal } from '@angular/core';
import { deepEqual } from '../../core/records';

export interface Listed {
  _id: number;
}

export interface Page<T> {
  rows: T[];
  total: number;
  hasMore: boolean;
}

/** Where a pager gets its rows. None of these fails. */
export interface PageSource<T, Query> {
  online(): boolean;
  /**
   * `isWanted` says whether the pager still waits for this page. Nothing when the page didn't come; the user needn't know
   * why when `isQuiet`.
   */
  page(
    query: Query,
    page: number,
    isWanted: () => boolean,
    isQuiet: boolean,
  ): Promise<Page<T> | undefined>;
  /** All copies on the device that answer the query. */
  stored(query: Query): Promise<T[]>;
}

interface Run<Query> {
  query: Query;
  /** The page to ask for. 1 as long as the rows aren't the server's answer to this query. */
  next: number;
  /** Rows that are listed are to come again, */
  isRefresh?: boolean;
  /** and after them a page that was under way. */
  goesOn?: boolean;
  /** The user hasn't asked for it, and sees neither that it is under way nor that it has failed. */
  isQuiet?: boolean;
  underWay?: Promise<boolean>;
}

type Answer<T> = Page<T> & { next: number };

const oldestOf = ({ rows }: Page<Listed>) => rows.at(-1)?._id ?? 0;

/**
 * The answer to one query, a page at a time, newest first; without network the device's copies. The rows of the former query stay
 * until the new ones are there, and what comes for an older query goes nowhere.
 */
export class Pager<T extends Listed, Query> {
  readonly rows = signal<T[]>([]);
  readonly total = signal(0);
  readonly loading = signal(false);
  /** The last page that was asked for didn't come: `more` asks for it again. */
  readonly failed = signal(false);
  readonly hasMore = signal(false);
  /** The query that the rows belong to. */
  readonly shownFor = signal<Query | undefined>(undefined);
  /** Another object each time the list begins anew, which a refresh doesn't do. */
  readonly beginning = signal({});
  /** The places of the first and the last row that the user sees. */
  seen: readonly [first: number, last: number] = [0, 0];

  private run?: Run<Query>;

  constructor(private readonly source: PageSource<T, Query>) {}

  get query(): Query | undefined {
    return this.run?.query;
  }

  /** From the first page. False when it didn't come, or another query has taken its place. */
  start(query: Query): Promise<boolean> {
    this.run = { query, next: 1 };
    return this.more();
  }

  /**
   * The newest rows and those that the user sees, as the server has them now, however far down that is. Rows between
   * them stay; those below come when the user scrolls there. All change at once, so that the user keeps their place.
   */
  refresh(): Promise<boolean> {
    const { run } = this;
    if (!run) return Promise.resolve(false);
    const { query, next } = run;
    const goesOn = run.isRefresh ? run.goesOn : !!run.underWay;
    this.run = { query, next, isRefresh: next > 1, goesOn };
    return this.more();
  }

  /** As `refresh`, without a sign of it, and only if nothing is under way. After a failure all stays as it was. */
  async refreshQuietly(): Promise<boolean> {
    const { run } = this;
    if (!run || run.underWay || !this.source.online()) return false;
    const { query, next } = run;
    const quiet: Run<Query> = { query, next, isRefresh: next > 1, isQuiet: true };
    this.run = quiet;
    const isDone = await this.more();
    if (!isDone && quiet.isQuiet && this.run === quiet) this.run = run;
    quiet.isQuiet = false;
    return isDone;
  }

  /** The next page, if there is one. Who asks while it's under way waits for the same. */
  async more(): Promise<boolean> {
    const { run } = this;
    if (!run || (run.next > 1 && !run.isRefresh && !this.hasMore())) return false;
    if (run.underWay && run.isQuiet) {
      // the user has scrolled to the end meanwhile
      run.isQuiet = false;
      run.goesOn = true;
      this.loading.set(true);
    }
    return (run.underWay ??= this.load(run).finally(() => (run.underWay = undefined)));
  }

  clear(): void {
    this.run = undefined;
    this.show({ rows: [], total: 0, hasMore: false });
    this.shownFor.set(undefined);
    this.beginning.set({});
    this.loading.set(false);
    this.failed.set(false);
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
    // a network that is there in name only must not leave the user with less than none at all
    const isSame = deepEqual(this.shownFor(), run.query);
    const fromDevice = !page && (!isOnline || !isSame || !this.rows().length);
    const stored = fromDevice ? await this.source.stored(run.query) : undefined;
    if (!isWanted()) return false;

    if (page ? run.next === 1 : stored && !isSame) this.beginning.set({});
    if (page) {
      this.show(page);
      run.next = page.next;
    } else if (stored) {
      this.show({ rows: stored, total: stored.length, hasMore: false });
      run.next = 1;
    }
    if (page || stored) run.isRefresh = false;
    this.shownFor.set(run.query);
    this.failed.set(isOnline && !page);
    this.loading.set(false);
    return !this.failed();
  }

  /** The whole list with what the server has answered; nothing when a page didn't come. */
  private async answer(run: Run<Query>, isWanted: () => boolean): Promise<Answer<T> | undefined> {
    if (run.isRefresh) return this.renewed(run, isWanted);
    const page = await this.pages(run, isWanted, run.next);
    return page && { ...page, rows: appendPage(run.next > 1 ? this.rows() : [], page.rows) };
  }

  private async renewed(run: Run<Query>, isWanted: () => boolean): Promise<Answer<T> | undefined> {
    const idAt = (place: number) => this.rows()[place]?._id ?? Infinity;
    const lastSeen = () => idAt(this.seen[1]);
    const top = await this.pages(run, isWanted, 1, () => idAt(0));
    let end = top;
    if (top?.hasMore && oldestOf(top) > lastSeen()) {
      const size = top.rows.length / (top.next - 1);
      const known = this.rows().filter(({ _id }) => _id >= oldestOf(top)).length;
      // Leads come and go. A row keeps its distance from the top of the list or from its end: the smaller place is safe.
      const place = this.seen[0] + Math.min(top.rows.length - known, top.total - this.total());
      const first = Math.max(Math.floor(place / size) + 1, top.next);
      end = await this.pages(run, isWanted, first, lastSeen);
    }
    if (end?.hasMore && run.goesOn) {
      const next = await this.pages(run, isWanted, end.next);
      end = next && { ...next, rows: appendPage(end.rows, next.rows) };
    }
    if (!top || !end) return undefined;
    const newest = end.rows.at(0)?._id ?? 0;
    const between = this.rows().filter(({ _id }) => _id < oldestOf(top) && _id > newest);
    return { ...end, rows: appendPage([...top.rows, ...between], end.rows) };
  }

  /** From this page on until one reaches down to the id, joined. */
  private async pages(
    { query, isQuiet = false }: Run<Query>,
    isWanted: () => boolean,
    number: number,
    id = () => Infinity,
  ): Promise<Answer<T> | undefined> {
    for (let rows: T[] = []; ; number++) {
      const page = await this.source.page(query, number, isWanted, isQuiet);
      if (!page) return undefined;
      rows = appendPage(rows, page.rows);
      if (!page.hasMore || oldestOf(page) <= id()) return { ...page, rows, next: number + 1 };
    }
  }

  private show({ rows, total, hasMore }: Page<T>): void {
    this.rows.set(rows);
    this.total.set(total);
    this.hasMore.set(hasMore);
  }
}

/** A record created between two requests pushes a row onto the next page, so repeated ids are dropped. */
export function appendPage<T extends Listed>(rows: T[], more: T[]): T[] {
  return [...new Map([...rows, ...more].map((row) => [row._id, row])).values()];
}
