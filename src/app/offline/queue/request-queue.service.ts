import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { AlertService } from '../../core/alert/alert.service';
import { DataStoreService } from '../../core/data-store.service';
import { HttpService } from '../../core/http.service';
import { ConfigService } from '../../company/config.service';
import type { ComparedPath, WaitingPath } from '../calls';
import { ChangesService } from '../changes.service';
import { NextToSyncService } from './next-to-sync.service';
import {
  createdAt,
  isAllowedUrl,
  isChainable,
  isOfLead,
  isPath,
  isPayment,
  isProjectSave,
  isReplacedBy,
  isSecret,
  joinSteps,
  OfflineRequest,
  Payload,
  projectHold,
  savedRecordId,
  snapshot,
  SyncStep,
} from './offline-request';
import { currentOwner } from '../cache/own-records';
import { asChange, changeBetween } from '../replay/later-changes';
import { isChange, isFollowed } from '../replay/order';
import { notKeptText } from './stored-work';
import { Call, namesIn, namesMadeBy, payloadOf } from './temporary-ids';
import {
  briefVersions,
  changedCreation,
  Draft,
  HeldCall,
  isRefused,
  Note,
  Noted,
  revised,
  seenSince,
} from './waiting-work';
import { WaitingWorkService } from './waiting-work.service';

export interface QueueOptions {
  /**
   * What the user has now changed in a creation, for the case that other changes of its record wait already: these may
   * have changed the same. Without it, the difference from the older version is taken.
   */
  change?: Call<ComparedPath>;
  /** For a change, the payloads of the versions that the user knew, so that it is merged (see `SharedRecord`). */
  seen?: Payload[];
  /**
   * The place in a chain of a request that makes a record; by default the one that `NextToSyncService` has prepared.
   */
  step?: SyncStep;
  /**
   * For the save of a project, the mark of the queued one that its editor has shown; "" for none. Any other was made in
   * another tab, and stays: both are sent.
   */
  shown?: string;
}

interface AddOptions extends Pick<QueueOptions, 'shown' | 'step'> {
  /** Whether the caller has already dealt with the user's change of a creation. */
  hasChange?: boolean;
  note?: Partial<Note>;
  /** Function that is awaited in the edit that stores the request. */
  begin?: () => Promise<unknown>;
}

/** The signed-in user's requests that wait for the network. */
@Service()
export class RequestQueueService {
  private readonly http = inject(HttpService);
  private readonly store = inject(DataStoreService);
  private readonly config = inject(ConfigService);
  private readonly alert = inject(AlertService);
  private readonly translate = inject(TranslateService);
  private readonly work = inject(WaitingWorkService);
  private readonly chain = inject(NextToSyncService);
  private readonly changes = inject(ChangesService);
  /** Requests that were taken out. One that is queued again is the same one: it keeps its step, and so its files. */
  private readonly takenOut = new Set<Noted<OfflineRequest>>();

  /** Reads the queued requests, newest first. */
  async read(): Promise<OfflineRequest[]> {
    return (await this.work.read('requests')).map(({ item }) => item);
  }

  /**
   * Queues a request in place of an older one for the same record, and tells the user that it waits. False when it
   * wasn't queued.
   */
  async storeRequestOffline(
    path: WaitingPath,
    method: 'post',
    payload?: Payload,
    { change, seen, step, shown }: QueueOptions = {},
  ): Promise<boolean> {
    if (/draft/i.test(path) || isSecret(path) || isPayment(path)) return false;
    try {
      // that change alone is enough, whatever becomes of the new version
      const isIt = (queued: OfflineRequest) => isReplacedBy(queued, path, payload);
      const isKept =
        !!change && (await this.keepLast(change, path, (await this.read()).find(isIt)?.obj));
      await this.add(path, method, snapshot(payload), {
        hasChange: !!change,
        note: seen && { seen: snapshot(seen) },
        shown,
        step,
      }).catch((error) => {
        if (!isKept) throw error;
        console.error(error);
      });
    } catch (error) {
      console.error('Error while storeRequest: ', error);
      this.alert.error(this.translate.instant(notKeptText(error)));
      return false;
    }
    this.alert.destroy();
    this.alert.info(this.translate.instant('a.yourDataWillSynchronized'));
    return true;
  }

