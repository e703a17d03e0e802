import { inject } from '@angular/core';
import { CoreService } from '../../core/core.service';
import { DataStoreService } from '../../core/data-store.service';
import { HttpService } from '../../core/http.service';
import { currentOwner } from './own-records';
import { idsToKeep } from '../lists/list-rules';

/**
 * Cache of records, each under a storage key of its own, with the list of their ids under the kind's name and "_ids".
 * Beyond the limit, those written longest ago are removed; when their user signs out, all are.
 */
export class RecordCache<T> {
  private readonly store = inject(DataStoreService);
  protected readonly http = inject(HttpService);
  private last: Promise<unknown> = Promise.resolve();

  constructor(
    private readonly kind: string,
    private readonly limit: number,
    private readonly prefix = `${kind}_`,
  ) {
    inject(CoreService)
      .on('logout')
      .subscribe(() => (this.last = this.last.then(() => this.handTo('')).catch(console.error)));
  }

  get(id: number | string): Promise<T | undefined> {
    return this.inTurn(async () => this.read(await this.idNow(id)));
  }

  async all(isWanted: (id: number) => boolean = () => true): Promise<T[]> {
    const found = await this.inTurn(async () =>
      Promise.all((await this.ids()).filter(isWanted).map((id) => this.read(id))),
    );
    return (found ?? []).filter((record) => record !== undefined);
  }

  put(records: T[], idOf: (record: T) => number): Promise<void> {
    return this.inTurn(async () => {
      const before = await this.ids();
      const kept = idsToKeep([...records.map(idOf), ...before], this.limit);
      await this.removeRecords(before.filter((id) => !kept.has(id)));
      // the ids first: a record that no list names would never be removed
      if (!(await this.store.setJson(`${this.kind}_ids`, [...kept]))) return;
      for (const record of records.filter((record) => kept.has(idOf(record)))) {
        await this.store.setJson(this.prefix + idOf(record), record);
      }
    });
  }

  /** Changes a cached record. Does nothing when there is none with this id. */
  change(id: number | string, changed: (record: T) => T): Promise<void> {
    return this.inTurn(async () => {
      const now = await this.idNow(id);
      const record = await this.read(now);
      if (record) await this.store.setJson(this.prefix + now, changed(record));
    });
  }

  /** Changes the cached records for which `isMeant` holds. */
  changeAll(isMeant: (record: T) => boolean, changed: (record: T) => T): Promise<void> {
    return this.inTurn(async () => {
      for (const id of await this.ids()) {
        const record = await this.read(id);
        if (record && isMeant(record)) await this.store.setJson(this.prefix + id, changed(record));
      }
    });
  }

  remove(...ids: number[]): Promise<void> {
    return this.inTurn(async () => {
      const before = await this.ids();
      const gone = new Set(ids);
      const kept = before.filter((id) => !gone.has(id));
      if (kept.length === before.length) return;
      await this.removeRecords(before.filter((id) => gone.has(id)));
      await this.store.setJson(`${this.kind}_ids`, kept);
    });
  }

  /** Brings the cache up to date before each use, in the same turn. */
  protected prepare(): Promise<void> {
    return Promise.resolve();
  }

  /** The id under which a record is cached now. An estimate that was made as 1709629200000 may have moved to 30001. */
  protected async idNow(id: number | string): Promise<number | string> {
    return id;
  }

  /**
   * Moves cached records to other ids, as `ids` maps them; call it in `prepare`. If another version is cached under the
   * new id already (`there`), `latest` chooses one of the two. `isLater`: whether the moved version was written last.
   */
  protected async move(
    ids: Map<number, number>,
    latest: (moved: T, there: T | undefined, isLater: boolean) => Promise<T>,
  ): Promise<void> {
    const before = await this.ids();
    const moved = new Map<number, number>();
    for (const id of before) {
      const to = ids.get(id);
      if (!to) continue;
      const [record, there] = [await this.read(id), await this.read(to)];
      const isLater = !before.includes(to) || before.indexOf(id) < before.indexOf(to);
      const kept = record ? await latest(record, there, isLater) : there;
      // a full device keeps the record where it is
      if (kept === there || (await this.store.setJson(this.prefix + to, kept))) moved.set(id, to);
    }
    const after = [...new Set(before.map((id) => moved.get(id) ?? id))];
    if (moved.size && (await this.store.setJson(`${this.kind}_ids`, after)))
      await this.removeRecords([...moved.keys()]);
  }

  /** Runs the jobs one after another, each for the user who asked for it or not at all. */
  protected inTurn<R>(job: () => Promise<R>): Promise<R | undefined> {
    const owner = currentOwner(this.http);
    const turn = this.last.then(async () => {
      if (!owner || owner !== currentOwner(this.http)) return undefined;
      await this.handTo(owner);
      await this.prepare();
      return job();
    });
    this.last = turn.catch(() => undefined); // its caller hears of a failure
    return turn;
  }

  private async handTo(owner: string): Promise<void> {
    const key = `${this.kind}_ids_owner`;
    const former = await this.store.get(key);
    if (former === owner) return;
    if (former) {
      await this.removeRecords(await this.ids());
      await this.store.remove(`${this.kind}_ids`);
    }
    await (owner ? this.store.set(key, owner) : this.store.remove(key));
  }

  protected async ids(): Promise<number[]> {
    const ids = await this.store.getJson<unknown>(`${this.kind}_ids`);
    return Array.isArray(ids) ? ids.map(Number) : [];
  }

  protected async read(id: number | string): Promise<T | undefined> {
    return (await this.store.getJson<T>(this.prefix + id)) ?? undefined;
  }

  private async removeRecords(ids: number[]): Promise<void> {
    await Promise.all(ids.map((id) => this.store.remove(this.prefix + id)));
  }
}
