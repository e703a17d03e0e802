/*
 * Loads one work order by its id, shows its summary, and takes the user on to the appointment
 * screen. The lines checked in the summary travel as ids in the URL, next to the team, day and
 * start time that the opener passed in. If the work order can't be loaded, the dialog closes
 * itself and shows an error instead.
 */
import { Location } from '@angular/common';
import { Component, DestroyRef, inject, input, OnInit, signal } from '@angular/core';
import { Router } from '@angular/router';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { AlertService } from '../../core/alert/alert.service';
import type { WorkorderModel } from '../../company/models/workorder.model';
import { nextStep } from '../schedule/appointment/appointment-plan';
import { checkedIds, isServiceSelectable } from '../schedule/appointment/items/booked-lines';
import { WorkorderService } from '../workorder.service';
import { WorkorderSummaryComponent } from './workorder-summary.component';

/** Shows a work order that was found for a crew's day. Its checked lines are passed to the appointment. */
@Component({
  selector: 'workorder-select-details',
  imports: [TranslatePipe, WorkorderSummaryComponent],
  template: `
    <h2 class="modal-head">{{ 'w.selectSerivicesForJob' | translate }}</h2>
    <div class="modal-scroll">
      @if (workorder(); as workorder) {
        <workorder-summary [workorder]="workorder" />
      } @else {
        <p class="loading" role="status">{{ 'c.loading' | translate }}</p>
      }
    </div>
    <div class="modal-footer">
      <button type="button" class="btn _light" (click)="close()()">
        {{ 'c.cancel' | translate }}
      </button>
      <button type="button" class="btn" [disabled]="!workorder()" (click)="use()">
        {{ 'c.use' | translate }}
      </button>
    </div>
  `,
})
export class WorkorderSelectDetailsModalComponent implements OnInit {
  private readonly alert = inject(AlertService);
  private readonly destroyRef = inject(DestroyRef);
  private readonly location = inject(Location);
  private readonly router = inject(Router);
  private readonly translate = inject(TranslateService);
  private readonly workorders = inject(WorkorderService);

  readonly workorderId = input.required<number>();
  /** Id of the team for which an event is being planned. */
  readonly team_id = input.required<string>();
  readonly date = input.required<string>();
  readonly start_time = input.required<string>();
  readonly close = input.required<() => void>();

  /**
   * While this is undefined the loading text is shown and the confirming button is disabled.
   */
  protected readonly workorder = signal<WorkorderModel | undefined>(undefined);

  /**
   * Loading starts here and not in the constructor, where the required `workorderId` has no value
   * yet and reading it would throw.
   */
  async ngOnInit(): Promise<void> {
    const workorder = await this.workorders.fetch(this.workorderId());
    // The user may have cancelled during the loading. Going on would call `close` a second time
    // and could show an error for a dialog that is gone.
    if (this.destroyRef.destroyed) return;
    this.workorder.set(workorder);
    if (workorder) return;
    this.close()();
    this.alert.error(this.translate.instant('w.workorderNotLoaded'));
  }

  /**
   * Relies on the disabled button, as there must be a loaded work order.
   */
  protected use(): void {
    const { _id, estimate } = this.workorder()!;
    // Lines that can't be selected are filtered out even if they are checked. If 10 and 12 remain,
    // `select_services` is "10,12"; if none do, it is an empty text.
    const queryParams = {
      start_time: this.start_time(),
      team_id: this.team_id(),
      date: this.date(),
      workorder_id: _id,
      select_services: checkedIds((estimate?.items ?? []).filter(isServiceSelectable)).join(','),
    };
    this.close()();
    // The state of the current history entry is passed on through `nextStep`. It is null for an
    // entry without state, hence the empty object.
    const state = nextStep(this.location.getState() ?? {});
    void this.router.navigate(['/estimator/workorder/appointment'], { queryParams, state });
  }
}
