import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { AlertService } from '../core/alert/alert.service';
import { AskService } from '../signin/ask.service';
import { HeldCallsService } from './held-calls.service';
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
    if (!(await this.work.isBehindWork(path, body))) {
      const answer = await this.ask.post(path, body);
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
