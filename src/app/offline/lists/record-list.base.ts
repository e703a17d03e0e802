import { computed, inject, linkedSignal, signal, WritableSignal } from '@angular/core';
import { merge } from 'rxjs';
import { FrameService } from '../../core/frame.service';
import { deepClone, deepEqual, isTemporaryId } from '../../core/records';
import { hasAllWords } from '../../core/text';
import { AskService } from '../ask.service';
import { ConfigService } from '../../company/config.service';
import { Filters, getDefaultFiltersForType, ListType } from '../../company/filters/filters.model';
import { FiltersService } from '../../company/filters/filters.service';
import { anyPath, type CallPath } from '../calls';
import { ChangesService } from '../changes.service';
import { OfflineCrudService } from '../offline-crud.service';
import { currentOwner } from '../cache/own-records';
import { idOf, kindOf } from '../queue/temporary-ids';
import { IDS_LIST } from '../queue/waiting-lists';
import type { Waiting } from '../queue/waiting-work';
import { idsToKeep, newestFirst, pageOf, Paging } from './list-rules';
import { appendPage, Listed, Page, Pager } from './pager';

/** Milliseconds without another call before `searchAfterWhile` searches. */
const QUIET_TIME = 1000;

/** Milliseconds without another page after which the pages that followed the first are cached. */
const SCROLL_PAUSE = 3000;

/**
 * Base of the services that list a kind of record: the list screen's filters and pages, pagers for pickers, and the
 * cached records that all of them fall back on without network. A service says how its records are asked for, read and
 * cached.
 */
export abstract class RecordListService<
  T extends Listed,
  Type extends ListType,
