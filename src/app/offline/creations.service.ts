import { inject, Service } from '@angular/core';
import type { ChainReply } from '../../../server/leads/records';
import { CoreService } from '../core/core.service';
import { HttpService } from '../core/http.service';
import { NetworkService } from '../core/network.service';
import { deepEqual } from '../core/records';
import { AskService, isUnanswered } from '../signin/ask.service';
import { HeldCallsService } from './held-calls.service';
import { Payload, snapshot } from './offline-request';
import { currentOwner } from './own-records';
import { ServerIdsService } from './replay/server-ids.service';
import { RequestQueueService } from './request-queue.service';
import { withoutLocalFiles } from './save-body';
import { namesMadeBy } from './temporary-ids';
import { WaitingWorkService } from './waiting-work.service';

/** Makes clients and leads: at once when the server can do that now, and else through the queue. */
@Service()
export class CreationsService {
  private readonly core = inject(CoreService);
  private readonly http = inject(HttpService);
  private readonly network = inject(NetworkService);
  private readonly ask = inject(AskService);
  private readonly work = inject(WaitingWorkService);
  private readonly queue = inject(RequestQueueService);
  private readonly calls = inject(HeldCallsService);
  private readonly serverIds = inject(ServerIdsService);

  /**
   * Always ends: with the server's ids, with "waiting" when the device keeps the creation, or with "failed". The user has
   * been told of the last two. A creation waits without network, without an answer, and while the server lacks something
   * that it names: its client, or one of its files. With `isQueued` false nothing is kept: a later save makes the record.
   *
   * The body bears the record's temporary id, by which the server knows a repeat. Who can't tell whether an earlier call has
   * got through calls again with the same id, and whatever he has changed since.
   */
  async create(
    path: string,
    payload: Payload,
    isQueued = true,
  ): Promise<ChainReply | 'waiting' | 'failed'> {
    const body = snapshot(payload);
    const names = namesMadeBy({ url: `/app${path}`, obj: body });
    const isTried = await this.serverIds.isTried(currentOwner(this.http), names);
    const isWhole = deepEqual(withoutLocalFiles(body), body);
    const call =
      this.network.isOnline() && isWhole && !isTried && (await this.work.callForNow(path, body));
    const end = call && (await this.tryNow(path, body, { ...call, names, isQueued }));
    if (end) return end;
    if (!isQueued) return 'waiting';
    return (await this.queue.storeRequestOffline(path, 'post', body)) ? 'waiting' : 'failed';
  }

  /** Nothing when no answer has come, and the device hasn't kept the creation. */
  private async tryNow(
    path: string,
    payload: Payload,
    now: { path: string; body: unknown; names: string[]; isQueued: boolean },
  ): Promise<ChainReply | 'waiting' | 'failed' | undefined> {
    const [owner, mark] = [currentOwner(this.http), this.core.UUID()];
    // whatever ends this try, the server may have made the record: then only the replay can add what is changed later
    await this.serverIds.noteTry(owner, now.names);
    // a full device can still send
    const store = () => this.queue.storeForTry(path, payload, mark).catch(console.error);
    const end = now.isQueued ? await store() : undefined;
    try {
      const answer = await this.ask.post<ChainReply>(now.path, now.body);
      if (answer.failure === 'left') return 'failed';
      if (isUnanswered(answer)) {
        if (!end) return undefined;
        this.calls.tellWaiting();
        return 'waiting';
      }
      await this.serverIds.endTry(owner, now.names, { ...answer.data });
      await this.work.remove('requests', ({ note }) => note.mark === mark, owner);
      if (answer.data) return answer.data;
      this.ask.tell(answer);
      return 'failed';
    } finally {
      await end?.();
      this.work.changed$.next(true); // the replay has left it alone, with all that waits behind it
    }
  }
}
