import { inject, Service } from '@angular/core';
import type { MediaFile } from '../../core/media-file';
import { deepClone, isTemporaryId } from '../../core/records';
import { instantIn } from '../../core/zones';
import { mergeThree } from '../../offline/merge/three-way';
import { Payload, snapshot } from '../../offline/queue/offline-request';
import { serverPathOf } from '../../offline/queue/save-body';
import { SyncService } from '../../offline/sync.service';
import { AskService, isGone, isUnclear } from '../../offline/ask.service';
import { ServiceCatalogService } from '../../company/catalogue/service-catalog.service';
import { ConfigService } from '../../company/config.service';
import { toArray } from '../../company/models/raw';
import type { ClientModel } from '../../company/models/client.model';
import type { RawEstimateDraft } from '../../company/models/estimate-draft.model';
import type { RawEstimate } from '../../company/models/estimate.model';
import type { LeadModel } from '../../company/models/lead.model';
import type { ServiceModel } from '../../company/models/service.model';
import { UxService } from '../../company/ux.service';
import { WaitingWorkService } from '../../offline/queue/waiting-work.service';
import { allLines } from '../lines/line-order';
import { waitingStatuses, withWaitingStatuses } from '../lines/waiting-statuses';
import { EstimateCache } from '../list/estimate-cache.service';
import {
  closeSave,
  estimateShape,
  fixedTerms,
  openSave,
  withSavedCosts,
} from '../merging/estimate-shape';
import { EstimatePricing } from '../pricing/estimate-pricing.service';
import { estimateForBackend } from '../saving/estimate-payload';
import { answerOf } from '../saving/client-answer';
import { bringsDrawing } from '../scheme/scheme-state';
import type { StoredEstimate, WorkingEstimate } from '../working-estimate.model';
import { isUnheard, keysOf, type Progress, sharedBefore } from './draft';
import { savedFieldsOf, SHARED_FIELDS } from './draft-fields';
import type { KeptChanges } from './estimate-changes.service';
import {
  blankEstimate,
  CompanyDefaults,
  completeEstimate,
  SavedEstimate,
  savedEstimate,
  storedEstimate,
  withChanges,
} from './opened-estimate';

/** A saved estimate that was read for the editor, and what the user knew of it. */
export interface Opened {
  saved: SavedEstimate;
  /** The estimate without the user's changes that were never sent; undefined when there are none. */
  before?: SavedEstimate;
  /**
   * What the server may have had when the user began, each version as the body of a save. Undefined if that is what has
   * been opened; null when nobody knows.
   */
  seen?: Payload[] | null;
  /** The versions that the user knew when they made changes that were never sent, as in `KeptChanges.seen`. */
  versions?: Payload[];
}

/** Reads saved estimates for the editor, from the server or from the device. */
@Service()
export class SavedEstimates {
  private readonly catalogue = inject(ServiceCatalogService);
  private readonly cache = inject(EstimateCache);
  private readonly config = inject(ConfigService);
  private readonly sync = inject(SyncService);
  private readonly ask = inject(AskService);
  private readonly pricing = inject(EstimatePricing);
  private readonly ux = inject(UxService);
  private readonly work = inject(WaitingWorkService);

  /** Id of the estimate that a lead has: one whose save waits on this device, or the server's. */
  async idFor(clientId: number, lead: LeadModel): Promise<number | undefined> {
    const leadId = lead._id || lead.tmp_lead_id!;
    const saved = lead.estimate?._id;
    if (saved && (await this.refusedNew(clientId, leadId))) return saved;
    const known = (await this.waiting(clientId, leadId))?._id ?? saved;
    if (known) return known;
    const copy = await this.cache.idForLead(lead._id);
    if (!copy || !this.config.online() || isTemporaryId(copy)) return copy;
    // The lead is the server's, and its estimate is gone; or the server hasn't answered, and the cached lead is old.
    const answer = await this.ask.get(`/estimates/fetch/${copy}`);
    if (isGone(answer)) await this.cache.remove(copy);
    return answer.data || isUnclear(answer) ? copy : undefined;
  }

  /** The user's new estimate that the server has refused: a colleague may have saved one for the same lead. */
  async refusedNew(clientId: number, leadId: number): Promise<SavedEstimate | undefined> {
    const save = await this.sync.waitingSave(clientId, leadId);
    const isRefused = save?.note.refusal !== undefined && !save.body.estimate_id;
    return isRefused ? this.waiting(clientId, leadId) : undefined;
  }

  /** Mark of the queued save of a lead's estimate; "" when none is queued. */
  async waitingMark(clientId: number, leadId: number): Promise<string> {
    return (await this.sync.waitingSave(clientId, leadId))?.note.mark ?? '';
  }

