import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { AlertService } from '../core/alert/alert.service';
import { AskService } from '../signin/ask.service';
import { HeldCallsService } from './held-calls.service';
import { isRefusal, refusalMessage } from './replay/outcome';
import { WaitingWorkService } from './waiting-work.service';

/** The server has it; it waits on the device for the network; or nothing has changed. */
export type ChangeOutcome = 'taken' | 'waiting' | 'failed';

/** Small changes that count without network too, and whose screen waits to hear how they ended. */
@Service()
export class ChangesService {
  private readonly ask = inject(AskService);
  private readonly calls = inject(HeldCallsService);
  private readonly work = inject(WaitingWorkService);
  private readonly alert = inject(AlertService);
  private readonly translate = inject(TranslateService);

  /** Always ends. The user has been told of a change that waits or has failed. */
  async send(
    path: string,
    body: unknown,
    onTaken?: (reply: unknown) => void,
  ): Promise<ChangeOutcome> {
    const call = await this.work.callForNow(path, body);
    if (call) {
      let answer = await this.ask.post(call.path, call.body);
      if (isRefusal(answer.reply))
        answer = { failure: 'refused', message: refusalMessage(answer.reply) };
      if (!answer.failure) {
        onTaken?.(answer.reply);
        return 'taken';
      }
      if (answer.failure !== 'offline') {
        if (answer.failure !== 'left') this.ask.tell(answer);
        return 'failed';
      }
    }
    if (!(await this.calls.hold('post', { url: path, doc: body }))) return 'failed';
    this.alert.info(this.translate.instant('a.yourDataWillSynchronized'));
    return 'waiting';
  }
}
