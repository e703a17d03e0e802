import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { AlertService } from '../core/alert/alert.service';
import { CoreService } from '../core/core.service';
import { DataStoreService } from '../core/data-store.service';
import { HttpService, Reply } from '../core/http.service';
import { answerOf } from './answer-of';
import { turns } from './in-turn';
import {
  createdAt,
  gmt,
  isAllowedUrl,
  isChained,
  isPath,
  isReplacedBy,
  OfflineQueue,
  OfflineRequest,
  Payload,
  projectHold,
  savedRecordId,
} from './offline-request';
import { OfflineStateService } from './offline-state.service';
import { ownerOf } from './own-records';
import { readStored, writeStored } from './stored-work';

const KEY = 'requests';
const OWNERS_KEY = 'requests_owners';

/** Of these the device keeps a list of ids. */
const KINDS = ['client', 'lead', 'estimate', 'workorder', 'invoice'];

/** Refused are the requests whose ids are the names of `not_accepted`. */
type SyncReply = Reply<{ not_accepted?: object }>;

type Change = (own: OfflineRequest[], others: OfflineRequest[]) => OfflineRequest[];

/**
 * The one stored list of the requests that wait for the network. Whoever asks sees and changes those of the signed-in
 * user, one edit after another; the others stay as they are until their users are back.
 */
@Service()
export class RequestQueueService {
  private readonly state = inject(OfflineStateService);
  private readonly core = inject(CoreService);
  private readonly http = inject(HttpService);
  private readonly store = inject(DataStoreService);
  private readonly alert = inject(AlertService);
  private readonly translate = inject(TranslateService);
  private readonly inTurn = turns();

  /** The user's requests, newest first. */
  read(): Promise<OfflineRequest[]> {
    return this.inTurn(KEY, async () => (await this.load()).own);
  }

  /**
   * Stores what `change` makes of the user's requests; the same list means no change, and gives false. Fails when the
   * queue can't be read or written, and leaves it as it was.
   */
  edit(change: (...lists: Parameters<Change>) => ReturnType<Change> | Promise<ReturnType<Change>>) {
    return this.inTurn(KEY, async () => {
      const { own, others, owners, owner } = await this.load();
      const changed = await change(own, others);
      if (changed === own) return false;
      // the owners first, and also of what is about to leave: no request ever stands there without one
      for (const { id } of changed) owners[id] = owner;
      await writeStored(this.store, OWNERS_KEY, owners);
      const requests = [...changed, ...others];
      await writeStored(this.store, KEY, requests.length ? { gmt: gmt(), requests } : null);
      if (!requests.length) await writeStored(this.store, OWNERS_KEY, null);
      return true;
    });
  }

  /** Puts a request in front of the others, and tells the user that it waits. An older one for the same record goes. */
  async storeRequestOffline(path: string, url: string, method: 'post', obj?: Payload) {
    await this.edit(async (own, others) => {
      const replaced = own.filter((queued) => isReplacedBy(queued, path, obj));
      const kept = own.filter((queued) => !replaced.includes(queued));
      const id = freeId([...kept, ...others], savedRecordId(path, obj));

      const hold = projectHold(path, obj, id);
      if (hold) {
        await writeStored(this.store, hold.key, hold.text);
        this.state.holdsToCleanAfterSuccessSync.add(hold.key);
      }

      const step = obj && (await this.state.nextToSyncService?.takeStep(id));
      const previous = kept.find((queued) => queued.id === step?.prevId);
      if (previous?.nextToSync) previous.nextToSync.nextId = id;
      // without a step of its own, a newer save keeps the older one's
      const nextToSync = step ?? replaced.find((queued) => queued.nextToSync)?.nextToSync;

      const request: OfflineRequest = {
        id,
        created_at: createdAt(new Date()),
        url,
        [method]: true,
      };
      if (obj) request.obj = obj;
      if (nextToSync) Object.assign(request, { nextToSync, syncSeparately: true });
      return [request, ...kept];
    });
    this.alert.destroy();
    this.alert.info(this.translate.instant('a.yourDataWillSynchronized'));
  }

  /** By its id, or by the temporary id of the lead that it is about. */
  async getStoredUnitById(id: number | string): Promise<OfflineRequest | undefined> {
    const own = await this.read();
    return (
      own.find((queued) => queued.id === Number(id)) ??
      own.find(({ obj }) => !!obj?.tmp_lead_id && Number(obj.tmp_lead_id) === Number(id))
    );
  }

  async getStoredRequestsByURL(path: string, remove: boolean): Promise<OfflineRequest[] | null> {
    if (!isAllowedUrl(path)) return null;
    const isFound = ({ url }: OfflineRequest) => isPath(url, path);
    const found = (await this.read()).filter(isFound);
    if (remove) await this.remove(isFound);
    return found;
  }

