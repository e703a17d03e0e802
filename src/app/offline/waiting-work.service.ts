import { inject, Service } from '@angular/core';
import { Subject } from 'rxjs';
import { CoreService } from '../core/core.service';
import { DataStoreService } from '../core/data-store.service';
import { HttpService } from '../core/http.service';
import { isRecord } from '../core/records';
import { digest } from './digest';
import { FirstTries } from './first-tries';
import { createMutex } from './mutex';
import { gmt, OfflineQueue, pathOf, Payload } from './offline-request';
import { currentOwner } from './own-records';
import { hasToWait } from './replay/order';
import { readStored, writeStored } from './stored-work';
import { withServerIds } from './temporary-ids';
import { IDS_LIST, LAST_PLACE_KEY, notesKey, WORK_LISTS } from './waiting-lists';
import type {
  Draft,
  Entry,
  Items,
  Note,
  Noted,
  StatusChangeHold,
  Waiting,
  WorkList,
} from './waiting-work';

type List = keyof Items;
type Change<T> = (
  own: Noted<T>[],
  others: Noted<T>[],
  readAll: () => Promise<Waiting>,
) => Draft<T>[] | Promise<Draft<T>[]>;

/** The notes of one version of a list, each with the digest of its entry. */
type Notes = (Note & { of: string })[];

const digestOf = (item: unknown) => digest(JSON.stringify(item));

/**
 * The only reader and writer of the lists of waiting work. Whoever asks sees and changes the entries of one user, one
 * edit after another, in all tabs. What can't be read or written fails, and stays as it was.
 */
@Service()
export class WaitingWorkService {
  private readonly core = inject(CoreService);
  private readonly http = inject(HttpService);
  private readonly store = inject(DataStoreService);
  private readonly turn = createMutex();

  /** A try begins in the edit that stores its entry, and ends after the one that removes it. */
  readonly firstTries = new FirstTries();
  /** After each edit in this tab; true when it has brought something new to send. */
  readonly changed$ = new Subject<boolean>();

  read<L extends List>(list: L, owner = currentOwner(this.http)): Promise<Noted<Items[L]>[]> {
    return this.inTurn(() => this.own(list, owner));
  }

  readAll(owner = currentOwner(this.http)): Promise<Waiting> {
    return this.inTurn(() => this.all(owner));
  }

  /**
   * A call as it may go to the server now, with the server's ids in the place of temporary ones. Nothing when it would go
   * past earlier work that it depends on. What can't be read holds nothing back.
   */
  async callForNow(
    path: string,
    body?: unknown,
  ): Promise<{ path: string; body: unknown } | undefined> {
    const waiting = await this.readAll().catch(() => ({ entries: [], ids: {} }));
    const call = { path, body: isRecord(body) ? body : {} };
    if (hasToWait(waiting, call)) return undefined;
    return { ...withServerIds(call, waiting.ids), ...(!isRecord(body) && { body }) };
  }

  /**
   * Stores what `change` makes of the user's entries. The same list means no change, and gives false. All
   * lists wait for `change`, so it can't ask this service for anything: it gets a way to read them.
   */
  async edit<L extends List>(
    list: L,
    change: Change<Items[L]>,
    owner = currentOwner(this.http),
  ): Promise<boolean> {
    const drafts = await this.inTurn(async () => {
      const all = await this.load(list, owner);
      const own = all.filter(({ note }) => note.owner === owner);
      const others = all.filter(({ note }) => note.owner !== owner);
      const changed = await change(own, others, () => this.all(owner));
      if (changed === own) return null;
      await this.save(list, all, [...(await this.noted(changed, owner)), ...others]);
      return changed;
    });
    if (drafts) this.changed$.next(list !== IDS_LIST && drafts.some(({ note }) => !note?.mark));
    return !!drafts;
  }

  remove<L extends List>(
    list: L,
    isGone: (entry: Noted<Items[L]>) => boolean,
    owner = currentOwner(this.http),
  ): Promise<boolean> {
    const without: Change<Items[L]> = (own) =>
      own.some(isGone) ? own.filter((entry) => !isGone(entry)) : own;
    return this.edit(list, without, owner);
  }

  /** For what the server has. An entry that was changed on the way stays, to be sent again: that gives false. */
  removeSent({ list, note: { mark, owner } }: Entry): Promise<boolean> {
    return this.remove(list, ({ note }) => note.mark === mark, owner);
  }

