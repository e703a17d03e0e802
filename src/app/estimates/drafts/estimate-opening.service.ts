import { effect, inject, Service } from '@angular/core';
import { ClientService } from '../../clients/client.service';
import { areIdsEqual, isTemporaryId } from '../../core/records';
import { LeadService } from '../../leads/lead.service';
import { ImageBackupService } from '../../offline/files/image-backup.service';
import { SyncService } from '../../offline/sync.service';
import { AskService, isUnanswered } from '../../signin/ask.service';
import { ServiceCatalogService } from '../../signin/catalogue/service-catalog.service';
import { ConfigService } from '../../signin/config.service';
import type { RawEstimateDraft } from '../../signin/models/estimate-draft.model';
import type { RawEstimate } from '../../signin/models/estimate.model';
import type { LeadModel } from '../../signin/models/lead.model';
import { fullAddress } from '../../signin/models/server-image';
import { UxService } from '../../signin/ux.service';
import { EstimateState } from '../estimate-state.service';
import { allLines } from '../lines/line-order';
import { EstimateCopies } from '../list/estimate-copies.service';
import { EstimatePricing } from '../pricing/estimate-pricing.service';
import { schemeHold } from '../scheme/scheme-state';
import type { SchemeState, StoredEstimate, WorkingEstimate } from '../working-estimate.model';
import { forgetSent, isSent } from './draft';
import { DraftSender } from './draft-sender.service';
import { EstimateDraftDocuments } from './estimate-draft-documents.service';
import { EstimateDrafts } from './estimate-drafts.service';
import { takeFromServer } from './merge-drafts';
import {
  blankEstimate,
  CompanyDefaults,
  completeEstimate,
  SavedEstimate,
  savedEstimate,
  storedEstimate,
  withoutClient,
} from './opened-estimate';

/** Opens estimates for editing: new ones, drafts and saved ones. */
@Service()
export class EstimateOpening {
  private readonly state = inject(EstimateState);
  private readonly pricing = inject(EstimatePricing);
  private readonly drafts = inject(EstimateDrafts);
  private readonly documents = inject(EstimateDraftDocuments);
  private readonly sender = inject(DraftSender);
  private readonly saved = inject(EstimateCopies);
  private readonly leads = inject(LeadService);
  private readonly clients = inject(ClientService);
  private readonly config = inject(ConfigService);
  private readonly catalogue = inject(ServiceCatalogService);
  private readonly images = inject(ImageBackupService);
  private readonly ask = inject(AskService);
  private readonly sync = inject(SyncService);
  private readonly ux = inject(UxService);

  constructor() {
    effect((onCleanup) => {
      if (this.state.gettingDraft() && !this.state.estimate()) onCleanup(this.config.addSpinner());
    });
  }

  private latest: Promise<unknown> = Promise.resolve();

  /** Ends when the estimate that was opened last has all that the server knew of it, or can't get it. */
  settled(): Promise<unknown> {
    return this.latest;
  }

  /**
   * A draft that the device has is open at once, and the promise ends when the server's changes are in it too. Nothing when the
   * lead or the client can't be found; fails when the estimate can't be had. If another one was opened meanwhile, or this one
   * was left, it isn't opened.
   */
  getDraft(
    clientId: number,
    leadId: number,
    estimateId?: number,
  ): Promise<WorkingEstimate | undefined> {
    const opening = this.open(clientId, leadId, estimateId);
    this.latest = opening.catch(() => undefined);
    return opening;
  }

  private async open(
    clientId: number,
    leadId: number,
    estimateId?: number,
  ): Promise<WorkingEstimate | undefined> {
    const isWanted = this.state.startOpening();
    try {
      const estimate = estimateId
        ? await this.readSaved(clientId, leadId, estimateId)
        : await this.readDraft(clientId, leadId, isWanted);
      if (!estimate || !isWanted()) return estimate;
      if (!this.state.isOpen(estimate)) this.state.open(estimate);
      await this.setDraftScheme(estimate);
      this.pricing.calculateEstimate();
      void this.pricing.getTravelTime(estimate);
      void this.priceLines(estimate);
      return estimate;
    } finally {
      if (isWanted()) this.state.gettingDraft.set(false);
    }
  }

