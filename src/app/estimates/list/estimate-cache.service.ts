import { inject, Service } from '@angular/core';
import { CoreService } from '../../core/core.service';
import { isTemporaryId } from '../../core/records';
import { isProjectSave, pathOf } from '../../offline/offline-request';
import { RecordCache } from '../../offline/lists/record-cache.store';
import { RequestQueueService } from '../../offline/request-queue.service';
import { idOf, kindOf } from '../../offline/temporary-ids';
import { IDS_LIST } from '../../offline/waiting-lists';
import type { KnownId } from '../../offline/waiting-work';
import { WaitingWorkService } from '../../offline/waiting-work.service';
import type { EstimateModel } from '../../signin/models/estimate.model';
import type { StoredEstimate } from '../working-estimate.model';

const isAhead = ({ _id, temporaryId }: StoredEstimate) => !!temporaryId && !isTemporaryId(_id);

/** Returns a function that gives the server's id for a lead's temporary one, and any other id as it is. */
function leadIdsIn(known: KnownId[]) {
  const leads = known.filter(({ name, id }) => id && kindOf(name) === 'lead');
  const ids = new Map(leads.map(({ name, id }) => [Number(idOf(name)), id]));
  return (id: unknown) => ids.get(Number(id)) ?? Number(id);
}

/** The estimates that the device keeps: those that were listed or opened last, and all that were made without network. */
@Service()
export class EstimateCache extends RecordCache<EstimateModel> {
  private readonly queue = inject(RequestQueueService);
  private readonly work = inject(WaitingWorkService);

  /** Ids of the server's estimates that are cached from a save on this device; undefined until somebody asks. */
  private ahead?: Set<number>;

  constructor() {
    super('estimate', 300);
    inject(CoreService)
      .on('logout')
      .subscribe(() => (this.ahead = undefined));
  }

  override async put(copies: StoredEstimate[], idOf: (copy: EstimateModel) => number) {
    for (const copy of copies) {
      if (isAhead(copy)) this.ahead?.add(copy._id);
      else this.ahead?.delete(copy._id);
    }
    await super.put(copies, idOf);
  }

  /** Ids of the cached estimates whose save the server has got by now: it may have more, from others. */
  async outdatedIds(): Promise<number[]> {
    this.ahead ??= new Set((await this.all()).filter(isAhead).map(({ _id }) => _id));
    if (!this.ahead.size) return [];
    const changed = await this.changedIds();
    return [...this.ahead].filter((id) => !changed.has(id));
  }

  async ofLead(leadId: number): Promise<EstimateModel | undefined> {
    return (await this.byLead())(leadId);
  }

  /** Returns a function that finds a lead's cached estimate, also when either still has the lead's temporary id. */
  async byLead(): Promise<(leadId: number) => EstimateModel | undefined> {
    const idNow = leadIdsIn(await this.knownIds());
    const copies = await this.all();
    return (leadId) =>
      copies.find(({ lead }) => idNow(lead?._id || lead?.tmp_lead_id) === idNow(leadId));
  }

  /** Id of a lead's estimate, also of one that was sent after a sign-out, which had removed it from the cache. */
  async idForLead(leadId: number): Promise<number | undefined> {
    const copy = await this.ofLead(leadId);
    if (copy) return copy._id;
    const known = await this.knownIds();
    const idNow = leadIdsIn(known);
    return known.find(({ lead }) => lead && lead === idNow(leadId))?.id;
  }

  private async knownIds(): Promise<KnownId[]> {
    return (await this.work.read(IDS_LIST).catch(() => [])).map(({ item }) => item);
  }

  /** The cached record of an estimate that the server has, but not yet as it was saved last. */
  async newerThanServer(id: number): Promise<EstimateModel | undefined> {
    const saves = await this.waitingSaves();
    if (!saves.has(id)) return undefined;
    const temporaryId = saves.get(id)!;
    // a restored one has the server's id, and what the user saves after that may have the temporary one: the latest counts
    const copies: StoredEstimate[] = await this.all((one) => one === id || one === temporaryId);
    const newest =
      copies.find((copy) => copy.temporaryId === temporaryId) ??
      copies.find((copy) => copy._id === id);
    return newest && { ...newest, _id: id };
  }

  /** The server's ids of estimates with a queued save, which waits for the network or for one of its photos. */
  async changedIds(): Promise<Set<number>> {
    return new Set((await this.waitingSaves()).keys());
  }

  /**
   * Maps the server's id of each estimate with a queued save to the temporary id in its latest save. That save doesn't
   * know the server's id when it was made while the first one was still on its way.
   */
  private async waitingSaves(): Promise<Map<number, number>> {
    const saves = (await this.queue.read()).filter(({ url }) => isProjectSave(pathOf(url)));
    if (!saves.length) return new Map();
    const known = await this.knownIds();
    const idNow = (id: unknown) => known.find(({ name }) => name === `estimate_${id}`)?.id;
    return new Map(
      saves.map(({ obj = {} }) => [
        Number(obj.estimate_id || idNow(obj.tmpEstId)),
        Number(obj.tmpEstId),
      ]),
    );
  }
}
