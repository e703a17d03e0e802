import { inject, Service } from '@angular/core';
import { CoreService } from '../../core/core.service';
import { deepClone, isTemporaryId, newTemporaryId } from '../../core/records';
import { createMutex } from '../../core/mutex';
import { rowOf } from '../../offline/calls';
import { FileService } from '../../offline/files/file.service';
import { ServiceCatalogService } from '../../company/catalogue/service-catalog.service';
import { ConfigService } from '../../company/config.service';
import type { ServiceModel } from '../../company/models/service.model';
import { EstimateState } from '../estimate-state.service';
import { allLines, isInBundle, setItemIndexes, setItemPositions } from '../lines/line-order';
import { EstimatePricing } from '../pricing/estimate-pricing.service';
import type { WorkingEstimate } from '../working-estimate.model';
import { Draft, isSent, newDraft } from './draft';
import { DraftSender } from './draft-sender.service';
import { DraftWriter } from './draft-writer.service';
import { EstimateDraftDocuments } from './estimate-draft-documents.service';
import { takeFromTab } from './merge-drafts';

/** Milliseconds without another change before a draft is sent to the server (debounce). */
const PAUSE = 1000;

/**
 * Keeps the drafts that were opened, one for each lead. Each change goes to the device first, and to the server after a
 * pause; what the server lacks stays noted until it has it. A saved estimate has no draft, so changes of it are ignored
 * here.
 */
@Service()
export class EstimateDrafts {
  private readonly state = inject(EstimateState);
  private readonly pricing = inject(EstimatePricing);
  private readonly documents = inject(EstimateDraftDocuments);
  private readonly writer = inject(DraftWriter);
  private readonly sender = inject(DraftSender);
  private readonly files = inject(FileService);
  private readonly config = inject(ConfigService);
  private readonly catalogue = inject(ServiceCatalogService);
  private readonly core = inject(CoreService);

  private readonly drafts = new Map<number, Draft>();
  private readonly writesElsewhere = new Map<number, number>();
  /** Ends when all that other tabs are known to have written is merged. */
  private followed: Promise<void> = Promise.resolve();
  private readonly inTurnOfTabs = createMutex();

  constructor() {
    this.core.on('logout').subscribe(() => {
      void this.writer.writeNow();
      this.drafts.clear();
    });
    this.core.on('online').subscribe(() => {
      const draft = this.draftOf();
      if (draft && this.config.online() && !isSent(draft)) void this.send(draft);
      void this.sendLeft();
    });
    this.documents.writtenElsewhere$.subscribe((leadId) => {
      const [before, following] = [this.followed, this.followOtherTab(leadId)];
      this.followed = before.then(() => following).catch(console.error);
    });
  }

  /** The lead's draft as this device has it. */
  async find(leadId: number): Promise<Draft | undefined> {
    await this.leaveFormerId(leadId);
    const stored = this.drafts.has(leadId) ? undefined : await this.documents.get(leadId);
    if (stored && !this.drafts.has(leadId)) this.drafts.set(leadId, stored);
    return this.drafts.get(leadId);
  }

  /** How often another tab has written the lead's draft. */
  countElsewhere(leadId: number): number {
    return this.writesElsewhere.get(leadId) ?? 0;
  }

  begin(estimate: WorkingEstimate): Draft {
    const known = this.drafts.get(estimate.leadId);
    if (known) return known;
    const draft = newDraft(this.documents.keyOf(estimate.leadId), estimate);
    this.drafts.set(estimate.leadId, draft);
    return draft;
  }

  /** Writes a draft to the device, and sends what the server lacks of it. */
  async keep(draft: Draft): Promise<void> {
    await this.writer.write(draft);
    await this.send(draft);
  }

  /** All drafts on the device, the latest first. */
  async all(): Promise<Draft[]> {
    await this.writer.writeNow();
    const drafts = await this.documents.all();
    const time = ({ estimate }: Draft) => estimate.createdAt;
    return drafts.sort((a, b) => time(b).localeCompare(time(a)));
  }

  /** Removes the draft of a lead from the device, but not from the server. Late changes don't bring it back. */
  async removeEstimateDrafts({ leadId }: Pick<WorkingEstimate, 'leadId'>): Promise<void> {
    const draft = this.drafts.get(leadId);
    if (draft) {
      this.writer.forget(draft);
      this.sender.stop(draft);
    }
    this.drafts.delete(leadId);
    await this.documents.remove(leadId);
  }

  /**
   * Deletes a draft that the user doesn't want any more from the device, with its files that the server lacks: the next
   * estimate of the lead would take them along.
   */
  async delete(estimate: WorkingEstimate): Promise<void> {
    await this.removeEstimateDrafts(estimate);
    const { clientFiles, items } = estimate;
    const files = [...clientFiles, ...allLines(items).flatMap((line) => line.files)];
    const uuids = files.flatMap(({ uuid }) => uuid ?? []);
    await this.removeFiles(uuids);
    // an upload that gets no answer puts its file into the queue
    const sending = uuids.filter((uuid) => this.files.isUnderWay(uuid));
    if (!sending.length) return;
    void Promise.all(sending.map((uuid) => this.files.takeBack(uuid)))
      .then(() => this.removeFiles(sending))
      .catch(console.error);
  }

  /** Removes files that wait for the save of their draft. The lead's own, which an estimate shows too, stay. */
  private async removeFiles(uuids: string[]): Promise<void> {
    for (const { uploadRequest, files } of await this.files.uploadRequests()) {
      const isOfDraft = rowOf(uploadRequest.requestUrl).uploads === 'draft';
      if (isOfDraft && uuids.includes(files[0].uuid))
        await this.files.removeHeldFile(files[0].uuid);
    }
  }

