import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { AlertService } from '../core/alert/alert.service';
import { coversClientChange, snapshot } from './offline-request';
import type { HeldCall } from './waiting-work';
import { WaitingWorkService } from './waiting-work.service';

/** Calls that were made without network. All services share one list of posts and one of gets. */
@Service()
export class HeldCallsService {
  private readonly work = inject(WaitingWorkService);
  private readonly alert = inject(AlertService);
  private readonly translate = inject(TranslateService);

  /** A call that it makes needless goes. False when it can't be kept; the user hears of that. */
  async hold(method: 'get' | 'post', call: HeldCall, isOfClients = false): Promise<boolean> {
    try {
      const item = snapshot(call);
      const isNeedless = ({ url, doc }: HeldCall) =>
        url === item.url &&
        (method === 'get' || (isOfClients && coversClientChange(doc, item.doc)));
      await this.work.edit(`${method}_requests`, (own) => [
        ...own.filter((held) => !isNeedless(held.item)),
        { item },
      ]);
      return true;
    } catch (error) {
      console.error('Error while holding a call: ', error);
      this.alert.error(this.translate.instant('a.somethingWrong'));
      return false;
    }
  }
}
