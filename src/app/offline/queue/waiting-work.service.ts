import { inject, Service } from '@angular/core';
import { Subject } from 'rxjs';
import { CoreService } from '../../core/core.service';
import { DataStoreService } from '../../core/data-store.service';
import { HttpService } from '../../core/http.service';
import { isRecord } from '../../core/records';
import { isStorageFull } from '../../core/storage-full';
import { FirstTries } from './first-tries';
import { clearAfterSync } from './clear-after-sync';
import { createMutex } from '../../core/mutex';
import { isSameList, matchNotes, Notes, notesOf } from './notes';
import { gmt, OfflineQueue, OfflineRequest, pathOf, Payload } from './offline-request';
import { currentOwner } from '../cache/own-records';
import { notedTries, Receipt, ReceiptBook, sentMarks, withReceipts } from './receipts';
import { hasToWait } from '../replay/order';
import { asNone, ifDamaged, putAside, readStored, writeStored } from './stored-work';
import { payloadOf, withServerIds } from './temporary-ids';
import { IDS_LIST, LAST_PLACE_KEY, notesKey, RESERVE_KEY, WORK_LISTS } from './waiting-lists';
import type {
  Draft,
  Entry,
  Items,
  KnownId,
  Note,
  Noted,
  StatusChangeHold,
  Waiting,
  WorkList,
} from './waiting-work';

type List = keyof Items;
/**
 * Makes the new list of one user out of their entries. `others`: those of the device's other users, which stay. It returns
 * `own` itself when nothing changes.
 */
type Change<T> = (
  own: Noted<T>[],
  others: Noted<T>[],
  readAll: () => Promise<Waiting>,
) => Draft<T>[] | Promise<Draft<T>[]>;

/** Characters that `RESERVE_KEY` takes up: enough for the receipts of some twenty new clients. */
const RESERVE = 8000;

/**
 * The only reader and writer of the queue. Whoever asks sees and changes the entries of one user, one edit after
 * another, in all tabs. What can't be read or written fails, and stays as it was; only a damaged list is put aside, so that
 * the others go on.
 */
@Service()
export class WaitingWorkService {
  private readonly core = inject(CoreService);
  private readonly http = inject(HttpService);
  private readonly store = inject(DataStoreService);
  private readonly turn = createMutex();
  private readonly book = new ReceiptBook(this.store);

  /**
   * Entries on their first try. Such a try begins in the edit that stores the entry, and ends after the one that
   * removes it.
   */
  readonly firstTries = new FirstTries();
  /** Emits after each edit in this tab; true when it has brought something new to send. */
  readonly changed$ = new Subject<boolean>();
  /** Emits the receipts that this tab has stored. They are no edits. */
  readonly receipts$ = new Subject<Receipt[]>();
  /** Marks of the entries that this tab has sent, removed or changed. */
  readonly endedHere = new Set<string>();
  /** Marks of the entries that this tab has removed because they were refused, or given up by the user. */
  readonly failedHere = new Set<string>();

  read<L extends List>(list: L, owner = currentOwner(this.http)): Promise<Noted<Items[L]>[]> {
    return this.inTurn(async () => this.own(list, owner, await this.book.read()));
  }

  readAll(owner = currentOwner(this.http)): Promise<Waiting> {
    return this.inTurn(() => this.all(owner));
  }

  /**
   * Reads the queue for a screen that shows its entries in the server's records. A queue that can't be read counts as
   * empty. `before`: the queue when the records were asked for. Entries that were sent since then come first, as the
   * server may have read the records before it took them.
   */
  async readToShow(before?: Waiting): Promise<Waiting> {
    const now = await this.readAll().catch((): Waiting => ({ entries: [], ids: {} }));
    return { ...now, entries: [...(before ? this.sentSince(before, now) : []), ...now.entries] };
  }

  /** The entries that have been sent between two readings of the queue. */
  sentSince(before: Waiting, now: Waiting): Entry[] {
    const marks = new Set(now.entries.map(({ note }) => note.mark));
    // a later version of an entry has another mark, and the same place
    const places = new Set(now.entries.map(({ note }) => note.at));
    const isSent = ({ note }: Entry) =>
      !marks.has(note.mark) && !places.has(note.at) && !this.failedHere.has(note.mark);
    // the server has taken them, also those that it had refused at first
    return before.entries
      .filter(isSent)
      .map((entry) => ({ ...entry, note: { ...entry.note, refusal: undefined } }));
  }

  /**
   * A call as it may go to the server now, with the server's ids in the place of temporary ones. Undefined when earlier
   * work that it depends on still waits. If the queue can't be read, the call may go.
   */
  async callForNow(
    path: string,
    body?: unknown,
  ): Promise<{ path: string; body: unknown } | undefined> {
    const waiting = await this.readAll().catch(() => ({ entries: [], ids: {} }));
    const call = { path, body: payloadOf(body) };
    if (hasToWait(waiting, call)) return undefined;
    return { ...withServerIds(call, waiting.ids), ...(!isRecord(body) && { body }) };
  }

