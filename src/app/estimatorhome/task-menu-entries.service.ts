import { inject, Service } from '@angular/core';
import { Router } from '@angular/router';
import { TranslateService } from '@ngx-translate/core';
import { ClientDetailsService } from '../clients/client-details.service';
import { InvoiceService } from '../clients/invoices/invoice.service';
import type { StatusChange } from '../clients/projects/project-dialogs.service';
import { ProjectMenuEntries } from '../clients/projects/project-menu-entries.service';
import { ProjectStagesService } from '../clients/projects/project-stages.service';
import type { Project, ProjectStage } from '../clients/projects/project.model';
import { ProjectService } from '../clients/projects/project.service';
import { ModalService } from '../core/modal/modal.service';
import { areIdsEqual } from '../core/records';
import { leftToRight } from '../core/text';
import type { MenuItem } from '../core/ui/menu-actions';
import { EstimateService } from '../estimates/estimate.service';
import { ConfigService } from '../signin/config.service';
import type { InvoiceModel } from '../signin/models/invoice.model';
import type { TaskModel } from '../signin/models/task.model';
import { WorkorderService } from '../workorders/workorder.service';
import { taskMail, TaskMailKind } from './task-mail';

/** What a menu is about: a task, and the project that it belongs to. */
export interface TaskSubject {
  task: TaskModel;
  /** Nothing without a lead, or when the project can't be had. */
  project?: Omit<Project, 'payments' | 'files'>;
  /** Called after each change of the project that was made from the menu. */
  refresh?: () => unknown;
}

const STATUS_TITLES: Record<ProjectStage, string> = {
  lead: 'b.leadStatus',
  estimate: 'b.estStatus',
  workorder: 'b.woStatus',
  invoice: 'b.invStatus',
};

/** The entries of a menu that stand there on a condition. */
export const only = (isShown: unknown, ...items: MenuItem[]): MenuItem[] => (isShown ? items : []);

/** How far the project has come. */
export function stageOf({ estimate, workorder, invoices }: NonNullable<TaskSubject['project']>) {
  if (!estimate) return 'lead';
  if (invoices.length) return 'invoice';
  return workorder ? 'workorder' : 'estimate';
}

/**
 * The entries of all menus about a task. What can't be done now is hidden already; which of them a menu offers beyond
 * that is its own business.
 */
@Service()
export class TaskMenuEntries {
  private readonly clients = inject(ClientDetailsService);
  private readonly config = inject(ConfigService);
  private readonly entries = inject(ProjectMenuEntries);
  private readonly estimates = inject(EstimateService);
  private readonly invoices = inject(InvoiceService);
  private readonly modal = inject(ModalService);
  private readonly projects = inject(ProjectService);
  private readonly router = inject(Router);
  private readonly stages = inject(ProjectStagesService);
  private readonly translate = inject(TranslateService);
  private readonly workorders = inject(WorkorderService);

  /** The project of the task's lead, which becomes the open one. Whoever asks closes it with their screen. */
  async projectOf({ leadId }: TaskModel): Promise<TaskSubject['project']> {
    const id = Number(leadId);
    if (!id) return undefined;
    const isOpen = () => areIdsEqual(this.projects.projectId(), id) && this.projects.project();
    return isOpen() || ((await this.projects.load(id)) ? this.projects.project() : undefined);
  }

  clientProfile({ task: { clientId } }: TaskSubject): MenuItem {
    return {
      name: 'clientProfile',
      hidden: !clientId,
      click: () => this.clients.navigateToProfile(Number(clientId)),
    };
  }

  /** A record of the project, in its profile. */
  profile({ task, project }: TaskSubject, stage: ProjectStage, invoice?: InvoiceModel): MenuItem {
    const { leadId } = task;
    const id = stage === 'workorder' ? project?.workorder?._id : invoice?._id;
    return {
      name: `${stage}Profile`,
      title: this.numberOf(project, invoice),
      hidden: !leadId,
      click: () => this.projects.openProfile(stage, leadId, id),
    };
  }

  /** Moves the project's newest record to another status; of the invoices, the one that is given. */
  changeStatus({ project, refresh }: TaskSubject, invoice?: InvoiceModel): MenuItem {
    if (!project) return { name: 'changeStatus', hidden: true, click: () => undefined };
    const options = this.statusOptions(project, invoice);
    const number = this.numberOf(project, invoice);
    const title = this.translate.instant(STATUS_TITLES[options.type]) as string;
    const about = { ...project, options: { refresh: refresh && { refresh } } };
    return {
      ...this.entries.changeStatus(about, options, false),
      title: title + (this.config.lang() === 'ar' ? leftToRight(number) : number),
    };
  }

