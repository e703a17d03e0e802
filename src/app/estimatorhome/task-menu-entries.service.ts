import { inject, Service } from '@angular/core';
import { Router } from '@angular/router';
import { TranslateService } from '@ngx-translate/core';
import { ClientSheetService } from '../clients/client-card/client-sheet.service';
import { ClientDetailsService } from '../clients/client-details.service';
import { InvoiceService } from '../clients/invoices/invoice.service';
import type { StatusChange } from '../clients/projects/project-dialogs.service';
import { ProjectMenuEntries } from '../clients/projects/project-menu-entries.service';
import { ProjectStagesService } from '../clients/projects/project-stages.service';
import type { Project, ProjectStage } from '../clients/projects/project.model';
import { ProjectService } from '../clients/projects/project.service';
import { ModalService } from '../core/modal/modal.service';
import { areIdsEqual } from '../core/records';
import type { MenuItem } from '../core/ui/menu-actions';
import { EstimateService } from '../estimates/estimate.service';
import { ConfigService } from '../company/config.service';
import { inOrder } from '../core/language/language';
import type { InvoiceModel } from '../company/models/invoice.model';
import type { TaskModel } from '../company/models/task.model';
import { WorkorderService } from '../workorders/workorder.service';
import { taskMail, TaskMailKind } from './task-mail';

/** What a task's menu is about: the task, and its project. */
export interface TaskSubject {
  task: TaskModel;
  /** The task's project; undefined without a lead, or if the project isn't available. */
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

/** Returns the menu entries if the condition is true, otherwise none. */
export const only = (isShown: unknown, ...items: MenuItem[]): MenuItem[] => (isShown ? items : []);

/** The latest stage that a project has reached. */
export function stageOf({ estimate, workorder, invoices }: NonNullable<TaskSubject['project']>) {
  if (!estimate) return 'lead';
  if (invoices.length) return 'invoice';
  return workorder ? 'workorder' : 'estimate';
}

/**
 * The entries of all menus about tasks. Actions that aren't possible now are hidden. Each menu decides which of the
 * entries it shows.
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
  private readonly sheet = inject(ClientSheetService);
  private readonly stages = inject(ProjectStagesService);
  private readonly translate = inject(TranslateService);
  private readonly workorders = inject(WorkorderService);

  /**
   * Loads the project of the task's lead and makes it the open project. The caller must close it when the screen
   * closes.
   */
  async projectOf({ leadId }: TaskModel): Promise<TaskSubject['project']> {
    const id = Number(leadId);
    if (!id) return undefined;
    const isOpen = () => areIdsEqual(this.projects.projectId(), id) && this.projects.project();
    return isOpen() || ((await this.projects.load(id)) ? this.projects.project() : undefined);
  }

  /** Whether the user may open the screens of clients and sales. */
  opensSales(): boolean {
    return !!this.config.permissions().CL;
  }

  clientProfile({ task: { clientId } }: TaskSubject): MenuItem {
    return {
      name: 'clientProfile',
      hidden: !clientId || !this.opensSales(),
      click: () => this.clients.navigateToProfile(Number(clientId)),
    };
  }

  /** Opens a record of the project in its profile. */
  profile({ task, project }: TaskSubject, stage: ProjectStage, invoice?: InvoiceModel): MenuItem {
    const { leadId } = task;
    const id = stage === 'workorder' ? project?.workorder?._id : invoice?._id;
    return {
      name: `${stage}Profile`,
      title: this.numberOf(project, invoice),
      hidden: !leadId || !this.opensSales(),
      click: () => this.projects.openProfile(stage, leadId, id),
    };
  }

  /** Changes the status of the project's latest record; among invoices, that of the given one. */
  changeStatus({ project, refresh }: TaskSubject, invoice?: InvoiceModel): MenuItem {
    if (!project) return { name: 'changeStatus', hidden: true, click: () => undefined };
    const options = this.statusOptions(project, invoice);
    const { lead, estimate, workorder } = project;
    const record = invoice ?? (estimate ? (workorder ?? estimate) : lead);
    const number = this.numberOf(project, invoice);
    const title = this.translate.instant(STATUS_TITLES[options.type]) as string;
    const about = { ...project, options: { refresh: refresh && { refresh } } };
    return {
      ...this.entries.changeStatus(about, options, record),
      title: title + inOrder(number, this.config.lang()),
    };
  }

  /** Opens the PDF of the project's latest record; among invoices, that of the given one. */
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

  /** Writes a message to the client; for a task without a client, it reminds the estimator. */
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

  /** Opens the editor for an estimate of the task's lead. If the client has no lead, one is created there. */
  addEstimate({ task: { leadId, clientId } }: TaskSubject): MenuItem {
    return {
      name: 'addEstimate',
      hidden: !this.opensSales(),
      click: () =>
        leadId
          ? this.estimates.navigateToEstimateCreating(Number(leadId), Number(clientId))
          : this.router.navigate(['/estimator/fill/estimate'], {
              queryParams: { client_id: clientId },
            }),
    };
  }

  call({ task: { projectContact, clientPhone, clientId, leadId } }: TaskSubject): MenuItem {
    const phone = projectContact?.phone || clientPhone;
    const whose = { clientId: Number(clientId), leadId: Number(leadId) };
    return { name: 'call', hidden: !phone, click: () => this.sheet.call(phone!, whose) };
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

  /** The invoice's number if the project has several invoices, so that the menu entries can be distinguished. */
  private numberOf(project: TaskSubject['project'], invoice?: InvoiceModel): string {
    return (project?.invoices.length ?? 0) > 1 ? (invoice?.no ?? '') : '';
  }
}
