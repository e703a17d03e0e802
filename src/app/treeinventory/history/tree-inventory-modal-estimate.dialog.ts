/*
 * Loads the estimates of one tree when the dialog opens and lets the user unfold entries or go to
 * an estimate. `load` sets `list` and `hasFailed` together, so a missing answer shows as a failure
 * and not as an empty list. Which entries are unfolded is kept apart from them, in `opened`.
 */
import { Component, inject, input, OnInit, signal } from '@angular/core';
import { Router } from '@angular/router';
import { TranslatePipe } from '@ngx-translate/core';
import type { Tree, TreeHistoryEntry } from '../../../../server/treeinventory/records';
import { ModalService } from '../../core/modal/modal.service';
import { IconComponent } from '../../core/ui/icon.component';
import { LoadFailureComponent } from '../../core/ui/load-failure.component';
import { EditFontPipe } from '../../formengine/controls/textarea/edit-font.pipe';
import { DateFormatPipe } from '../../company/format/date-format.pipe';
import { MoneyPipe } from '../../company/format/money.pipe';
import { TreeInventoryService } from '../tree-inventory.service';

/** Lists the estimates that contain a tree. */
@Component({
  selector: 'tree-history',
  imports: [
    DateFormatPipe,
    EditFontPipe,
    IconComponent,
    LoadFailureComponent,
    MoneyPipe,
    TranslatePipe,
  ],
  templateUrl: './tree-inventory-modal-estimate.dialog.html',
})
export class TreeInventoryModalEstimateComponent implements OnInit {
  private readonly modal = inject(ModalService);
  private readonly router = inject(Router);
  private readonly service = inject(TreeInventoryService);

  readonly tree = input.required<Tree>();
  readonly close = input.required<() => void>();

  /**
   * Undefined until the first answer and after a failed one; an empty array means that the tree is
   * in no estimate.
   */
  protected readonly list = signal<TreeHistoryEntry[] | undefined>(undefined);
  protected readonly hasFailed = signal(false);
  protected readonly opened = signal<ReadonlySet<TreeHistoryEntry>>(new Set());

  ngOnInit(): void {
    void this.load();
  }

  /**
   * Can be called again after a failure: the flag is reset first, so the failure isn't shown while
   * the new request runs.
   */
  protected async load(): Promise<void> {
    this.hasFailed.set(false);
    const { data } = await this.service.history(this.tree().ti_id);
    this.list.set(data);
    this.hasFailed.set(!data);
  }

  protected toggle(entry: TreeHistoryEntry): void {
    this.opened.update((opened) => {
      // A signal tells its readers only of a new value, so the set is copied; changing the old one
      // in place would go unnoticed. `delete` returns false for an entry that wasn't there, which
      // is then added.
      const next = new Set(opened);
      if (!next.delete(entry)) next.add(entry);
      return next;
    });
  }

  protected readonly worksOf = ({ work_types }: TreeHistoryEntry) =>
    work_types.map(({ ip_name_short }) => ip_name_short).join(', ');

  /**
   * Takes the lead from the first element of `estimate`, so that list mustn't be empty. Lead 12
   * leads to `/estimator/client/project/estimate/12?page=estimate`.
   */
  protected async openEstimate({ estimate: [{ lead_id }] }: TreeHistoryEntry): Promise<void> {
    const queryParams = { page: 'estimate' };
    await this.router.navigate(['/estimator/client/project/estimate', lead_id], { queryParams });
    this.modal.destroy();
  }
}
