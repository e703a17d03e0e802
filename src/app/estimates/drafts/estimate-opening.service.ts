import { inject, Service } from '@angular/core';
import { ClientService } from '../../clients/client.service';
import { isTemporaryId } from '../../core/records';
import { LeadService } from '../../leads/lead.service';
import { ImageBackupService } from '../../offline/files/image-backup.service';
import { AskService, isUnanswered } from '../../signin/ask.service';
import { ServiceCatalogService } from '../../signin/catalogue/service-catalog.service';
import { ConfigService } from '../../signin/config.service';
import type { ClientModel } from '../../signin/models/client.model';
import type { RawEstimateDraft } from '../../signin/models/estimate-draft.model';
import type { RawEstimate } from '../../signin/models/estimate.model';
import type { LeadModel } from '../../signin/models/lead.model';
import { UxService } from '../../signin/ux.service';
import { EstimateState } from '../estimate-state.service';
import { allLines } from '../lines/line-order';
import { EstimateCopies } from '../list/estimate-copies.service';
import { EstimatePricing } from '../pricing/estimate-pricing.service';
import { schemeHold } from '../scheme/scheme-state';
import type { SchemeState, WorkingEstimate } from '../working-estimate.model';
import { DraftCopies } from './draft-copies.service';
import {
  blankEstimate,
  CompanyDefaults,
  openedEstimate,
  Stored,
  storedEstimate,
} from './opened-estimate';

/** Opens estimates for editing: new ones, drafts and saved ones. */
@Service()
export class EstimateOpening {
  private readonly state = inject(EstimateState);
  private readonly pricing = inject(EstimatePricing);
  private readonly copies = inject(DraftCopies);
  private readonly backups = inject(ImageBackupService);
  private readonly saved = inject(EstimateCopies);
  private readonly leads = inject(LeadService);
  private readonly clients = inject(ClientService);
  private readonly config = inject(ConfigService);
  private readonly catalogue = inject(ServiceCatalogService);
  private readonly ask = inject(AskService);
  private readonly ux = inject(UxService);

  /**
   * Nothing when the lead or the client can't be found; fails when the estimate can't be had. If the user has opened another
   * one or left meanwhile, this one isn't opened.
   */
  async getDraft(
    clientId: number,
    leadId: number,
    estimateId?: number,
  ): Promise<WorkingEstimate | undefined> {
    const isWanted = this.state.startOpening();
    const [lead, client] = await Promise.all([
      this.leads.fetch(leadId),
      this.clients.fetch(clientId),
    ]);
    if (!lead || !client) return undefined;
    const stored = estimateId
      ? await this.savedEstimate(estimateId, lead)
      : await this.draft(client, lead);
    const estimate = openedEstimate(stored, client, lead, this.company());
    const drawn = await this.backups
      .getUniversal<SchemeState>(schemeHold(estimate.leadId))
      .catch(console.error);
    if (drawn) estimate.scheme = drawn;
    if (!isWanted()) return estimate;
    this.state.open(estimate);
    this.state.showRestore.set(!!drawn && !this.state.blockRestoreToggling());
    void this.pricing.getTravelTime(estimate);
    await this.priceLines(estimate);
    return estimate;
  }

  getBlankEstimateDraft(client: ClientModel, lead: LeadModel): WorkingEstimate {
    return blankEstimate(client, lead, this.company());
  }

  private async savedEstimate(id: number, { estimate }: LeadModel): Promise<Stored> {
    // it was made without network, and the server has it by now
    const serverId = isTemporaryId(id) ? estimate?._id : id;
    if (serverId && this.config.online()) {
      const answer = await this.ask.get<RawEstimate>(`/estimates/fetch/${serverId}`);
      if (answer.data) return this.fromServer(answer.data);
      if (!isUnanswered(answer)) throw new Error(answer.message || 'The estimate cannot be read');
    }
    const copy = (await this.saved.get(id)) ?? (serverId && (await this.saved.get(serverId)));
    if (!copy) throw new Error('The device has no copy of this estimate');
    return storedEstimate(copy);
  }

  private fromServer(raw: RawEstimate): Stored {
    const draft = raw as RawEstimateDraft;
    return {
      ...this.ux.getFormattedEstimateDraft({ draft, setFiles: true, useLeadContact: true }),
      calculation: this.ux.getFormattedEstimate(raw).calculation,
    };
  }

  private async draft(client: ClientModel, lead: LeadModel): Promise<Stored> {
    const ids = { client_id: client._id, lead_id: lead._id };
    const answer = await this.ask.post<{ lead?: { estimate?: RawEstimateDraft } }>(
      '/estimates/getDraftEstimate',
      ids,
    );
    const draft = answer.data?.lead?.estimate;
    if (draft) return this.ux.getFormattedEstimateDraft({ draft });
    if (!answer.data && !isUnanswered(answer)) throw new Error('The draft cannot be read');
    const copy = await this.copies.get(lead._id);
    return copy ?? this.getBlankEstimateDraft(client, lead);
  }

  /** Once the catalogue is there: the lines' costs depend on the company's crews and machines. */
  private async priceLines(estimate: WorkingEstimate): Promise<void> {
    if (!this.catalogue.loaded()) await this.catalogue.getAllServices();
    if (!this.state.isOpen(estimate)) return;
    for (const line of allLines(estimate.items).reverse()) {
      for (const set of line.equipments ?? []) {
        for (const kind of ['vehicle', 'trailer'] as const) {
          const { _id, options = [] } = set[kind] ?? {};
          const known = _id && this.catalogue.getTransport(_id);
          if (known) set[kind] = { ...known, options };
        }
      }
      this.pricing.priceLine(line);
    }
    this.pricing.calculateEstimate();
  }

  private company(): CompanyDefaults {
    return {
      brandId: this.config.defaultBrand().id || 0,
      tax: this.config.defaultTax(),
      hasTax: (name) => !!this.config.getTax(name),
    };
  }
}
