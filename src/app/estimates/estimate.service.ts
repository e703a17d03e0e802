import { computed, inject, Service } from '@angular/core';
import { Router } from '@angular/router';
import { merge } from 'rxjs';
import { ClientDocumentsStore } from '../clients/client-documents';
import { ClientService } from '../clients/client.service';
import {
  ProjectDecisions,
  type Seen,
} from '../clients/projects/decisions/project-decisions.service';
import { isTemporaryId } from '../core/records';
import type { ChangeOutcome } from '../offline/changes.service';
import { FormattedLeadDocuments } from '../offline/cache/document-stores';
import { ProjectCache } from '../offline/cache/project-cache.service';
import { RecordListService } from '../offline/lists/record-list.base';
import { isGone, isUnclear } from '../offline/ask.service';
import { ConfigService } from '../company/config.service';
import type { EntityFilters } from '../company/filters/filters.model';
import type { EstimateModel, RawEstimate } from '../company/models/estimate.model';
import { leadTexts } from '../company/models/searched-texts';
import type { ServiceModel } from '../company/models/service.model';
import { UserService } from '../signin/user.service';
import { UxService } from '../company/ux.service';
import { EstimateDrafts } from './drafts/estimate-drafts.service';
import { EstimateOpening } from './drafts/estimate-opening.service';
import { EditorNavigation } from './editor-navigation.service';
import { EstimateState } from './estimate-state.service';
import { AddOptions, EstimateLines } from './lines/estimate-lines.service';
import { EstimateCache } from './list/estimate-cache.service';
import { estimateListFilters, estimatePasses } from './list/estimate-filters';
import { EstimatePricing, TaxAddress } from './pricing/estimate-pricing.service';
import { EstimateSaving, Saved } from './saving/estimate-saving.service';
import type { LineOptions, LinePayload } from './saving/item-for-backend';
import { RestoredEstimates } from './saving/restored-estimates.service';
import type {
  EstimateTax,
  SaveType,
  StoredEstimate,
  WorkingEstimate,
} from './working-estimate.model';

/**
 * The company's estimates, and the one that is being edited. This is the service that screens use; each of its jobs has a
 * service of its own behind it (see the README).
 */
@Service()
export class EstimateService extends RecordListService<EstimateModel, 'estimate'> {
  private readonly state = inject(EstimateState);
  private readonly pricing = inject(EstimatePricing);
  private readonly lines = inject(EstimateLines);
  private readonly opening = inject(EstimateOpening);
  private readonly drafts = inject(EstimateDrafts);
  private readonly saving = inject(EstimateSaving);
  private readonly editor = inject(EditorNavigation);
  private readonly saved = inject(EstimateCache);
  private readonly restored = inject(RestoredEstimates);
  private readonly clients = inject(ClientService);
  private readonly config = inject(ConfigService);
  private readonly decisions = inject(ProjectDecisions);
  private readonly users = inject(UserService);
  private readonly ux = inject(UxService);
  private readonly router = inject(Router);
  private readonly projects = inject(ProjectCache);
  private readonly recentLeads = inject(FormattedLeadDocuments);
  private readonly recentClients = inject(ClientDocumentsStore);

  // ── the estimate that is being edited ──

  readonly estimate = this.state.estimate;
  readonly isEstimateInvoiced = this.state.isEstimateInvoiced;
  readonly showRestore = this.state.showRestore;
  readonly blockRestoreToggling = this.state.blockRestoreToggling;
  readonly schemeIsStoring = this.state.schemeIsStoring;
  readonly isMHRFocused = this.state.isMHRFocused;

  /** Whether the user sees prices: a company may have its crews add work to a job without showing them any. */
  readonly showsPrices = computed(
    () => this.users.role() !== 'fieldworker' || this.config.permissions().fwAdditionalWork !== 2,
  );

  /** Shows the estimate anew. Call it after each change of the estimate or its lines, because they change in place. */
  redraw(): void {
    this.state.redraw();
  }

  /** A value of the estimate for a template, read again after each `redraw()`. */
  live<T>(read: (estimate: WorkingEstimate | undefined) => T) {
    return this.state.live(read);
  }

  /** Closes the open estimate. What isn't saved of a new one stays as a draft. */
  close(): void {
    void this.drafts.flush();
    this.state.open(undefined);
  }

  // prices

  calculateItem(line: ServiceModel, isSaved = true, isFromRate = false): void {
    this.lines.calculateItem(line, isSaved, { isFromRate });
  }

  calculateTravelTime(line: ServiceModel): void {
    this.pricing.calculateTravelTime(line);
  }

  calculateEstimate(): void {
    this.pricing.calculateEstimate();
  }

  getLocalTax(address: TaxAddress): Promise<EstimateTax | undefined> {
    return this.pricing.getLocalTax(address);
  }

  updateDiscount(...change: Parameters<EstimatePricing['updateDiscount']>): Promise<boolean> {
    return this.pricing.updateDiscount(...change);
  }

