import { inject, Service } from '@angular/core';
import { AskService } from '../../signin/ask.service';
import { ServiceCatalogService } from '../../signin/catalogue/service-catalog.service';
import type { ServiceModel } from '../../signin/models/service.model';
import { EstimateState } from '../estimate-state.service';
import { itemForBackend } from '../saving/line-payload';
import type { WorkingEstimate } from '../working-estimate.model';
import { DraftCopies } from './draft-copies.service';

/** Keeps what isn't saved yet: on the server and on the device. */
@Service()
export class EstimateDrafts {
  private readonly state = inject(EstimateState);
  private readonly catalogue = inject(ServiceCatalogService);
  private readonly ask = inject(AskService);
  private readonly copies = inject(DraftCopies);

  /** Keeps the draft on the device. */
  async saveDraft(): Promise<void> {
    const estimate = this.state.estimate();
    if (estimate && !estimate._id) await this.copies.put(estimate);
  }

  /** Writes the changes that still wait for a pause in typing. A save asks for it first. */
  async flush(): Promise<void> {
    await this.saveDraft();
  }

  /** For an estimate that has been saved. */
  removeEstimateDrafts({ leadId }: Pick<WorkingEstimate, 'leadId'>): Promise<void> {
    return this.copies.remove(leadId);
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
