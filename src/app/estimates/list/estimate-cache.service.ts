import { inject, Service } from '@angular/core';
import { CoreService } from '../../core/core.service';
import { areIdsEqual, isTemporaryId } from '../../core/records';
import { isProjectSave, pathOf, type Payload } from '../../offline/queue/offline-request';
import { RecordCache } from '../../offline/cache/record-cache.store';
import { ServerIdsService } from '../../offline/replay/server-ids.service';
import { RequestQueueService } from '../../offline/queue/request-queue.service';
import { listIn } from '../../offline/queue/save-body';
import { idOf, kindOf, namesIn, serverName } from '../../offline/queue/temporary-ids';
import { IDS_LIST } from '../../offline/queue/waiting-lists';
import type { KnownId, Noted } from '../../offline/queue/waiting-work';
import { WaitingWorkService } from '../../offline/queue/waiting-work.service';
import type { EstimateModel, RawEstimate } from '../../company/models/estimate.model';
import { withLineStatus } from '../lines/line-states';
import { savedSums } from '../saving/saved-sums';
import type { StoredEstimate } from '../working-estimate.model';

const isAhead = ({ _id, temporaryId }: StoredEstimate) => !!temporaryId && !isTemporaryId(_id);

/** Returns a function that gives the server's id for a lead's temporary one, and any other id as it is. */
function leadIdsIn(known: KnownId[]) {
  const leads = known.filter(({ name, id }) => id && kindOf(name) === 'lead');
  const ids = new Map(leads.map(({ name, id }) => [Number(idOf(name)), id]));
  return (id: unknown) => ids.get(Number(id)) ?? Number(id);
}

/** Whether a device has made all lines of the server's estimate, in some version of its own. */
function hasLinesOf(versions: Payload[], { estimates_service }: RawEstimate): boolean {
  const own = versions.flatMap((version) => listIn(version.estimates_service));
  const lines = listIn(estimates_service);
  const isOwn = ({ tempId }: Payload) =>
    !!tempId && own.some((line) => areIdsEqual(line.tempId as number, tempId as number));
  return lines.length > 0 && lines.every(isOwn);
}

/**
 * The estimates that the device keeps: those that were listed or opened last, and all that were made without network.
 * Each is cached once, under the server's id as soon as the device knows it. Its temporary id finds it all the same.
 */
@Service()
export class EstimateCache extends RecordCache<EstimateModel> {
  private readonly idMap = inject(ServerIdsService);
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

  /** Writes down the status that the user has chosen for a line, so that the editor begins with it also without network. */
  setLineStatus(id: number, line: number | undefined, statusId: number): Promise<void> {
    return this.change(id, (estimate) => {
      if (!estimate.items) return estimate;
      const changed = { ...estimate, items: withLineStatus(estimate.items, line, statusId) };
      return { ...changed, calculation: savedSums(changed).calculation };
    });
  }

  /** Removes estimates that are gone. Their leads may get others, also without network. */
  override async remove(...ids: number[]): Promise<void> {
    for (const id of ids) this.ahead?.delete(id);
    await super.remove(...ids);
    const isOver = ({ item: { lead, id } }: Noted<KnownId>) => !!lead && ids.includes(id!);
    await this.work
      .edit(IDS_LIST, (own) =>
        own.some(isOver)
          ? own.map((it) => (isOver(it) ? { ...it, item: { ...it.item, lead: undefined } } : it))
          : own,
      )
      .catch(console.error);
  }

  protected override async idNow(id: number | string): Promise<number | string> {
    const serverId = isTemporaryId(id) && (await this.serverIds()).get(Number(id));
    // a full device keeps it where it was
    return serverId && (await this.read(serverId)) ? serverId : id;
  }

  /** Gives the estimates that were made without network the server's ids, if the device knows them by now. */
  protected override async prepare(): Promise<void> {
    if (!(await this.ids()).some(isTemporaryId)) return;
    const serverIds = await this.serverIds();
    await this.move(
      serverIds,
      async (made: StoredEstimate, there: StoredEstimate | undefined, isLater) => {
        const _id = serverIds.get(made._id)!;
        // the server's version lacks a save that is still queued
        const isQueued = () =>
          this.changedIds().then(
            (changed) => changed.has(_id),
            () => true,
          );
        if (there && !isLater && (there.temporaryId || !(await isQueued()))) return there;
        this.ahead?.add(_id);
        return { temporaryId: made._id, ...made, _id };
      },
    );
  }

