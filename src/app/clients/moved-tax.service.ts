import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { READING_TIME } from '../core/alert/alert.model';
import { AlertService } from '../core/alert/alert.service';
import { questionAbout } from '../core/text';
import { ConfigService } from '../company/config.service';
import type { RawEstimate } from '../company/models/estimate.model';
import { UxService } from '../company/ux.service';
import { EstimatePricing } from '../estimates/pricing/estimate-pricing.service';
import { taxAtAddress } from '../estimates/pricing/tax-at-address';
import { SignedTotalService } from '../estimates/saving/signed-total.service';
import { type GivenAddress, isSamePlace } from '../formengine/controls/address/address-rules';
import { LeadService } from '../leads/lead.service';
import { AskService } from '../offline/ask.service';
import { ClientService } from './client.service';
import { ProjectMenuEntries } from './projects/project-menu-entries.service';

/** Looks after the local tax of a saved estimate when the address of its lead is corrected. */
@Service()
export class MovedTax {
  private readonly alert = inject(AlertService);
  private readonly ask = inject(AskService);
  private readonly clients = inject(ClientService);
  private readonly config = inject(ConfigService);
  private readonly entries = inject(ProjectMenuEntries);
  private readonly leads = inject(LeadService);
  private readonly pricing = inject(EstimatePricing);
  private readonly signedTotal = inject(SignedTotalService);
  private readonly translate = inject(TranslateService);
  private readonly ux = inject(UxService);

  /**
   * Asks whether the estimate gets the tax of the lead's new address, if it has that of the `former` one. Olivia corrects the town,
   * and the client would be billed the tax of the wrong one. What is invoiced keeps its tax, and the user is told.
   */
  async follow(leadId: number, former: GivenAddress, clientId: number): Promise<void> {
    if (!this.pricing.hasLocalTaxes()) return;
    const lead = await this.leads.fetch(leadId);
    const id = lead?.estimate?._id;
    if (!id || isSamePlace(lead, former)) return;
    const client = (await this.clients.fetch(clientId)) ?? lead.client;
    if (!client) return;
    const { address, city, zip, country, state } = former;
    const [before, now, { data }] = await Promise.all([
      this.pricing.getLocalTax({ address, city, zip, country, state }),
      this.pricing.taxAt(client, lead),
      this.ask.get<RawEstimate>(`/estimates/fetch/${id}`),
    ]);
    const estimate = data && this.ux.getFormattedEstimate(data);
    if (!estimate || !before || !now || estimate.tax.value !== before.value) return;
    if (now.tax.value === before.value) return;

    const { tax, no, items = [], dateCreated } = estimate;
    const taxes = taxAtAddress(tax, now.tax, this.translate);
    const about = (...texts: string[]) => questionAbout(texts.join('\n'), client.name, no);
    const isFixed =
      items.some(({ invoiceId }) => invoiceId) ||
      (!!dateCreated && this.config.financialLocked(dateCreated));
    if (isFixed) return this.alert.warning({ text: about(taxes), timeout: READING_TIME });

    const changed = { ...estimate, items, tax: now.tax };
    const signed = await this.signedTotal.question(id, changed);
    const question = about(taxes, signed ?? this.translate.instant('a.changeTaxToo'));
    if (!(await this.alert.confirm(question, undefined, undefined, READING_TIME))) return;
    const seen = { ...tax, estimate };
    const next = { ...now.tax, isInclude: tax.isInclude };
    if (await this.pricing.updateTax(id, no ?? '', next, seen, now.taxByLocation))
      await this.entries.showChange({ lead, options: {} });
  }
}
