import { inject, Service, signal } from '@angular/core';
import { Router } from '@angular/router';
import { TranslateService } from '@ngx-translate/core';
import { AlertService } from '../../../core/alert/alert.service';
import { ModalService } from '../../../core/modal/modal.service';
import { areIdsEqual } from '../../../core/records';
import { leftToRight } from '../../../core/text';
import type { MenuItem } from '../../../core/ui/menu-actions';
import { EstimateService } from '../../../estimates/estimate.service';
import { LeadMapService } from '../../../leads/lead-map/lead-map.service';
import { ChangesService } from '../../../offline/changes.service';
import { ClientDetailsCopies } from '../../../offline/lists/client-details-copies.service';
import { ConfigService } from '../../../signin/config.service';
import type { ClientModel } from '../../../signin/models/client.model';
import type { InvoiceModel } from '../../../signin/models/invoice.model';
import type { LeadModel } from '../../../signin/models/lead.model';
import type { TaskModel } from '../../../signin/models/task.model';
import { InvoiceService } from '../../invoices/invoice.service';
import type { StatusChangeOptions } from '../../projects/project-dialogs.service';
import { ProjectMenuEntries } from '../../projects/project-menu-entries.service';
import { ProjectStagesService } from '../../projects/project-stages.service';
import type { ProjectStage } from '../../projects/project.model';
import { ProjectService } from '../../projects/project.service';
import { ClientProfileService } from '../client-profile.service';
import { taskMail } from './task-mail';

const STATUS_TITLES: Record<ProjectStage, string> = {
  lead: 'b.leadStatus',
  estimate: 'b.estStatus',
  workorder: 'b.woStatus',
  invoice: 'b.invStatus',
};

/** What can be done with a task of the client whose profile is open, and with the project that it belongs to. */
@Service()
export class TaskMenuService {
  private readonly alert = inject(AlertService);
  private readonly changes = inject(ChangesService);
  private readonly config = inject(ConfigService);
  private readonly copies = inject(ClientDetailsCopies);
  private readonly entries = inject(ProjectMenuEntries);
  private readonly estimates = inject(EstimateService);
  private readonly invoices = inject(InvoiceService);
  private readonly map = inject(LeadMapService);
  private readonly modal = inject(ModalService);
  private readonly profile = inject(ClientProfileService);
  private readonly projects = inject(ProjectService);
  private readonly router = inject(Router);
  private readonly stages = inject(ProjectStagesService);
  private readonly translate = inject(TranslateService);

  /** The tasks whose deletion is on its way. */
  readonly deleting = signal<readonly number[]>([]);

  /** Opens the menu. An entry whose screen or dialog doesn't exist yet is left out. */
  showMenu(client: ClientModel, task: TaskModel): void {
    this.config.menu.set(this.entriesOf(client, task));
  }