  /** The draft of a new estimate as it was when that was saved without network. */
  async waitingDraft(clientId: number, leadId: number): Promise<Progress | undefined> {
    const save = await this.sync.waitingSave(clientId, leadId);
    return save?.note.seen?.find(({ drafted }) => drafted)?.drafted as Progress | undefined;
  }

  /** Reads a saved estimate, and fails if nobody has it. `changes`: the user's that were never sent. */
  async read(
    id: number,
    clientId: number,
    leadId: number,
    lead: LeadModel,
    changes?: KeptChanges,
  ): Promise<Opened> {
    if (!changes) return this.readNow(id, clientId, leadId, lead);
    const { save, seen } = changes;
    const queued = await this.sync.waitingSave(clientId, leadId);
    // the user has made these changes on top of a save that the server doesn't have yet
    const isComing = !!queued && queued.note.refusal === undefined;
    const renewed =
      !isTemporaryId(id) && !isComing && (await this.renewed({ ...save, estimate_id: id }, seen));
    if (renewed) return renewed;
    const now = await this.readNow(id, clientId, leadId, lead);
    return {
      saved: withChanges(now.saved, this.fromSave(save)),
      before: now.saved,
      seen: now.seen === undefined ? seen : now.seen,
      versions: seen,
    };
  }

  /**
   * Reads a saved estimate with the user's changes of the lines that it shares with their draft: another device has saved
   * the same draft. New lines aren't in it yet. Undefined if the two share no line, or without an answer.
   */
  async readDrafted(
    id: number,
    draft: WorkingEstimate,
    progress: Progress = { fields: {}, lines: {}, removed: [] },
  ): Promise<Opened | undefined> {
    const { seen: known = {}, fields, lines, parted, partedAt = Infinity } = progress;
    const blank = blankEstimate(draft.client, draft.lead, this.company());
    // a copy, as reading a save marks its files as those of the saved estimate
    const [save, begun] = [draft, blank].map((it) => this.snapshotOf(it));
    // Two devices had the same draft, and each has changed it on its own since. If nobody knows what a line was before that,
    // nothing is given for it: the next save asks where the two differ.
    const linesOf = (items: ServiceModel[]): Payload[] =>
      items.map(({ tempId, items }) => ({
        tempId,
        ...(items && { bundles_services: linesOf(items) }),
      }));
    const knownOf = (key: string): unknown => {
      const [version, ...others] = ((parted ?? known)[key] ?? []).filter(Boolean);
      return others.length ? undefined : version;
    };
    // a line that was removed here, and that the other device has saved
    const removed = Object.keys(lines).filter((id) => lines[Number(id)].isRemoved && knownOf(id));
    const rows = [
      ...linesOf(draft.items),
      ...removed.map((id): Payload => ({ tempId: Number(id) })),
    ];
    const isDrawnHere = bringsDrawing(save) || (fields['presave_scheme']?.time ?? 0) > partedAt;
    // The other device may not have heard of this one's last changes when it saved: what the user has typed here then never
    // gives way without a question. That is what the second version is for, which lacks it.
    const versionOf = (isWithoutTyped: boolean, savedAt: number): Payload => {
      const shared = sharedBefore({ estimate: draft, progress }, savedAt);
      const isLeftOut = ({ tempId }: Payload) =>
        isWithoutTyped && parted && !shared.has(tempId) && lines[Number(tempId)]?.time !== 0;
      const names = SHARED_FIELDS.filter(
        (name) => !(isWithoutTyped && isUnheard(progress, name, savedAt)),
      );
      const knownFields = names.map((name) => [name, (parted ?? known)[name]?.[0]]);
      return {
        ...begun,
        // the other device had the drawing too, unless it was made here without network or later
        ...(!isDrawnHere && { presave_scheme: save.presave_scheme }),
        ...savedFieldsOf(Object.fromEntries(knownFields)),
        estimates_service: rows.map((line) =>
          isLeftOut(line) ? line : ((knownOf(String(line.tempId)) as Payload) ?? line),
        ),
      };
    };
    const opened = await this.renewed({ ...save, estimate_id: id }, (created) =>
      [false, true].map((isWithoutTyped) => versionOf(isWithoutTyped, this.instantOf(created))),
    );
    const ids = new Set(rows.map(({ tempId }) => tempId));
    if (!opened?.before?.items?.some(({ tempId }) => tempId && ids.has(tempId))) return undefined;
    const items = opened.saved.items?.filter(({ _id }) => _id) ?? [];
    const { dateCreated, items: before } = opened.before;
    const shared = sharedBefore({ estimate: draft, progress }, this.instantOf(dateCreated));
    const there = new Set(allLines(before).flatMap(({ files }) => files.flatMap(keysOf)));
    // a photo that the other device had, and that its estimate lacks, was deleted there
    const isLeft = ({ filepath }: MediaFile) =>
      there.has(serverPathOf(filepath)) || !shared.has(serverPathOf(filepath));
    for (const line of allLines(items)) line.files = line.files.filter(isLeft);
    return { ...opened, saved: { ...opened.saved, items } };
  }

