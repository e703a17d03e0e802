import { inject, Service } from '@angular/core';
import { deepEqual } from '../../core/records';
import { ChangeOutcome, ChangesService } from '../../offline/changes.service';
import { digest } from '../../core/digest';
import { HeldCallsService } from '../../offline/queue/held-calls.service';
import { snapshot } from '../../offline/queue/offline-request';
import { MARK } from '../../offline/replay/outcome';
import { withoutLocalFiles } from '../../offline/queue/save-body';
import { SyncEndpoints } from '../../offline/queue/sync-endpoints';
import { ConfigService } from '../../company/config.service';
import type { ServiceModel } from '../../company/models/service.model';
import { EstimateService } from '../estimate.service';
import type { WorkingEstimate } from '../working-estimate.model';
import { billedLater } from './shared-added-work.service';

/** Whether a crew has added the line, and it isn't saved yet. A bundle counts once it has lines. */
export const isAdded = ({ _id, type, items }: ServiceModel) =>
  !_id && (type !== 'bundle' || !!items?.length);

/** Sends the lines that a crew has added, for the estimate and for the job. */
@Service()
export class AdditionalWork {
  private readonly calls = inject(HeldCallsService);
  private readonly changes = inject(ChangesService);
  private readonly config = inject(ConfigService);
  private readonly estimates = inject(EstimateService);

  /**
   * Sends the crew's new lines, or queues them if there is no answer. False when they were refused or can't be kept;
   * the user has been told. Until it has ended nothing else can be changed. `onStored` is called when the device has them.
   */
  async add(estimate: WorkingEstimate, jobId: string, onStored?: () => void): Promise<boolean> {
    this.config.modalSpinner.set(true);
    try {
      const outcome = await this.send(estimate, jobId, onStored);
      // a client signs what the estimate has by then
      if (outcome === 'waiting') estimate.isOpenSignPage = false;
      return outcome !== 'failed';
    } finally {
      this.config.modalSpinner.set(false);
    }
  }

  private async send(
    { _id, items }: WorkingEstimate,
    jobId: string,
    onStored?: () => void,
  ): Promise<ChangeOutcome> {
    const path = SyncEndpoints.estimates.addWork;
    const lines = items
      .filter(isAdded)
      .map((line) => ({ ...this.estimates.itemForBackend(line), is_additional_work: true }));
    const body = snapshot({
      estimate_id: _id,
      schedule_event_id: jobId,
      estimates_service: lines,
    });
    // the same lines are added once, also when the device has had no room to keep them
    const doc = { ...body, [MARK]: `add ${digest(JSON.stringify(body))}` };
    const seen = billedLater(items);
    if (deepEqual(withoutLocalFiles(body), body))
      return this.changes.update(path, { body: doc, seen, onStored });
    // the replay brings their photos too
    if (!(await this.calls.hold('post', { url: path, doc }, { seen: [seen] }))) return 'failed';
    this.calls.tellWaiting();
    return 'waiting';
  }
}
