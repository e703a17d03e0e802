import { inject, Service } from '@angular/core';
import type { ChainReply } from '../../../server/leads/records';
import { CoreService } from '../core/core.service';
import { HttpService } from '../core/http.service';
import { NetworkService } from '../core/network.service';
import { deepEqual } from '../core/records';
import { AskService, isUnanswered } from './ask.service';
import type { WaitingPath } from './calls';
import { digest } from '../core/digest';
import { HeldCallsService } from './queue/held-calls.service';
import { MergeService } from './merge/merge.service';
import { isProjectSave, OfflineRequest, Payload, snapshot } from './queue/offline-request';
import { currentOwner } from './cache/own-records';
import { MARK } from './replay/outcome';
import { ServerIdsService } from './replay/server-ids.service';
import { RequestQueueService } from './queue/request-queue.service';
import { withoutLocalFiles } from './queue/save-body';
import { namesMadeBy } from './queue/temporary-ids';
import type { Noted } from './queue/waiting-work';
import { WaitingWorkService } from './queue/waiting-work.service';

export interface CreationOptions {
  /** Whether the device keeps a creation that can't be sent now. False when a later save makes the record. */
  isQueued?: boolean;
  /** Queues what has to wait, in place of `storeRequestOffline`. Resolves to whether it was queued. */
  queue?: () => Promise<unknown>;
  /**
   * Payloads of the record's versions that the user knew, for a save that changes it. The save is merged with what
   * colleagues have saved meanwhile (see `SharedRecord`).
   */
  seen?: Payload[];
  /** Called when the device has stored the creation, which then outlasts the end of the app. */
  onStored?: () => void;
  /**
   * Whether the user has gone on since. What the server refuses then stays in the queue, with the reason: the form may have
   * the next record by then.
   */
  isLeft?: () => boolean;
  /** Gets the body of a refusal. If it returns true, the user isn't told of the refusal again. */
  onRefused?: (reply: unknown) => boolean | void;
}

interface Try extends CreationOptions {
  path: string;
  /** The payload with the server's ids in the place of temporary ones. */
  body: unknown;
  owner: string;
  /** Names of the records that the creation makes, such as "lead_1709629200000". */
  names: string[];
  /** Digest of the request's body. */
  version: string;
}

/** Makes clients, leads and estimates: at once when the server can do that now, and else through the queue. */
@Service()
export class CreationsService {
  private readonly core = inject(CoreService);
  private readonly http = inject(HttpService);
  private readonly network = inject(NetworkService);
  private readonly ask = inject(AskService);
  private readonly work = inject(WaitingWorkService);
  private readonly queue = inject(RequestQueueService);
  private readonly calls = inject(HeldCallsService);
  private readonly merge = inject(MergeService);
  private readonly serverIds = inject(ServerIdsService);

  /**
   * Sends a creation and always resolves: to the server's ids, to "waiting" when the device keeps the creation, or to
   * "failed". The user has been told of the last two. A creation waits without network, without an answer, and while
   * the server lacks something that it names: its client, or one of its files. The server knows a repeat by the
   * record's temporary id in the body. So after a lost answer, call again with the same id, even if the user has
   * changed the content since.
   */
  async create(
    path: WaitingPath,
    payload: Payload,
    { isQueued = true, queue, seen, onStored, isLeft, onRefused }: CreationOptions = {},
  ): Promise<ChainReply | 'waiting' | 'failed'> {
    const body = snapshot(payload);
    const owner = currentOwner(this.http);
    const names = namesMadeBy({ url: `/app${path}`, obj: body });
    const isWhole = deepEqual(withoutLocalFiles(body), body);
    const call = this.network.isOnline() && isWhole && (await this.work.callForNow(path, body));
    const version = call ? digest(JSON.stringify(call.body)) : '';
    // If the server has got an earlier version of this creation, it ignores what the user has edited since. Only the
    // replay sends that as changes.
    const hasOtherVersion =
      !isProjectSave(path) && (await this.serverIds.isTriedOtherwise(owner, names, version));
    if (owner !== currentOwner(this.http)) return 'failed';
    if (call && !hasOtherVersion) {
      const now = { ...call, owner, names, version, isQueued, seen, onStored, onRefused };
      const outcome = await this.tryNow(path, body, now);
      const isKept = outcome === 'failed' && owner === currentOwner(this.http) && isLeft?.();
      if (outcome && !isKept) return outcome;
    }
    if (!isQueued) return 'waiting';
    const isStored = await (queue?.() ??
      this.queue.storeRequestOffline(path, 'post', body, { seen }));
    if (isStored) onStored?.();
    return isStored ? 'waiting' : 'failed';
  }

  /** Sends a creation at once. Undefined when no answer has come and the device hasn't kept the creation. */
  private async tryNow(
    path: WaitingPath,
    payload: Payload,
    { owner, names, version, isQueued, seen, onStored, onRefused, ...now }: Try,
  ): Promise<ChainReply | 'waiting' | 'failed' | undefined> {
    const mark = this.core.UUID();
    const hasMark = ({ note }: Noted<unknown>) => note.mark === mark;
    const note = { mark, ...(seen && { seen: snapshot(seen) }) };
    // A full device can still send.
    const store = () => this.queue.storeForTry(path, payload, note).catch(console.error);
    const endTry = isQueued ? await store() : undefined;
    if (endTry) onStored?.();
    try {
      // From now on the server may have this version. What the user changes later then follows as changes.
      await this.serverIds.noteTry(owner, names, version);
      if (owner !== currentOwner(this.http)) return 'failed';
      // The replay may send this again. The server knows a save by its mark, and a creation by its temporary id.
      const sent = isProjectSave(path) ? { ...(now.body as Payload), [MARK]: mark } : now.body;
      const call = { path: now.path, body: sent as Payload };
      const answer = await this.merge.send<ChainReply>(call, seen ?? [], undefined, (...decided) =>
        this.keepDecided(mark, ...decided).catch(console.error),
      );
      if (answer.isGivenUp) await this.work.remove('requests', hasMark, owner);
      if (answer.failure === 'left') return 'failed';
      if (isUnanswered(answer)) {
        if (!endTry) return undefined;
        this.calls.tellWaiting();
        return 'waiting';
      }
      await this.serverIds.endTry(owner, names, version, { ...answer.data });
      // An entry that can't be removed is sent again, which does no harm.
      await this.work.remove('requests', hasMark, owner).catch(console.error);
      if (answer.data) {
        this.core.emit('serverChanged');
        return answer.data;
      }
      if (!onRefused?.(answer.reply)) this.ask.tell(answer);
      return 'failed';
    } finally {
      await endTry?.();
      this.work.changed$.next(true); // the replay may go on with this entry, and with all that waits for it
    }
  }

  /** Changes a save on its first try to what the user has decided: if its answer is lost, they aren't asked again. */
  private keepDecided(
    mark: string,
    { [MARK]: _, ...obj }: Payload,
    seen: Payload,
  ): Promise<boolean> {
    const changed = ({ item, note }: Noted<OfflineRequest>) => ({
      item: { ...item, obj },
      note: { ...note, seen: [seen] },
    });
    return this.work.edit('requests', (queued) =>
      queued.map((entry) => (entry.note.mark === mark ? changed(entry) : entry)),
    );
  }
}
