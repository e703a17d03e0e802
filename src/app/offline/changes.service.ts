import { inject, Service } from '@angular/core';
import { CoreService } from '../core/core.service';
import { Answer, AskService } from '../signin/ask.service';
import { HeldCallsService } from './held-calls.service';
import { isPayment } from './offline-request';
import { refusalMessage } from './replay/outcome';

/** The server has it; it waits on the device; or the screen is to show no change: it was refused, or its user has left. */
export type ChangeOutcome = 'taken' | 'waiting' | 'failed';

/**
 * Small changes that count without network too, and whose screen waits to hear how they ended. When the server takes one
 * at once, the signal "serverChanged" follows, as after a creation; "sync" says it of what has waited.
 */
@Service()
export class ChangesService {
  private readonly ask = inject(AskService);
  private readonly calls = inject(HeldCallsService);
  private readonly core = inject(CoreService);

  /**
   * Always ends. A change that gets no answer waits, like one that is made offline. The user has been told of a change
   * that waits or has failed, unless `onRefused`, which gets the refusal's body, returns true.
   */
  async send(
    path: string,
    body: unknown,
    onTaken?: (reply: unknown) => void,
    onRefused?: (reply: unknown) => boolean | void,
  ): Promise<ChangeOutcome> {
    const answer = isPayment(path)
      ? await this.ask.post(path, body)
      : await this.calls.tryOrHold({ url: path, doc: body }, (url, doc) => this.attempt(url, doc));
    if (typeof answer === 'string') return answer;

    const { failure, reply } = answer;
    if (!failure) {
      onTaken?.(reply);
      this.core.emit('serverChanged');
      return 'taken';
    }
    const isTold = failure === 'left' || (failure === 'refused' && onRefused?.(reply));
    if (!isTold) this.ask.tell({ failure, message: refusalMessage(reply) });
    return 'failed';
  }

  private async attempt(path: string, body: unknown): Promise<Answer<unknown> | undefined> {
    const answer = await this.ask.post(path, body);
    return !answer.failure || answer.failure === 'refused' ? answer : undefined;
  }
}
