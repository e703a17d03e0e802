import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { CoreService } from '../../core/core.service';
import { LocalStorageService } from '../../core/local-storage.service';
import { areIdsEqual, deepEqual } from '../../core/records';
import type { RawEstimate } from '../../company/models/estimate.model';
import { toArray } from '../../company/models/raw';
import { type Answer, AskService, isGone, mayBeDone } from '../../offline/ask.service';
import type { CallPath } from '../../offline/calls';
import { HeldCallsService } from '../../offline/queue/held-calls.service';
import { MARK } from '../../offline/replay/outcome';

/** A request for a copy. The device has it as long as the server may have made a copy of which the user doesn't know. */
interface SentCopy {
  body: object;
  /** Idempotency key: the server makes one copy for each. */
  mark: string;
  /** When the copy was first asked for, in milliseconds. */
  sentAt: number;
}

/** The records that the server has made. */
export interface Copied {
  lead_id: number;
  invoice_id?: number;
}

/** Storage key of the last request. It goes when the user signs out. */
const LAST = 'last_copy';

/** Milliseconds after which the same copy is meant to be another one. */
const REMEMBERED_FOR = 24 * 60 * 60_000;

/** Asks the server for copies of estimates, work orders and invoices. */
@Service()
export class CopyService {
  private readonly ask = inject(AskService);
  private readonly calls = inject(HeldCallsService);
  private readonly core = inject(CoreService);
  private readonly storage = inject(LocalStorageService);
  private readonly translate = inject(TranslateService);

  /**
   * Makes a copy. Olivia gets no answer, closes the dialog or the app, and begins anew: the second request has the
   * idempotency key of the first, so that the client doesn't get two invoices. `isWanted`: whether the user still wants the copy
   * when earlier changes of the estimate have been sent.
   */
  async copy(body: object, isWanted = () => true): Promise<Answer<unknown>> {
    const path: CallPath = '/estimates/copyFast';
    // the server copies the estimate as it has it
    if (!(await this.calls.callForNow(path, { ...body })))
      return { failure: 'refused', message: this.translate.instant('a.earlierWorkFirst') };
    const last = this.last();
    const isRepeat =
      !!last && Date.now() - last.sentAt < REMEMBERED_FOR && deepEqual(last.body, body);
    if (!isWanted()) {
      // the first try may have made it
      if (!isRepeat) this.ask.tellCancelled('c.copy');
      return { failure: 'left' };
    }
    const request = isRepeat ? last : { body, mark: this.core.UUID(), sentAt: Date.now() };
    this.storage.set(LAST, request);
    const answer = await this.ask.post(path, { ...body, [MARK]: request.mark });
    // "offline" says nothing about the request before
    const isKnown = !mayBeDone(answer) && answer.failure !== 'offline';
    if (isKnown && this.last()?.mark === request.mark) this.storage.removeItem(LAST);
    return isRepeat && (await this.isDeleted(answer)) ? this.copy(body, isWanted) : answer;
  }

  /** Whether a colleague has deleted the copy that the answer to a repeat names: the server answers as at first. */
  private async isDeleted({ reply }: Answer<unknown>): Promise<boolean> {
    const { result } = (reply ?? {}) as { result?: Copied };
    if (!result) return false;
    const project = await this.ask.get<{ estimate?: RawEstimate }>(
      `/project/details/${result.lead_id}`,
    );
    if (!project.data) return isGone(project) && !project.isForbidden;
    const { estimate } = project.data;
    const id = result.invoice_id;
    return !estimate || (!!id && !toArray(estimate.invoices).some((it) => areIdsEqual(it.id, id)));
  }

  private last(): SentCopy | null {
    return this.storage.get<SentCopy>(LAST);
  }
}