  private entriesOf(client: ClientModel, task: TaskModel): MenuItem[] {
    const { _id, leadId, estimateId } = task;
    const lead = client.leads?.find(({ _id }) => areIdsEqual(_id, leadId));
    const { estimate } = lead ?? {};
    const { workorder, invoices = [] } = estimate ?? {};
    const stage = stageOf(lead);
    const isOffline = !this.config.online();
    const cannotWrite = isOffline || !this.modal.has('email');

    const profile = (
      stage: ProjectStage,
      name: MenuItem['name'],
      isShown: unknown,
      id?: number,
      title = '',
    ): MenuItem => ({
      ...{ name, title },
      hidden:
        !leadId || !isShown || this.entries.lacks(`/estimator/client/project/${stage}/${leadId}`),
      click: () => this.projects.openProfile(stage, leadId, id),
    });
    const write = (kind: Parameters<typeof taskMail>[1]) => () =>
      this.modal.open({
        component: 'email',
        class: '_w-a',
        type: 'client',
        ...taskMail(task, kind),
      });
    const status = (options: StatusChangeOptions, number = '') => ({
      ...this.entries.changeStatus(
        { client, lead, estimate, options: { refresh: { refresh: () => this.profile.load() } } },
        options,
        false,
      ),
      title: this.translate.instant(STATUS_TITLES[options.type]) + number,
    });
    const edit = `/estimator/task/edit/${_id}`;
    // with several invoices, each entry says which one it means
    const numberOf = ({ no }: InvoiceModel) => (invoices.length > 1 ? (no ?? '') : '');

    return [
      profile('lead', 'leadProfile', true),
      profile('estimate', 'estimateProfile', estimateId && stage === 'estimate'),
      profile(
        ...(['workorder', 'workorderProfile'] as const),
        estimateId && stage === 'workorder',
        workorder?._id,
      ),
      {
        name: 'addEstimate',
        hidden: !leadId || !!estimateId || this.entries.lacks('/estimator/estimate/create'),
        click: () => this.estimates.navigateToEstimateCreating(Number(leadId), client._id),
      },
      ...(lead && stage !== 'invoice' ? [status(this.statusOf(lead))] : []),
      {
        name: 'ride',
        hidden: !task.address,
        click: () => this.config.contactAddress(task.address, task.city, task.state, task.zip),
      },
      {
        name: 'sendEmail',
        hidden: cannotWrite || !task.clientId || !estimateId,
        click: write('estimate'),
      },
      { name: 'sendReminder', hidden: cannotWrite, click: write('reminder') },
      {
        name: 'edit',
        hidden: this.entries.lacks(edit),
        click: () => this.router.navigateByUrl(edit),
      },
      { name: 'delete', click: () => this.delete(client._id, task) },
      ...invoices.map((invoice) =>
        profile('invoice', 'invoiceProfile', true, invoice._id, numberOf(invoice)),
      ),
      ...invoices.map((invoice) =>
        status(
          {
            ...{ type: 'invoice', entityId: invoice._id, statusId: invoice.statusId },
            ...{ clientId: client._id, estimateId: estimate?._id },
            totalDue: invoice.calculation?.totalDue ?? invoice.totalDue,
          },
          this.config.lang() === 'ar' ? leftToRight(numberOf(invoice)) : numberOf(invoice),
        ),
      ),
      ...invoices.map((invoice) => ({
        ...{ name: 'invoicePDF' as const, title: numberOf(invoice), hidden: isOffline },
        click: () => this.invoices.showPdf(invoice._id),
      })),
    ];
  }

  private statusOf(lead: LeadModel): StatusChangeOptions {
    const { estimate } = lead;
    if (estimate) {
      const type = estimate.workorder ? 'workorder' : 'estimate';
      const { _id, statusId } = estimate.workorder ?? estimate;
      return { type, entityId: _id, statusId: Number(statusId), reasonId: estimate.reasonStatusId };
    }
    return {
      ...{ type: 'lead', entityId: lead._id, statusId: Number(lead.statusId) },
      reasonId: lead.reasonStatusId,
      onChangeToEstimatedStatus: () => this.stages.createEstimate(lead),
    };
  }

  /** A task that isn't deleted stays, and the user has been told why. */
  private async delete(clientId: number, { _id }: TaskModel): Promise<void> {
    this.alert.destroy();
    if (!(await this.alert.confirm(this.translate.instant('a.deleteTask'), { class: '_danger' })))
      return;
    this.deleting.update((ids) => [...ids, _id]);
    const outcome = await this.changes
      .send('/tasks/delete_task', { id: _id })
      .finally(() => this.deleting.update((ids) => ids.filter((id) => id !== _id)));
    if (outcome === 'failed') return;
    const without = (client: ClientModel): ClientModel => ({
      ...client,
      tasks: client.tasks?.filter((task) => !areIdsEqual(task._id, _id)),
    });
    this.profile.update(without);
    this.map.removeMarkers(({ metaData }) => metaData?.id === `task${_id}`);
    await this.copies.change(clientId, without);
  }
}

/** How far the project has come. */
function stageOf(lead?: LeadModel): ProjectStage {
  const { estimate } = lead ?? {};
  if (!estimate) return 'lead';
  if (estimate.invoices?.length) return 'invoice';
  return estimate.workorder ? 'workorder' : 'estimate';
}
