import { inject, Service } from '@angular/core';
import { Router } from '@angular/router';
import { TranslateService } from '@ngx-translate/core';
import type { ChainReply } from '../../../../server/leads/records';
import { AlertService } from '../../core/alert/alert.service';
import { DataStoreService } from '../../core/data-store.service';
import { isRecord, newTemporaryId } from '../../core/records';
import { CreationsService } from '../../offline/creations.service';
import { savePath } from '../../offline/offline-request';
import { ServiceCatalogService } from '../../signin/catalogue/service-catalog.service';
import { ConfigService } from '../../signin/config.service';
import type { ServiceModel } from '../../signin/models/service.model';
import { EstimateDrafts } from '../drafts/estimate-drafts.service';
import { EstimateState } from '../estimate-state.service';
import type { SaveType, WorkingEstimate } from '../working-estimate.model';
import { estimateForBackend, isKnown } from './estimate-payload';
import { itemForBackend, LineOptions, LinePayload } from './line-payload';
import { NAVIGATION_INFO, navigationInfo } from './navigation-info';

/** What the server has made. A save that waits on the device gives no ids. */
export interface Saved {
  estimateId?: number;
  leadId?: number;
  invoiceId?: number;
}

const NOTHING_TO_INVOICE =
  'Invoice can`t be created for Declined service. Please add Recommended or Mandatory service to create invoice';

/** Saves the estimate that is being edited: at once, or by the queue. */
@Service()
export class EstimateSaving {
  private readonly state = inject(EstimateState);
  private readonly drafts = inject(EstimateDrafts);
  private readonly creations = inject(CreationsService);
  private readonly catalogue = inject(ServiceCatalogService);
  private readonly config = inject(ConfigService);
  private readonly store = inject(DataStoreService);
  private readonly alert = inject(AlertService);
  private readonly translate = inject(TranslateService);
  private readonly router = inject(Router);

  private isSaving = false;
  /** The server may have a save of which the device has heard nothing: the next one names the same estimate. */
  private readonly temporaryIds = new WeakMap<WorkingEstimate, number>();

  /**
   * Saves the estimate, and its work order or invoice. Nothing when it wasn't saved, of which the user has been told, when
   * another save is under way, or when the estimate has been left meanwhile.
   */
  async createEstimate(type: SaveType): Promise<Saved | undefined> {
    const estimate = this.state.estimate();
    if (!estimate || this.isSaving) return undefined;
    if (type === 'invoice' && !estimate.items.some(isBillable)) {
      this.alert.error(NOTHING_TO_INVOICE);
      return undefined;
    }
    this.isSaving = true;
    this.config.modalSpinner.set(true);
    try {
      return await this.save(estimate, type);
    } finally {
      this.isSaving = false;
      this.config.modalSpinner.set(false);
    }
  }

  /** A line as the server takes it. */
  itemForBackend(line: ServiceModel, options?: LineOptions): LinePayload {
    const estimate = this.state.estimate()!;
    const { clientId, leadId } = estimate;
    const context = { clientId, leadId, isKnown: isKnown(estimate), crew: this.crew };
    return itemForBackend(line, context, options);
  }

  /** Opens the editor for a lead. */
  async openEditor(leadId: number, clientId: number, type: SaveType): Promise<void> {
    this.state.open(undefined);
    await this.router.navigate(['/estimator/estimate/create'], {
      queryParams: { type, client_id: clientId, lead_id: leadId },
    });
  }

  private async save(estimate: WorkingEstimate, type: SaveType): Promise<Saved | undefined> {
    await this.drafts.saveDraft();
    const id = this.temporaryIds.get(estimate) ?? newTemporaryId();
    this.temporaryIds.set(estimate, id);
    const payload = estimateForBackend(estimate, this.crew, id);
    const made = await this.creations.create(savePath(type), payload, {
      onRefused: (reply) => this.tellRefusal(reply),
    });
    if (made === 'failed') return undefined;
    await this.drafts.removeEstimateDrafts(estimate);
    if (!this.state.isOpen(estimate)) return undefined;
    if (made === 'waiting') return {};
    await this.store.setJson(NAVIGATION_INFO, navigationInfo(estimate, made));
    return savedBy(made);
  }

  /** True when the user has been told. */
  private tellRefusal(reply: unknown): boolean {
    this.alert.destroy();
    const { message, errors, lead_id } = isRecord(reply) ? reply : ({} as Record<string, unknown>);
    if (message === 'Estimate Already Exists') {
      void this.offerExisting(Number(lead_id));
      return true;
    }
    const texts = Array.isArray(errors) ? errors.map(String) : [];
    for (const text of texts) this.alert.error(text);
    if (!texts.length) this.alert.error(String(message || this.text('a.weCanNotProcess')));
    return true;
  }

  private async offerExisting(leadId: number): Promise<void> {
    const yes = { text: this.text('c.yes'), class: '_danger' };
    if (!(await this.alert.confirm(this.text('a.estimateAlreadyExists'), yes))) return;
    await this.router.navigate(['/estimator/client/project/estimate', leadId]);
  }

  private readonly crew = (id: number) => this.catalogue.crew(id);

  private text(key: string): string {
    return this.translate.instant(key);
  }
}

/** Neither declined nor an option that the client hasn't chosen. A bundle counts by its lines. */
const isBillable = ({ statusId, isOptional, optionalType, items }: ServiceModel): boolean =>
  statusId !== 1 &&
  !(isOptional && optionalType === 'unselected') &&
  (!items || items.some(isBillable));

const savedBy = ({ estimate_id, lead_id, invoice_id }: ChainReply): Saved => ({
  estimateId: estimate_id,
  leadId: lead_id,
  invoiceId: invoice_id,
});
