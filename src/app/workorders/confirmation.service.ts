/*
 * Sends the confirmation of a lead's estimate through `ChangesService`, and acts further only if
 * the outcome is that it waits in the queue. Then it builds a provisional work order and writes
 * it, with the confirmed status, into what the device keeps: the cached project and the client's
 * lead; the cached estimate gets the status alone. An earlier queued confirmation is looked up
 * before anything is sent, because its ids go into the new request.
 */
import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { ClientDetailsService } from '../clients/client-details.service';
import { SharedConfirmation } from '../clients/projects/decisions/shared-confirmation.service';
import { AlertService } from '../core/alert/alert.service';
import { DateTz } from '../core/dates';
import { newTemporaryId } from '../core/records';
import { EstimateCache } from '../estimates/list/estimate-cache.service';
import { waitingWorkorder } from '../estimates/saving/waiting-records';
import type { StoredEstimate } from '../estimates/working-estimate.model';
import { ChangeOutcome, ChangesService } from '../offline/changes.service';
import { ProjectCache } from '../offline/cache/project-cache.service';
import { serverName } from '../offline/queue/temporary-ids';
import type { StatusChangeHold } from '../offline/queue/waiting-work';
import { WaitingWorkService } from '../offline/queue/waiting-work.service';
import { ConfigService } from '../company/config.service';
import type { LeadModel } from '../company/models/lead.model';
import type { WorkorderModel } from '../company/models/workorder.model';

/**
 * Confirms estimates, for which the server creates work orders. While a confirmation is queued, the device shows a
 * provisional work order.
 */
@Service()
export class Confirmation {
  private readonly alert = inject(AlertService);
  private readonly changes = inject(ChangesService);
  private readonly clients = inject(ClientDetailsService);
  private readonly config = inject(ConfigService);
  private readonly estimates = inject(EstimateCache);
  private readonly projects = inject(ProjectCache);
  private readonly shared = inject(SharedConfirmation);
  private readonly translate = inject(TranslateService);
  private readonly work = inject(WaitingWorkService);

  /**
   * Confirms the lead's estimate as the user sees it; if somebody has changed it since, the user is asked. `onTaken`
   * gets the server's reply. Returns the provisional work order if the confirmation is queued.
   */
  async confirm(
    lead: LeadModel,
    onTaken: (reply: unknown) => void,
  ): Promise<{ outcome: ChangeOutcome; workorder?: WorkorderModel }> {
    const { _id: leadId, estimate } = lead;
    const status = this.config.estimateStatuses().find(({ confirmed }) => confirmed);
    // Without an id of the estimate, or a status marked as confirmed in the configuration, there
    // is nothing to send, so this ends before anything is queued.
    if (!estimate?._id || !status) {
      this.alert.error(this.translate.instant('a.weCanNotProcess'));
      return { outcome: 'failed' };
    }
    const waiting = await this.waitingHold(estimate._id);
    // The id is chosen before sending, as the request and the provisional work order must carry
    // the same one.
    const id = waiting?.workorderId ?? newTemporaryId();
    // The lead's id serves as the project's id too. The estimate's id is taken from the earlier
    // confirmation if there is one: it may be written differently from the lead's, since
    // `waitingHold` matches the two by their server names.
    const hold = {
      clientId: lead.clientId || lead.client?._id || 0,
      leadId,
      projectId: leadId,
      workorderId: id,
      updateStatusPayload: {
        estimate_id: waiting?.updateStatusPayload.estimate_id ?? estimate._id,
        status_id: status.id,
      },
    };
    const outcome = await this.changes.confirm(hold, this.shared.seenOf(estimate), onTaken);
    // With any other outcome the device's copies stay as they are, and the caller gets no work
    // order.
    if (outcome !== 'waiting') return { outcome };

    // The same three fields are merged into each copy below, so that the screens agree on the
    // status.
    const confirmed = {
      statusId: status.id,
      statusName: status.name,
      statuses: { confirmed: '1' },
    };
    // The estimate goes into the work order without one of its own, so that an earlier work order
    // isn't nested in the new one.
    const workorder = this.workorderOf(id, lead, {
      ...estimate,
      ...confirmed,
      workorder: undefined,
    });
    // A project that isn't cached yet gets a copy made of the lead and its client. If it is
    // cached, its own estimate is the base for the new status, and the lead's is used only when it
    // has none.
    const copy = (await this.projects.get(leadId)) ?? { client: lead.client, lead };
    await this.projects.keep({
      ...copy,
      estimate: { ...(copy.estimate ?? estimate), ...confirmed },
      workorder,
    });
    // The client's lead holds the work order inside its estimate, whereas the project's copy holds
    // it beside the estimate.
    await this.clients.updateClientLeadOffline({
      ...lead,
      estimate: { ...estimate, ...confirmed, workorder },
    });
    await this.estimates.change(estimate._id, (known) => ({ ...known, ...confirmed }));
    return { outcome, workorder };
  }

  /**
   * What was noted of an earlier, queued confirmation. The new one takes its place, and reuses its provisional work order,
   * as other queued changes may refer to that.
   */
  private async waitingHold(estimateId: number): Promise<StatusChangeHold | undefined> {
    const { entries, ids } = await this.work.readToShow();
    // Both ids are translated before they are compared, so an estimate that was queued under a
    // temporary id is still found once the server's id is known.
    const nameOf = (id: unknown) => serverName(`estimate_${id}`, ids);
    return entries
      .map(({ note }) => note.hold)
      .find((hold) => hold && nameOf(hold.updateStatusPayload.estimate_id) === nameOf(estimateId));
  }

  private workorderOf(
    id: number,
    lead: LeadModel,
    estimate: LeadModel['estimate'] & object,
  ): WorkorderModel {
    // The lead is put into the estimate without its own estimate, which would otherwise be
    // contained in itself once more.
    const { estimate: _, ...alone } = lead;
    const client = lead.client ?? estimate.client;
    const stored = { ...estimate, lead: alone, client } as StoredEstimate;
    const status = this.config.workorderStatuses().find((one) => one.default);
    // The time is that of the configured time zone, not of the device's.
    const now = DateTz.getDateTimeInTz(this.config.timezone());
    return waitingWorkorder(stored, { id, status, now });
  }
}
