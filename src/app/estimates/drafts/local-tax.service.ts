import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { READING_TIME } from '../../core/alert/alert.model';
import { AlertService } from '../../core/alert/alert.service';
import { questionAbout } from '../../core/text';
import { ConfigService } from '../../company/config.service';
import { isSamePlace, placeKey } from '../../formengine/controls/address/address-rules';
import { LeadService } from '../../leads/lead.service';
import { LocalTaxDocuments } from '../../offline/cache/document-stores';
import { EstimateState } from '../estimate-state.service';
import { EstimatePricing } from '../pricing/estimate-pricing.service';
import { taxAtAddress, taxInWords } from '../pricing/tax-at-address';
import { usualTax } from '../pricing/usual-tax';
import { isKnown } from '../saving/estimate-payload';
import type { WorkingEstimate } from '../working-estimate.model';
import { draftFieldsOf } from './draft-fields';
import { EstimateDrafts } from './estimate-drafts.service';

/** Compares the local tax of the open estimate with that of its lead's address, which may have been corrected since. */
@Service()
export class LocalTax {
  private readonly alert = inject(AlertService);
  private readonly config = inject(ConfigService);
  private readonly drafts = inject(EstimateDrafts);
  private readonly known = inject(LocalTaxDocuments);
  private readonly leads = inject(LeadService);
  private readonly pricing = inject(EstimatePricing);
  private readonly state = inject(EstimateState);
  private readonly translate = inject(TranslateService);

  /** Gives a newly opened draft the tax of the address. A saved estimate keeps its own, and the user is told of the other. */
  async check(estimate: WorkingEstimate): Promise<void> {
    // a save waits until the estimate is open, but not for this message
    if (isKnown(estimate)) void this.tellOther(estimate);
    else await this.update(estimate);
  }

  /**
   * Looks whether a colleague has corrected the address while the draft was open, and asks again for a tax that nobody could name
   * before. True if the total changes by that.
   */
  async followAddress(estimate: WorkingEstimate): Promise<boolean> {
    if (!isLocal(estimate)) return false;
    const lead = await this.leads.fetch(estimate.leadId);
    const isOutdated = estimate.tax.isAssumed || (!!lead && !isSamePlace(lead, estimate.lead));
    return !!lead && isOutdated && this.update(estimate, lead);
  }

  private async update(
    estimate: WorkingEstimate,
    lead: WorkingEstimate['lead'] = estimate.lead,
  ): Promise<boolean> {
    if (!isLocal(estimate)) return false;
    const found = await this.taxAt(estimate.client, lead);
    // the user may have chosen another tax meanwhile, or left the draft
    if (!isLocal(estimate) || !this.state.isOpen(estimate)) return false;
    const { isAssumed, ...before } = estimate.tax;
    if (!found) {
      estimate.tax = { ...before, isAssumed: true };
      this.state.redraw();
      return false;
    }
    const { address, city, state, zip, country, locationTax } = lead;
    estimate.lead = { ...estimate.lead, address, city, state, zip, country, locationTax };
    // A draft that had a local tax keeps `taxByLocation` with the usual one: the next correction may lead to a place that has one.
    if (isAssumed) estimate.taxByLocation = found.taxByLocation;
    if (found.tax.value === before.value) {
      estimate.tax = before;
      this.state.redraw();
      return false;
    }
    const tax = { ...found.tax, isInclude: before.isInclude };
    estimate.tax = tax;
    this.pricing.calculateEstimate();
    void this.drafts.setDraftField(draftFieldsOf({ tax }), estimate);
    this.tell(estimate, taxInWords(tax.title || `${tax.value}%`, this.translate));
    return true;
  }

  /** The tax at the lead's address. The server has named it with each lead there that this device has opened. */
  private async taxAt(
    client: WorkingEstimate['client'],
    lead: WorkingEstimate['lead'],
  ): ReturnType<EstimatePricing['taxAt']> {
    const known = await this.known.get(placeKey(lead));
    if (!known) return this.pricing.taxAt(client, lead);
    return known.tax
      ? { tax: { ...known.tax, isInclude: false }, taxByLocation: true }
      : usualTax(client, { tax: lead.tax }, { tax: this.config.defaultTax() });
  }

  private async tellOther(estimate: WorkingEstimate): Promise<void> {
    const { client, lead, tax, taxByLocation, items } = estimate;
    if (taxByLocation || items.some(({ invoiceId }) => invoiceId)) return;
    if (!this.pricing.hasLocalTaxes()) return;
    // the company never lists local taxes
    const chosen = [...this.config.taxes(), client.tax, lead.tax];
    if (chosen.some((one) => one?.value === tax.value)) return;
    const now = await this.pricing.taxAt(client, lead);
    if (!now || now.tax.value === tax.value || !this.state.isOpen(estimate)) return;
    this.tell(estimate, taxAtAddress(tax, now.tax, this.translate));
  }

  /** The message names the client, as it may stay until the user has opened another estimate. */
  private tell({ client }: WorkingEstimate, news: string): void {
    const text = questionAbout(news, client.name);
    this.alert.info({ text, timeout: READING_TIME, unique: 'local tax' });
  }
}

/** Whether this is a draft with the local tax. A saved estimate gets another one only from the user. */
const isLocal = ({ _id, taxByLocation }: WorkingEstimate) => !_id && taxByLocation;