  /**
   * Stores a creation for its first try, under the note's mark: so it outlasts a sign-out and the end of the app. The replay
   * leaves it alone until the returned function is called. Fails when the device can't keep it.
   */
  async storeForTry(
    path: WaitingPath,
    payload: Payload,
    note: Pick<Note, 'mark' | 'seen'>,
  ): Promise<() => Promise<unknown>> {
    let end: (() => Promise<unknown>) | undefined;
    const begin = async () => (end ??= await this.work.firstTries.begin(note.mark));
    try {
      await this.add(path, 'post', payload, { note: { ...note, isTried: true }, begin });
      return end!;
    } catch (error) {
      await end?.();
      throw error;
    }
  }

  async getStoredRequestsByURL(path: string, remove = false): Promise<OfflineRequest[] | null> {
    if (!isAllowedUrl(path)) return null;
    const found = (await this.read()).filter(({ url }) => isPath(url, path));
    if (remove) await this.work.remove('requests', ({ item }) => isPath(item.url, path));
    return found;
  }

  /** Changes a queued request. Resolves to false when there is no such request, or no more. */
  editRequest(
    id: number | string,
    patch: Partial<OfflineRequest> | ((queued: OfflineRequest) => Partial<OfflineRequest>),
  ): Promise<boolean> {
    const edited = this.work.edit('requests', (own) => {
      const found = own.find(({ item }) => item.id === Number(id));
      if (!found) return own;
      const item = { ...found.item, ...(typeof patch === 'function' ? patch(found.item) : patch) };
      return own.map((queued) => (queued === found ? revised(found, item) : queued));
    });
    return orFalse(edited, 'Error while editRequest: ');
  }

  /**
   * Changes what a queued creation says; it stays the same request, at its place. `name` is that of a record which it
   * makes. Nothing when no such creation waits. The user is told as by `storeRequestOffline`.
   */
  async changeCreation(
    path: WaitingPath,
    name: string,
    changed: (body: Payload) => Payload,
  ): Promise<'waiting' | 'failed' | undefined> {
    const isIt = ({ item }: Noted<OfflineRequest>) =>
      isPath(item.url, path) && namesMadeBy(item).includes(name);
    try {
      const isChanged = await this.work.edit('requests', (own) => {
        if (!own.some(isIt)) return own;
        const change = (it: Noted<OfflineRequest>) =>
          changedCreation(it, { ...it.item, obj: snapshot(changed(it.item.obj ?? {})) });
        return own.map((queued) => (isIt(queued) ? change(queued) : queued));
      });
      if (!isChanged) return undefined;
    } catch (error) {
      console.error('Error while changing a creation: ', error);
      this.alert.error(this.translate.instant(notKeptText(error)));
      return 'failed';
    }
    const text = this.translate.instant('a.yourDataWillSynchronized');
    this.alert.info({ text, unique: 'held' });
    return 'waiting';
  }

  removeStoredUnit(id: number | string, byLeadId = false): Promise<boolean> {
    const removed = this.work.remove('requests', (queued) => {
      const isGone = byLeadId ? isOfLead(queued.item, Number(id)) : queued.item.id === Number(id);
      if (isGone) this.takenOut.add(queued);
      return isGone;
    });
    return orFalse(removed, 'Error while removing object from sync requests: ');
  }

