import { inject, Service } from '@angular/core';
import { CoreService } from '../../core/core.service';
import { deepEqual } from '../../core/records';
import { type Answer, AskService, mayBeDone } from '../../offline/ask.service';
import type { CallPath } from '../../offline/calls';
import { MARK } from '../../offline/replay/outcome';

/** Asks the server for copies of estimates, work orders and invoices. */
@Service()
export class CopyService {
  private readonly ask = inject(AskService);
  private readonly core = inject(CoreService);

  /** The last request, as long as the server may have made a copy of which the user doesn't know. */
  private last?: { body: object; mark: string };

  constructor() {
    this.core.on('logout').subscribe(() => (this.last = undefined));
  }

  /**
   * Makes a copy. Olivia gets no answer, closes the dialog and begins anew: the second request has the idempotency key of the
   * first, so that the client doesn't get two invoices.
   */
  async copy(body: object): Promise<Answer<unknown>> {
    const isRepeat = deepEqual(this.last?.body, body);
    const request = isRepeat ? this.last! : { body, mark: this.core.UUID() };
    this.last = request;
    const path: CallPath = '/estimates/copyFast';
    const answer = await this.ask.post(path, { ...body, [MARK]: request.mark });
    if (this.last === request && !mayBeDone(answer)) this.last = undefined;
    return answer;
  }
}
