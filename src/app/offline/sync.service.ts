import { inject, Service } from '@angular/core';
import { isTemporaryId } from '../core/records';
import { stepKey } from './queue/next-to-sync.service';
import { OfflineCrudService } from './offline-crud.service';
import {
  emptyStep,
  isProjectSave,
  joinSteps,
  OfflineRequest,
  pathOf,
  Payload,
  savePath,
  snapshot,
  SyncStep,
} from './queue/offline-request';
import { ReplayService } from './replay/replay.service';
import { RequestQueueService } from './queue/request-queue.service';
import { SyncEndpoints } from './queue/sync-endpoints';
import { serverName } from './queue/temporary-ids';
import type { Entry, EstimateConfirmation } from './queue/waiting-work';

type Id = number | string;
type SaveType = 'estimate' | 'workorder' | 'invoice';

/** Members that are read of the editor's estimate. */
export interface SavedEstimate {
  _id: Id;
  lead?: { tmp_lead_id?: Id };
}

/** What the screens of clients and estimates ask of the queue. `ReplayService` does the sending. */
@Service()
export class SyncService extends OfflineCrudService {
  private readonly requests = inject(RequestQueueService);
  private readonly replay = inject(ReplayService);

  readonly syncInProgress = this.replay.isSending;

  /**
   * Keys of held images that belong to the estimate being made. The next save that is queued gets the first one. The
   * app's own screens tie their files to the save in another way and add none.
   */
  readonly backupKeysDelayedToNext = new Set<string>();

  constructor() {
    super('syncs');
    this.core.on('logout').subscribe(() => {
      this.backupKeysDelayedToNext.clear();
      this.allowShowPhotosPickerOnEditor.clear();
    });
  }

  // ── chains ──

  /**
   * Queues the save of an estimate, work order or invoice in the place of an earlier one, behind its client when that
   * is new too. Undefined when it wasn't queued. `seen`: payloads of the versions that the user knew. `shown`: see
   * `QueueOptions.shown`.
   */
  async processEstimateDraftSAveToSync(
    payload: Payload,
    estimate: SavedEstimate,
    type: SaveType,
    path = savePath(type),
    leadId = estimate.lead?.tmp_lead_id,
    seen?: Payload[],
    shown?: string,
  ): Promise<{ backupImagesKey?: string; tmpEstId: number } | undefined> {
    const id = Number(estimate._id);
    const isNew = isTemporaryId(id);
    // The server needs the estimate's id, or it would take a later save for a second estimate.
    const body: Payload = snapshot({ ...payload, [isNew ? 'tmpEstId' : 'estimate_id']: id });
    if (!body.lead_id) body.tmp_lead_id ||= leadId;
    if (!body.client_id || !(body.lead_id || body.tmp_lead_id)) return undefined;
    const [backupImagesKey] = this.backupKeysDelayedToNext;

    const clients = await this.getStoredRequestsByURL(SyncEndpoints.clients.create);
    const client = clients?.find(({ obj }) => Number(obj?.client_id) === Number(body.client_id));
    if (client) await this.addToStep(client, { ...emptyStep('client'), currentId: client.id });
    const holds = [`${type}_${id}`, stepKey(id)];
    const step =
      isNew || backupImagesKey
        ? { type, backupImagesKey, prevId: client?.id, clearOptions: { holds: isNew ? holds : [] } }
        : undefined;
    const isStored = await this.requests.storeRequestOffline(path, 'post', body, {
      seen,
      step,
      shown,
    });
    if (!isStored) return undefined;

    if (isNew) await this.keepStep(id, await this.findSave(body.client_id, leadOf(body)));
    this.backupKeysDelayedToNext.clear();
    return { backupImagesKey, tmpEstId: id };
  }

  /** The save that waits for this project; undefined when there is none. */
  async waitingSave(clientId: unknown, leadId: unknown): Promise<Entry<'requests'> | undefined> {
    const { entries, ids } = await this.work.readAll();
    // The client or the lead may have got the server's id since the save was queued.
    const nameOf = (client: unknown, lead: unknown) =>
      serverName(`client_${client}`, ids) + serverName(`lead_${lead}`, ids);
    return entries.find(
      (entry): entry is Entry<'requests'> =>
        entry.list === 'requests' &&
        isProjectSave(entry.path) &&
        nameOf(entry.body.client_id, leadOf(entry.body)) === nameOf(clientId, leadId),
    );
  }

  /**
   * Queues a signature. Fails when the device can't keep it. `seen`: what the user saw of the estimate, in the form of
   * its `SharedRecord`. The signature goes only while that is still true.
   */
  async storeConfirmedEstPayloads(
    confirmation: EstimateConfirmation,
    seen?: Payload,
  ): Promise<void> {
    const item = snapshot(confirmation);
    await this.work.edit('estimatesConfirmed', async (queued, _, readAll) => {
      // A signature without a lead's id belongs to the queued save that contains the same signature.
      const signed = item.lead_id
        ? undefined
        : (await readAll()).entries.find(
            ({ path, body }) => isProjectSave(path) && body.data === item.data,
          );
      if (signed) item.lead_id = Number(leadOf(signed.body));
      return [...queued, { item, note: seen && { seen: [snapshot(seen)] } }];
    });
  }

  private async findSave(clientId: unknown, leadId: unknown): Promise<OfflineRequest | undefined> {
    return (await this.waitingSave(clientId, leadId))?.item;
  }

  /** Makes a queued request one step of a chain. */
  private addToStep(request: OfflineRequest, step: SyncStep, more: Partial<SyncStep> = {}) {
    return this.requests.editRequest(request.id, ({ url, nextToSync }) => ({
      nextToSync: { ...joinSteps(nextToSync, step)!, ...more, singleUploadUrl: pathOf(url) },
      syncSeparately: true,
    }));
  }

  private async keepStep(id: Id, save?: OfflineRequest | null): Promise<void> {
    if (save?.nextToSync) await this.store.setJson(stepKey(id), save.nextToSync);
  }

  // Part of the service's interface, not used by the app's screens.

  /** Keys of the held images of estimates that were saved before the server had given them an id. */
  readonly allowShowPhotosPickerOnEditor = new Set<string>();

  /** Ties the held images of a key to the queued save of a project; an empty key ends that. */
  async processEstimateBackupImgKeyChanges(
    key: string,
    id: Id,
    clientId: Id,
    leadId: Id,
    type: SaveType,
  ): Promise<void> {
    const save = await this.findSave(clientId, leadId);
    if (!save) return;
    const step = { ...emptyStep(type), currentId: save.id, clearOptions: { holds: [stepKey(id)] } };
    await this.addToStep(save, step, { backupImagesKey: key });
    await this.keepStep(id, await this.getSyncUnitById(save.id));
  }

  async getSyncUnitById(id: Id, remove = false): Promise<OfflineRequest | null> {
    const found = (await this.requests.read()).find((queued) => queued.id === Number(id));
    if (found && remove) await this.removeStoredUnit(id);
    return found ?? null;
  }

  /** Sends what waits, refused entries too. */
  sync(): Promise<void> {
    return this.replay.sync();
  }

  /** Id of the queued save of this project; null when there is none. */
  async getStoredRequestIdDueBody(clientId: Id, leadId: Id): Promise<number | null> {
    return (await this.findSave(clientId, leadId))?.id ?? null;
  }
}

const leadOf = ({ lead_id, tmp_lead_id }: Payload) => lead_id || tmp_lead_id;
