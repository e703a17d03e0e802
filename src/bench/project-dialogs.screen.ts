import { Component, effect, inject, signal, untracked, viewChild } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { ProjectDialogsService } from '../app/clients/projects/project-dialogs.service';
import type { Project, ProjectStage } from '../app/clients/projects/project.model';
import { ProjectService } from '../app/clients/projects/project.service';
import { ModalService } from '../app/core/modal/modal.service';
import { ReportsComponent } from './reports.component';

/** The dialogs that change the status of a record, take a payment for it, and choose the project's contact: `?type=invoice&id=50001`. */
@Component({
  selector: 'bench-project-dialogs',
  imports: [ReportsComponent],
  template: `<div class="scroll-box">
    <div class="pad">
      @if (record(); as record) {
        <p>
          {{ record.type }} {{ record.id }}: <b id="status">{{ record.statusId }}</b>,
          <b id="due">{{ record.totalDue }}</b>
        </p>
        <button type="button" class="btn _light" (click)="changeStatus()">Status</button>
        <button type="button" class="btn _light" (click)="pay()">Pay</button>
        <button type="button" class="btn _light" (click)="changeContact()">Contact</button>
      }
      <bench-reports #reports />
    </div>
  </div>`,
})
export default class ProjectDialogsScreen {
  private readonly dialogs = inject(ProjectDialogsService);
  private readonly modal = inject(ModalService);
  private readonly projects = inject(ProjectService);
  private readonly reports = viewChild.required(ReportsComponent);

  protected readonly record = signal<
    | {
        type: ProjectStage;
        id: number;
        statusId: number;
        reasonId?: number | null;
        clientId?: number;
        estimateId?: number;
        totalDue?: number;
      }
    | undefined
  >(undefined);

  constructor() {
    const query = inject(ActivatedRoute).snapshot.queryParamMap;
    const type = (query.get('type') ?? 'lead') as ProjectStage;
    const id = Number(query.get('id'));
    void this.projects.loadRecord(type, id);
    // it stays as it was first, like the record of a list
    effect(() => {
      const project = this.projects.project();
      if (project && !untracked(this.record)) this.show(project, type, id);
    });
  }

  protected changeStatus(): void {
    const { id: entityId, ...record } = this.record()!;
    this.dialogs.openChangeStatusModal({
      ...record,
      entityId,
      onStatusChanged: (statusId, reasonId) =>
        this.reports().add('status', [statusId, reasonId ?? null]),
      onChangeToEstimatedStatus: () => this.reports().add('estimate'),
    });
  }

  protected pay(): void {
    const { id: entityId, clientId } = this.record()!;
    this.dialogs.openPaymentModal({
      clientId,
      entityId,
      onPaymentAdded: (amount) => this.reports().add('paid', amount),
    });
  }

  protected changeContact(): void {
    const { client, lead } = this.projects.project()!;
    this.modal.open({
      component: 'changeProjectContact',
      contacts: client?.contacts,
      selectedContactId: lead.projectContactId,
      leadId: lead._id,
      onProjectContactChanged: (id: number) => this.reports().add('contact', id),
    });
  }

  private show(project: Project, type: ProjectStage, id: number): void {
    const { lead, estimate, workorder, invoices } = project;
    const invoice = invoices.find(({ _id }) => _id === id);
    const record = { lead, estimate, workorder, invoice }[type];
    if (!record) return;
    this.record.set({
      type,
      id,
      statusId: record.statusId,
      reasonId: (type === 'lead' ? lead : estimate)?.reasonStatusId,
      clientId: lead.clientId ?? undefined,
      estimateId: estimate?._id,
      totalDue: invoice?.totalDue ?? estimate?.calculation.totalDue,
    });
  }
}