  private async readNow(
    id: number,
    clientId: number,
    leadId: number,
    lead: LeadModel,
  ): Promise<Opened> {
    const save = await this.sync.waitingSave(clientId, leadId);
    if (save?.note.refusal !== undefined && save.note.seen && save.body.estimate_id) {
      const renewed = await this.renewed(save.body, save.note.seen);
      // without `before`, as these changes aren't unsaved: they wait in the queue
      if (renewed) return { saved: renewed.saved, seen: renewed.seen };
    }
    const seen = save?.body.estimate_id ? (save.note.seen ?? null) : undefined;
    const waiting = await this.waiting(clientId, leadId);
    if (waiting?._id === id) {
      // The server has had no version of a new estimate, and another device may have saved one from the same draft. So what counts
      // as seen is what the first save knew, and not that save itself.
      return { saved: waiting, seen: seen === undefined ? save?.note.seen : seen };
    }
    const before = await this.work.readToShow();
    const saved = await this.readSaved(id, lead);
    const statuses = waitingStatuses(await this.work.readToShow(before), save?.note.at);
    // the queued save has left meanwhile, and this answer may not have it yet
    if (save && !(await this.sync.waitingSave(clientId, leadId)))
      return this.readNow(id, clientId, leadId, lead);
    // A second save that was made before the first one had an answer doesn't name the server's id.
    const isChanged = !!save && (await this.cache.changedIds()).has(Number(saved._id));
    // the user's own statuses of lines that wait would pass for a colleague's once the server has them
    const withStatuses = (estimate: SavedEstimate): SavedEstimate => {
      const items = estimate.items && withWaitingStatuses(estimate.items, statuses);
      return items === estimate.items ? estimate : { ...estimate, items };
    };
    if (!isChanged) return { saved: withStatuses(saved) };
    // the cached record may be that of this save, and then has all its changes
    const isCopy = (saved as WorkingEstimate).temporaryId === Number(save.body.tmpEstId);
    const now = isCopy ? saved : withChanges(saved, this.fromSave(save.body));
    const shown = withStatuses(now);
    // these statuses leave after the queued save, and before the next one
    if (shown !== now) return { saved: shown };
    const earlier = save.note.seen?.filter((version) => version.estimates_service) ?? [];
    // without other versions, the server may have this save itself, as the first one of the estimate
    return { saved: now, seen: seen ?? (earlier.length ? earlier : [save.body]) };
  }

  /**
   * Merges the user's earlier changes with what the server has now. Where a colleague has changed the same, the user's
   * value shows, and the next save asks. `versions`: the estimate as the user knew it. Undefined without an answer.
   */
  private async renewed(
    save: Payload,
    known: Payload[] | ((created: unknown) => Payload[]),
  ): Promise<Opened | undefined> {
    const answer = await this.ask.get<RawEstimate>(`/estimates/fetch/${save.estimate_id}`);
    if (!answer.data) return undefined;
    const versions = known instanceof Function ? known(answer.data.date_created) : known;
    const now = await this.bodyOf(answer.data, answer.reply);
    const all = { seen: versions, mine: save, theirs: now };
    const open = (body: Payload) => openSave(body, all);
    const joined = mergeThree(versions.map(open), open(save), open(now), estimateShape);
    // The editor locks a tax and a discount that can't be changed any more. The user's old changes of these are dropped, as
    // the server would refuse them, and the user couldn't take them back there.
    const before = this.fromServer(answer.data, answer.reply);
    const { dateCreated } = before;
    const isPeriodClosed = !!dateCreated && this.config.financialLocked(dateCreated);
    const changed = this.fromSave({
      ...closeSave(joined.merged, now, versions),
      ...fixedTerms(now, isPeriodClosed),
    });
    const copy = await this.cache.get(Number(save.estimate_id));
    // the editor shows the user whether the client has signed, and which total: the next save needn't ask about that
    const { signed_total } = now;
    const seen = joined.clashes.length
      ? versions.map((version) => ({ ...version, signed_total }))
      : [now];
    return { saved: withChanges(before, changed, copy), before, seen, versions: seen };
  }

  /** The time at which an estimate was made, as the server names it in the company's zone. */
  instantOf(created?: unknown): number {
    return instantIn(this.config.timezone(), Date.parse(`${String(created)}Z`.replace(' ', 'T')));
  }

  /** Makes the editor's estimate from a saved one. */
  working(saved: SavedEstimate, client: ClientModel, lead: LeadModel): WorkingEstimate {
    const estimate = savedEstimate(deepClone(saved), client, lead, this.company());
    completeEstimate(estimate, this.company());
    return estimate;
  }

