// Part of the app's interface, not used by its screens.

import { firstValueFrom, Observable } from 'rxjs';
import type { HttpService, Reply } from '../../core/http.service';
import type { CachedDocuments } from './cached-documents';
import { currentOwner } from './own-records';

export interface ReadOptions<T> {
  /** Id of the one record to load. Without it a list is loaded. */
  _id?: number | string;
  url?: string;
  /** Text that follows the id in the address. */
  urlExtras?: string;
  method?: 'get' | 'post';
  body?: unknown;
  perPage?: number;
  page?: number;
  query?: Record<string, string | number>;
  /** Returns the record to show in place of a loaded one, or undefined to keep that. */
  replace?: (record: T) => T | undefined;
  filter?: (record: T) => boolean;
  sort?: (a: T, b: T) => number;
}

const LIST = '/api//get';

/** Loads a service's records, and falls back on the cached ones when that fails. */
export class DocumentReader<T extends object> {
  /** The list that the server sent last. */
  private fetched: T[] = [];

  constructor(
    private readonly http: HttpService,
    private readonly cache: CachedDocuments<T>,
    private readonly idKey: string,
  ) {}

  forget(): void {
    this.fetched = [];
  }

  /** Loads the record whose id is given, or else a list. */
  async read(options: ReadOptions<T>): Promise<T | T[] | undefined> {
    return options._id === undefined ? this.readList(options) : this.readOne(options);
  }

  private async readOne({ _id, url = '', urlExtras = '', replace }: ReadOptions<T>) {
    const find = (list: T[]) =>
      list.find((record) => (record as Record<string, unknown>)[this.idKey] === _id);
    const known = find(this.fetched);
    if (known) return known;
    const loaded = await this.load<T>(this.http.get(url + _id + urlExtras));
    return loaded ? (replace?.(loaded) ?? loaded) : find(await this.cache.restore());
  }

  private async readList(options: ReadOptions<T>): Promise<T[]> {
    const { replace, filter, sort } = options;
    const loaded = await this.load<T[]>(this.ask(options));
    if (loaded) {
      this.fetched = loaded;
      await this.cache.merge(structuredClone(loaded));
    }
    const list = structuredClone(loaded ?? (await this.cache.restore()))
      .map((record) => replace?.(record) ?? record)
      .filter(filter ?? (() => true));
    return sort ? list.sort(sort) : list;
  }

  private ask({ url = LIST, method, body, perPage, page, query }: ReadOptions<T>) {
    if (perPage === undefined && page === undefined) {
      return method === 'post' ? this.http.post<Reply>(url, body) : this.http.get<Reply>(url);
    }
    const members = Object.entries({ perPage, page, ...query });
    return this.http.get<Reply>(
      `${LIST}?${members.map(([name, value]) => `${name}=${value}`).join('&')}`,
    );
  }

  /** Data of an answer; null after a failure, and when the user has signed out meanwhile. */
  private async load<R>(answer: Observable<Reply>): Promise<R | null> {
    const owner = currentOwner(this.http);
    const reply = await firstValueFrom(answer).catch(() => null);
    return currentOwner(this.http) === owner ? ((reply?.data as R | undefined) ?? null) : null;
  }
}
