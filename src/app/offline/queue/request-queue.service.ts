import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { readable } from '../../core/alert/alert.model';
import { AlertService } from '../../core/alert/alert.service';
import { DataStoreService } from '../../core/data-store.service';
import { HttpService } from '../../core/http.service';
import { ConfigService } from '../../company/config.service';
import type { ComparedPath, WaitingPath } from '../calls';
import { ChangesService } from '../changes.service';
import { HeldCallsService } from './held-calls.service';
import { NextToSyncService } from './next-to-sync.service';
import {
  createdAt,
  isAllowedUrl,
  isChainable,
  isKnownByMark,
  isOfLead,
  isPath,
  isPayment,
  isProjectSave,
  isReplacedBy,
  isSecret,
  joinSteps,
  OfflineRequest,
  pathOf,
  Payload,
  projectHold,
  savedRecordId,
  snapshot,
  SyncStep,
} from './offline-request';
import { currentOwner } from '../cache/own-records';
import { asChange, changeBetween, firstLeadSeen, hasOtherLead } from '../replay/later-changes';
import { isChange, isFollowed } from '../replay/order';
import { notKeptText } from './stored-work';
import { SyncEndpoints } from './sync-endpoints';
import { Call, madeBy, namesIn, namesMadeBy, payloadOf } from './temporary-ids';
import {
  briefVersions,
  changedCreation,
  Draft,
  type Entry,
  HeldCall,
  isRefused,
  Note,
  Noted,
  revised,
  seenSince,
  Waiting,
} from './waiting-work';
import { WaitingWorkService } from './waiting-work.service';

export interface QueueOptions {
  /**
   * What the user has now changed in a creation. If other changes of the record wait already, it is queued behind them.
   * Without it, the difference from the older version is taken.
   */
  change?: Call<ComparedPath>;
  /** For a change, the payloads of the versions that the user knew, so that it is merged (see `SharedRecord`). */
  seen?: Payload[];
  /**
   * For a request that makes a record: its place in a chain; by default the one that `NextToSyncService` has prepared.
   */
  step?: SyncStep;
  /**
   * For the save of a project, the mark of the queued save that its editor has shown; "" for none. A queued save with
   * another mark was made in another tab, and stays: both are sent.
   */
  shown?: string;
}