  /** The server's record as the body of a save, as if the user had opened and saved the estimate. */
  async bodyOf(raw: RawEstimate, reply: unknown): Promise<Payload> {
    if (!this.catalogue.loaded()) await this.catalogue.getAllServices();
    const { client, lead, ...formatted } = this.ux.getFormattedEstimate(raw);
    const estimate = this.working(this.fromServer(raw, reply), client!, lead!);
    this.pricing.priceAll(estimate.items);
    const body = this.saveOf(estimate);
    return {
      ...withSavedCosts(body, (raw.estimates_service ?? []) as Payload[]),
      ...answerOf(formatted),
      invoices: toArray(formatted.invoices).map(({ _id, discount }) => ({ _id, discount })),
    };
  }

  /** The estimate as it would be saved now, as a copy. */
  snapshotOf(estimate: WorkingEstimate): Payload {
    return snapshot(this.saveOf(estimate));
  }

  private saveOf(estimate: WorkingEstimate): Payload {
    return estimateForBackend(estimate, (id) => this.catalogue.crew(id));
  }

  company(): CompanyDefaults {
    const former = this.config.brands().filter(({ deletedAt }) => deletedAt);
    return {
      brandId: this.config.defaultBrand().id || 0,
      formerBrands: former.map(({ id }) => id),
      tax: this.config.defaultTax(),
      taxes: this.config.taxes(),
      hasLocalTaxes: this.pricing.hasLocalTaxes(),
    };
  }

  private async readSaved(id: number, lead: LeadModel): Promise<SavedEstimate> {
    // it was made without network, and the server may have it by now
    const serverId = isTemporaryId(id) ? lead.estimate?._id : id;
    const newer = serverId && (await this.cache.newerThanServer(serverId));
    if (newer) return storedEstimate(newer);
    if (serverId && this.config.online()) {
      const answer = await this.ask.get<RawEstimate>(`/estimates/fetch/${serverId}`);
      if (answer.data) {
        // the app may start anew without network while the estimate is being changed
        void this.cache.put([this.ux.getFormattedEstimate(answer.data)], ({ _id }) => _id);
        return this.fromServer(answer.data, answer.reply);
      }
      if (isGone(answer)) await this.cache.remove(serverId);
      if (!isUnclear(answer)) throw new Error(answer.message ?? 'The estimate cannot be read');
    }
    const copy = (await this.cache.get(id)) ?? (serverId && (await this.cache.get(serverId)));
    if (!copy) throw new Error('The device has no copy of the estimate');
    return storedEstimate(copy);
  }

  /** An estimate as the device has cached it, with its lead and its client. */
  async copyOf(id: number): Promise<SavedEstimate | undefined> {
    const copy = await this.cache.get(id);
    return copy && storedEstimate(copy);
  }

  /** The estimate in a lead's queued save. With network too a save may wait or be refused, and then knows more. */
  async waiting(clientId: number, leadId: number): Promise<SavedEstimate | undefined> {
    const save = (await this.sync.waitingSave(clientId, leadId))?.body;
    if (!save) return undefined;
    const id = Number(save.estimate_id || save.tmpEstId);
    const copy: StoredEstimate | undefined = await this.cache.get(id);
    // the save goes on under the id that it names, also when the device knows the server's by now
    if (copy?.temporaryId === Number(save.tmpEstId)) return storedEstimate({ ...copy!, _id: id });
    return save.estimate_id ? undefined : this.fromSave(save);
  }

  /** Reads an estimate from its queued save, as a sign-out removes the cached one, but not the save. */
  fromSave(save: Payload): SavedEstimate {
    const { estimate_tax_value: tax_value, estimate_tax_rate: tax_rate, lead_tags } = save;
    const tags = ((lead_tags ?? []) as string[]).map((name) => ({ name }));
    const draft = { ...save, tax_value, tax_rate, tags } as unknown as RawEstimateDraft;
    const estimate = this.ux.getFormattedEstimateDraft({ draft });
    return { ...estimate, _id: Number(save.tmpEstId) };
  }

  private fromServer(raw: RawEstimate, reply: unknown): SavedEstimate {
    const draft = raw as RawEstimateDraft;
    const estimate = this.ux.getFormattedEstimateDraft({
      draft,
      setFiles: true,
      useLeadContact: true,
    });
    const { IsTaxRecomendationWarning: local } = reply as {
      IsTaxRecomendationWarning?: { name: string; value: number } | null;
    };
    const { name, value } = estimate.tax ?? {};
    const { calculation, workorder, invoices, signedAt, statusId } =
      this.ux.getFormattedEstimate(raw);
    return {
      ...estimate,
      taxByLocation: !!local && local.name === name && Number(local.value) === value,
      calculation,
      workorder,
      invoices,
      signedAt,
      statusId,
    };
  }
}
