import { inject, Service, signal } from '@angular/core';
import { merge } from 'rxjs';
import type { Tag } from '../../../../server/company/records';
import { CoreService } from '../../core/core.service';
import { DataStoreService } from '../../core/data-store.service';
import { HttpService, Reply } from '../../core/http.service';
import { currentOwner } from '../../offline/cache/own-records';
import { getFormattedTag, TagModel } from '../models/tag.model';
import { SessionReaderService } from '../../signin/session-reader.service';
import { keepCached } from './keep-cached';

/** Key of the cached tags, which `UserService` removes at sign-out. */
const KEPT = 'offline_tags';

/** The company's tags for clients and leads; also without network. */
@Service()
export class TagsService {
  private readonly core = inject(CoreService);
  private readonly http = inject(HttpService);
  private readonly reader = inject(SessionReaderService);
  private readonly store = inject(DataStoreService);

  readonly tags = signal<TagModel[]>([]);

  private hasFailed = false;

  constructor() {
    this.core.on('logout').subscribe(() => {
      this.tags.set([]);
      this.hasFailed = false;
    });
    this.core.on('online').subscribe((isOnline) => {
      if (isOnline && this.hasFailed) void this.load();
    });
    // what has waited on the device may have brought new ones
    merge(this.core.on('config'), this.core.on('sync')).subscribe(() => void this.load());
    if (this.core.completed('config')) void this.load();
  }

  tag(id: number): TagModel | undefined {
    return this.tags().find((tag) => tag.id === id);
  }

  /** Finds the tags with these ids; an unknown id gives undefined in its place. */
  getTags(ids: number[]): (TagModel | undefined)[] {
    return ids.map((id) => this.tag(id));
  }

  tagByName(tag: string | { name?: string | null } | null | undefined): TagModel | undefined {
    const wanted = typeof tag === 'string' ? tag : tag?.name;
    return wanted ? this.tags().find(({ name }) => name === wanted) : undefined;
  }

  /** Loads the tags again if a saved record has one that this device doesn't know. */
  learn(saved: readonly { name?: string | null }[] | null | undefined): void {
    if (saved?.some((tag) => tag.name && !this.tagByName(tag))) void this.load();
  }

  /** Loads the tags from the server. Those known so far stay until then, and also when that fails. */
  async load(): Promise<void> {
    if (!this.tags().length) await this.restore();
    const rows = (await this.reader.get<Reply<{ tags?: Tag[] }>>('/tags'))?.data?.tags;
    this.hasFailed = !rows;
    if (!rows) return;
    this.tags.set(rows.map(getFormattedTag));
    this.storeTagsToLocal(this.tags());
  }

  storeTagsToLocal(tags: TagModel[]): void {
    if (tags.length) keepCached(this.store, KEPT, tags);
  }

  private async restore(): Promise<void> {
    const owner = currentOwner(this.http);
    const kept = await this.store.getJsonAsync<TagModel[]>(KEPT);
    const isStillWanted = owner && owner === currentOwner(this.http) && !this.tags().length;
    if (isStillWanted && Array.isArray(kept)) this.tags.set(kept);
  }

  // Part of the service's interface, not used by the app's screens.

  readonly trackByTagFn = (tag: string | TagModel): string =>
    typeof tag === 'string' ? tag : `${tag.id}_${tag.name}`;
}
