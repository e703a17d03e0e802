import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import type { ChainReply } from '../../../../server/leads/records';
import { ClientService } from '../../clients/client.service';
import { WaitingFinish } from '../../clients/projects/decisions/waiting-finish.service';
import { READING_TIME } from '../../core/alert/alert.model';
import { AlertService } from '../../core/alert/alert.service';
import { isRecord, isTemporaryId, newTemporaryId } from '../../core/records';
import { questionAbout } from '../../core/text';
import { holdRestartWhile } from '../../core/unsaved';
import { CreationsService } from '../../offline/creations.service';
import { Payload, savePath, saveTypeOf, snapshot } from '../../offline/queue/offline-request';
import { SyncService } from '../../offline/sync.service';
import { ServiceCatalogService } from '../../company/catalogue/service-catalog.service';
import { ConfigService } from '../../company/config.service';
import type { ServiceModel } from '../../company/models/service.model';
import { PlannedJobs } from '../../workorders/planned-jobs.service';
import { DraftJoining } from '../drafts/draft-joining.service';
import { EstimateChanges } from '../drafts/estimate-changes.service';
import { EstimateDrafts } from '../drafts/estimate-drafts.service';
import { EstimateOpening } from '../drafts/estimate-opening.service';
import { EditorNavigation } from '../editor-navigation.service';
import { EstimateState } from '../estimate-state.service';
import { declinedIn, takesBack, TAX } from '../merging/estimate-shape';
import { schemeSeen } from '../scheme/scheme-state';
import { audienceOf, goesToOthers, recipientsOf } from '../recipients';
import type { SaveType, WorkingEstimate } from '../working-estimate.model';
import { estimateForBackend, isKnown, tagNames } from './estimate-payload';
import { itemForBackend, LineOptions, LinePayload } from './item-for-backend';
import { GoneEstimates } from './gone-estimates.service';
import { LastSaveService } from './last-save.service';
import { navigationInfo, waitingInfo } from './navigation-info';
import { countedLines, isDeclined } from './saved-sums';
import { WaitingEstimates } from './waiting-estimates.service';