  updateTax(...change: Parameters<EstimatePricing['updateTax']>): Promise<boolean> {
    return this.pricing.updateTax(...change);
  }

  // lines

  addService(item: Partial<ServiceModel>, options?: AddOptions): void {
    this.lines.addService(item, options);
  }

  copyItem(line: ServiceModel): void {
    this.lines.copyItem(line);
  }

  setBundleQuantity(bundle: ServiceModel, quantity: number): void {
    this.lines.setBundleQuantity(bundle, quantity);
  }

  removeItem(position: number): void {
    this.lines.removeItem(position);
  }

  getItemByPosition(position: number): ServiceModel | undefined {
    return this.lines.getItemByPosition(position);
  }

  openLine(line: ServiceModel): Promise<boolean> {
    return this.lines.openLine(line);
  }

  // drafts

  /** Opens an estimate for editing. See `EstimateOpening`. */
  getDraft(
    clientId: number,
    leadId: number,
    estimateId?: number,
    isJob?: boolean,
  ): Promise<WorkingEstimate | undefined> {
    return this.opening.getDraft(clientId, leadId, estimateId, isJob);
  }

  /**
   * Notes changed `fields`, by the server's names. Call it at each change, a keystroke too: the device keeps it at
   * once, and the server gets it after a pause. A late answer gives the `estimate` that it is for.
   */
  setDraftField(fields: Record<string, unknown>, estimate?: WorkingEstimate): Promise<void> {
    return this.drafts.setDraftField(fields, estimate);
  }

  /** Notes a changed line, as `setDraftField` does with fields. */
  setDraftItem(line: ServiceModel, estimate?: WorkingEstimate): void {
    this.drafts.setDraftItem(line, estimate);
  }

  /** Writes the open draft to the device, and ends when that is done. */
  saveDraft(): Promise<void> {
    return this.drafts.saveDraft();
  }

  /**
   * Sends the changes that still wait for their pause. True when the server's draft lacks nothing; undefined when the user
   * doesn't decide what counts of theirs and another device's changes.
   */
  async flushDraft(): Promise<boolean | undefined> {
    const estimate = this.estimate();
    if (estimate && (await this.opening.settleDraft(estimate)) === 'left') return undefined;
    return this.drafts.flush();
  }

  /** The drafts on this device that are the user's own, the latest first. */
  async estimateDrafts(): Promise<WorkingEstimate[]> {
    return (await this.drafts.all()).map(({ estimate }) => estimate);
  }

  /** Deletes a draft that the user doesn't want any more from the device, with its files. The server keeps its own. */
  deleteDraft(draft: WorkingEstimate): Promise<void> {
    return this.drafts.delete(draft);
  }

  // saving

  /**
   * Saves the estimate, and its work order or invoice. Undefined when it wasn't saved, as the user has been told;
   * without ids when the save waits on the device. The user may have left the estimate meanwhile. `onStored` is called
   * when the device has the save, before that leaves.
   */
  createEstimate(type: SaveType, onStored?: () => void): Promise<Saved | undefined> {
    return this.saving.createEstimate(type, onStored);
  }

  /** Converts a line to the server's format. */
  itemForBackend(line: ServiceModel, options?: LineOptions): LinePayload {
    return this.saving.itemForBackend(line, options);
  }

  /** Opens the editor for a lead. Where the client is known too, `navigateToEstimateCreating` is faster. */
  prepareEstimateToCreating(leadId: number, type: SaveType = 'estimate'): Promise<void> {
    return this.editor.openDraftOf(leadId, type);
  }

  navigateToEstimateCreating(leadId: number, clientId: number, type: SaveType = 'estimate') {
    return this.editor.open(leadId, clientId, type);
  }

  // ── the company's estimates ──

  readonly currentEstListTotal = this.list.total;
  readonly filters = this.listFilters;

  constructor() {
    super('estimates', 'estimate');
    const { core } = this;
    merge(core.on('sync'), core.on('online'), core.onComplete('config')).subscribe(
      () => void this.renewCached().catch(console.error),
    );
  }

  /** Reads estimates anew whose queued save the server has got, as it was merged with colleagues' changes. */
  private async renewCached(): Promise<void> {
    if (!this.online()) return;
    for (const id of await this.saved.outdatedIds()) {
      const estimate: StoredEstimate | undefined = await this.fetch(id);
      if (!estimate?.lead || estimate.temporaryId) continue;
      const { workorder, invoices = [] } = estimate;
      // a project without one takes it from the cached estimates
      await this.projects.change(estimate.lead._id, (project) =>
        project.estimate ? { ...project, estimate, workorder, invoices } : project,
      );
    }
  }