  /** Maps the temporary ids of estimates that the server has to its own ids. */
  private async serverIds(): Promise<Map<number, number>> {
    const known = (await this.knownIds()).filter(({ name }) => kindOf(name) === 'estimate');
    return new Map(known.flatMap(({ name, id }) => (id ? [[Number(idOf(name)), id]] : [])));
  }

  /**
   * Ids of the cached estimates whose save the server has got by now: it may have more, from others. Without those for
   * which something else waits, such as a signature.
   */
  async outdatedIds(): Promise<number[]> {
    // an empty turn, as each gives estimates their new ids
    await this.inTurn(async () => undefined);
    this.ahead ??= new Set((await this.all()).filter(isAhead).map(({ _id }) => _id));
    const { ahead } = this;
    if (!ahead.size) return [];
    const changed = await this.changedIds();
    const { entries, ids } = await this.work.readToShow();
    const coming = entries.filter(({ list }) => list !== 'uploadRequests').flatMap(namesIn);
    const names = new Set(coming.map((name) => serverName(name, ids)));
    const isAwaited = ({ _id, lead, workorder, invoices = [] }: EstimateModel) =>
      changed.has(_id) ||
      [
        `estimate_${_id}`,
        `lead_${lead?._id}`,
        `workorder_${workorder?._id}`,
        ...invoices.map((invoice) => `invoice_${invoice._id}`),
      ].some((name) => names.has(serverName(name, ids)));
    const copies = await this.all((id) => ahead.has(id));
    return copies.filter((copy) => !isAwaited(copy)).map(({ _id }) => _id);
  }

  /**
   * Notes which of the server's estimates were made without network on this device. Without an answer to their first save, the
   * device doesn't know that: it would list them twice, show the server's version without what the user has changed since, and
   * couldn't open that without network. Call it before estimates from the server are shown or cached.
   */
  async recognise(...estimates: RawEstimate[]): Promise<void> {
    const queued = await this.work.read('requests').catch(() => []);
    const saves = queued.filter(({ item: { url, obj } }) => {
      return isProjectSave(pathOf(url)) && !obj?.estimate_id;
    });
    if (!saves.length) return;
    const changed = await this.changedIds();
    for (const raw of estimates) {
      const { estimate_id, lead_id } = raw;
      if (changed.has(Number(estimate_id))) continue;
      const own = saves.find(({ item: { obj = {} }, note }) => {
        const earlier = note.seen?.filter((version) => version.estimates_service) ?? [];
        const mayBeThere = note.isTried || earlier.length > 0;
        // the same draft may have become a colleague's estimate, with lines of their own
        return mayBeThere && hasLinesOf([obj, ...earlier], raw);
      });
      if (!own) continue;
      const { item, note } = own;
      const made = { estimate_id, lead_id };
      await this.idMap.endTry(note.owner, [`estimate_${item.obj!.tmpEstId}`], note.mark, made);
    }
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

  /**
   * The cached record of an estimate that the server has, but not yet as it was saved last. Undefined when the cache lacks
   * that save, too: the app was killed during it, or the user has signed out since.
   */
  async newerThanServer(id: number): Promise<EstimateModel | undefined> {
    const saves = (await this.queuedSaves()).filter((save) => save.id === id);
    const copy: StoredEstimate | undefined = saves.length ? await this.get(id) : undefined;
    return saves.some(({ temporaryId }) => temporaryId === copy?.temporaryId) ? copy : undefined;
  }

  /** The server's ids of estimates with a queued save, which waits for the network or for one of its photos. */
  async changedIds(): Promise<Set<number>> {
    return new Set((await this.queuedSaves()).map(({ id }) => id));
  }

  private async queuedSaves(): Promise<{ id: number; temporaryId: number }[]> {
    const saves = (await this.queue.read()).filter(({ url }) => isProjectSave(pathOf(url)));
    if (!saves.length) return [];
    const known = await this.knownIds();
    // a save that was made while the first one was on its way doesn't name the server's id
    const idNow = (id: unknown) => known.find(({ name }) => name === `estimate_${id}`)?.id;
    return saves.map(({ obj = {} }) => ({
      id: Number(obj.estimate_id || idNow(obj.tmpEstId)),
      temporaryId: Number(obj.tmpEstId),
    }));
  }
}