> extends OfflineCrudService<T> {
  protected readonly ask = inject(AskService);
  protected readonly changes = inject(ChangesService);
  private readonly configuration = inject(ConfigService);
  private readonly frame = inject(FrameService);
  private readonly savedFilters = inject(FiltersService);

  /** Filters of the list screen. A change counts from the next first page on. */
  protected readonly listFilters: WritableSignal<Filters[Type]>;

  /** Pager of the list screen. */
  readonly list = new Pager<T, Filters[Type]>({
    online: this.online,
    page: (filters, page, isWanted, isQuiet) => {
      const isFresh = page === 1 && !filters.search;
      return this.askPage(this.asked(filters, page), page, isWanted, { isFresh, isQuiet });
    },
    // without network the list screens have no search box
    stored: (filters) => this.stored(filters, this.online() ? filters.search : ''),
  });
  readonly filtersNow = computed<object>(() => this.listFilters());
  /** The filters that the user has left out of a search. They come back when its text is deleted. */
  private leftOut?: Filters[Type];
  private readonly searched = computed(() => this.listFilters().search ?? '');
  /** The text in the list's search box, for which the search may not have begun yet. */
  readonly sought = linkedSignal(this.searched);
  /** Whether the list's rows still belong to another search than the text in its search box. */
  readonly isOutdated = computed(() => {
    const query = this.list.shownFor();
    return !!query && this.online() && (query.search ?? '') !== this.sought();
  });
  readonly loading = computed(() => this.list.loading() || this.isOutdated());

  /** Single records that came from the server, and not from the cache. */
  protected readonly answers = new WeakSet<T>();
  /** Records that the user has scrolled to and that aren't cached yet, the last page first. */
  private unkept: T[] = [];

  protected constructor(
    module: string,
    private readonly type: Type,
  ) {
    super(module);
    this.listFilters = signal(this.savedFilters.getFilters(type));
    this.core.on('logout').subscribe(() => {
      this.unkept = [];
      this.list.clear();
      this.leftOut = undefined;
      this.listFilters.set(getDefaultFiltersForType(type));
    });
    this.savedFilters.applied$.subscribe(({ list, filters, reloads }) => {
      if (list !== type) return;
      this.leftOut = undefined;
      this.listFilters.set(filters as Filters[Type]);
      if (reloads) void this.load(true);
    });
    // a user's first filters come with the configuration, maybe after the list has opened
    merge(this.core.on('config'), this.savedFilters.newDay$).subscribe(() => {
      this.refreshFilters();
      const { query } = this.list;
      if (query && !deepEqual(query, this.listFilters())) void this.load(true);
    });
    this.core.on('sync').subscribe(async () => {
      const gone = await this.dropSettled();
      if (this.list.rows().some(({ _id }) => gone.has(_id))) void this.refresh();
    });
    // The replay may have run before this service was created.
    void this.core.onComplete('config').then(() => this.dropSettled());
  }

  /** Loads a record from the server, or else from the cache. */
  abstract fetch(id: number | string): Promise<T | null | undefined>;
  /** Path and body of a page's request. */
  protected abstract request(filters: Filters[Type], page: number): [string, unknown];
  /**
   * Reads the records in a page's `data`. `before`: the queue at the time of the request. The reply may lack a change that was
   * sent since: it is added.
   */
  protected abstract recordsOf(data: unknown, before?: Waiting): T[] | Promise<T[]>;
  /**
   * Caches records. `isFresh`: they are the first page of the list, so what else is cached may be gone from it. `isAll`: there
   * are no other pages.
   */
  protected abstract keep(records: T[], isFresh: boolean, isAll?: boolean): Promise<unknown>;
  /** Reads the cached records. A service may give more than the wanted ones. */
  protected abstract cachedRecords(isWanted?: (id: number) => boolean): Promise<T[]>;
  /** Removes records from the service's caches, except for its documents, which `RecordListService` removes itself. */
  protected abstract dropCached(ids: number[]): Promise<unknown>;
  /**
   * Caches records that were made on the device, and that the server has got, under its ids, unless its own versions are
   * cached. The network may be gone before these can be fetched.
   */
  protected keepSent?(made: T[], ids: Map<number, number | undefined>): Promise<unknown>;
  /** Whether a cached record passes the filters, as far as the device can tell. */
  protected abstract passes(record: T, filters: Filters[Type]): boolean;
  /** Texts of a record that a search without network looks into. */
  protected abstract texts(record: T): (string | null | undefined)[];

  /** Reads the saved filters again. */
  refreshFilters(): void {
    this.leftOut = undefined;
    this.listFilters.set(this.savedFilters.getFilters(this.type));
  }

  /** Loads the list's next page, or its first one. False when nothing came; the user has been told why. */
  load(reset = false): Promise<boolean> {
    const goesOn = !reset && this.list.query;
    return goesOn ? this.list.more() : this.list.start(deepClone(this.listFilters()));
  }

  /** Loads again what the list shows, down to where the user has scrolled. */
  refresh(): Promise<boolean> {
    const isSame = deepEqual(this.list.query, this.listFilters());
    return isSame ? this.list.refresh() : this.load(true);
  }

  /** Refreshes the list for a user who hasn't asked for it: nothing shows that it is under way, or has failed. */
  refreshQuietly(): Promise<boolean> {
    return this.list.refreshQuietly();
  }

  /** Saves the filters, with the text when there is one, and lists from the first page what passes them. */
  search(text?: string): Promise<boolean> {
    if (text !== undefined) {
      const filters = (!text && this.leftOut) || this.listFilters();
      this.listFilters.set({ ...filters, search: text });
    }
    if (!this.searched()) this.leftOut = undefined;
    const saved = this.leftOut && { ...this.leftOut, search: this.searched() };
    this.savedFilters.storeFilters(saved ?? this.listFilters(), this.type);
    return this.load(true);
  }

  /** Searches all records for the text in the search box, or lists them all if there is none. */
  searchUnfiltered(): Promise<boolean> {
    this.leftOut = this.listFilters();
    this.listFilters.set({ ...getDefaultFiltersForType(this.type), search: this.searched() });
    return this.search();
  }

  searchAfterWhile(text?: string, quietTime = QUIET_TIME): void {
    if (text !== undefined) this.sought.set(text);
    this.core.afterWhile(`${this.type}Search`, () => void this.search(text), quietTime);
  }

  /**
   * Deletes a record after `ask`, which asks the user. With "outdated", the record has changed and stays, and the list is
   * loaded anew. Resolves to true when the server has deleted the record, and list, total and caches lack it. A deletion
   * never waits in the queue, as it deletes other records too.
   */
  protected async deleteRecord(
    path: CallPath,
    id: number,
    ask: () => Promise<'yes' | 'no' | 'outdated'>,
  ): Promise<boolean> {
    this.alert.destroy();
    const answer = await ask();
    if (answer === 'no') return false;
    const send = () => this.changes.sendNow(path, { id }).finally(this.configuration.addSpinner());
    if (answer === 'outdated' || (await send()) === 'failed') {
      // the server knows more of the record than the list, maybe that it is gone
      void this.list.refresh();
      return false;
    }

    this.list.remove(id);
    await this.dropCached([id]);
    return true;
  }

  /** The cached records, whatever the list's filters, for as long as the server hasn't answered. */
  storedList(): Promise<T[]> {
    return this.stored(getDefaultFiltersForType(this.type));
  }

  /** Picks the cached records that pass the filters, and sorts them, the newest first. */
  offlineFilter(records: T[], filters = this.listFilters()): T[] {
    const permitted = this.permittedFilters(filters);
    return newestFirst(records.filter((record) => this.passes(record, permitted)));
  }

  /** Makes a pager of all records that hold a text, whatever the list screen shows. What it loads is cached. */
  newPager(): Pager<T, string> {
    const all = getDefaultFiltersForType(this.type);
    return new Pager<T, string>({
      online: this.online,
      page: (search, page, isWanted) =>
        this.askPage(this.asked({ ...all, search }, page), page, isWanted),
      stored: (search) => this.stored(all, search),
    });
  }

  /** Whether a fetched record is the server's of now, and not a cached one. */
  isFromServer(record: T): boolean {
    return this.answers.has(record);
  }

  /** Whether a search for the text finds the record, as far as the device can tell. */
  holds(record: T, search: string): boolean {
    return hasAllWords(this.texts(record), search);
  }

  /**
   * The temporary ids of the records that no longer wait: each with the server's id, or with none when the user has
   * given the record up.
   */
  protected async settledIds(kind: string = this.type): Promise<Map<number, number | undefined>> {
    const known = (await this.work.read(IDS_LIST).catch(() => [])).map(({ item }) => item);
    const settled = known.filter(
      ({ name, id, isGivenUp }) => kindOf(name) === kind && (id || isGivenUp),
    );
    return new Map(settled.map(({ name, id }) => [Number(idOf(name)), id]));
  }

  /** The server's id of a record whose temporary id a screen or an address may still hold. */
  async serverIdOf(id: number | string): Promise<number | undefined> {
    return (await this.settledIds()).get(Number(id));
  }

  /** The records that were made on the device, and that the server doesn't have yet. */
  async waiting(): Promise<T[]> {
    await this.dropSettled();
    return (await this.cachedRecords(isTemporaryId)).filter(({ _id }) => isTemporaryId(_id));
  }

  /** Removes cached records that were made on the device once the server has them, or they would be listed twice. */
  private async dropSettled(): Promise<Map<number, number | undefined>> {
    const owner = currentOwner(this.http);
    const [gone, documents] = await Promise.all([this.settledIds(), this.restoreDocuments()]);
    if (currentOwner(this.http) !== owner) return new Map();
    const stays = ({ _id }: T) => !gone.has(_id);
    const made = documents.filter(({ _id }) => gone.get(_id));
    if (made.length) await this.keepSent?.(made, gone);
    if (currentOwner(this.http) !== owner) return new Map();
    await Promise.all([
      documents.every(stays) || this.setDocuments(this.getDocuments(stays), 'replace'),
      this.dropCached([...gone.keys()]),
    ]);
    // the server's version takes the place of the one that was made here, to be there without network too
    if (this.online()) for (const { _id } of made) void this.fetch(_id);
    return gone;
  }

  protected async stored(filters: Filters[Type], search = ''): Promise<T[]> {
    await this.dropSettled();
    const found = (await this.cachedRecords()).filter((record) => this.holds(record, search));
    return this.offlineFilter(found, filters);
  }

  private asked(filters: Filters[Type], page: number): [string, unknown] {
    return this.request(this.permittedFilters(filters), page);
  }

  /** The filters, limited to the user's own records if they may see no others. */
  private permittedFilters(filters: Filters[Type]): Filters[Type] {
    const isOfSales = this.type !== 'client' && this.type !== 'lead';
    return isOfSales ? this.savedFilters.ofSales(filters) : filters;
  }

  protected async askPage(
    [path, body]: [string, unknown],
    page: number,
    isWanted: () => boolean,
    { isFresh = false, isQuiet = false } = {},
  ): Promise<Page<T> | undefined> {
    const owner = currentOwner(this.http);
    const isHere = this.frame.whileHere();
    const before = await this.work.readToShow();
    const answer = await this.ask.post(anyPath(path), body);
    const rows = answer.data ? await this.readSafely(answer.data, before) : undefined;
    if (!isWanted() || currentOwner(this.http) !== owner) return undefined;
    // offline by now: the top bar says so, and the cached records stand in
    if (!rows) {
      if (this.online() && !isQuiet && isHere()) this.ask.tell(answer);
      return answer.isForbidden ? pageOf<T>([], page) : undefined;
    }
    const found = pageOf(rows, page, answer.reply as Paging);
    if (page === 1) void this.keep(rows, isFresh, !found.hasMore);
    else this.keepAfterScroll(rows);
    return found;
  }

  /** Caches records when the user has stopped to scroll: each write takes long enough to be felt. */
  private keepAfterScroll(rows: T[]): void {
    this.unkept = appendPage(rows, this.unkept);
    const keep = () => {
      const { unkept } = this;
      this.unkept = [];
      if (unkept.length) void this.keep(unkept, false);
    };
    this.core.afterWhile(`${this._module}Pages`, keep, SCROLL_PAUSE);
  }

  /**
   * Caches records as documents, for the services that do so. With `isFresh` (see `keep`), the documents cached so far
   * are removed, except for those that the server doesn't have yet.
   */
  protected async keepDocuments(records: T[], limit: number, isFresh = false): Promise<void> {
    const owner = currentOwner(this.http);
    await this.restoreDocuments();
    if (currentOwner(this.http) !== owner) return;
    const others = this.getDocuments(({ _id }) => !isFresh || isTemporaryId(_id));
    // the new records come first, and also take the place of older versions
    const all = appendPage(appendPage(records, others), records);
    const kept = idsToKeep(
      all.map(({ _id }) => _id),
      limit,
    );
    await this.setDocuments(
      all.filter(({ _id }) => kept.has(_id)),
      'replace',
    );
  }

  private async readSafely(data: unknown, before: Waiting): Promise<T[] | undefined> {
    try {
      return await this.recordsOf(data, before);
    } catch (error) {
      return void console.error(`Error while reading a page of ${this._module}: `, error);
    }
  }

  // Part of the service's interface, not used by the app's screens.

  /** Empties the list, and drops what is under way for it. */
  resetLoading(): void {
    this.list.clear();
  }
}
