import { inject, Service } from '@angular/core';
import { Router } from '@angular/router';
import { TranslateService } from '@ngx-translate/core';
import { AlertService } from '../core/alert/alert.service';
import { ScreensService } from '../core/screens.service';
import { LeadService } from '../leads/lead.service';
import { EstimateState } from './estimate-state.service';
import type { SaveType } from './working-estimate.model';

/** Opens the editor from anywhere in the estimator's area. */
@Service()
export class EditorNavigation {
  private readonly state = inject(EstimateState);
  private readonly leads = inject(LeadService);
  private readonly router = inject(Router);
  private readonly screens = inject(ScreensService);
  private readonly alert = inject(AlertService);
  private readonly translate = inject(TranslateService);

  /** With `estimateId` for a saved estimate, else for the lead's draft. */
  async open(leadId: number, clientId: number, type: SaveType, estimateId?: number): Promise<void> {
    this.state.open(undefined);
    await this.router.navigate(['/estimator/estimate/create'], {
      queryParams: { type, client_id: clientId, lead_id: leadId, estimate_id: estimateId },
    });
  }

  /** For a lead whose client isn't at hand. */
  openDraftOf(leadId: number, type: SaveType): Promise<void> {
    return this.openLead(leadId, type, false);
  }

  /** Shows the estimate that the lead has. */
  async openSavedOf(leadId: number): Promise<void> {
    const project = `/estimator/client/project/estimate/${leadId}`;
    if (this.screens.hasScreen(project)) await this.router.navigateByUrl(project);
    else await this.openLead(leadId, 'estimate', true);
  }

  private async openLead(leadId: number, type: SaveType, isSaved: boolean): Promise<void> {
    const text = (key: string): string => this.translate.instant(key);
    this.alert.loading({ text: text('a.waitDraftLoading'), timeout: 0 });
    const lead = await this.leads.fetch(leadId);
    this.alert.destroyLoading();
    const clientId = Number(lead?.client?._id ?? lead?.clientId);
    const estimateId = isSaved ? lead?.estimate?._id : undefined;
    if (clientId) await this.open(leadId, clientId, type, estimateId);
    else this.alert.error(text('a.somethingWrong'));
  }
}
