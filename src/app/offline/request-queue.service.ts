import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { AlertService } from '../core/alert/alert.service';
import { CoreService } from '../core/core.service';
import { DataStoreService } from '../core/data-store.service';
import { HttpService, Reply } from '../core/http.service';
import { NetworkService } from '../core/network.service';
import { ConfigService } from '../signin/config.service';
import { answerOf } from './answer-of';
import { turns } from './in-turn';
import {
  createdAt,
  gmt,
  isAllowedUrl,
  isChained,
  isOfLead,
  isPath,
  isReplacedBy,
  isSecret,
  OfflineQueue,
  OfflineRequest,
  Payload,
  projectHold,
  savedRecordId,
  snapshot,
  SyncStep,
} from './offline-request';
import { ownerOf } from './own-records';
import { readStored, writeStored } from './stored-work';

const KEY = 'requests';
const OWNERS_KEY = 'requests_owners';

/** Of these the device keeps a list of ids. */
const KINDS = ['client', 'lead', 'estimate', 'workorder', 'invoice'];

/** Refused are the requests whose ids are the names of `not_accepted`. */
type SyncReply = Reply<{ not_accepted?: object }>;

/** Builds chains of requests that need one another's server ids. */
export interface ChainBuilder {
  /**
   * The step of the request that is about to be queued under this id; nothing when it belongs to no chain. The queue
   * waits for the answer, so the builder can't ask it for anything.
   */
  takeStep(id: number): SyncStep | undefined | Promise<SyncStep | undefined>;
}

/**
 * The one stored list of the requests that wait for the network. Whoever asks sees and changes those of the signed-in
 * user, one edit after another; the others stay as they are until their users are back.
 */
@Service()
export class RequestQueueService {
  private readonly core = inject(CoreService);
  private readonly http = inject(HttpService);
  private readonly store = inject(DataStoreService);
  private readonly network = inject(NetworkService);
  private readonly config = inject(ConfigService);
  private readonly alert = inject(AlertService);
  private readonly translate = inject(TranslateService);
  private readonly inTurn = turns();

  nextToSyncService?: ChainBuilder;
  /** Keys of what the device keeps only until the server has the queued work. */
  readonly holdsToCleanAfterSuccessSync = new Set<string>();

  constructor() {
    this.core.on('logout').subscribe(() => this.holdsToCleanAfterSuccessSync.clear());
  }

  /** The user's requests, newest first. */
  read(owner = ownerOf(this.http)): Promise<OfflineRequest[]> {
    return this.inTurn(KEY, async () => (await this.load(owner)).own);
  }