  /** Whether the work order is finished, or the invoice paid, and the books of its time are closed. */
  isStatusLocked({ project }: TaskSubject, invoice?: InvoiceModel): boolean {
    const record = invoice ?? project?.workorder;
    const isOver = invoice
      ? this.config.invoiceStatus(invoice.statusId).completed
      : this.config.workorderStatus(project?.workorder?.statusId).finished;
    return !!isOver && !!record?.dateCreated && this.config.financialLocked(record.dateCreated);
  }

  /** The document of the project's newest record; of the invoices, the one that is given. */
  pdf({ task, project }: TaskSubject, invoice?: InvoiceModel): MenuItem {
    const hidden = !this.config.online();
    const { workorder } = project ?? {};
    if (invoice) {
      const title = this.numberOf(project, invoice);
      const click = () => this.invoices.showPdf(invoice._id);
      return { name: 'invoicePDF', title, hidden, click };
    }
    if (workorder) {
      return { name: 'workorderPDF', hidden, click: () => this.workorders.showPdf(workorder._id) };
    }
    const ids = { leadId: Number(task.leadId), clientId: Number(task.clientId) };
    return {
      name: 'estimatePDF',
      hidden: hidden || !ids.leadId || !ids.clientId,
      click: () => this.estimates.showPdf(ids),
    };
  }

  /** Writes to the client, or reminds the estimator of a task without one. */
  write(
    name: 'sendEmail' | 'sendInvoice' | 'sendReminder',
    { task, project }: TaskSubject,
    invoice?: InvoiceModel,
  ): MenuItem {
    const kinds = {
      sendEmail: 'estimate',
      sendInvoice: 'invoice',
      sendReminder: 'reminder',
    } as const;
    const isPaid = !!invoice && !!this.config.invoiceStatus(invoice.statusId).completed;
    const kind: TaskMailKind = isPaid ? 'paidInvoice' : kinds[name];
    return {
      name,
      title: this.numberOf(project, invoice),
      click: () =>
        this.modal.open({
          component: 'email',
          class: '_w-a',
          ...taskMail(task, kind, invoice?._id),
        }),
    };
  }

  /** Opens the editor for the task's lead; a client without a lead gets one there. */
  addEstimate({ task: { leadId, clientId } }: TaskSubject): MenuItem {
    return {
      name: 'addEstimate',
      click: () =>
        leadId
          ? this.estimates.navigateToEstimateCreating(Number(leadId), Number(clientId))
          : this.router.navigate(['/estimator/fill/estimate'], {
              queryParams: { client_id: clientId },
            }),
    };
  }

  call({ task: { projectContact, clientPhone } }: TaskSubject): MenuItem {
    const phone = projectContact?.phone || clientPhone;
    return { name: 'call', hidden: !phone, click: () => this.config.contactPhone(phone!) };
  }

  private statusOptions(
    { client, lead, estimate, workorder }: NonNullable<TaskSubject['project']>,
    invoice?: InvoiceModel,
  ): StatusChange {
    if (invoice) {
      return {
        type: 'invoice',
        entityId: invoice._id,
        statusId: invoice.statusId,
        clientId: client?._id,
        estimateId: estimate?._id,
        totalDue: invoice.calculation?.totalDue ?? invoice.totalDue,
      };
    }
    if (estimate) {
      const type = workorder ? 'workorder' : 'estimate';
      const { _id, statusId } = workorder ?? estimate;
      return {
        type,
        entityId: _id,
        statusId: Number(statusId),
        reasonId: estimate.reasonStatusId,
        total: estimate.calculation?.total,
      };
    }
    return {
      type: 'lead',
      entityId: lead._id,
      statusId: Number(lead.statusId),
      reasonId: lead.reasonStatusId,
      onChangeToEstimatedStatus: () => this.stages.createEstimate(lead),
    };
  }

  /** With several invoices, each entry says which one it means. */
  private numberOf(project: TaskSubject['project'], invoice?: InvoiceModel): string {
    return (project?.invoices.length ?? 0) > 1 ? (invoice?.no ?? '') : '';
  }
}