  /** Reads an estimate from the server; without an answer, or while a newer save is queued, from the cache. */
  async fetch(id: number | string): Promise<EstimateModel | undefined> {
    if (!id) return undefined;
    const serverId = isTemporaryId(id) && (await this.serverIdOf(id));
    if (serverId) return (await this.fetch(serverId)) ?? this.saved.get(id);
    if (isTemporaryId(id)) return this.saved.get(id);
    const newer = await this.saved.newerThanServer(Number(id));
    if (newer) return newer;
    const cached = async () => {
      const copy = await this.saved.get(id);
      return copy && this.restored.withWaitingSave(copy);
    };
    if (!this.online()) return cached();
    const before = await this.work.readToShow();
    const answer = await this.ask.get<RawEstimate>(`/estimates/fetch/${id}`);
    if (isUnclear(answer)) return cached();
    if (isGone(answer)) void this.saved.remove(Number(id));
    const estimate = this.ux.getFormattedEstimate(answer.data);
    if (answer.data) await this.saved.recognise(answer.data);
    // the network may be gone when the client signs
    if (estimate) void this.storeEstimates([estimate]);
    return estimate && this.restored.withWaitingSave(estimate, before);
  }

  /** Whether the server says that it has no such estimate, as when a colleague has deleted it. */
  async isGone(id: number): Promise<boolean> {
    const answer = await this.ask.get(`/estimates/fetch/${id}`);
    return isGone(answer) && !answer.isForbidden;
  }

  async storeEstimates(estimates: EstimateModel[]): Promise<void> {
    const changed = await this.saved.changedIds();
    await this.saved.put(
      estimates.filter(({ _id }) => !changed.has(_id)),
      ({ _id }) => _id,
    );
  }

  /** Deletes an estimate, given as the user has `seen` it, after asking them. True once the server has deleted it. */
  async delete(id: number, leadId: number, seen?: Seen): Promise<boolean> {
    const ask = () =>
      this.decisions.mayDelete('estimate', id, leadId, 'a.confirmDeletionEstimate', seen);
    const isDeleted = await this.deleteRecord('/estimates/delete', id, ask);
    if (isDeleted) this.clients.forgetDetails();
    return isDeleted;
  }

  /** Gives the estimate to another estimator, as `changeEstimator` of `LeadService` does with a lead. */
  changeEstimator(
    estimateId: number,
    estimatorId: number | null,
    seen?: number | null,
    onTaken?: (estimatorId: number | null) => void,
    isWanted?: () => boolean,
  ): Promise<ChangeOutcome> {
    const path = '/estimates/change_estimator';
    const bodyOf = (estimator_id: number | null) => ({ estimator_id, estimate_id: estimateId });
    const body = bodyOf(estimatorId);
    if (seen === undefined)
      return this.changes.send(path, body, undefined, undefined, { isWanted });
    return this.changes.update(path, {
      body,
      seen: bodyOf(seen),
      onTaken: (_, saved = body) => onTaken?.(saved.estimator_id as number | null),
      isWanted,
    });
  }

  async navigateToSign(id: number | string | undefined): Promise<void> {
    if (id) await this.router.navigate(['/estimator/estimate/sign', id]);
  }

  showPdf(estimate: { leadId: number; clientId: number }): Promise<void> {
    return this.config.showPdf(estimate);
  }

  protected request(filters: EntityFilters, page: number): [string, unknown] {
    return [`/estimates/get_with_filters/${page}`, { filters: estimateListFilters(filters) }];
  }

  protected async recordsOf(data: RawEstimate[]): Promise<EstimateModel[]> {
    await this.saved.recognise(...data);
    return data.map((raw) => this.ux.getFormattedEstimate(raw));
  }

  protected keep(estimates: EstimateModel[]): Promise<unknown> {
    const leads = estimates.flatMap(({ lead }) => lead ?? []);
    const clients = estimates.flatMap(({ client }) => client ?? []);
    return Promise.all([
      this.storeEstimates(estimates),
      this.recentLeads.mutateMany(leads.map((lead) => ({ ...lead, id: lead._id }))),
      this.recentClients.mutateMany(clients.map((client) => ({ ...client, id: client._id }))),
    ]);
  }

  protected cachedRecords(isWanted?: (id: number) => boolean): Promise<EstimateModel[]> {
    return this.saved.all(isWanted);
  }

  protected async dropCached(ids: number[]): Promise<unknown> {
    const settled = await this.settledIds();
    // what the server has taken stays, under the server's id
    const gone = ids.filter((id) => !settled.get(id));
    return Promise.all([this.saved.remove(...gone), this.drafts.removeSaved(ids)]);
  }

  protected readonly passes = estimatePasses;

  protected texts({ no, client, lead }: EstimateModel) {
    return [no, ...leadTexts(lead, client)];
  }

  // Part of the service's interface, not used by the app's screens.

  readonly gettingDraft = this.state.gettingDraft;
  readonly estimates = this.list.rows.asReadonly();

  /** Removes the draft of a lead from the device, but not its files; the server keeps its own. */
  removeEstimateDrafts(draft: Pick<WorkingEstimate, 'leadId'>): Promise<void> {
    return this.drafts.removeEstimateDrafts(draft);
  }
}
