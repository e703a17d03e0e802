import { inject, Service } from '@angular/core';
import type { Task } from '../../../../server/estimatorhome/records';
import { InvoiceCache } from '../../clients/invoices/invoice-cache.service';
import { DateTz } from '../../core/dates';
import { areIdsEqual } from '../../core/records';
import { TaskCache } from '../../estimatorhome/task-cache.service';
import { LeadService } from '../../leads/lead.service';
import { ProjectCache } from '../../offline/cache/project-cache.service';
import { ServiceCatalogService } from '../../company/catalogue/service-catalog.service';
import { ConfigService } from '../../company/config.service';
import { PersonModel, personModel } from '../../company/models/person.model';
import type { Raw } from '../../company/models/raw';
import { UserService } from '../../signin/user.service';
import { WorkorderService } from '../../workorders/workorder.service';
import { EstimateCache } from '../list/estimate-cache.service';
import type { SaveType, WorkingEstimate } from '../working-estimate.model';
import { isKnown } from './estimate-payload';
import { waitingEstimate, waitingInvoice, waitingWorkorder } from './waiting-records';

/** Caches what a queued save will make. The queue's replay removes the cached records that are replaced. */
@Service()
export class WaitingEstimates {
  private readonly estimates = inject(EstimateCache);
  private readonly workorders = inject(WorkorderService);
  private readonly invoices = inject(InvoiceCache);
  private readonly leads = inject(LeadService);
  private readonly projects = inject(ProjectCache);
  private readonly tasks = inject(TaskCache);
  private readonly catalogue = inject(ServiceCatalogService);
  private readonly config = inject(ConfigService);
  private readonly users = inject(UserService);

  async put(estimate: WorkingEstimate, type: SaveType): Promise<void> {
    const { leadId, lead, temporaryId } = estimate;
    const id = (isKnown(estimate) ? estimate._id : temporaryId)!;
    const before =
      (await this.estimates.get(id)) ?? (isKnown(estimate) ? lead.estimate : undefined);
    const now = DateTz.getDateTimeInTz(this.config.timezone());
    const statuses = this.config.estimateStatuses();
    const isIt = type === 'estimate' ? 'default' : 'confirmed';
    const status = statuses.find((one) => one[isIt]) ?? { id: 1, confirmed: false };
    const crew = (one: number) => this.catalogue.crew(one);
    const copy = waitingEstimate(estimate, { id, before, user: this.user(), status, now, crew });
    await this.estimates.put([copy], ({ _id }) => _id);
    // the device may know the server's id although the user began before
    const stored = (await this.estimates.get(id)) ?? copy;
    // a project finds by itself what the server hasn't got yet
    await this.projects.change(leadId, (project) =>
      isKnown(estimate) || [id, stored._id].some((one) => areIdsEqual(project.estimate?._id, one))
        ? { ...project, estimate: stored }
        : project,
    );
    // an invoice is over a work order that is done; the save makes it, unless it is there
    if (type === 'workorder' || (type === 'invoice' && !before?.workorder)) {
      const isIts = type === 'invoice' ? 'finished' : 'default';
      const status = this.config.workorderStatuses().find((one) => one[isIts]);
      const workorder = waitingWorkorder(copy, { id: temporaryId!, status, now });
      await this.workorders.storeWorkorders([workorder]);
    }
    if (type === 'invoice') {
      const statusId = this.config.invoiceStatuses().find((one) => one.default)?.id ?? 1;
      const invoice = waitingInvoice(copy, { id: temporaryId!, statusId, now });
      await this.invoices.put([invoice], ({ _id }) => _id);
    }
    this.leads.estimatedLeadsIds.update((ids) => [...new Set([...ids, leadId])]);
    // the visits that follow a saved estimate are still to be made
    if (!isKnown(estimate)) await this.markTasks(leadId, id);
  }

  /** Marks the lead's tasks as done, as the visit to the client has led to an estimate. */
  private async markTasks(leadId: number, estimateId: number): Promise<void> {
    const own = (await this.tasks.all()).filter((task) => areIdsEqual(task.task_lead_id, leadId));
    const marks: Partial<Raw<Task>> = {
      lead_status_estimated: 1,
      task_status: 'done',
      estimate_id: estimateId,
    };
    await this.tasks.put(
      own.map((task) => ({ ...task, ...marks })),
      ({ task_id }) => Number(task_id),
    );
  }

  private user(): PersonModel {
    const { id, name, shortName } = this.users.user();
    const [firstName, ...others] = name.split(' ');
    return { ...personModel(id, firstName, others.join(' ')), initials: shortName };
  }
}
