import { inject, Service } from '@angular/core';
import { CoreService } from '../../core/core.service';
import { LocalStorageService } from '../../core/local-storage.service';
import { deepEqual } from '../../core/records';
import { type Answer, AskService, mayBeDone } from '../../offline/ask.service';
import type { CallPath } from '../../offline/calls';
import { MARK } from '../../offline/replay/outcome';

/** A request for a copy. The device has it as long as the server may have made a copy of which the user doesn't know. */
interface SentCopy {
  body: object;
  /** Idempotency key: the server makes one copy for each. */
  mark: string;
  /** When the copy was first asked for, in milliseconds. */
  sentAt: number;
}

/** Storage key of the last request. It goes when the user signs out. */
const LAST = 'last_copy';

/** Milliseconds after which the same copy is meant to be another one. */
const REMEMBERED_FOR = 24 * 60 * 60_000;

/** Asks the server for copies of estimates, work orders and invoices. */
@Service()
export class CopyService {
  private readonly ask = inject(AskService);
  private readonly core = inject(CoreService);
  private readonly storage = inject(LocalStorageService);

  /**
   * Makes a copy. Olivia gets no answer, closes the dialog or the app, and begins anew: the second request has the
   * idempotency key of the first, so that the client doesn't get two invoices.
   */
  async copy(body: object): Promise<Answer<unknown>> {
    const last = this.last();
    const isRepeat =
      !!last && Date.now() - last.sentAt < REMEMBERED_FOR && deepEqual(last.body, body);
    const request = isRepeat ? last : { body, mark: this.core.UUID(), sentAt: Date.now() };
    this.storage.set(LAST, request);
    const path: CallPath = '/estimates/copyFast';
    const answer = await this.ask.post(path, { ...body, [MARK]: request.mark });
    // "offline" says nothing about the request before
    const isKnown = !mayBeDone(answer) && answer.failure !== 'offline';
    if (isKnown && this.last()?.mark === request.mark) this.storage.removeItem(LAST);
    return answer;
  }

  private last(): SentCopy | null {
    return this.storage.get<SentCopy>(LAST);
  }
}