  private async readDraft(
    clientId: number,
    givenLeadId: number,
    isWanted: () => boolean,
  ): Promise<WorkingEstimate | undefined> {
    const leadId = await this.documents.currentId(givenLeadId);
    const known = await this.drafts.find(leadId);
    if (known && isWanted()) this.state.open(known.estimate);
    const contact = known?.estimate.lead.projectContactId;

    const ids = known ?? { estimate: { clientId, leadId } };
    // what the user changes meanwhile is sent after this: the server's draft that is read here lacks it, and would undo it
    return this.sender.inTurn(ids, async () => {
      const [{ lead, client }, answer] = await Promise.all([
        this.readProject(clientId, leadId),
        this.sender.read(ids),
      ]);
      if (!known && answer.failure && !isUnanswered(answer)) {
        throw new Error(answer.message ?? 'The draft cannot be read');
      }
      if (!known && !(lead && client)) return undefined;
      // a colleague may have made it, or the app has ended before it removed the draft of a saved estimate
      const saved = lead && (!known || isSent(known)) && (await this.estimateOf(clientId, lead));
      if (saved) {
        if (known) await this.drafts.removeEstimateDrafts(known.estimate);
        return this.readSaved(clientId, leadId, saved);
      }
      // another tab may have begun one meanwhile
      const found = await this.drafts.find(leadId);
      // the user has left it and deleted it: a late answer doesn't bring it back
      if (known && !found && !isWanted()) return known.estimate;
      const draft = found ?? this.drafts.begin(blankEstimate(client!, lead!, this.company()));
      const { estimate } = draft;
      if (known && lead && client) {
        const { projectContact, projectContactId } = estimate.lead;
        Object.assign(estimate, { client, lead: withoutClient(lead) });
        // the user has chosen another one meanwhile
        if (projectContactId !== contact) {
          Object.assign(estimate.lead, { projectContact, projectContactId });
        }
      }

      const raw = answer.data;
      if (raw) {
        const server = this.ux.getFormattedEstimateDraft({ draft: raw });
        takeFromServer(draft, server as Partial<WorkingEstimate>, { ...raw });
      } else if (!answer.failure) {
        forgetSent(draft);
      }
      completeEstimate(estimate, this.company());
      if (known || raw) void this.drafts.keep(draft);
      return estimate;
    });
  }

  /** Of a client who was never looked at, the device has only what came with the lead. */
  private async readProject(clientId: number, leadId: number) {
    const [lead, client] = await Promise.all([
      this.leads.fetch(leadId),
      this.clients.fetch(clientId),
    ]);
    return { lead, client: client ?? lead?.client };
  }

  /** A drawing on the property scheme that the server doesn't have yet. */
  private async setDraftScheme(estimate: WorkingEstimate): Promise<void> {
    const { leadId } = estimate;
    const held = await this.images.getUniversal<SchemeState>(schemeHold(leadId)).catch(() => null);
    if (!this.state.isOpen(estimate)) return;
    if (held) estimate.scheme = held;
    estimate.scheme.result = fullAddress(estimate.scheme.result, this.config.url());
    this.state.showRestore.set(!!held && !this.state.blockRestoreToggling());
    this.state.redraw();
  }

  private async readSaved(
    clientId: number,
    leadId: number,
    id: number,
  ): Promise<WorkingEstimate | undefined> {
    const { lead, client } = await this.readProject(clientId, leadId);
    if (!lead || !client) return undefined;
    const waiting = await this.waitingCopy(clientId, leadId);
    const saved =
      waiting?._id === id ? storedEstimate(waiting) : await this.savedOrStored(id, lead);
    const estimate = savedEstimate(saved, client, lead, this.company());
    completeEstimate(estimate, this.company());
    return estimate;
  }

  /** The estimate that a lead has: one whose save waits on this device, or the server's. */
  private async estimateOf(clientId: number, lead: LeadModel): Promise<number | undefined> {
    const leadId = lead._id || lead.tmp_lead_id!;
    const known = (await this.waitingCopy(clientId, leadId))?._id ?? lead.estimate?._id;
    if (known || this.config.online()) return known;
    return (await this.saved.all()).find((copy) => areIdsEqual(copy.lead?._id, lead._id))?._id;
  }

  /** With network too a save may wait, or be refused: then the device knows more than the server. */
  private async waitingCopy(clientId: number, leadId: number): Promise<StoredEstimate | undefined> {
    const save = await this.sync.waitingSave(clientId, leadId);
    const id = Number(save?.estimate_id || save?.tmpEstId);
    const copy: StoredEstimate | undefined = id ? await this.saved.get(id) : undefined;
    return copy?.temporaryId === Number(save?.tmpEstId) ? copy : undefined;
  }

  private async savedOrStored(id: number, { estimate }: LeadModel): Promise<SavedEstimate> {
    // it was made without network, and the server may have it by now
    const serverId = isTemporaryId(id) ? estimate?._id : id;
    const newer = serverId && (await this.saved.newerThanServer(serverId));
    if (newer) return storedEstimate(newer);
    if (serverId && this.config.online()) {
      const answer = await this.ask.get<RawEstimate>(`/estimates/fetch/${serverId}`);
      if (answer.data) return this.fromServer(answer.data, answer.reply);
      if (!isUnanswered(answer)) throw new Error(answer.message ?? 'The estimate cannot be read');
    }
    const copy = (await this.saved.get(id)) ?? (serverId && (await this.saved.get(serverId)));
    if (!copy) throw new Error('The device has no copy of the estimate');
    return storedEstimate(copy);
  }

  private fromServer(raw: RawEstimate, reply: unknown): SavedEstimate {
    const draft = raw as RawEstimateDraft;
    const estimate = this.ux.getFormattedEstimateDraft({
      ...{ draft, setFiles: true, useLeadContact: true },
    });
    const { IsTaxRecomendationWarning: local } = reply as {
      IsTaxRecomendationWarning?: { name: string; value: number } | null;
    };
    const { name, value } = estimate.tax ?? {};
    return {
      ...estimate,
      taxByLocation: !!local && local.name === name && Number(local.value) === value,
      calculation: this.ux.getFormattedEstimate(raw).calculation,
    };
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
