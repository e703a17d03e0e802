import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { READING_TIME } from '../core/alert/alert.model';
import { AlertService } from '../core/alert/alert.service';
import { areIdsEqual } from '../core/records';
import { questionAbout } from '../core/text';
import { ConfigService } from '../company/config.service';
import type { EstimateModel, RawEstimate } from '../company/models/estimate.model';
import type { LeadModel } from '../company/models/lead.model';
import { UxService } from '../company/ux.service';
import { EstimatePricing, type TaxAddress } from '../estimates/pricing/estimate-pricing.service';
import { taxAtAddress } from '../estimates/pricing/tax-at-address';
import { SignedTotalService } from '../estimates/saving/signed-total.service';
import { type GivenAddress, isSamePlace } from '../formengine/controls/address/address-rules';
import { LeadService } from '../leads/lead.service';
import { AfterSending } from '../offline/after-sending.store';
import { AskService, isUnclear } from '../offline/ask.service';
import { isProjectSave } from '../offline/queue/offline-request';
import { ClientService } from './client.service';
import { ProjectMenuEntries } from './projects/project-menu-entries.service';

/** An estimate that may need another tax once its lead's corrected address, or its signature, has been sent. */
interface NotedTax {
  leadId: number;
  clientId: number;
  /** The address before the correction. */
  former?: TaxAddress;
  /** The tax in percent that the client has signed while nobody could name the local one. */
  signed?: number;
}

const KEY = 'moved_taxes';

/**
 * Looks after the local tax of a saved estimate: when the address of its lead is corrected, and when the client has signed before
 * the tax was known.
 */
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
  private readonly waiting = new AfterSending<NotedTax>(
    KEY,
    ({ list, path, body }, { leadId }) =>
      areIdsEqual(body.lead_id, leadId) &&
      (list === 'estimatesConfirmed' || path === '/leads/update_lead' || isProjectSave(path)),
    (noted) => this.askFor(noted),
  );

  /**
   * Asks whether the estimate gets the tax of the lead's new address, if it has that of the `former` one. Olivia corrects the town,
   * and the client would be billed the tax of the wrong one. What is invoiced keeps its tax, and the user is told. Without network,
   * this waits until the correction is sent.
   */
  async follow(leadId: number, former: GivenAddress, clientId: number): Promise<void> {
    if (!this.pricing.hasLocalTaxes()) return;
    const { address, city, zip, country, state } = former;
    await this.waiting.note({ leadId, clientId, former: { address, city, zip, country, state } });
    await this.followSent();
  }

  /** Notes an estimate whose signature waits for the network. Once the server has that, the user is asked about the tax. */
  async noteSigned({ lead, client, tax }: EstimateModel): Promise<void> {
    if (!lead || !client) return;
    await this.waiting.note({ leadId: lead._id, clientId: client._id, signed: tax.value });
  }

  /** Asks about corrections and signatures that have been sent. */
  followSent(): Promise<void> {
    return this.waiting.follow();
  }

  /** False if the server doesn't say now which tax applies. */
  private async askFor({ leadId, clientId, former, signed }: NotedTax): Promise<boolean> {
    const lead = await this.leads.fetch(leadId);
    if (!lead?.estimate?._id || (former && isSamePlace(lead, former))) return true;
    const before = former ? (await this.pricing.getLocalTax(former))?.value : signed;
    return before === undefined || this.offer(lead, clientId, before);
  }

  /**
   * Offers the tax of the lead's address for an estimate that has a tax of `before` percent. False without an answer of the server
   * or the user, who is then asked again later.
   */
  private async offer(lead: LeadModel, clientId: number, before: number): Promise<boolean> {
    const id = lead.estimate?._id;
    const client = (await this.clients.fetch(clientId)) ?? lead.client;
    if (!id || !client) return true;
    const [now, answer] = await Promise.all([
      this.pricing.taxAt(client, lead),
      this.ask.get<RawEstimate>(`/estimates/fetch/${id}`),
    ]);
    if (!now || isUnclear(answer)) return false;
    const estimate = this.ux.getFormattedEstimate(answer.data);
    if (!estimate) return true;
    if (estimate.tax.value !== before || now.tax.value === before) return true;

    const { tax, no, items = [], dateCreated } = estimate;
    const taxes = taxAtAddress(tax, now.tax, this.translate);
    const about = (...texts: string[]) => questionAbout(texts.join('\n'), client.name, no);
    const isFixed =
      items.some(({ invoiceId }) => invoiceId) ||
      (!!dateCreated && this.config.financialLocked(dateCreated));
    if (isFixed) {
      this.alert.warning({ text: about(taxes), timeout: READING_TIME });
      return true;
    }

    const changed = { ...estimate, items, tax: now.tax };
    const signed = await this.signedTotal.question(id, changed);
    const question = about(taxes, signed ?? this.translate.instant('a.changeTaxToo'));
    // it comes by itself, and the user's next save may sweep it off the screen
    const isWanted = await this.alert.answerTo(question, undefined, undefined, READING_TIME);
    if (!isWanted) return isWanted === false;
    const seen = { ...tax, estimate };
    const next = { ...now.tax, isInclude: tax.isInclude };
    if (await this.pricing.updateTax(id, no ?? '', next, seen, now.taxByLocation))
      await this.entries.showChange({ lead, options: {} });
    return true;
  }
}
