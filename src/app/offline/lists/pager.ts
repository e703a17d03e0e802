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
  /** `isWanted` says whether the pager still waits for this page. Nothing when the page didn't come. */
  page(query: Query, page: number, isWanted: () => boolean): Promise<Page<T> | undefined>;
  /** All copies on the device that answer the query. */
  stored(query: Query): Promise<T[]>;
}

/**
 * The answer to one query, a page at a time; without network the device's copies. The rows of the former query stay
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

  /**
   * `next` is 1 as long as the rows aren't the server's answer to this query. `until` is the page up to which the rows
   * are to come at once.
   */
  private run?: { query: Query; next: number; until: number; underWay?: Promise<boolean> };

  constructor(private readonly source: PageSource<T, Query>) {}

  get query(): Query | undefined {
    return this.run?.query;
  }

  /** From the first page. False when it didn't come, or another query has taken its place. */
  start(query: Query): Promise<boolean> {
    this.run = { query, next: 1, until: 1 };
    return this.more();
  }

  /** The same pages anew. Their rows change at once, so that the user stays where he has scrolled to. */
  refresh(): Promise<boolean> {
    const { run } = this;
    if (!run) return Promise.resolve(false);
    const until = run.underWay ? Math.max(run.next, run.until) : run.next - 1;
    this.run = { query: run.query, next: 1, until };
    return this.more();
  }

  /** The next page, if there is one. Who asks while it's under way waits for the same. */
  async more(): Promise<boolean> {
    const { run } = this;
    if (!run || (run.next > 1 && !this.hasMore())) return false;
    return (run.underWay ??= this.load(run).finally(() => (run.underWay = undefined)));
  }

  clear(): void {
    this.run = undefined;
    this.show({ rows: [], total: 0, hasMore: false });
    this.shownFor.set(undefined);
    this.loading.set(false);
    this.failed.set(false);
  }

  private async load(run: NonNullable<typeof this.run>): Promise<boolean> {
    const isWanted = () => this.run === run;
    this.loading.set(true);
    this.failed.set(false);

    const wasOnline = this.source.online();
    const page = wasOnline ? await this.pages(run, isWanted) : undefined;
    const isOnline = wasOnline && this.source.online();
    // a network that is there in name only must not leave the user with less than none at all
    const hasRows = this.rows().length > 0 && deepEqual(this.shownFor(), run.query);
    const fromDevice = !page && (!isOnline || !hasRows);
    const stored = fromDevice ? await this.source.stored(run.query) : undefined;
    if (!isWanted()) return false;

    if (page) {
      this.show({ ...page, rows: appendPage(run.next > 1 ? this.rows() : [], page.rows) });
      run.next = page.next;
    } else if (stored) {
      this.show({ rows: stored, total: stored.length, hasMore: false });
      run.next = 1;
    }
    this.shownFor.set(run.query);
    this.failed.set(isOnline && !page);
    this.loading.set(false);
    return !this.failed();
  }

  /** Those that are to come at once, joined; nothing when one of them doesn't come. */
  private async pages(
    { query, next, until }: NonNullable<typeof this.run>,
    isWanted: () => boolean,
  ): Promise<(Page<T> & { next: number }) | undefined> {
    let rows: T[] = [];
    for (; ; next++) {
      const page = await this.source.page(query, next, isWanted);
      if (!page) return undefined;
      rows = appendPage(rows, page.rows);
      if (next >= until || !page.hasMore) return { ...page, rows, next: next + 1 };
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
