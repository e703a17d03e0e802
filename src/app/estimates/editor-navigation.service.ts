import { inject, Service } from '@angular/core';
import { Router } from '@angular/router';
import { TranslateService } from '@ngx-translate/core';
import { AlertService } from '../core/alert/alert.service';
import { FrameService } from '../core/frame.service';
import { LeadService } from '../leads/lead.service';
import { EstimateState } from './estimate-state.service';
import type { SaveType, WorkingEstimate } from './working-estimate.model';

/** Opens the editor from anywhere in the estimator's area. */
@Service()
export class EditorNavigation {
  private readonly frame = inject(FrameService);
  private readonly state = inject(EstimateState);
  private readonly leads = inject(LeadService);
  private readonly router = inject(Router);
  private readonly alert = inject(AlertService);
  private readonly translate = inject(TranslateService);

  /** Opens the editor with a saved estimate, or without an `estimateId` with the lead's draft. */
  async open(leadId: number, clientId: number, type: SaveType, estimateId?: number): Promise<void> {
    this.state.open(undefined);
    await this.router.navigate(['/estimator/estimate/create'], {
      queryParams: { type, client_id: clientId, lead_id: leadId, estimate_id: estimateId },
    });
  }

  /** Shows the editor with an estimate that has been opened already. */
  async show({ _id, leadId, clientId }: WorkingEstimate, type: SaveType): Promise<void> {
    await this.router.navigate(['/estimator/estimate/create'], {
      queryParams: { type, client_id: clientId, lead_id: leadId, estimate_id: _id },
      replaceUrl: true,
    });
  }

  /** Opens the editor for a lead whose client isn't known yet. */
  async openDraftOf(leadId: number, type: SaveType): Promise<void> {
    const text = (key: string): string => this.translate.instant(key);
    this.alert.loading({ text: text('a.waitDraftLoading'), timeout: 0 });
    const isHere = this.frame.whileHere();
    const lead = await this.leads.fetch(leadId);
    if (!isHere()) return;
    this.alert.destroyLoading();
    const clientId = Number(lead?.client?._id ?? lead?.clientId);
    if (clientId) await this.open(leadId, clientId, type);
    else this.alert.error(text('a.somethingWrong'));
  }
}
