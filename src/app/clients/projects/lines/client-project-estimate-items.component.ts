import { Component, computed, inject, input } from '@angular/core';
import { firstFrameShown } from '../../../core/first-frame';
import { ModalService } from '../../../core/modal/modal.service';
import { IconComponent } from '../../../core/ui/icon.component';
import { withLineStatus } from '../../../estimates/lines/line-states';
import { answerOf } from '../../../estimates/saving/client-answer';
import { SignedTotalService } from '../../../estimates/saving/signed-total.service';
import { COMPLETED } from '../../../fieldwork/job-items/job-line';
import { LineStatusComponent } from '../../../fieldwork/job-items/line-status.component';
import { ConfigService } from '../../../company/config.service';
import type { ServiceModel } from '../../../company/models/service.model';
import { PlannedJobs } from '../../../workorders/planned-jobs.service';
import type { ProjectStage } from '../project.model';
import { ProjectService } from '../project.service';
import { ProjectLineDetailsComponent } from './project-line-details.component';
import { LineRowComponent } from './line-row.component';
import { withStatus } from './line-changes';

/** Number of lines in the first frame: most screens have no room for more below the estimate's facts. */
const FIRST = 10;

/** The lines of an estimate, a work order or an invoice of the open project; the caller puts them into a card. */
@Component({
  selector: 'client-project-estimate-items',
  imports: [IconComponent, ProjectLineDetailsComponent, LineRowComponent, LineStatusComponent],
  template: `
    @for (line of shown(); track line._id; let index = $index) {
      <line-row [line]="line" [rowId]="'serviceToogle' + index">
        <ng-template>
          @if (hasStatus()) {
            <p>
              @if (canChange(line)) {
                <button
                  type="button"
                  class="link-btn"
                  [id]="'serviceStatus' + index"
                  (click)="changeStatus(line)"
                >
                  <app-line-status [status]="line.statusId ?? 0" /><app-icon name="chevron-down" />
                </button>
              } @else {
                <app-line-status [id]="'serviceStatus' + index" [status]="line.statusId ?? 0" />
              }
            </p>
          }
          <project-line-details [line]="line" [stage]="entityType()" [recordId]="entityId()" />
          @if (line.type === 'bundle' && line.items?.length) {
            <div class="line-bundle">
              <client-project-estimate-items
                [items]="line.items ?? []"
                [bundle]="true"
                [entityType]="entityType()"
                [entityId]="entityId()"
              />
            </div>
          }
        </ng-template>
      </line-row>
    }
  `,
})
export class ClientProjectEstimateItemsComponent {
  private readonly config = inject(ConfigService);
  private readonly modal = inject(ModalService);
  private readonly planned = inject(PlannedJobs);
  private readonly projects = inject(ProjectService);
  private readonly signedTotal = inject(SignedTotalService);

  readonly items = input<ServiceModel[]>([]);
  /** Whether these are the lines of a bundle, which have no status of their own. */
  readonly bundle = input(false);
  /** The kind of record that the lines belong to. */
  readonly entityType = input.required<ProjectStage>();
  readonly entityId = input<number>();
  /** Whether the record was made in a period that the company has closed. */
  readonly isFinancialLocked = input(false);

  private readonly isOpen = firstFrameShown();
  protected readonly shown = computed(() =>
    this.isOpen() ? this.items() : this.items().slice(0, FIRST),
  );

  protected hasStatus(): boolean {
    return !this.bundle() && !!Number(this.config.permissions().FWSS);
  }

  /** Whether the user can change a line's status: not while the save waits that makes the line. */
  protected canChange({ _id, statusId, invoiceId }: ServiceModel): boolean {
    const isSettled = this.isFinancialLocked() && statusId === COMPLETED;
    return !!_id && this.config.online() && !invoiceId && !isSettled;
  }

  protected changeStatus(item: ServiceModel): void {
    const seen = this.projects.estimate();
    this.modal.open({
      component: 'changeServiceStatus',
      class: '_popup',
      item,
      signed: seen && answerOf(seen),
      isSure: (statusId: number, isWanted: () => boolean) => this.isSure(item, statusId, isWanted),
      onChange: (statusId: number) => {
        this.projects.update((project) => withStatus(project, item._id, statusId));
        void this.projects.load();
        const workorderId = this.projects.workorder()?._id;
        if (!workorderId) return;
        if (statusId) void this.planned.tellNeedless(workorderId);
        else void this.planned.tellMissing(workorderId, [item]);
      },
    });
  }

  /** Asks the user before a status changes the total that the client has signed. */
  private async isSure(
    { _id }: ServiceModel,
    statusId: number,
    isWanted: () => boolean,
  ): Promise<boolean> {
    const estimate = this.projects.estimate();
    const items = withLineStatus(estimate?.items ?? [], _id, statusId);
    return !estimate || this.signedTotal.isSure(estimate._id, { ...estimate, items }, isWanted);
  }
}
