import { computed, Directive, inject } from '@angular/core';
import { ConfigService } from '../../company/config.service';
import { ProjectDialogsService, StatusChange } from './project-dialogs.service';
import { ProjectService } from './project.service';

/** Base of a project's tabs. They show the open project; where a record is shown alone, that is its own. */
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

  /** Name of the estimate's brand; empty in a company that has only one. */
  protected readonly brand = computed(() => {
    const brandId = this.estimate()?.brandId;
    return brandId && this.config.brands().length > 1 ? this.config.brand(brandId).name : '';
  });

  /** Loads the open project anew. */
  readonly refresh = (): Promise<boolean> => this.projects.load();

  /** Shows the contact that the client card has saved for the project. */
  protected readonly onProjectContactChanged = (projectContactId: number): void => {
    const lead = this.lead();
    if (!lead) return;
    this.projects.change('lead', lead._id, { projectContactId });
    void this.refresh();
  };

  protected changeStatus(options: StatusChange): void {
    const { type, entityId } = options;
    this.dialogs.openChangeStatusModal({
      leadId: this.lead()!._id,
      estimate: this.estimate(),
      onStatusChanged: (statusId, reasonStatusId) => {
        this.projects.change(type, entityId, { statusId, reasonStatusId: reasonStatusId ?? 0 });
        void this.refresh();
      },
      onRefused: this.refresh,
      ...options,
    });
  }

  /** Opens the dialog for a payment. `entityId`: the estimate or invoice that is paid for. */
  protected addPayment(entityId: number): void {
    this.dialogs.openPaymentModal({ clientId: this.client()?._id, entityId });
  }
}
