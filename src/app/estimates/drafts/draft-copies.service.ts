/*
 * Keeps drafts as JSON in the device's data store, where reading, writing and removing all go
 * through the one key that `keyOf` builds.
 */
import { inject, Service } from '@angular/core';
import { DataStoreService } from '../../core/data-store.service';
import { HttpService } from '../../core/http.service';
import { currentOwner } from '../../offline/own-records';
import type { WorkingEstimate } from '../working-estimate.model';

/** The estimates that aren't saved yet, as the device keeps them: each under its lead and its owner. */
@Service()
export class DraftCopies {
  private readonly store = inject(DataStoreService);
  private readonly http = inject(HttpService);

  async get(leadId: number): Promise<WorkingEstimate | undefined> {
    return (await this.store.getJson<WorkingEstimate>(this.keyOf(leadId))) ?? undefined;
  }

  put(draft: WorkingEstimate): Promise<boolean> {
    return this.store.setJson(this.keyOf(draft.leadId), draft);
  }

  async remove(leadId: number): Promise<void> {
    await this.store.remove(this.keyOf(leadId));
  }

  /**
   * Asks for the owner at every call, so the same lead leads to another copy once the owner
   * changes. Lead 12 gives `estimateDraft_12_` and then the owner.
   */
  private keyOf(leadId: number): string {
    return `estimateDraft_${leadId}_${currentOwner(this.http)}`;
  }
}
