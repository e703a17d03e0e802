import { inject, Service } from '@angular/core';
import { DataStoreService } from '../../core/data-store.service';
import { HttpService } from '../../core/http.service';
import { isTemporaryId } from '../../core/records';
import { clearAfterSync } from '../holds';
import { ProjectCopies } from '../lists/project-copies.service';
import type { OfflineRequest } from '../offline-request';
import { docsPrefix, currentOwner, readUserList, writeUserList } from '../own-records';
import { readStored, writeStored } from '../stored-work';
import { namesMadeBy } from '../temporary-ids';
import type { Entry, StatusChangeHold } from '../waiting-work';
import { ServerIdsService } from './server-ids.service';

/** What is read of the answer to a change of status. */
export interface ConfirmedLead {
  lead_id?: number;
  estimate?: { workorder?: { id: number } | null } | null;
}

interface HasWorkorder {
  workorder?: { _id: number };
}

interface ClientDetails {
  leads?: { _id: number; estimate?: HasWorkorder }[];
}

/** Brings the records that screens have made on the device into line with what the server has taken. */
@Service()
export class LocalCopiesService {
  private readonly http = inject(HttpService);
  private readonly projects = inject(ProjectCopies);
  private readonly store = inject(DataStoreService);
  private readonly serverIds = inject(ServerIdsService);

  /** The user has given a request up: the records that only it would have made leave the device. */
  async afterDiscard({ item, note }: Entry<'requests'>, waiting: OfflineRequest[]): Promise<void> {
    await clearAfterSync(this.store, [item], waiting);
    const stillMade = waiting.flatMap(namesMadeBy);
    const names = namesMadeBy(item).filter((name) => !stillMade.includes(name));
    await this.serverIds.giveUp(note.owner, names).catch(console.error);
  }

  /** A work order that was confirmed without network gets the server's id. */
  async afterStatus(
    { item: key, note }: Entry<'wo_update_status_payload_holds'>,
    lead?: ConfirmedLead,
  ): Promise<void> {
    const hold = note.hold ?? (await readStored<StatusChangeHold>(this.store, key));
    const id = lead?.estimate?.workorder?.id;
    if (hold && id) {
      const temporaryId = (await this.projects.get(hold.projectId))?.workorder?._id;
      if (isTemporaryId(temporaryId)) {
        await this.serverIds.learn(note.owner, [`workorder_${temporaryId}`], { workorder_id: id });
        await this.projects.change(hold.projectId, ({ workorder, ...project }) => ({
          ...project,
          workorder: workorder && { ...workorder, _id: id },
        }));
      }
      if (note.owner === currentOwner(this.http))
        await this.inDetails([lead.lead_id, hold.leadId], id);
    }
    // another user of the device may have confirmed the same estimate
    const keys = (await readStored<string[]>(this.store, 'wo_update_status_payload_holds')) ?? [];
    if (keys.filter((other) => other === key).length < 2) await writeStored(this.store, key, null);
  }

  private async inDetails(leadIds: unknown[], id: number): Promise<void> {
    const name = `${docsPrefix(this.http)}clientDetails`;
    const clients = await readUserList<ClientDetails>(this.store, this.http, name);
    const leads = clients.flatMap(({ leads = [] }) => leads);
    const workorder = leads.find(({ _id }) => leadIds.includes(_id))?.estimate?.workorder;
    if (!workorder) return;
    workorder._id = id;
    await writeUserList(this.store, this.http, clients, name);
  }
}
