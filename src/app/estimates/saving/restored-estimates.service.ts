import { inject, Service } from '@angular/core';
import { SyncService } from '../../offline/sync.service';
import { isRefused, type Waiting } from '../../offline/queue/waiting-work';
import { WaitingWorkService } from '../../offline/queue/waiting-work.service';
import { ServiceCatalogService } from '../../company/catalogue/service-catalog.service';
import type { EstimateModel } from '../../company/models/estimate.model';
import { SavedEstimates } from '../drafts/saved-estimates.service';
import { waitingStatuses, withWaitingStatuses } from '../lines/waiting-statuses';
import { EstimateCache } from '../list/estimate-cache.service';
import { EstimatePricing } from '../pricing/estimate-pricing.service';
import { savedSums } from './saved-sums';
import { WaitingEstimates } from './waiting-estimates.service';

/**
 * Finds an estimate as it was saved last. Where the cache lacks a queued save, the record is made from that again: a sign-out
 * removes the cache, and the app may have been killed during the save.
 */
@Service()
export class RestoredEstimates {
  private readonly catalogue = inject(ServiceCatalogService);
  private readonly cache = inject(EstimateCache);
  private readonly pricing = inject(EstimatePricing);
  private readonly saved = inject(SavedEstimates);
  private readonly sync = inject(SyncService);
  private readonly waiting = inject(WaitingEstimates);
  private readonly work = inject(WaitingWorkService);

  /**
   * Applies the user's queued save to the server's version of an estimate, if the network allows, and the statuses that they
   * have chosen for its lines. `before`: what was queued when the estimate was asked for.
   */
  async withWaitingSave(estimate: EstimateModel, before?: Waiting): Promise<EstimateModel> {
    const waiting = await this.work.readToShow(before);
    try {
      const saved = await this.restore(estimate);
      if (!waitingStatuses(waiting).length) return saved;
      const { client, lead } = estimate;
      const save = client && lead && (await this.sync.waitingSave(client._id, lead._id));
      const known = saved.items ?? [];
      const items = withWaitingStatuses(known, waitingStatuses(waiting, save?.note.at));
      if (items === known) return saved;
      return { ...saved, items, calculation: savedSums({ ...saved, items }).calculation };
    } catch (error) {
      console.error(error);
      return estimate;
    }
  }

  private async restore(estimate: EstimateModel): Promise<EstimateModel> {
    const { _id: id, client, lead } = estimate;
    if (!id || !client || !lead || !(await this.cache.changedIds()).has(id)) return estimate;
    const newer = await this.cache.newerThanServer(id);
    if (newer) return newer;
    const save = await this.sync.waitingSave(client._id, lead._id);
    if (!save || isRefused(save.note)) return estimate;
    // the save is applied to this version if the estimate can't be read again
    await this.cache.put([estimate], ({ _id }) => _id);
    const { saved } = await this.saved.read(id, client._id, lead._id, lead);
    const working = this.saved.working(saved, client, lead);
    working.temporaryId = Number(save.body.tmpEstId);
    if (!this.catalogue.loaded()) await this.catalogue.getAllServices();
    this.pricing.priceAll(working.items);
    await this.waiting.put(working, 'estimate');
    return (await this.cache.newerThanServer(id)) ?? estimate;
  }
}