  /**
   * Stores what `change` makes of the user's requests; the same list means no change, and gives false. Fails when the
   * queue can't be read or written, and leaves it as it was.
   */
  edit(
    change: (
      own: OfflineRequest[],
      others: OfflineRequest[],
    ) => OfflineRequest[] | Promise<OfflineRequest[]>,
    owner = ownerOf(this.http),
  ): Promise<boolean> {
    return this.inTurn(KEY, async () => {
      const { own, others, owners } = await this.load(owner);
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

  /**
   * Puts a request in front of the others, and tells the user that it waits. An older one for the same record goes.
   * False when it wasn't queued.
   */
  async storeRequestOffline(path: string, method: 'post', payload?: Payload): Promise<boolean> {
    if (/draft/i.test(path) || isSecret(path)) return false;
    try {
      await this.add(path, method, snapshot(payload));
    } catch (error) {
      console.error('Error while storeRequest: ', error);
      this.alert.error(this.translate.instant('a.somethingWrong'));
      return false;
    }
    this.alert.destroy();
    this.alert.info(this.translate.instant('a.yourDataWillSynchronized'));
    return true;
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

  editRequest(id: number | string, patch: Partial<OfflineRequest>): Promise<boolean> {
    const edited = this.edit((own) => {
      const found = own.find((queued) => queued.id === Number(id));
      return found
        ? own.map((queued) => (queued === found ? { ...found, ...patch } : queued))
        : own;
    });
    return orFalse(edited, 'Error while editRequest: ');
  }

  removeStoredUnit(id: number | string, byLeadId: boolean): Promise<boolean> {
    const removed = this.remove((queued) =>
      byLeadId ? isOfLead(queued, Number(id)) : queued.id === Number(id),
    );
    return orFalse(removed, 'Error while removing object from sync requests: ');
  }

  /** Sends those of the requests that stand alone. Accepted ones leave the queue, the user hears of the others. */
  async sendRequests({ requests }: OfflineQueue): Promise<void> {
    if (!this.network.isOnline()) return;
    await orFalse(
      this.inTurn('sync', () => this.send(requests.map(({ id }) => id))),
      'Error while sync requests: ',
    );
  }

  /**
   * For a request that was sent on its own and accepted: what it needed on the device goes, and then the request. It
   * must come as it was read from the queue; when it has been changed since, everything stays and is sent again.
   */
  async cleanAfterSingleSync(request: OfflineRequest): Promise<void> {
    const isSent = sameAs([request]);
    if (!(await this.read()).some(isSent)) return;
    await this.clearAfterSync(request.nextToSync?.clearOptions?.holds ?? []);
    await orFalse(this.remove(isSent), 'Error while clearing single sync: ');
  }

  /** Removes what the device kept only until the server has it. */
  async clearAfterSync(holds = [...this.holdsToCleanAfterSuccessSync]): Promise<void> {
    for (const key of holds) {
      if (!(await this.store.remove(key))) continue;
      this.holdsToCleanAfterSuccessSync.delete(key);
      const [kind, id, more] = key.split('_');
      if (KINDS.includes(kind) && id && !more) await this.forgetId(`${kind}_ids`, id);
    }
  }

  private async add(path: string, method: 'post', obj?: Payload): Promise<void> {
    const owner = ownerOf(this.http);
    if (!owner) throw new Error('Nobody is signed in');
    const request: OfflineRequest = {
      id: 0,
      created_at: createdAt(new Date()),
      url: `${this.config.url() || this.http.url.replace(/app$/, '')}app${path}`,
      [method]: true,
    };
    if (obj) request.obj = obj;

    await this.edit(async (own, others) => {
      const replaced = own.filter((queued) => isReplacedBy(queued, path, obj));
      const kept = own.filter((queued) => !replaced.includes(queued));
      // a chain may name the older one by its id
      const id = replaced[0]?.id ?? freeId([...own, ...others], savedRecordId(path, obj));
      request.id = id;

      const step = obj && (await this.nextToSyncService?.takeStep(id));
      const previous = kept.find((queued) => queued.id === step?.prevId);
      if (previous?.nextToSync) previous.nextToSync.nextId = id;
      // without a step of its own, a newer save keeps the older one's
      const nextToSync = step ?? replaced.find((queued) => queued.nextToSync)?.nextToSync;
      if (nextToSync) Object.assign(request, { nextToSync, syncSeparately: true });
      return [request, ...kept];
    }, owner);

    const hold = projectHold(request);
    if (!hold) return;
    this.holdsToCleanAfterSuccessSync.add(hold.key);
    await this.store.set(hold.key, hold.text);
  }

  private async send(ids: number[]): Promise<void> {
    const owner = ownerOf(this.http);
    const queued = new Map((await this.read(owner)).map((own) => [own.id, own]));
    const sent = ids.flatMap((id) => queued.get(id) ?? []).filter((own) => !isChained(own));
    const hasLeft = () => ownerOf(this.http) !== owner;
    if (!sent.length || hasLeft()) return;

    const answer = this.http.post<SyncReply>('/sync', { gmt: gmt(), requests: sent });
    const reply = await answerOf(answer);
    const refusals = reply?.data?.not_accepted;
    if (!refusals) return;
    const refused = sent.filter(({ id }) => id in refusals);
    const accepted = sent.filter(({ id }) => !(id in refusals));
    await this.remove(sameAs(accepted), owner); // what was changed on the way has to be sent again
    if (hasLeft()) return;

    if (refused.length) {
      console.error("Such items aren't saved: ", refused);
      this.alert.error(`${refused.length} ${this.translate.instant('a.itemsNotSavedTryAgain')}`);
    } else {
      this.alert.success(this.translate.instant('a.allDelayedRequestsSaved'));
      for (const hold of accepted.map(projectHold)) {
        if (hold) this.holdsToCleanAfterSuccessSync.add(hold.key); // an earlier run may have stored it
      }
      if (!(await this.read()).length) await this.clearAfterSync();
    }
    this.core.emit('sync', true);
  }

  private remove(
    isGone: (queued: OfflineRequest) => boolean,
    owner = ownerOf(this.http),
  ): Promise<boolean> {
    return this.edit((own) => {
      const left = own.filter((queued) => !isGone(queued));
      return left.length < own.length ? left : own;
    }, owner);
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

  private async load(owner: string) {
    const queue = await readStored<OfflineQueue>(this.store, KEY);
    const marks = await readStored<Record<number, string>>(this.store, OWNERS_KEY);
    const owners: Record<number, string> = {};
    const [own, others]: [OfflineRequest[], OfflineRequest[]] = [[], []];
    for (const request of queue?.requests ?? []) {
      const mark = marks?.[request.id] || owner; // older queues have no owners
      owners[request.id] = mark;
      (mark && mark === owner ? own : others).push(request);
    }
    return { own, others, owners };
  }
}

/** Finds those of the requests that nobody has changed. */
function sameAs(requests: OfflineRequest[]): (queued: OfflineRequest) => boolean {
  const texts = new Set(requests.map((request) => JSON.stringify(request)));
  return (queued) => texts.has(JSON.stringify(queued));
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
