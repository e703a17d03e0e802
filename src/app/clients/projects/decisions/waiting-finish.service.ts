import { inject, Service } from '@angular/core';
import { areIdsEqual } from '../../../core/records';
import { WaitingWorkService } from '../../../offline/queue/waiting-work.service';
import { FINISH } from './shared-finish.service';

/** Knows the work orders that the user has finished, for which the server makes an invoice, while that is queued. */
@Service()
export class WaitingFinish {
  private readonly work = inject(WaitingWorkService);

  /** Whether the user's request for an invoice of this work order is still queued. No other status of a work order ever is. */
  async isInvoiceWaiting(workorderId?: number): Promise<boolean> {
    const waiting = workorderId ? await this.work.read('post_requests').catch(() => []) : [];
    return waiting.some(({ item, note }) => {
      const { workorder_id } = (item.doc ?? {}) as Record<string, unknown>;
      const isIt = item.url === FINISH && areIdsEqual(workorder_id, workorderId);
      return isIt && note.refusal === undefined;
    });
  }
}
