/*
 * Lets the user pick one of the configured line statuses, each known by its index in the list, and
 * applies it in a fixed order. First the caller may ask a question of its own, then the catalogue
 * service changes the status, and only after that the cached estimate and the caller are told and
 * the dialog closes. A busy flag covers the whole run, so that neither the choice nor the request
 * can change or start twice meanwhile.
 */
import { Component, inject, input, linkedSignal, signal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { injectIsWanted } from '../../core/modal/open-dialog';
import { LineStatusComponent } from '../../fieldwork/job-items/line-status.component';
import { EstimateCache } from '../list/estimate-cache.service';
import { ServiceCatalogService } from '../../company/catalogue/service-catalog.service';
import { ConfigService } from '../../company/config.service';
import { AskService } from '../../offline/ask.service';
import type { Payload } from '../../offline/queue/offline-request';
import type { ServiceModel } from '../../company/models/service.model';
import { inSignals, keepInput } from '../../formengine/kept-input.effect';

/** Changes the status of a saved estimate's line on the server. The caller then updates the line's record. */
@Component({
  selector: 'app-change-service-status',
  imports: [LineStatusComponent, TranslatePipe],
  template: `
    <h2 class="modal-head">{{ 'e.changeStatus' | translate }}</h2>
    <div class="modal-scroll">
      <div class="choices" role="radiogroup" [attr.aria-label]="'e.changeStatus' | translate">
        @for (status of config.estimateServiceStatuses(); track $index) {
          <label class="check" [id]="'statusItem' + $index">
            <input
              type="radio"
              name="lineStatus"
              [checked]="$index === chosen()"
              [disabled]="isBusy()"
              (change)="chosen.set($index)"
            />
            <app-line-status [status]="$index" />
          </label>
        }
      </div>
    </div>
    <div class="modal-footer">
      <button type="button" class="btn _light" (click)="close()()">
        {{ 'c.cancel' | translate }}
      </button>
      <button type="button" class="btn" [class._busy]="isBusy()" (click)="apply()">
        {{ 'c.apply' | translate }}
      </button>
    </div>
  `,
})
export class ChangeServiceStatusModalComponent {
  private readonly catalogue = inject(ServiceCatalogService);
  private readonly estimates = inject(EstimateCache);
  protected readonly config = inject(ConfigService);
  private readonly ask = inject(AskService);
  private readonly isWanted = injectIsWanted();

  readonly item = input.required<Pick<ServiceModel, '_id' | 'estimateId' | 'statusId'>>();
  /** What the user has seen of the client's answer, as `answerOf` gives it; undefined where they don't see it. */
  readonly signed = input<Payload>();
  /**
   * Optional question before the change. It gets the chosen status and a function that tells
   * whether the dialog is still wanted.
   */
  readonly isSure = input<(statusId: number, isWanted: () => boolean) => Promise<boolean>>();
  /** Called once the server has taken the status, even if the dialog was closed before. */
  readonly onChange = input.required<(statusId: number) => void>();
  readonly close = input.required<() => void>();

  /**
   * An index into the configured statuses; a line without a status counts as 0. The choice starts
   * anew when the item input changes.
   */
  protected readonly chosen = linkedSignal(() => this.item().statusId ?? 0);
  protected readonly isBusy = signal(false);

  constructor() {
    keepInput({ ...inSignals({ status: this.chosen }), isSending: this.isBusy });
  }

  protected async apply(): Promise<void> {
    if (this.isBusy()) return;
    // The status before the change goes along with the new one to the catalogue service.
    const { _id, estimateId, statusId: seen = 0 } = this.item();
    this.isBusy.set(true);
    const line = { _id, estimateId, statusId: this.chosen() };
    const { isWanted } = this;
    // Without a question the change goes ahead. A false answer stays false, as ?? replaces only
    // null and undefined.
    const isSure = (await this.isSure()?.(line.statusId, isWanted)) ?? true;
    // A no in an open dialog needs no message; one is given only if the dialog was left during the
    // question.
    if (!isSure && !isWanted()) this.ask.tellCancelled('e.changeStatus');
    const taken =
      isSure && (await this.catalogue.changeStatus(line, seen, this.signed(), isWanted));
    // Released before the result is looked at, so that the user can try again in the open dialog
    // if the status wasn't taken.
    this.isBusy.set(false);
    if (!taken) return;
    // From here on the status that the service returned counts, not the chosen one. A line without
    // an estimate id has no cached estimate to update.
    if (estimateId) void this.estimates.setLineStatus(estimateId, _id, taken.statusId);
    this.onChange()(taken.statusId);
    this.close()();
  }
}
