/*
 * Stores the status change of an estimate for a later sync, then makes the device look as if it
 * were confirmed. The order matters: the provisional work order's id goes into the stored payload,
 * and the copies of the project, the client's lead and the estimate are changed only after the
 * payload is kept. When a precondition fails or the payload can't be stored, `refuse` shows an
 * alert and the result is undefined.
 */
import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { ClientDetailsService } from '../clients/client-details.service';
import { AlertService } from '../core/alert/alert.service';
import { DateTz } from '../core/dates';
import { areIdsEqual, newTemporaryId } from '../core/records';
import { EstimateCopies } from '../estimates/list/estimate-copies.service';
import { waitingWorkorder } from '../estimates/saving/waiting-copy';
import type { StoredEstimate } from '../estimates/working-estimate.model';
import { ProjectCopies } from '../offline/lists/project-copies.service';
import { notKeptText } from '../offline/stored-work';
import { SyncService } from '../offline/sync.service';
import { WaitingWorkService } from '../offline/waiting-work.service';
import { ConfigService } from '../signin/config.service';
import type { LeadModel } from '../signin/models/lead.model';
import type { WorkorderModel } from '../signin/models/workorder.model';

/** Confirms an estimate without network. The server makes the work order later; until then one of the device's stands in. */
@Service()
export class OfflineConfirmation {
  private readonly alert = inject(AlertService);
  private readonly clients = inject(ClientDetailsService);
  private readonly config = inject(ConfigService);
  private readonly estimates = inject(EstimateCopies);
  private readonly projects = inject(ProjectCopies);
  private readonly sync = inject(SyncService);
  private readonly translate = inject(TranslateService);
  private readonly work = inject(WaitingWorkService);

  /** Nothing when it can't be kept, as the user has been told. */
  async confirm(lead: LeadModel, projectId: number): Promise<WorkorderModel | undefined> {
    const { estimate } = lead;
    const clientId = lead.clientId || lead.client?._id;
    const status = this.config.estimateStatuses().find(({ confirmed }) => confirmed);
    // The client's id is required as well, as the stored payload names the client.
    if (!estimate?._id || !clientId || !status) return this.refuse('a.weCanNotProcess');

    const confirmed = {
      statusId: status.id,
      statusName: status.name,
      statuses: { confirmed: '1' },
    };
    // This must run before the new payload is stored, so that it finds only earlier confirmations.
    const id = (await this.waitingId(estimate._id)) ?? newTemporaryId();
    // An earlier work order is taken out of the estimate, as the new one is built from this
    // object.
    const saved = { ...estimate, ...confirmed, workorder: undefined };
    const workorder = this.workorderOf(id, lead, saved);
    // Only the storing is guarded. If it fails, no copy has been touched yet, so no list shows a
    // confirmation that will never be sent. An error in one of the later writes reaches the
    // caller, with the payload already stored.
    try {
      await this.sync.storeOfflineStatusPayload({
        ...{ clientId, leadId: lead._id, projectId, workorderId: workorder._id },
        updateStatusPayload: { estimate_id: estimate._id, status_id: status.id },
      });
    } catch (error) {
      console.error('Error while processing workorder offline: ', error);
      return this.refuse(notKeptText(error));
    }
    // If the project has no copy, one is started from the lead. An existing copy keeps its other
    // fields and its own version of the estimate, and gets the status and the work order.
    const copy = (await this.projects.get(projectId)) ?? { client: lead.client, lead };
    await this.projects.keep({
      ...copy,
      estimate: { ...(copy.estimate ?? estimate), ...confirmed },
      workorder,
    });
    // This copy is built on the lead's estimate, with the work order nested in it.
    await this.clients.updateClientLeadOffline({
      ...lead,
      estimate: { ...estimate, ...confirmed, workorder },
    });
    // The change is a function of the known estimate, so its other fields stay as they are there.
    await this.estimates.change(estimate._id, (known) => ({ ...known, ...confirmed }));
    return workorder;
  }

  /** An estimate that is confirmed once more keeps the work order that stands in: other changes may wait for that one. */
  private async waitingId(estimateId: number): Promise<number | undefined> {
    // If the holds can't be read, this counts as no earlier confirmation, and `confirm` takes a
    // new temporary id.
    const holds = await this.work.read('wo_update_status_payload_holds').catch(() => []);
    return holds
      .map(({ note }) => note.hold)
      .find((hold) => areIdsEqual(hold?.updateStatusPayload.estimate_id, estimateId))?.workorderId;
  }

  private workorderOf(
    id: number,
    lead: LeadModel,
    estimate: LeadModel['estimate'] & object,
  ): WorkorderModel {
    // Taking the estimate out of the lead avoids nesting it in itself, as the lead becomes a field
    // of the estimate.
    const { estimate: _, ...alone } = lead;
    const client = lead.client ?? estimate.client;
    const stored = { ...estimate, lead: alone, client } as StoredEstimate;
    // This is undefined if no status is marked as the default, and is passed on like that.
    const status = this.config.workorderStatuses().find((one) => one.default);
    const now = DateTz.getDateTimeInTz(this.config.timezone());
    return waitingWorkorder(stored, { id, status, now });
  }

  /**
   * Returning undefined lets `confirm` show the alert and end in one statement.
   */
  private refuse(key: string): undefined {
    this.alert.error(this.translate.instant(key));
  }
}
