import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { readable, READING_TIME } from '../../core/alert/alert.model';
import { AlertService } from '../../core/alert/alert.service';
import { briefNames, questionAbout, type RecordNames } from '../../core/text';
import { areIdsEqual } from '../../core/records';
import { EstimateService } from '../../estimates/estimate.service';
import { isFreeLine, isOpenLine } from '../../estimates/lines/line-states';
import { LastSaveService } from '../../estimates/saving/last-save.service';
import { LeadService } from '../../leads/lead.service';
import { ChangeOutcome, ChangesService } from '../../offline/changes.service';
import { HeldCallsService } from '../../offline/queue/held-calls.service';
import { ConfigService } from '../../company/config.service';
import type { EstimateModel } from '../../company/models/estimate.model';
import type { LeadModel, RawLead } from '../../company/models/lead.model';
import { UxService } from '../../company/ux.service';
import { PlannedJobs } from '../../workorders/planned-jobs.service';
import { WorkorderService } from '../../workorders/workorder.service';
import { ClientService } from '../client.service';
import { FINISH, type FinishedEstimate, openWork } from './decisions/shared-finish.service';
import { WaitingFinish } from './decisions/waiting-finish.service';
import { ProjectService } from './project.service';

/** The outcome of a step, and the id of the record that the server has made by it. */
interface Made {
  outcome: ChangeOutcome;
  id?: number;
}

/**
 * Moves a project on: from its lead to the estimate, the work order and the invoice. Each `create…` asks the user
 * first, takes the open project when it is given no lead, and shows there what was made. A lead from elsewhere must
 * contain its estimate, and that its work order. They return true once the project has changed: then a list that shows
 * it is out of date.
 */
@Service()
export class ProjectStagesService {
  private readonly alert = inject(AlertService);
  private readonly calls = inject(HeldCallsService);
  private readonly changes = inject(ChangesService);
  private readonly clients = inject(ClientService);
  private readonly config = inject(ConfigService);
  private readonly estimates = inject(EstimateService);
  private readonly finishes = inject(WaitingFinish);
  private readonly leads = inject(LeadService);
  private readonly planned = inject(PlannedJobs);
  private readonly projects = inject(ProjectService);
  private readonly lastSave = inject(LastSaveService);
  private readonly translate = inject(TranslateService);
  private readonly ux = inject(UxService);
  private readonly workorders = inject(WorkorderService);

  /** Ids of the leads whose next stage is being made, so that a second tap doesn't make another one. */
  private readonly underWay = new Set<number>();

  /** Opens the estimate's editor for a lead, after asking the user. */
  async createEstimate(lead = this.openedLead()): Promise<void> {
    if (!lead || this.lacksEstimate(lead)) return;
    if (!(await this.asks('a.confirmCreatingEstimate'))) return;
    const clientId = lead.clientId || lead.client?._id;
    if (clientId) await this.estimates.navigateToEstimateCreating(lead._id, clientId);
    else await this.estimates.prepareEstimateToCreating(lead._id);
  }

  /** Makes a work order from the lead's estimate. Without an estimate it opens the editor, which saves both. */
  async createWorkorder(lead = this.openedLead()): Promise<boolean> {
    if (!lead || this.lacksEstimate(lead)) return false;
    if (!(await this.asks('a.confirmCreatingWo'))) return false;
    if (!lead.estimate?._id) return this.openEditor(lead, 'workorder');
    return this.once(lead, async () => {
      const isMade = (await this.estimateToConfirmed(lead)).outcome !== 'failed';
      await this.show(lead, () => isMade && this.projects.setTab('workorder'));
      return isMade;
    });
  }

  /** Completes the work order, which invoices all open lines. Without an estimate the editor opens, and saves all. */
  async createInvoice(lead = this.openedLead()): Promise<boolean> {
    const { estimate } = lead ?? {};
    const hasNoOrder = !!estimate?._id && !estimate.workorder;
    if (hasNoOrder && !this.config.online()) {
      this.alert.error(this.text('a.youOffline'));
      return false;
    }
    if (await this.finishes.isInvoiceWaiting(estimate?.workorder?._id)) {
      this.calls.tellWaiting();
      return false;
    }
    if (!lead || this.lacksEstimate(lead)) return false;
    if (!(await this.asks('a.confirmCreatingInv'))) return false;
    if (!estimate?._id) return this.openEditor(lead, 'invoice');
    if (!estimate.items?.some(isOpenLine)) {
      this.alert.warning(readable(this.text('a.invoiceCanNotCreatedForDeclined')));
      return false;
    }
    // the office answers this often, and must see when a crew has left some of the work for another day
    const names = estimate.items.filter(isFreeLine).map(({ name }) => name);
    if (!hasNoOrder && !(await this.asks('a.changeStatusAllServices', names))) return false;
    return this.once(lead, () => this.finish(lead));
  }

