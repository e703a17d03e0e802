import { inject, Service } from '@angular/core';
import { ClientService } from '../../clients/client.service';
import { DataStoreService } from '../../core/data-store.service';
import { newDate } from '../../core/dates';
import { deepClone, isTemporaryId } from '../../core/records';
import { LeadService } from '../../leads/lead.service';
import { AskService } from '../../signin/ask.service';
import { ServiceCatalogService } from '../../signin/catalogue/service-catalog.service';
import { ConfigService } from '../../signin/config.service';
import type { ClientModel } from '../../signin/models/client.model';
import type { LeadModel } from '../../signin/models/lead.model';
import type { ServiceModel } from '../../signin/models/service.model';
import { EstimateState } from '../estimate-state.service';
import { itemForBackend } from '../saving/line-payload';
import type { WorkingEstimate } from '../working-estimate.model';

/** Opens estimates for editing, and keeps what isn't saved yet: on the server and on the device. */
@Service()
export class EstimateDrafts {
  private readonly state = inject(EstimateState);
  private readonly leads = inject(LeadService);
  private readonly clients = inject(ClientService);
  private readonly config = inject(ConfigService);
  private readonly catalogue = inject(ServiceCatalogService);
  private readonly ask = inject(AskService);
  private readonly store = inject(DataStoreService);

  /** Nothing when the lead or the client can't be found. */
  async getDraft(clientId: number, leadId: number): Promise<WorkingEstimate | undefined> {
    const [lead, client] = await Promise.all([
      this.leads.fetch(leadId),
      this.clients.fetch(clientId),
    ]);
    if (!lead || !client) return undefined;
    const estimate = this.getBlankEstimateDraft(client, lead);
    this.state.open(estimate);
    return estimate;
  }

  getBlankEstimateDraft(client: ClientModel, lead: LeadModel): WorkingEstimate {
    const { client: _, ...own } = deepClone(lead);
    const tax = client.tax ?? this.config.defaultTax() ?? { name: '', title: '', value: 0 };
    return {
      clientId: client._id,
      leadId: Number(lead._id || lead.tmp_lead_id),
      client,
      lead: own,
      brandId: client.brandId || this.config.defaultBrand().id || 0,
      ...{ items: [], emails: [], phones: [], tags: [...lead.tags] },
      ...{ clientFiles: [], estimatePdfFiles: [] },
      ...{ officeNotes: '', crewNotes: '' },
      createdAt: newDate({ asFormat: 'yyyy-MM-dd HH:mm' }),
      discount: { total: 0, amount: 0, isPercent: false, comment: '' },
      tax: { ...tax, isInclude: false },
      calculation: { totalServices: 0, totalDue: 0, companyCost: 0, companyProfit: 0 },
      ...{ taxByLocation: false, travelTime: 0, travelHrs: 0, scheme: {} },
      isOfflineLead: isTemporaryId(lead._id),
      createdOffline: true,
    };
  }

  /** Keeps the draft on the device. */
  async saveDraft(): Promise<void> {
    await this.store.setJson('estimateDrafts', [this.state.estimate()]);
  }

  /** Sends fields, under the server's names, to the server's draft of this estimate, even if it is no longer open. */
  async setDraftField(
    fields: Record<string, unknown>,
    estimate = this.state.estimate(),
  ): Promise<void> {
    await this.send('setEstimateDraftField', fields, estimate);
  }

  /** Sends a line to the server's draft. */
  setDraftItem(line: ServiceModel): void {
    const { clientId, leadId } = this.state.estimate()!;
    const crew = (id: number) => this.catalogue.crew(id);
    const context = { clientId, leadId, isKnown: false, crew };
    void this.send('setEstimateDraftService', { estimates_service: itemForBackend(line, context) });
  }

  deleteDraftItem({ serviceIndex, parentIndex }: ServiceModel): void {
    void this.send('deleteEstimateDraftItem', { criteria: { serviceIndex, parentIndex } });
  }

  private async send(call: string, body: object, estimate = this.state.estimate()): Promise<void> {
    if (!estimate || estimate._id) return;
    const { clientId, leadId } = estimate;
    await this.ask.post(`/estimates/${call}`, { client_id: clientId, lead_id: leadId, ...body });
    await this.saveDraft();
  }
}
