import { inject, Service } from '@angular/core';
import type { ChainReply } from '../../../server/leads/records';
import { HttpService } from '../core/http.service';
import { NetworkService } from '../core/network.service';
import { deepEqual } from '../core/records';
import { AskService, isUnanswered } from '../signin/ask.service';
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
  private readonly http = inject(HttpService);
  private readonly network = inject(NetworkService);
  private readonly ask = inject(AskService);
  private readonly work = inject(WaitingWorkService);
  private readonly queue = inject(RequestQueueService);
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
    const owner = currentOwner(this.http);
    const names = namesMadeBy({ url: `/app${path}`, obj: body });
    const isWhole = deepEqual(withoutLocalFiles(body), body);
    const isNew = !(await this.serverIds.isTried(owner, names));
    const call =
      this.network.isOnline() && isWhole && isNew && (await this.work.callForNow(path, body));
    if (call) {
      // only the replay can add what is changed after a try that nobody has heard the end of
      await this.serverIds.noteTry(owner, names);
      const answer = await this.ask.post<ChainReply>(call.path, call.body);
      if (answer.failure === 'left') return 'failed';
      if (!isUnanswered(answer)) {
        await this.serverIds.endTry(owner, names, { ...answer.data });
        if (answer.data) return answer.data;
        this.ask.tell(answer);
        return 'failed';
      }
    }
    if (!isQueued) return 'waiting';
    return (await this.queue.storeRequestOffline(path, 'post', body)) ? 'waiting' : 'failed';
  }
}
