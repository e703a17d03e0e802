import { inject, Service } from '@angular/core';
import { DataStoreService } from '../../core/data-store.service';
import { areIdsEqual, isTemporaryId } from '../../core/records';
import { clearAfterSync } from '../queue/clear-after-sync';
import { ClientDetailsCache } from '../cache/client-details-cache.service';
import { ProjectCache } from '../cache/project-cache.service';
import type { OfflineRequest } from '../queue/offline-request';
import type { WorkorderModel } from '../../company/models/workorder.model';
import { asNone, readStored, writeStored } from '../queue/stored-work';
import { namesMadeBy } from '../queue/temporary-ids';
import type { Entry, StatusChangeHold } from '../queue/waiting-work';
import { ServerIdsService } from './server-ids.service';

/** Members that are read of the answer to an estimate's change of status. */
export interface ConfirmedLead {
  lead_id?: number;
  estimate?: { workorder?: { id: number } | null } | null;
}

/** Brings the records that screens have made on the device into line with what the server has taken. */
@Service()
export class LocalRecordsService {
  private readonly clients = inject(ClientDetailsCache);
  private readonly projects = inject(ProjectCache);
  private readonly store = inject(DataStoreService);
  private readonly serverIds = inject(ServerIdsService);

  /** Removes the records that only a given-up request would have made from the device. */
  async afterDiscard({ item, note }: Entry<'requests'>, waiting: OfflineRequest[]): Promise<void> {
    await clearAfterSync(this.store, [item], waiting);
    const stillMade = waiting.flatMap(namesMadeBy);
    const names = namesMadeBy(item).filter((name) => !stillMade.includes(name));
    await this.serverIds.giveUp(note.owner, names).catch(console.error);
  }

  /** Gives a work order that was confirmed without network the server's id, or removes it when it was given up. */
  async afterStatus(
    { item: key, note }: Entry<'wo_update_status_payload_holds'>,
    lead?: ConfirmedLead,
  ): Promise<void> {
    const hold = note.hold ?? (await readStored<StatusChangeHold>(this.store, key).catch(asNone));
    if (hold) await this.replaceWorkorder(hold, note.owner, lead?.estimate?.workorder?.id);
    // another user of the device may have confirmed the same estimate
    const keys = (await readStored<string[]>(this.store, 'wo_update_status_payload_holds')) ?? [];
    if (keys.filter((other) => other === key).length < 2) await writeStored(this.store, key, null);
  }

  private async replaceWorkorder(
    { projectId, clientId, leadId, ...hold }: StatusChangeHold,
    owner: string,
    id?: number,
  ): Promise<void> {
    const temporaryId = hold.workorderId ?? (await this.projects.get(projectId))?.workorder?._id;
    if (!isTemporaryId(temporaryId)) return;
    const name = `workorder_${temporaryId}`;
    if (id) await this.serverIds.learn(owner, [name], { workorder_id: id });
    else await this.serverIds.giveUp(owner, [name]);

    const changed = <T extends { workorder?: WorkorderModel }>(record: T): T =>
      areIdsEqual(record.workorder?._id, temporaryId)
        ? { ...record, workorder: id && { ...record.workorder, _id: id } }
        : record;
    await this.projects.change(projectId, changed);
    await this.clients.change(clientId, (client) => ({
      ...client,
      leads: client.leads?.map((lead) =>
        areIdsEqual(lead._id, leadId) && lead.estimate
          ? { ...lead, estimate: changed(lead.estimate) }
          : lead,
      ),
    }));
  }
}