interface AddOptions extends Pick<QueueOptions, 'shown' | 'step'> {
  /** Whether the caller has queued the user's change of a creation as a request of its own, where that was needed. */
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
  private readonly calls = inject(HeldCallsService);
  private readonly changes = inject(ChangesService);
  /** Requests that were removed. One that is queued again keeps the step that it had, and so its files. */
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
      const isOlder = (queued: OfflineRequest) => isReplacedBy(queued, path, payload);
      const isChangeQueued =
        !!change &&
        (await this.queueBehindChanges(change, path, (await this.read()).find(isOlder)?.obj));
      await this.add(path, method, snapshot(payload), {
        hasChange: !!change,
        note: seen && { seen: snapshot(seen) },
        shown,
        step,
      }).catch((error) => {
        // Nothing is lost: the change, which is queued by itself, is sent behind the old version.
        if (!isChangeQueued) throw error;
        console.error(error);
      });
    } catch (error) {
      console.error('Error while storeRequest: ', error);
      this.alert.error(readable(this.translate.instant(notKeptText(error))));
      return false;
    }
    this.alert.destroy();
    this.calls.tellWaiting();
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

  /**
   * Changes a queued request. Resolves to false when there is no such request, or no more, and for a new task or a clock-in
   * that the server may have: it would make a second one of the new version.
   */
  editRequest(
    id: number | string,
    patch: Partial<OfflineRequest> | ((queued: OfflineRequest) => Partial<OfflineRequest>),
  ): Promise<boolean> {
    const edited = this.work.edit('requests', (own) => {
      const found = own.find(({ item }) => item.id === Number(id));
      if (!found || mayBeMade(found)) return own;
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
    const makesRecord = ({ item }: Noted<OfflineRequest>) =>
      isPath(item.url, path) && namesMadeBy(item).includes(name);
    let obj: Payload | undefined;
    try {
      const isChanged = await this.work.edit('requests', (own) => {
        const creation = own.find(makesRecord);
        if (!creation) return own;
        obj = snapshot(changed(creation.item.obj ?? {}));
        const edited = changedCreation(creation, { ...creation.item, obj });
        return own.map((queued) => (queued === creation ? edited : queued));
      });
      if (!isChanged) return undefined;
      if (obj) await this.noteInLaterChanges(path, obj);
    } catch (error) {
      console.error('Error while changing a creation: ', error);
      this.alert.error(readable(this.translate.instant(notKeptText(error))));
      return 'failed';
    }
    this.calls.tellWaiting();
    return 'waiting';
  }

  /** Removes a queued request, unless it is a new task or a clock-in that the server may have. */
  removeStoredUnit(id: number | string, byLeadId = false): Promise<boolean> {
    const removed = this.work.remove('requests', (queued) => {
      const isIt = byLeadId ? isOfLead(queued.item, Number(id)) : queued.item.id === Number(id);
      const isGone = isIt && !mayBeMade(queued);
      if (isGone) this.takenOut.add(queued);
      return isGone;
    });
    return orFalse(removed, 'Error while removing object from sync requests: ');
  }

  /** Stores a request in place of the queued one that saves the same record, unless both have to be sent. */
  private async add(
    path: WaitingPath,
    method: 'post',
    obj?: Payload,
    options: AddOptions = {},
  ): Promise<void> {
    const call = {
      created_at: createdAt(new Date()),
      url: `${this.config.url() || this.http.url.replace(/app$/, '')}app${path}`,
      [method]: true as const,
      ...(obj && { obj }),
    };
    // The step is taken at once: the caller may start on the next chain before this request is stored.
    const step = options.step ?? (isChainable(path) ? this.chain.takeStep() : undefined);
    const takenOut = [...this.takenOut].filter(
      ({ item, note }) => note.owner === currentOwner(this.http) && isReplacedBy(item, path, obj),
    );

    let request!: OfflineRequest;
    let former: OfflineRequest | undefined;
    await this.work.edit('requests', async (own, others, readAll) => {
      await options.begin?.();
      const older = own.find(({ item }) => isReplacedBy(item, path, obj));
      const isStaying = !!older && (await hasToStay(older, options, readAll));
      const replaced = isStaying ? undefined : older;
      const note = isStaying ? noteBehind(older, options) : options.note;
      // The replaced request's id is kept, as a chain may name it.
      const id = replaced?.item.id ?? freeId([...own, ...others], savedRecordId(path, obj));
      former = replaced?.item ?? takenOut.at(-1)?.item;
      request = withStep({ id, ...call }, former?.nextToSync, step);
      const draft = replaced ? inPlaceOf(replaced, request, note) : { item: request, note };
      const left = own.filter((queued) => queued !== replaced);
      return [draft, ...left.map((queued) => linked(queued, request.nextToSync))];
    });

    takenOut.forEach((queued) => this.takenOut.delete(queued));
    const hold = options.begin ? null : projectHold(request);
    if (hold) await this.store.set(hold.key, hold.text);
    if (!former?.obj || !obj) return;
    await this.noteInLaterChanges(path, obj);
    const change = !options.hasChange && changeBetween(path, former.obj, obj);
    if (change) await this.queueBehindChanges(change, path, former.obj);
  }

  /**
   * Adds a new version of a queued creation to what the user saw before the changes that wait behind it. When these
   * changes are merged, the server has that version, which would otherwise pass for a colleague's work.
   */
  private async noteInLaterChanges(path: WaitingPath, obj: Payload): Promise<void> {
    const version = asChange(path, obj);
    if (!version) return;
    const [name] = namesIn(version);
    const { clients, lead } = SyncEndpoints;
    const firstLead = path === clients.create && `lead_${obj.tmp_lead_id}`;
    const versionFor = ({ item: { url, doc }, note: { seen } }: Noted<HeldCall>) => {
      if (!seen) return undefined;
      const body = payloadOf(doc);
      const names = namesIn({ path: url, body });
      if (url === version.path && names.includes(name)) return version.body;
      const isOfFirstLead = firstLead && url === lead.update && names.includes(firstLead);
      return isOfFirstLead ? firstLeadSeen(obj, body, seen) : undefined;
    };
    const withVersion = (change: Noted<HeldCall>): Draft<HeldCall> => {
      const { item, note } = change;
      const added = versionFor(change);
      return added
        ? { item, note: { ...note, seen: briefVersions([...note.seen!, added]) } }
        : change;
    };
    await this.work.edit('post_requests', (own) =>
      own.some(versionFor) ? own.map(withVersion) : own,
    );
  }

  /**
   * Queues what the user has edited in a creation as a change too, if other changes of the record wait behind the
   * creation. Olivia makes a lead for Marcus, gives it to Ann, and then edits the new lead: it is for Marcus again. The
   * creation goes first, so without the second change Ann would keep the lead. The same goes for a lead's contact and tags,
   * which the save of its estimate repeats. False when nothing waits that would undo the edit.
   * `older`: the body of the creation before the edit.
   */
  private async queueBehindChanges(
    change: Call<ComparedPath>,
    path: WaitingPath,
    older: Payload = {},
  ): Promise<boolean> {
    const [name] = namesIn(change);
    const { entries } = await this.work.readAll();
    const mayUndo = (entry: Entry) =>
      isChange(entry)
        ? namesIn(entry).includes(name)
        : madeBy(entry).includes(name) && hasOtherLead(entry, change.body);
    if (!entries.some(mayUndo)) return false;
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

/**
 * Whether a queued save of a project stays when the project is saved again, so that both are sent. It does when another
 * tab has queued it, and when other changes of the project wait behind it: in its place, the new save would go before
 * them, and they would undo it. A refused save never stays, as the new one corrects it.
 */
async function hasToStay(
  older: Noted<OfflineRequest>,
  options: AddOptions,
  readAll: () => Promise<Waiting>,
): Promise<boolean> {
  const { at, refusal } = older.note;
  if (!isProjectSave(pathOf(older.item.url)) || refusal !== undefined) return false;
  return isOfOtherTab(older, options) || isFollowed(await readAll(), at);
}

/** Whether the user didn't see this queued save of the project in the editor, as it was queued in another tab. */
const isOfOtherTab = ({ note: { mark } }: Noted<OfflineRequest>, { note, shown }: AddOptions) =>
  !!note?.seen && shown !== undefined && shown !== mark;

/**
 * The note of a save that is sent after an older one of the project. By then the server has what the older one says. If
 * the user knew of that, it counts as seen, or it would pass for a colleague's work.
 */
function noteBehind(older: Noted<OfflineRequest>, options: AddOptions): Partial<Note> | undefined {
  const { note } = options;
  if (!note?.seen || !older.item.obj || isOfOtherTab(older, options)) return note;
  return { ...note, seen: [...note.seen, older.item.obj] };
}

/** Whether the server may have this new task or clock-in, and would take a changed one for another. */
const mayBeMade = ({ item, note }: Noted<OfflineRequest>) => isKnownByMark(item) && !!note.isTried;

/** The entry of a request that takes the place of an older one. `note`: what is known of the new request. */
function inPlaceOf(
  older: Noted<OfflineRequest>,
  request: OfflineRequest,
  note: Partial<Note> = {},
): Draft<OfflineRequest> {
  const path = pathOf(request.url);
  // A change comes last, as the user has made it after all that is queued.
  if (!isChainable(path)) return { item: request, note: { ...note, ...seenSince(older, note) } };
  if (!isProjectSave(path)) {
    const creation = changedCreation(older, request);
    return { item: request, note: { ...creation.note, ...note, seen: creation.note?.seen } };
  }
  // A save that was refused at its only try has left nothing on the server, and its editor shows what is there now.
  const hasLeftNothing = isRefused(older.note) && !older.note.isTried;
  const seen = hasLeftNothing ? {} : seenSince(older, note);
  return {
    item: request,
    note: { ...revised(older, request).note, isTried: false, ...note, ...seen },
  };
}

/** Makes a request a step of its chain, if it has one. `former`: the step of an earlier version of the request. */
function withStep(request: OfflineRequest, former?: SyncStep, step?: SyncStep): OfflineRequest {
  const singleUploadUrl = pathOf(request.url);
  const nextToSync = joinSteps(former, step && { ...step, singleUploadUrl });
  if (!nextToSync) return request;
  return { ...request, nextToSync: { ...nextToSync, currentId: request.id }, syncSeparately: true };
}

/** If a queued request is the step before a new one in a chain, notes there which one follows. */
function linked(queued: Draft<OfflineRequest>, next?: SyncStep): Draft<OfflineRequest> {
  const { item, note } = queued;
  if (!item.nextToSync || item.id !== next?.prevId) return queued;
  return { note, item: { ...item, nextToSync: { ...item.nextToSync, nextId: next.currentId } } };
}

/** Id for a new request: the wanted one, or the time, unless another request has it. */
function freeId(queued: Noted<OfflineRequest>[], wanted?: number): number {
  const taken = queued.map(({ item }) => item.id);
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
