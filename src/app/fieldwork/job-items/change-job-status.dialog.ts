/*
 * Lets the user pick a status in a radio group and hands it, with the line's ids, to the catalogue
 * service. An empty result leaves the dialog open for another try. Otherwise the caller's callback
 * gets the resulting status, the dialog closes, and only then may the question about the work
 * order follow. The template and `apply` share two signals, the choice and the busy flag.
 */
import { Component, inject, input, linkedSignal, signal, ViewEncapsulation } from '@angular/core';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { READING_TIME } from '../../core/alert/alert.model';
import { AlertService } from '../../core/alert/alert.service';
import { NOTHING_LEFT } from '../../clients/projects/decisions/shared-finish.service';
import { CoreService } from '../../core/core.service';
import { injectIsWanted } from '../../core/modal/open-dialog';
import { ServiceCatalogService } from '../../company/catalogue/service-catalog.service';
import { ConfigService } from '../../company/config.service';
import { WorkorderService } from '../../workorders/workorder.service';
import { UnplannedWorkService } from '../job/unplanned-work.service';
import { type JobLine, type LinesJob, NEW, titleOf } from './job-line';
import { LineStatusComponent } from './line-status.component';
import { inSignals, keepInput } from '../../formengine/kept-input.effect';

/** Changes the status of a job's line. After the last open line, it offers to finish the work order. */
@Component({
  selector: 'app-change-job-status',
  imports: [LineStatusComponent, TranslatePipe],
  template: `
    <h2 class="modal-head">{{ titleOf(service()) }}</h2>
    <div class="modal-scroll">
      <div
        class="choices line-statuses"
        role="radiogroup"
        [attr.aria-label]="'c.status' | translate"
      >
        @for (status of config.estimateServiceStatuses(); track status.id) {
          <label class="check" [id]="'statusItem' + $index">
            <input
              type="radio"
              name="lineStatus"
              [checked]="+status.id === chosen()"
              [disabled]="isBusy()"
              (change)="chosen.set(+status.id)"
            />
            <app-line-status [status]="+status.id" />
          </label>
        }
      </div>
    </div>
    <div class="modal-footer">
      <button type="button" id="closeBtn" class="btn _light" (click)="close()()">
        {{ 'c.cancel' | translate }}
      </button>
      <button type="button" id="applyBtn" class="btn" [class._busy]="isBusy()" (click)="apply()">
        {{ 'c.apply' | translate }}
      </button>
    </div>
  `,
  styleUrl: './change-job-status.dialog.css',
  encapsulation: ViewEncapsulation.None,
})
export class ChangeJobStatusComponent {
  private readonly alert = inject(AlertService);
  private readonly catalogue = inject(ServiceCatalogService);
  private readonly core = inject(CoreService);
  private readonly translate = inject(TranslateService);
  private readonly unplanned = inject(UnplannedWorkService);
  private readonly workorders = inject(WorkorderService);
  protected readonly config = inject(ConfigService);
  /**
   * Made in a field initialiser, because `inject` and helpers built on it work only while the
   * component is being constructed.
   */
  private readonly isWanted = injectIsWanted();

  readonly service = input.required<JobLine>();
  /**
   * Without a job the status can still be changed, but no job id is sent and nothing about the
   * work order is asked.
   */
  readonly data = input<LinesJob>();
  /**
   * The status that the row shows, which can differ from the line's own: with "Work is done"
   * ticked, a line at 0 arrives here as 2.
   */
  readonly status = input.required<number>();
  /** Called once the status is sent or queued, even if the dialog was closed before. */
  readonly onChange = input.required<(status: number, lineId: number) => void>();
  readonly close = input.required<() => void>();

  protected readonly titleOf = titleOf;
  /**
   * Starts from the input and starts again if that changes. The conversion matters because the
   * radio buttons compare with `===`.
   */
  protected readonly chosen = linkedSignal(() => Number(this.status()));
  protected readonly isBusy = signal(false);

  constructor() {
    keepInput({ ...inSignals({ status: this.chosen }), isSending: this.isBusy });
  }

  protected async apply(): Promise<void> {
    // The button only gets a class while busy and stays clickable, so a second tap has to be
    // stopped here.
    if (this.isBusy()) return;
    const { id, estimate_id, service_status } = this.service();
    const line = {
      ...{ _id: id, estimateId: Number(estimate_id) },
      ...{ statusId: this.chosen(), jobId: this.data()?.id },
    };
    this.isBusy.set(true);
    const { catalogue, isWanted } = this;
    // Taken from the line, not from the `status` input: for a new line under a ticked "Work is
    // done", 0 is passed as seen although 2 was preselected.
    const seen = Number(service_status);
    const taken = await catalogue.changeStatus(line, seen, undefined, isWanted);
    this.isBusy.set(false);
    if (!taken) return;
    // Passes on the status from the result, not the chosen one, and runs before closing so that
    // the row is already up to date.
    this.onChange()(taken.statusId, id);
    this.close()();
    const job = this.data();
    // Not awaited, so the question below doesn't wait for it. A line set back to "New" skips it.
    if (job && taken.statusId !== NEW) void this.unplanned.tellNeedless(job);
    if (taken.isNothingLeft) await this.offerToFinish();
  }

  private async offerToFinish(): Promise<void> {
    const woId = this.data()?.woId;
    // The right may come as the string '0', which is truthy, hence the conversion. A missing right
    // gives NaN and ends here too.
    if (!woId || !Number(this.config.permissions().FWI)) return;
    const question = this.translate.instant('a.allWorkorderServicesAreCompleted');
    // it is asked only once, and after a wait
    if (!(await this.alert.confirm(question, { class: '_danger' }, undefined, READING_TIME)))
      return;
    if (!(await this.workorders.changeStatus(woId, '0', NOTHING_LEFT))) return;
    this.alert.success(this.translate.instant('c.saved'));
    this.core.emit('sync', true); // the job has a new invoice
  }
}
