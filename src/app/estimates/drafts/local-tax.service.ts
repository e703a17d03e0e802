import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { READING_TIME } from '../../core/alert/alert.model';
import { AlertService } from '../../core/alert/alert.service';
import { leftToRight, questionAbout } from '../../core/text';
import { ColonPipe } from '../../core/ui/colon.pipe';
import { isSamePlace } from '../../formengine/controls/address/address-rules';
import { LeadService } from '../../leads/lead.service';
import { EstimateState } from '../estimate-state.service';
import { EstimatePricing } from '../pricing/estimate-pricing.service';
import type { WorkingEstimate } from '../working-estimate.model';
import { draftFieldsOf } from './draft-fields';
import { EstimateDrafts } from './estimate-drafts.service';

/** Compares the local tax of the open estimate with that of its lead's address, which may have been corrected since. */
@Service()
export class LocalTax {
  private readonly alert = inject(AlertService);
  private readonly drafts = inject(EstimateDrafts);
  private readonly leads = inject(LeadService);
  private readonly pricing = inject(EstimatePricing);
  private readonly state = inject(EstimateState);
  private readonly translate = inject(TranslateService);

  /** Gives a newly opened draft the tax of the address. */
  async check(estimate: WorkingEstimate): Promise<void> {
    await this.update(estimate);
  }

  /** Looks whether a colleague has corrected the address while the draft was open. True if its total changes by that. */
  async followAddress(estimate: WorkingEstimate): Promise<boolean> {
    if (!isLocal(estimate)) return false;
    const lead = await this.leads.fetch(estimate.leadId);
    return !!lead && !isSamePlace(lead, estimate.lead) && this.update(estimate, lead);
  }

  private async update(
    estimate: WorkingEstimate,
    lead: WorkingEstimate['lead'] = estimate.lead,
  ): Promise<boolean> {
    if (!isLocal(estimate)) return false;
    const found = await this.pricing.taxAt(estimate.client, lead);
    // the user may have chosen another tax meanwhile, or left the draft
    if (!found || !isLocal(estimate) || !this.state.isOpen(estimate)) return false;
    const { address, city, state, zip, country, locationTax } = lead;
    estimate.lead = { ...estimate.lead, address, city, state, zip, country, locationTax };
    const { value, isInclude } = estimate.tax;
    const { taxByLocation } = found;
    const isSame = found.tax.value === value;
    if (isSame && taxByLocation) return false;
    const tax = { ...found.tax, isInclude };
    Object.assign(estimate, { tax, taxByLocation });
    this.pricing.calculateEstimate();
    void this.drafts.setDraftField(draftFieldsOf({ tax, taxByLocation }), estimate);
    if (isSame) return false;
    const label = new ColonPipe().transform(this.translate.instant('c.tax'));
    this.tell(estimate, `${label} ${leftToRight(tax.title || `${tax.value}%`)}`);
    return true;
  }

  /** The message names the client, as it may stay until the user has opened another estimate. */
  private tell({ client }: WorkingEstimate, news: string): void {
    const text = questionAbout(news, client.name);
    this.alert.info({ text, timeout: READING_TIME, unique: 'local tax' });
  }
}

/** Whether this is a draft with the local tax. A saved estimate gets another one only from the user. */
const isLocal = ({ _id, taxByLocation }: WorkingEstimate) => !_id && taxByLocation;