/** Ids of the records that a save has made on the server. A save that waits on the device gives none. */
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
  private readonly joining = inject(DraftJoining);
  private readonly opening = inject(EstimateOpening);
  private readonly changes = inject(EstimateChanges);
  private readonly gone = inject(GoneEstimates);
  private readonly creations = inject(CreationsService);
  private readonly sync = inject(SyncService);
  private readonly waiting = inject(WaitingEstimates);
  private readonly finishes = inject(WaitingFinish);
  private readonly clients = inject(ClientService);
  private readonly catalogue = inject(ServiceCatalogService);
  private readonly config = inject(ConfigService);
  private readonly lastSave = inject(LastSaveService);
  private readonly planned = inject(PlannedJobs);
  private readonly alert = inject(AlertService);
  private readonly translate = inject(TranslateService);
  private readonly editor = inject(EditorNavigation);

  private isSaving = false;

  constructor() {
    // the user may put the phone away before the device has the save
    holdRestartWhile(() => this.isSaving);
  }

  /**
   * Saves the estimate, and its work order or invoice. Undefined when it wasn't saved, of which the user has been told,
   * or when another save is under way. `onStored` is called when the device has the save, before that leaves.
   */
  async createEstimate(type: SaveType, onStored?: () => void): Promise<Saved | undefined> {
    const estimate = this.state.estimate();
    if (!estimate || this.isSaving) return undefined;
    if (type === 'invoice' && !countedLines(estimate.items).length) {
      this.alert.error(NOTHING_TO_INVOICE);
      return undefined;
    }
    this.isSaving = true;
    this.alert.destroy();
    this.config.modalSpinner.set(true);
    const shown = audienceOf(estimate);
    this.changes.claimMessages(estimate);
    try {
      // a late answer would begin another draft of what is saved by then
      await this.opening.settled();
      if (!(await this.gone.renewIfGone(estimate, type))) return undefined;
      // nobody saves a total that they haven't seen, or sends it to somebody whom they haven't chosen
      const joined = await this.opening.settleDraft(estimate);
      const isRedirected = joined !== 'left' && goesToOthers(estimate, shown);
      const news = [
        ...(joined === 'joined' ? [this.text('a.draftJoined')] : []),
        ...(isRedirected
          ? [`${this.text('a.recipientChanged')} ${recipientsOf(estimate).join(', ')}`]
          : []),
      ];
      if (news.length) {
        const text = questionAbout(news.join('\n'), estimate.client.name);
        this.alert.info({ text, timeout: READING_TIME, unique: 'drafted' });
      }
      const saved =
        joined === 'same' && !isRedirected
          ? await this.changes.whileSaving(estimate, () => this.save(estimate, type, onStored))
          : undefined;
      if (saved) void this.changes.forget(estimate);
      else void this.drafts.flush();
      return saved;
    } finally {
      this.isSaving = false;
      this.config.modalSpinner.set(false);
    }
  }

  /** Converts a line to the server's format. */
  itemForBackend(line: ServiceModel, options?: LineOptions): LinePayload {
    const estimate = this.state.estimate()!;
    const { clientId, leadId } = estimate;
    const context = { clientId, leadId, isKnown: isKnown(estimate), crew: this.crew };
    return itemForBackend(line, context, options);
  }

  private async save(
    estimate: WorkingEstimate,
    wanted: SaveType,
    onStored?: () => void,
  ): Promise<Saved | undefined> {
    // the id is kept with the draft, so that the server knows a retry, whatever ends this save
    estimate.temporaryId ??= await this.newTemporaryId(estimate);
    await this.drafts.saveDraft();
    const payload = estimateForBackend(estimate, this.crew);
    const shown = this.changes.shownSave(estimate);
    // the server may have one that has left, whatever it has said to a repeat
    const waiting = await this.sync
      .waitingSave(estimate.clientId, estimate.leadId)
      .catch(() => 'unknown' as const);
    const isUnknown = waiting === 'unknown';
    // a save with another mark was made in another tab
    const corrected =
      !isUnknown && [undefined, waiting?.note.mark].includes(shown) ? waiting : undefined;
    const isQueued = isUnknown || (!!corrected && !corrected.note.isTried);
    // a work order or an invoice that waits to be made gets the corrected lines, and isn't made of the former ones
    const type = wanted === 'estimate' && corrected ? saveTypeOf(corrected.path) : wanted;
    const drawing = schemeSeen(estimate.scheme);
    const versions = this.changes.seenOf(estimate, isQueued);
    const invoicing = await this.finishes.isInvoiceWaiting(estimate.workorder?._id);
    const tax = taxAssumed(estimate, payload);
    const beside = { ...drawing, ...(invoicing && { invoicing }), ...tax };
    // the user may have chosen a tax since an earlier save that still waits
    const known = versions.map(({ is_tax_assumed, ...version }) => ({ ...version, ...beside }));
    const first = { ...leadSeen(estimate, payload), ...drawing, ...tax };
    const seen = known.length ? known : Object.keys(first).length ? [first] : undefined;
    // another device may go on with the draft while the save waits
    const progress =
      this.joining.savedDrafts.get(estimate) ?? (await this.drafts.find(estimate.leadId))?.progress;
    const drafted = !isKnown(estimate) && progress ? { drafted: snapshot(progress) } : undefined;
    const seenInQueue = drafted
      ? (seen ?? [{}]).map((version) => ({ ...version, ...drafted }))
      : seen;
    // crews can be planned only for an estimate that the server has
    const added = isKnown(estimate) ? newLines(estimate, versions) : [];
    const made = await this.creations.create(savePath(type), payload, {
      queue: () => this.queue(estimate, payload, type, seenInQueue, shown),
      seen,
      onStored: () => {
        onStored?.();
        this.changes.handOver(estimate);
        this.gone.discardReplaced(estimate);
      },
      onRefused: (reply) => this.tellRefusal(reply, estimate, type),
    });
    if (made === 'failed') return undefined;

    const isWaiting = made === 'waiting';
    // the network may go before the device has the server's
    await this.waiting.put(estimate, isWaiting || !isKnown(estimate) ? type : 'estimate');
    const info = isWaiting ? waitingInfo(estimate, type) : navigationInfo(estimate, made);
    // from now on nothing of it goes to a draft
    estimate._id ??= info.estimate_id;
    this.clients.forgetDetails();
    await this.drafts.removeEstimateDrafts(estimate);
    if (this.state.isOpen(estimate)) await this.lastSave.keep(info);
    if (isWaiting) return {};
    if (made.workorder_id) {
      void this.planned.tellMissing(made.workorder_id, added);
      if (takesBack(payload, versions)) void this.planned.tellNeedless(made.workorder_id);
    }
    return savedBy(made);
  }

  /** The id that all records of a save bear on the device. A save that replaces a waiting one keeps its id. */
  private async newTemporaryId({ _id, clientId, leadId }: WorkingEstimate): Promise<number> {
    if (isTemporaryId(_id)) return _id!;
    const waiting = await this.sync.waitingSave(clientId, leadId);
    return Number(waiting?.body.tmpEstId) || newTemporaryId();
  }

  private async queue(
    estimate: WorkingEstimate,
    payload: Payload,
    type: SaveType,
    seen?: Payload[],
    shown?: string,
  ) {
    const { leadId, temporaryId } = estimate;
    const saved = await this.sync.processEstimateDraftSAveToSync(
      { ...payload, tmp_client: true },
      { _id: estimate._id ?? temporaryId!, lead: { tmp_lead_id: leadId } },
      type,
      savePath(type),
      leadId,
      seen,
      shown,
    );
    return !!saved;
  }

  /** Tells the user why the server has refused the save. True when they have been told. */
  private tellRefusal(reply: unknown, estimate: WorkingEstimate, type: SaveType): boolean {
    this.alert.destroy();
    const { message, errors } = isRecord(reply) ? reply : ({} as Record<string, unknown>);
    if (message === 'Estimate Already Exists') {
      estimate.isRefused = true;
      void this.drafts.saveDraft();
      void this.offerExisting(estimate, type);
      return true;
    }
    // a single alert leaves a phone's user room to correct the lines
    const found = Array.isArray(errors) ? errors.join('\n') : '';
    if (!found) this.gone.noteRefusal(estimate);
    const text = found || String(message || this.text('a.weCanNotProcess'));
    this.alert.error({ text, timeout: READING_TIME });
    return true;
  }

  /** Offers to open the estimate that the lead has already. It opens with the lines that the user wanted to save. */
  private async offerExisting(estimate: WorkingEstimate, type: SaveType): Promise<void> {
    // it comes after a wait, and who misses it would take the estimate for saved
    const question = this.text('a.estimateAlreadyExists');
    if (!(await this.alert.confirm(question, { class: '_danger' }, undefined, READING_TIME)))
      return;
    const { clientId, leadId } = estimate;
    const saved = await this.opening.getDraft(clientId, leadId).catch(console.error);
    if (saved?._id) await this.editor.show(saved, type);
    else this.alert.error(this.text('a.somethingWrong'));
  }

  private readonly crew = (id: number) => this.catalogue.crew(id);

  private text(key: string): string {
    return this.translate.instant(key);
  }
}

