import { inject, Service } from '@angular/core';
import { DataStoreService } from '../../core/data-store.service';
import { HttpService } from '../../core/http.service';
import { isTemporaryId } from '../../core/records';
import { OfflineRequest, projectHold } from '../offline-request';
import { docsPrefix, currentOwner, readUserList, writeUserList } from '../own-records';
import { readStored, writeStored } from '../stored-work';
import { isTemporaryName, kindOf, namesMadeBy } from '../temporary-ids';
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

/** The store keys of what the device keeps only until the server has a request. */
const holdsOf = (request: OfflineRequest): string[] => [
  ...(request.nextToSync?.clearOptions?.holds ?? []),
  ...namesMadeBy(request),
  ...[projectHold(request)?.key ?? []].flat(),
];

/** Brings the records that screens have made on the device into line with what the server has taken. */
@Service()
export class LocalCopiesService {
  private readonly http = inject(HttpService);
  private readonly store = inject(DataStoreService);
  private readonly serverIds = inject(ServerIdsService);

  /** Removes the holds of accepted requests, unless one that still waits needs them. */
  async clearAfterSync(accepted: OfflineRequest[], waiting: OfflineRequest[]): Promise<void> {
    const needed = new Set(waiting.flatMap(holdsOf));
    for (const key of new Set(accepted.flatMap(holdsOf))) {
      if (needed.has(key)) continue;
      await this.store.remove(key);
      if (!isTemporaryName(key)) continue;
      const list = `${kindOf(key)}_ids`;
      const ids = await this.store.getJsonAsync<unknown[]>(list);
      if (!Array.isArray(ids)) continue;
      await this.store.setJson(
        list,
        ids.filter((id) => `${kindOf(key)}_${id}` !== key),
      );
    }
  }

  /** A work order that was confirmed without network gets the server's id. */
  async afterStatus(
    { item: key, note }: Entry<'wo_update_status_payload_holds'>,
    lead?: ConfirmedLead,
  ): Promise<void> {
    const hold = note.hold ?? (await readStored<StatusChangeHold>(this.store, key));
    const id = lead?.estimate?.workorder?.id;
    if (hold && id) {
      const projectKey = `project_${hold.projectId}`;
      const project = await this.store.getJsonAsync<HasWorkorder>(projectKey);
      if (project?.workorder && isTemporaryId(project.workorder._id)) {
        const name = `workorder_${project.workorder._id}`;
        await this.serverIds.learn(note.owner, [name], { workorder_id: id });
        project.workorder._id = id;
        await this.store.setJson(projectKey, project);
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