  private async add(
    path: WaitingPath,
    method: 'post',
    obj?: Payload,
    { hasChange, note, shown, step: given, begin }: AddOptions = {},
  ): Promise<void> {
    const request: OfflineRequest = {
      id: 0,
      created_at: createdAt(new Date()),
      url: `${this.config.url() || this.http.url.replace(/app$/, '')}app${path}`,
      [method]: true,
    };
    if (obj) request.obj = obj;
    // at once: the caller may start on the next chain before this request is stored
    const step = given ?? (isChainable(path) ? this.chain.takeStep() : undefined);

    // found by its record: its id is just the time, when another request has the record's
    const takenOut = [...this.takenOut].filter(
      ({ item, note }) => note.owner === currentOwner(this.http) && isReplacedBy(item, path, obj),
    );
    let former: OfflineRequest | undefined;
    await this.work.edit('requests', async (own, others, readAll) => {
      await begin?.();
      let older = own.find(({ item }) => isReplacedBy(item, path, obj));
      // at the older one's place it would be undone by what the user has done in between; a refused one it mends
      const mayStay = older && isProjectSave(path) && older.note.refusal === undefined;
      const isUnseen = mayStay && !!note?.seen && shown !== undefined && older!.note.mark !== shown;
      const isStaying = mayStay && (isUnseen || isFollowed(await readAll(), older!.note.at));
      /** What the user has seen since, and the server will have by then. */
      const earlier = isStaying && !isUnseen && note?.seen && older!.item.obj;
      if (isStaying) older = undefined;
      const taken = [...own, ...others].map(({ item }) => item.id);
      // a chain may name the older one by its id
      request.id = older?.item.id ?? freeId(taken, savedRecordId(path, obj));
      former = older?.item ?? takenOut.at(-1)?.item;
      const nextToSync = joinSteps(former?.nextToSync, step && { ...step, singleUploadUrl: path });
      if (nextToSync) {
        request.nextToSync = { ...nextToSync, currentId: request.id };
        request.syncSeparately = true;
      }
      const kept = own.filter((queued) => queued !== older);
      // what was done with a record after its making stays behind it
      const change = isProjectSave(path) ? revised : changedCreation;
      const draft = older && isChainable(path) ? change(older, request) : { item: request };
      // a save that was refused at its only try has left nothing on the server, and its editor shows what is there now
      const isOver = !!older && isRefused(older.note) && !older.note.isTried;
      const before = isProjectSave(path)
        ? older && { isTried: false, ...note, ...(!isOver && seenSince(older, note)) }
        : older && { seen: draft.note?.seen };
      draft.note = { ...draft.note, ...note, ...before };
      if (earlier) draft.note.seen = [...note.seen!, earlier];
      return [draft, ...kept.map((queued) => linked(queued, request.nextToSync))];
    });

    takenOut.forEach((queued) => this.takenOut.delete(queued));

    const hold = begin ? null : projectHold(request);
    if (hold) await this.store.set(hold.key, hold.text);
    if (former && obj) await this.tellLaterChanges(path, obj);
    const change = !hasChange && former?.obj && obj && changeBetween(path, former.obj, obj);
    if (change) await this.keepLast(change, path, former?.obj);
  }

  /**
   * Notes a new version of a queued creation in the changes that wait for it: what the server has of it when they arrive is
   * no colleague's doing.
   */
  private async tellLaterChanges(path: WaitingPath, obj: Payload): Promise<void> {
    const version = asChange(path, obj);
    if (!version) return;
    const [name] = namesIn(version);
    const isMeant = ({ item: { url, doc }, note }: Noted<HeldCall>) =>
      !!note.seen &&
      url === version.path &&
      namesIn({ path: url, body: payloadOf(doc) }).includes(name);
    const told = ({ item, note }: Noted<HeldCall>) => ({
      item,
      note: { ...note, seen: briefVersions([...note.seen!, version.body]) },
    });
    await this.work.edit('post_requests', (own) =>
      own.some(isMeant) ? own.map((held) => (isMeant(held) ? told(held) : held)) : own,
    );
  }

  /**
   * Queues what the user has edited in a creation behind the changes that wait for it, as the creation goes before
   * them. False when none wait. `older`: what the creation said before.
   */
  private async keepLast(
    change: Call<ComparedPath>,
    path: WaitingPath,
    older: Payload = {},
  ): Promise<boolean> {
    const [name] = namesIn(change);
    const { entries } = await this.work.readAll();
    if (!entries.some((entry) => isChange(entry) && namesIn(entry).includes(name))) return false;
    const seen = asChange(path, older)?.body ?? {};
    return (await this.changes.update(change.path, { body: change.body, seen })) !== 'failed';
  }

  // Part of the service's interface, not used by the app's screens.

  /** Finds a queued request by its id, or by the temporary id of the lead that it saves. */
  async getStoredUnitById(id: number | string): Promise<OfflineRequest | undefined> {
    const own = await this.read();
    return (
      own.find((queued) => queued.id === Number(id)) ??
      own.find((queued) => isOfLead(queued, Number(id)))
    );
  }
}

/** Tells the step before a new one which is its next. */
function linked(queued: Draft<OfflineRequest>, next?: SyncStep): Draft<OfflineRequest> {
  const { item, note } = queued;
  if (!item.nextToSync || item.id !== next?.prevId) return queued;
  return { note, item: { ...item, nextToSync: { ...item.nextToSync, nextId: next.currentId } } };
}

/** Id for a new request: the wanted one, or the time, unless another request has it. */
function freeId(taken: number[], wanted?: number): number {
  let id = wanted && !taken.includes(wanted) ? wanted : Date.now();
  while (taken.includes(id)) id++;
  return id;
}

async function orFalse(work: Promise<boolean>, text: string): Promise<boolean> {
  try {
    return await work;
  } catch (error) {
    console.error(text, error);
    return false;
  }
}