  async editRequest(id: number | string, patch: Partial<OfflineRequest>): Promise<boolean> {
    const edited = this.edit((own) => {
      const found = own.find((queued) => queued.id === Number(id));
      return found
        ? own.map((queued) => (queued === found ? { ...found, ...patch } : queued))
        : own;
    });
    return orFalse(edited, 'Error while editRequest: ');
  }

  async removeStoredUnit(id: number | string, byLeadId: boolean): Promise<boolean> {
    const removed = this.remove(
      (queued) => Number(byLeadId ? queued.obj?.tmp_lead_id : queued.id) === Number(id),
    );
    return orFalse(removed, 'Error while removing object from sync requests: ');
  }

  /** Those that are accepted leave the queue. The user hears of the others. */
  async sendRequests(queue: OfflineQueue): Promise<void> {
    await orFalse(
      this.inTurn('sync', () => this.send(queue.requests)),
      'Error while sync requests: ',
    );
  }

  /** What a request needed on the device goes, and then the request itself. */
  async cleanAfterSingleSync({ id, nextToSync }: OfflineRequest): Promise<void> {
    await this.clearAfterSync(nextToSync?.clearOptions.holds ?? []);
    await orFalse(
      this.remove((queued) => queued.id === id),
      'Error while clearing single sync: ',
    );
  }

  /** Removes what the device kept only until the server has it. */
  async clearAfterSync(holds = [...this.state.holdsToCleanAfterSuccessSync]): Promise<void> {
    for (const key of holds) {
      if (!(await this.store.remove(key))) continue;
      this.state.holdsToCleanAfterSuccessSync.delete(key);
      const [kind, id, more] = key.split('_');
      if (KINDS.includes(kind) && id && !more) await this.forgetId(`${kind}_ids`, id);
    }
  }

  private async send(requests: OfflineRequest[]): Promise<void> {
    const queued = new Map((await this.read()).map((own) => [own.id, JSON.stringify(own)]));
    const sent = requests.filter((request) => queued.has(request.id) && !isChained(request));
    if (!sent.length || !this.http.header('authorization')) return;

    const answer = this.http.post<SyncReply>('/sync', { gmt: gmt(), requests: sent });
    const reply = await answerOf(answer);
    const refusals = reply?.data?.not_accepted;
    if (!refusals) return;
    const refused = sent.filter(({ id }) => id in refusals);
    const accepted = new Set(sent.filter(({ id }) => !(id in refusals)).map(({ id }) => id));
    // what was changed on the way has to be sent again
    await this.remove((own) => accepted.has(own.id) && queued.get(own.id) === JSON.stringify(own));

    if (refused.length) {
      console.error("Such items aren't saved: ", refused);
      this.alert.error(`${refused.length} ${this.translate.instant('a.itemsNotSavedTryAgain')}`);
    } else {
      this.alert.success(this.translate.instant('a.allDelayedRequestsSaved'));
      if (!(await this.read()).length) await this.clearAfterSync();
    }
    this.core.emit('sync', true);
  }

  private remove(isGone: (queued: OfflineRequest) => boolean): Promise<boolean> {
    return this.edit((own) => {
      const left = own.filter((queued) => !isGone(queued));
      return left.length < own.length ? left : own;
    });
  }

  private forgetId(key: string, id: string): Promise<void> {
    return this.inTurn(key, async () => {
      const ids = await this.store.getJsonAsync<unknown[]>(key);
      if (!Array.isArray(ids)) return;
      await this.store.setJson(
        key,
        ids.filter((known) => String(known) !== id),
      );
    });
  }

  private async load() {
    const queue = await readStored<OfflineQueue>(this.store, KEY);
    const marks = await readStored<Record<number, string>>(this.store, OWNERS_KEY);
    const owner = ownerOf(this.http);
    const owners: Record<number, string> = {};
    const [own, others]: [OfflineRequest[], OfflineRequest[]] = [[], []];
    for (const request of queue?.requests ?? []) {
      owners[request.id] = marks?.[request.id] ?? owner; // older queues have no owners
      (owners[request.id] === owner ? own : others).push(request);
    }
    return { own, others, owners, owner };
  }
}

/** The wanted id, or the time, unless another request has it. */
function freeId(queued: OfflineRequest[], wanted?: number): number {
  const taken = new Set(queued.map(({ id }) => id));
  let id = wanted && !taken.has(wanted) ? wanted : Date.now();
  while (taken.has(id)) id++;
  return id;
}

async function orFalse(work: Promise<boolean | void>, text: string): Promise<boolean> {
  try {
    return !!(await work);
  } catch (error) {
    console.error(text, error);
    return false;
  }
}
