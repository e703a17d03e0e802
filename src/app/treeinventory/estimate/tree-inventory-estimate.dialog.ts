import { Component, computed, DestroyRef, inject, input, signal } from '@angular/core';
import { toObservable } from '@angular/core/rxjs-interop';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { filter, firstValueFrom, timeout } from 'rxjs';
import type { Tree, TreeInventoryData } from '../../../../server/treeinventory/records';
import { AlertService } from '../../core/alert/alert.service';
import { IconComponent } from '../../core/ui/icon.component';
import { EstimateService } from '../../estimates/estimate.service';
import { LeadService } from '../../leads/lead.service';
import { MapService } from '../../maps/map.service';
import { AskService } from '../../signin/ask.service';
import { UserService } from '../../signin/user.service';
import { TreeInventoryService } from '../tree-inventory.service';
import { inSignals, keepInput } from '../../formengine/kept-input.effect';

/** Milliseconds to wait for the map of which the estimate gets a picture. */
const MAP_PATIENCE = 5000;

/** Creates an estimate for the chosen trees, for a new lead or for one without an estimate. */
@Component({
  selector: 'tree-estimate',
  imports: [IconComponent, TranslatePipe],
  templateUrl: './tree-inventory-estimate.dialog.html',
})
export class TreeInventoryEstimateComponent {
  private readonly alert = inject(AlertService);
  private readonly ask = inject(AskService);
  private readonly destroyRef = inject(DestroyRef);
  private readonly estimates = inject(EstimateService);
  private readonly leadRecords = inject(LeadService);
  private readonly service = inject(TreeInventoryService);
  private readonly translate = inject(TranslateService);
  private readonly users = inject(UserService);

  /** The chosen trees, at least one. */
  readonly trees = input.required<Tree[]>();
  readonly leads = input.required<TreeInventoryData['client']['leads']>();
  readonly close = input.required<() => void>();
  /** Closes the dialog; if the user has entered something, it asks first. */
  readonly leave = input.required<() => void>();

  protected readonly free = computed(() => this.leads().filter(({ estimate_id }) => !estimate_id));
  protected readonly leadId = signal<number | 'new'>('new');
  protected readonly isSending = signal(false);
  /** A picture of the current map, with its pins and drawings. */
  private readonly picture: Promise<string>;

  constructor() {
    keepInput({ ...inSignals({ lead: this.leadId }), isSending: this.isSending });
    // on a slow device the trees are listed before their map is there
    const map$ = toObservable(inject(MapService).map).pipe(filter(Boolean), timeout(MAP_PATIENCE));
    this.picture = firstValueFrom(map$)
      .then((map) => map.takeSnapshot('png'))
      .then(({ snapshot }) => snapshot)
      .catch((error) => {
        if (this.destroyRef.destroyed) return '';
        console.error(error);
        this.alert.error(this.translate.instant('a.schemeCaptureError'));
        return '';
      });
  }

  protected async select(): Promise<void> {
    if (this.isSending()) return;
    this.isSending.set(true);
    const answer = await this.service.createEstimate(
      this.trees(),
      this.leadId(),
      await this.picture,
    );
    // without this, a new lead would have no estimator, and users who see only their own leads couldn't find it
    const made = this.leadId() === 'new' && answer.data?.lead_id;
    if (made) await this.leadRecords.changeEstimator(made, this.users.UserId()!);
    this.isSending.set(false);
    if (!answer.data) return this.ask.tell(answer);
    // whoever has closed the dialog meanwhile may be elsewhere
    if (this.destroyRef.destroyed) return;
    const { lead_id, client_id } = answer.data;
    this.close()();
    await this.estimates.navigateToEstimateCreating(lead_id, client_id);
  }
}