  /** Removes drafts whose saves the server has taken, by their temporary ids: the app may have ended before. */
  async removeSaved(ids: number[]): Promise<void> {
    if (!ids.length) return;
    const open = this.state.estimate()?.leadId;
    const isSaved = ({ estimate: { temporaryId, leadId } }: Draft) =>
      !!temporaryId && ids.includes(temporaryId) && leadId !== open;
    const saved = (await this.documents.all()).filter(isSaved);
    await Promise.all(saved.map(({ estimate }) => this.removeEstimateDrafts(estimate)));
  }

  /**
   * Sends what the server lacks of the drafts that the user has left without network, as they may go on at a desk. Photos stay on
   * the device: they follow to the estimate once it is saved.
   */
  async sendLeft(): Promise<void> {
    const left = (await this.documents.all().catch(() => [])).filter((draft) => {
      const { clientId, leadId, isRefused } = draft.estimate;
      return !isSent(draft) && !isRefused && !isTemporaryId(leadId) && !isTemporaryId(clientId);
    });
    // without the catalogue, which comes late on a slow line, the lines would lose their crews
    if (left.length) await this.catalogue.getAllServices();
    for (const { estimate } of left) {
      const { leadId } = estimate;
      if (!this.config.online() || !this.catalogue.loaded()) return;
      const draft = await this.find(leadId);
      if (!draft || this.state.isOpen(draft.estimate)) continue;
      do await this.send(draft, true).catch(console.error);
      while (this.sender.takeInterruption(draft));
    }
  }

  // ── changes ──

  /**
   * Notes changed `fields`, by the server's names, and ends when the device has them. A late answer gives the
   * `estimate` that it is for, as another one may be open by then.
   */
  setDraftField(fields: Record<string, unknown>, estimate?: WorkingEstimate): Promise<void> {
    const draft = this.draftOf(estimate);
    const time = newTemporaryId();
    for (const [name, value] of draft ? Object.entries(fields) : []) {
      // a copy: a list may change while it is being sent
      draft!.progress.fields[name] = { time, value: deepClone(value) };
    }
    return this.changed(draft);
  }

  setDraftItem(line: ServiceModel, estimate?: WorkingEstimate): void {
    const draft = this.draftOf(estimate);
    const own = isInBundle(line) ? draft?.estimate.items[line.parentIndex!] : line;
    if (draft && own?.tempId) draft.progress.lines[own.tempId] = { time: newTemporaryId() };
    void this.changed(draft);
  }

  /** Notes that a line is removed. Call it before the line leaves its list. */
  deleteDraftItem(line: ServiceModel): void {
    if (isInBundle(line)) return this.setDraftItem(line);
    const draft = this.draftOf();
    const { tempId } = line;
    if (!draft || !tempId) return;
    const { lines, removed } = draft.progress;
    lines[tempId] = { time: newTemporaryId(), isRemoved: true };
    draft.progress.removed = [...removed, tempId];
    void this.changed(draft);
  }

  /** Writes the open draft to the device, and ends when that is done. */
  async saveDraft(): Promise<void> {
    const draft = this.draftOf();
    if (draft) void this.writer.write(draft);
    await this.writer.writeNow();
  }

  /** Sends the changes that still wait for their pause. True when the server's draft lacks nothing. */
  async flush(): Promise<boolean> {
    const draft = this.draftOf();
    void this.writer.writeNow();
    return !draft || this.send(draft);
  }

  /**
   * Sends what the server's draft lacks. The tabs take turns, and each begins with what the one before has written: a
   * late call with an older price would undo what another tab has sent since.
   */
  private async send(draft: Draft, isLeft = false): Promise<boolean> {
    const isDone = () => isSent(draft) || !this.draftOf(draft.estimate);
    if (isDone()) return true;
    return this.sender.inTurn(draft, () =>
      this.inTurnOfTabs('estimate_drafts', async () => {
        await this.followed;
        if (isDone()) return true;
        const noted = () => {
          if (this.draftOf(draft.estimate)) void this.writer.write(draft, !isLeft);
        };
        const isWhole = await this.sender.send(draft, noted, isLeft);
        await this.writer.writeNow();
        return isWhole;
      }),
    );
  }

  private draftOf(estimate = this.state.estimate()): Draft | undefined {
    const draft = estimate && this.drafts.get(estimate.leadId);
    return draft?.estimate === estimate && !estimate?._id ? draft : undefined;
  }

  private async changed(draft: Draft | undefined): Promise<void> {
    if (!draft) return;
    this.core.afterWhile(draft, () => void this.send(draft), PAUSE);
    await this.writer.write(draft);
  }

  /** Drops the draft under the lead's temporary id once the server has given another: no late change goes there. */
  private async leaveFormerId(leadId: number): Promise<void> {
    for (const id of this.drafts.keys()) {
      if (id === leadId || (await this.documents.currentId(id)) !== leadId) continue;
      this.drafts.delete(id);
      await this.writer.writeNow();
    }
  }

  /** Merges another tab's changes into the draft. Each tab sends what the server still lacks in its turn. */
  async follow(draft: Draft): Promise<void> {
    const other = await this.documents.get(draft.estimate.leadId);
    if (other && takeFromTab(draft, other)) void this.writer.write(draft);
  }

  private async followOtherTab(leadId: number): Promise<void> {
    this.writesElsewhere.set(leadId, this.countElsewhere(leadId) + 1);
    const own = this.drafts.get(leadId);
    if (!own) return;
    if (this.state.isOpen(own.estimate)) {
      await this.follow(own);
      setItemIndexes(own.estimate.items);
      setItemPositions(own.estimate.items);
      this.pricing.calculateEstimate();
    } else if (this.writer.isWritten(own)) {
      this.drafts.delete(leadId);
    }
  }
}