/** The lines that the client wants only since this save: new ones, and those that they had declined or not chosen. */
function newLines({ items }: WorkingEstimate, seen: Payload[]): ServiceModel[] {
  const declined = declinedIn(seen);
  return items.filter((line) => !isDeclined(line) && (!line._id || declined.includes(line._id)));
}

const savedBy = ({ estimate_id, lead_id, invoice_id }: ChainReply): Saved => ({
  estimateId: estimate_id,
  leadId: lead_id,
  invoiceId: invoice_id,
});

/** The tax that a save has in place of the local one: as the user hasn't chosen it, it gives way to that. */
const taxAssumed = ({ tax }: WorkingEstimate, payload: Payload): Payload | undefined =>
  tax.isAssumed
    ? { is_tax_assumed: true, ...Object.fromEntries(TAX.map((name) => [name, payload[name]])) }
    : undefined;

/**
 * The lead's status, tags and contact as the first save of its estimate found them; of a lead that waits to be made only its tags.
 * A contact that the user chooses is saved at once, so it is none of the save's changes. Nothing when the server has the estimate.
 */
const leadSeen = (estimate: WorkingEstimate, { lead_contact_id }: Payload): Payload | undefined =>
  isKnown(estimate)
    ? undefined
    : {
        lead_tags: tagNames(estimate.lead),
        ...(!isTemporaryId(estimate.leadId) && {
          ...{ lead_contact_id, lead_status: estimate.lead.statusId },
        }),
      };
