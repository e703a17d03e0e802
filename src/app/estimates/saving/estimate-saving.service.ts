import { inject, Service } from '@angular/core';
import { Router } from '@angular/router';
import { EstimateState } from '../estimate-state.service';
import type { SaveType } from '../working-estimate.model';

/** What the server has made. Without network there are no ids yet. */
export interface Saved {
  estimateId?: number;
  leadId?: number;
  invoiceId?: number;
}

/** Saves the estimate that is being edited: at once, or by the queue. */
@Service()
export class EstimateSaving {
  private readonly state = inject(EstimateState);
  private readonly router = inject(Router);

  /** Opens the editor for a lead. */
  async openEditor(leadId: number, clientId: number, type: SaveType): Promise<void> {
    this.state.open(undefined);
    await this.router.navigate(['/estimator/estimate/create'], {
      queryParams: { type, client_id: clientId, lead_id: leadId },
    });
  }
}