  /** Confirms the estimate, and gives the id of the new work order; without an answer, that of the cached one. */
  async estimateToConfirmed(lead: LeadModel): Promise<Made> {
    let confirmed: EstimateModel | undefined;
    const made = await this.workorders.confirmEstimate(lead, (reply) => {
      confirmed = this.ux.getFormattedLead((reply as { lead?: RawLead }).lead)?.estimate;
    });
    if (made.outcome !== 'taken') return made;
    if (!confirmed?.workorder) return this.cannot();
    this.showConfirmed(lead, confirmed);
    return { outcome: 'taken', id: confirmed.workorder._id };
  }

  /**
   * Completes the work order, and gives the id of the invoice if the server has made one. `estimate`: what the user has
   * seen of the work; if it has changed since, they are asked.
   */
  async workorderToFinished(
    workorderId: number,
    estimate: FinishedEstimate,
    force = false,
  ): Promise<Made> {
    const status = this.config.workorderStatuses().find(({ finished }) => finished);
    if (!status) return this.cannot();
    const body = { workorder_id: workorderId, workorder_status_id: status.id, force };
    let id: number | undefined;
    const outcome = await this.changes.update(FINISH, {
      body,
      seen: openWork(estimate),
      onTaken: (reply) => {
        id = Number((reply as { invoice_id?: number }).invoice_id) || undefined;
      },
    });
    if (outcome === 'taken') void this.planned.tellNeedless(workorderId);
    return { outcome, id };
  }

  private async finish(lead: LeadModel): Promise<boolean> {
    const estimate = lead.estimate!;
    const { workorder } = estimate;
    const made = workorder ? undefined : await this.estimateToConfirmed(lead);
    const workorderId = workorder?._id ?? made?.id;
    // one that is finished already is finished once more: any other status would delete its invoices
    const { outcome, id }: Made = workorderId
      ? await this.workorderToFinished(workorderId, estimate, true)
      : { outcome: 'failed' };
    if (workorderId && id) await this.lastSave.addInvoice(workorderId, id);
    if (workorderId && outcome === 'waiting') {
      const statusId = this.config.workorderStatuses().find(({ finished }) => finished)!.id;
      this.projects.change('workorder', workorderId, { statusId });
    }
    // after a refusal too: a work order may have been made, or somebody else has changed the project
    const known = this.projects.invoices().map(({ _id }) => _id);
    let shown = id;
    await this.show(lead, () => {
      // somebody else may have invoiced the work meanwhile
      shown ??= this.projects.invoices().find(({ _id }) => !known.includes(_id))?._id;
      if (shown) this.projects.setTab('invoice', shown);
    });
    if (outcome === 'taken' && !shown)
      this.alert.warning(readable(this.text('a.invoiceCanNotCreatedForDeclined')));
    return outcome !== 'failed' || !!made?.id;
  }

  /** Shows the confirmed estimate before the project is loaded anew, as the network may be gone by then. */
  private showConfirmed(
    lead: LeadModel,
    { statusId, statusName, statuses, workorder }: EstimateModel,
  ): void {
    if (!areIdsEqual(this.projects.projectId(), lead._id)) return;
    const status = { statusId, statusName, statuses };
    this.projects.update((project) => ({
      ...project,
      estimate: project.estimate && { ...project.estimate, ...status },
      workorder,
    }));
  }

  /** Loads the project anew, if it is the open one. */
  private async show(lead: LeadModel, then: () => unknown): Promise<void> {
    this.clients.forgetDetails();
    const isOpen = areIdsEqual(this.projects.projectId(), lead._id);
    if (isOpen && (await this.projects.load())) then();
  }

  private async openEditor(lead: LeadModel, type: 'workorder' | 'invoice'): Promise<false> {
    await this.estimates.prepareEstimateToCreating(lead._id, type);
    return false;
  }

  private async once(lead: LeadModel, make: () => Promise<boolean>): Promise<boolean> {
    if (this.underWay.has(lead._id)) return false;
    this.underWay.add(lead._id);
    const end = this.config.addSpinner();
    return make().finally(() => {
      end();
      this.underWay.delete(lead._id);
    });
  }

  private openedLead(): LeadModel | undefined {
    const { lead, estimate, workorder } = this.projects.project() ?? {};
    return lead && { ...lead, estimate: estimate && { ...estimate, workorder } };
  }

  /** Whether the lead has an estimate that the device lacks without network, so that no second one may be made. */
  private lacksEstimate(lead: LeadModel): boolean {
    const isLacking = !this.config.online() && !lead.estimate?._id && this.leads.isEstimated(lead);
    if (isLacking) this.alert.error(this.text('a.youOffline'));
    return isLacking;
  }

  /** Asks the user. A yes counts only while the project is still open for which it was asked. */
  private async asks(question: string, names: RecordNames = []): Promise<boolean> {
    const projectId = this.projects.projectId();
    this.alert.destroy();
    const text = questionAbout(this.text(question), ...briefNames(names));
    const time = names.length ? READING_TIME : undefined;
    const isSure = await this.alert.confirm(text, undefined, undefined, time);
    return isSure && projectId === this.projects.projectId();
  }

  private cannot(): Made {
    this.alert.error(this.text('a.weCanNotProcess'));
    return { outcome: 'failed' };
  }

  private text(key: string): string {
    return this.translate.instant(key);
  }
}