  /**
   * Replaces the user's entries in a list by what `change` makes of them. The same list means no change, and gives
   * false. All lists wait for `change`, so it can't ask this service for anything: it gets a way to read them.
   */
  async edit<L extends List>(
    list: L,
    change: Change<Items[L]>,
    owner = currentOwner(this.http),
  ): Promise<boolean> {
    const drafts = await this.inTurn(async () => {
      const receipts = await this.book.read();
      const marks = sentMarks(receipts);
      const all = await this.load(list, owner, receipts);
      const unsent = all.filter(({ note }) => !marks.has(note.mark));
      const own = unsent.filter(({ note }) => note.owner === owner);
      const others = unsent.filter(({ note }) => note.owner !== owner);
      const changed = await change(own, others, () => this.all(owner));
      if (changed === own) return null;
      const stay = new Set(changed.map(({ note }) => note?.mark));
      for (const { note } of own) if (!stay.has(note.mark)) this.endedHere.add(note.mark);
      if (changed.length > own.length) await this.keepReserve();
      // Sent entries leave the list only in `settle`, together with the storage keys that they needed.
      const sent = all.filter(({ note }) => marks.has(note.mark));
      await this.save(list, all, [...(await this.noted(changed, owner)), ...others, ...sent]);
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

  /**
   * Removes an entry that the server has, and `others` of the same list. An entry that was changed on the way stays, to
   * be sent again: that gives false.
   */
  removeSent({ list, note: { mark, owner } }: Entry, others: Entry[] = []): Promise<boolean> {
    const marks = [mark, ...others.map(({ note }) => note.mark)];
    return this.remove(list, ({ note }) => marks.includes(note.mark), owner);
  }

  /** Puts an entry that was removed back into the queue, at its old place in the order. */
  async putBack({ list, item, note }: Entry): Promise<void> {
    const add: Change<Items[WorkList]> = (own) =>
      own.some(({ note: { mark } }) => mark === note.mark) ? own : [...own, { item, note }];
    await this.edit(list, add, note.owner);
  }

  /**
   * Notes a replay's progress, at a cost that doesn't grow with the lists. From then on nobody gets to see an entry that
   * was sent, and the ids are known. An entry that was changed on the way has another mark, and so stays.
   * Only the running replay may call this and `settle`: its lock is what guards the receipts.
   */
  async addReceipts(receipts: Receipt[], owner: string): Promise<void> {
    if (!receipts.length) return;
    for (const receipt of receipts) if ('mark' in receipt) this.endedHere.add(receipt.mark);
    await this.book.add(receipts).catch(() =>
      this.inTurn(async () => {
        // A full device makes room by removing what it has sent. If that isn't enough, the lists are written at once.
        await this.applyReceipts(owner).catch(console.error);
        await this.store.remove(RESERVE_KEY);
        await this.book.add(receipts).catch(() => this.applyReceipts(owner, receipts));
      }),
    );
    this.receipts$.next(receipts);
  }

  /** Brings the stored lists into line with the receipts. */
  settle(owner: string): Promise<void> {
    return this.inTurn(() => this.applyReceipts(owner));
  }

  /** Adds to an entry's note. With `by` "mark", a version that the user has changed meanwhile is left alone. */
  async addNote(
    entry: Pick<Entry, 'list' | 'note'>,
    more: Partial<Note>,
    by: 'at' | 'mark' = 'at',
  ): Promise<void> {
    const add: Change<Items[WorkList]> = (own) =>
      own.map(({ item, note }) => ({
        item,
        note: note[by] === entry.note[by] ? { ...note, ...more } : note,
      }));
    const write = () => this.edit(entry.list, add, entry.note.owner);
    await write().catch(async (error) => {
      if (!isStorageFull(error)) throw error;
      await this.store.remove(RESERVE_KEY);
      await write();
    });
  }

  private inTurn<T>(job: () => Promise<T>): Promise<T> {
    return this.turn('waiting_work', job);
  }

  /**
   * Updates the lists from the receipts. These are removed last: if the app ends before that, they are applied once
   * more. Sent entries are removed first, which makes room for the new ids.
   */
  private async applyReceipts(owner: string, more: Receipt[] = []): Promise<void> {
    const receipts = [...(await this.book.read()), ...more];
    const marks = sentMarks(receipts);
    for (const list of new Set(receipts.flatMap((it) => ('list' in it ? it.list : [])))) {
      const all = await this.load(list, owner, receipts);
      const left = all.filter(({ note }) => !marks.has(note.mark));
      const hasTries = receipts.some((it) => 'tried' in it && it.list === list);
      if (left.length === all.length && !hasTries) continue;
      if (list === 'requests') {
        const items = (some: typeof all) => some.map(({ item }) => item as OfflineRequest);
        const sent = all.filter(({ note }) => marks.has(note.mark));
        await clearAfterSync(this.store, items(sent), items(left));
      }
      await this.save(list, all, left);
    }
    if (receipts.some((receipt) => 'known' in receipt)) {
      const known = await this.load(IDS_LIST, owner, receipts);
      await this.save(IDS_LIST, known, withReceipts(known, receipts));
    }
    await this.book.clear();
  }

  private async keepReserve(): Promise<void> {
    if (await this.store.get(RESERVE_KEY)) return;
    await this.store.set(RESERVE_KEY, '0'.repeat(RESERVE));
  }

  private async all(owner: string): Promise<Waiting> {
    const receipts = await this.book.read();
    const entries: Entry[] = [];
    for (const list of WORK_LISTS) {
      for (const noted of await this.own(list, owner, receipts)) {
        const entry = { ...noted, list } as Entry;
        const [path, body] = await this.callOf(entry);
        entries.push({ ...entry, path, body: payloadOf(body) });
      }
    }
    const known = (await this.own(IDS_LIST, owner, receipts)).map(({ item }) => item);
    const ids = Object.fromEntries(known.map(({ name, id }) => [name, id]));
    if (!entries.some(({ note }) => note.isTried)) return { entries, ids, known };
    return { entries, ids, known, firstTries: await this.firstTries.marks() };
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
        const hold =
          note.hold ?? (await readStored<StatusChangeHold>(this.store, item).catch(asNone));
        const body: Payload = { ...hold?.updateStatusPayload, lead_id: hold?.leadId };
        return ['/estimates/update_status', body];
      }
      case 'formSubmitted':
        return [item.report?.path ?? '', item.report?.body];
      default:
        return [item.url, item.doc];
    }
  }

  private async own<L extends List>(
    list: L,
    owner: string,
    receipts: Receipt[],
  ): Promise<Noted<Items[L]>[]> {
    if (!owner) return [];
    const marks = sentMarks(receipts);
    const stored = await this.load(list, owner, receipts);
    const all = list === IDS_LIST ? withReceipts(stored as Noted<KnownId>[], receipts) : stored;
    return (all as typeof stored).filter(
      ({ note }) => note.owner === owner && !marks.has(note.mark),
    );
  }

  /** The list as it is stored, with the entries that have been sent. */
  private load<L extends List>(
    list: L,
    owner: string,
    receipts: Receipt[],
  ): Promise<Noted<Items[L]>[]> {
    // A list and its notes go together: only the notes say whose the entries are, and which of them the server may have.
    const without = () => putAside(this.store, [list, notesKey(list)]).then(() => []);
    return this.loadWhole(list, owner, receipts).catch(ifDamaged<Noted<Items[L]>[]>(without));
  }

  private async loadWhole<L extends List>(
    list: L,
    owner: string,
    receipts: Receipt[],
  ): Promise<Noted<Items[L]>[]> {
    const stored = await readStored<OfflineQueue | unknown[]>(this.store, list);
    const items = (Array.isArray(stored) ? stored : (stored?.requests ?? [])) as Items[L][];
    if (!items.length) return [];

    const kept = await readStored<Notes[]>(this.store, notesKey(list));
    const notes = matchNotes(items, Array.isArray(kept) ? kept : [], sentMarks(receipts));
    const found = items.map((item, place) => ({ item, note: notes[place] }));
    if (notes.every(Boolean)) return notedTries(found as Noted<Items[L]>[], receipts);

    // An older version of the app has stored no notes. Its entries count as those of the signed-in user.
    const oldestFirst = <T>(all: T[]) => (list === 'requests' ? [...all].reverse() : all);
    const adopted = oldestFirst(await this.noted(oldestFirst(found), owner));
    await this.save(list, [], adopted);
    return adopted;
  }

  private async noted<T>(drafts: Draft<T>[], owner: string): Promise<Noted<T>[]> {
    if (!owner) throw new Error('Nobody is signed in');
    // The device's clock may be set back, and several entries may be made in one millisecond.
    const before = (await readStored<number>(this.store, LAST_PLACE_KEY).catch(asNone)) ?? 0;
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

  /**
   * Stores a list. Before it, the notes of both the new and the old list are written. So the app may end at any time:
   * the stored list always has its notes.
   */
  private async save<T>(list: List, before: Noted<T>[], after: Noted<T>[]): Promise<void> {
    const versions = [after, before].map(notesOf);
    // If only the notes have changed, one writing is enough, and a full device needs no room for a second version.
    if (after.length && isSameList(versions[0], versions[1]))
      return writeStored(this.store, notesKey(list), versions.slice(0, 1));

    const items = after.map(({ item }) => item);
    const stored = list === 'requests' ? { gmt: gmt(), requests: items } : items;
    await writeStored(this.store, notesKey(list), versions).catch((error) => {
      if (after.length >= before.length) throw error; // a full device must still be able to remove entries
    });
    await writeStored(this.store, list, items.length ? stored : null);
    await writeStored(this.store, notesKey(list), items.length ? versions.slice(0, 1) : null);
  }
}
