import { computed, Directive, inject, linkedSignal } from '@angular/core';
import type { ChangeOutcome } from '../../offline/changes.service';
import { ConfigService } from '../../signin/config.service';
import { withPayment } from './payment-change';
import { ProjectDialogsService, StatusChangeOptions } from './project-dialogs.service';
import type { ProjectStage, StageRecords } from './project.model';
import { ProjectService } from './project.service';

/** What the tabs of a project share. They show the open project; where a record is shown alone, that is its own. */
@Directive()
export abstract class ProjectTabBase {
  protected readonly config = inject(ConfigService);
  protected readonly dialogs = inject(ProjectDialogsService);
  protected readonly projects = inject(ProjectService);

  protected readonly client = this.projects.client;
  protected readonly lead = this.projects.lead;
  protected readonly estimate = this.projects.estimate;
  protected readonly workorder = this.projects.workorder;
  protected readonly invoice = this.projects.invoice;

  protected readonly contactId = computed(
    () => this.lead()?.projectContactId || this.client()?.primaryContact?._id,
  );

  /** Nothing in a company that has only one. */
  protected readonly brand = computed(() => {
    const brandId = this.estimate()?.brandId;
    return brandId && this.config.brands().length > 1 ? this.config.brand(brandId).name : '';
  });

  /** Loads the open project anew. */
  readonly refresh = (): Promise<boolean> => this.projects.load();

  /** For the client card, which has saved the contact. */
  protected readonly onProjectContactChanged = (projectContactId: number): void => {
    const lead = this.lead();
    if (!lead) return;
    this.projects.change('lead', lead._id, { projectContactId });
    void this.refresh();
  };

  /** The controls of a record are disabled meanwhile; those of another project aren't. */
  protected readonly isSaving = linkedSignal({
    source: this.projects.projectId,
    computation: () => false,
  });

  /** Shows a change at once, and takes it back when it is refused; `send` tells the user of that. */
  protected async save<S extends ProjectStage>(
    stage: S,
    record: StageRecords[S],
    changes: Partial<StageRecords[S]>,
    send: () => Promise<ChangeOutcome>,
  ): Promise<ChangeOutcome> {
    if (this.isSaving()) return 'failed';
    const names = Object.keys(changes) as (keyof StageRecords[S])[];
    const before = Object.fromEntries(names.map((name) => [name, record[name]]));
    this.isSaving.set(true);
    this.projects.change(stage, record._id, changes);
    const outcome = await send().finally(() => this.isSaving.set(false));
    if (outcome === 'failed')
      this.projects.change(stage, record._id, before as Partial<StageRecords[S]>);
    return outcome;
  }

  protected changeStatus(options: StatusChangeOptions): void {
    const { type, entityId } = options;
    this.dialogs.openChangeStatusModal({
      onStatusChanged: (statusId, reasonStatusId) => {
        this.projects.change(type, entityId, { statusId, reasonStatusId: reasonStatusId ?? 0 });
        void this.refresh();
      },
      ...options,
    });
  }

  /** `entityId`: the estimate or the invoice that is paid for. What is due changes at once, before the load. */
  protected addPayment(entityId: number): void {
    this.dialogs.openPaymentModal({
      clientId: this.client()?._id,
      entityId,
      onPaymentAdded: (amount) => {
        this.projects.update((project) => withPayment(project, entityId, amount));
        void this.refresh();
      },
    });
  }
}