  /** Adds to an entry's note, whatever its version is by now; `by` "mark": only while it is the same. */
  async addNote(entry: Entry, more: Partial<Note>, by: 'at' | 'mark' = 'at'): Promise<void> {
    const add: Change<Items[WorkList]> = (own) =>
      own.map(({ item, note }) => ({
        item,
        note: note[by] === entry.note[by] ? { ...note, ...more } : note,
      }));
    await this.edit(entry.list, add, entry.note.owner);
  }

  private inTurn<T>(job: () => Promise<T>): Promise<T> {
    return this.turn('waiting_work', job);
  }

  private async all(owner: string): Promise<Waiting> {
    const entries: Entry[] = [];
    for (const list of WORK_LISTS) {
      for (const noted of await this.own(list, owner)) {
        const entry = { ...noted, list } as Entry;
        const [path, body] = await this.callOf(entry);
        entries.push({ ...entry, path, body: isRecord(body) ? body : {} });
      }
    }
    const known = await this.own(IDS_LIST, owner);
    const ids = Object.fromEntries(known.map(({ item }) => [item.name, item.id]));
    if (!entries.some(({ note }) => note.isTried)) return { entries, ids };
    return { entries, ids, firstTries: await this.firstTries.marks() };
  }

  private async callOf({ list, item, note }: Entry): Promise<[string, unknown]> {
    switch (list) {
      case 'requests':
        return [pathOf(item.url), item.obj];
      case 'uploadRequests':
        return [item.uploadRequest.requestUrl, item.uploadRequest.requestPayload];
      case 'estimatesConfirmed':
        return ['/estimates/confirm', item];
      case 'wo_update_status_payload_holds': {
        const hold = note.hold ?? (await readStored<StatusChangeHold>(this.store, item));
        const body: Payload = { ...hold?.updateStatusPayload, lead_id: hold?.leadId };
        return ['/estimates/update_status', body];
      }
      default:
        return [item.url, item.doc];
    }
  }

  private async own<L extends List>(list: L, owner: string): Promise<Noted<Items[L]>[]> {
    if (!owner) return [];
    return (await this.load(list, owner)).filter(({ note }) => note.owner === owner);
  }

  private async load<L extends List>(list: L, owner: string): Promise<Noted<Items[L]>[]> {
    const stored = await readStored<OfflineQueue | unknown[]>(this.store, list);
    const items = (Array.isArray(stored) ? stored : (stored?.requests ?? [])) as Items[L][];
    if (!items.length) return [];

    const kept = await readStored<Notes[]>(this.store, notesKey(list));
    const versions = Array.isArray(kept) ? kept : [];
    const digests = items.map(digestOf);
    const notes =
      versions.find((version) => String(version.map(({ of }) => of)) === String(digests)) ??
      digests.map((own) => versions.flat().find(({ of }) => of === own));
    const found = items.map((item, place) => ({ item, note: notes[place] }));
    if (notes.every(Boolean)) return found as Noted<Items[L]>[];

    // an older list has no notes: it belongs to who is signed in
    const oldestFirst = <T>(all: T[]) => (list === 'requests' ? [...all].reverse() : all);
    const adopted = oldestFirst(await this.noted(oldestFirst(found), owner));
    await this.save(list, [], adopted);
    return adopted;
  }

  private async noted<T>(drafts: Draft<T>[], owner: string): Promise<Noted<T>[]> {
    if (!owner) throw new Error('Nobody is signed in');
    // the device's clock may be set back, and much happens in one millisecond
    const before = (await readStored<number>(this.store, LAST_PLACE_KEY)) ?? 0;
    let last = before;
    const noted = drafts.map(({ item, note }) => ({
      item,
      note: {
        ...note,
        owner: note?.owner ?? owner,
        at: note?.at ?? (last = Math.max(last + 1, Date.now())),
        made: note?.at ? note.made : Date.now(),
        mark: note?.mark ?? this.core.UUID(),
      },
    }));
    if (last !== before) await writeStored(this.store, LAST_PLACE_KEY, last);
    return noted;
  }

  /** The notes first, for the list as it will be and as it was: they fit, wherever the writing is interrupted. */
  private async save<T>(list: List, before: Noted<T>[], after: Noted<T>[]): Promise<void> {
    const versions = [after, before].map((entries) =>
      entries.map(({ item, note }) => ({ ...note, of: digestOf(item) })),
    );
    const items = after.map(({ item }) => item);
    const stored = list === 'requests' ? { gmt: gmt(), requests: items } : items;
    await writeStored(this.store, notesKey(list), versions).catch((error) => {
      if (after.length >= before.length) throw error; // a full device must still be able to let go
    });
    await writeStored(this.store, list, items.length ? stored : null);
    await writeStored(this.store, notesKey(list), items.length ? versions.slice(0, 1) : null);
  }
}
