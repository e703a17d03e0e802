import { inject, Service } from '@angular/core';
import { CoreService } from '../../core/core.service';
import { deepClone, newTemporaryId } from '../../core/records';
import { createMutex } from '../../offline/mutex';
import { ConfigService } from '../../signin/config.service';
import type { ServiceModel } from '../../signin/models/service.model';
import { EstimateState } from '../estimate-state.service';
import { isInBundle, setItemIndexes, setItemPositions } from '../lines/line-order';
import { EstimatePricing } from '../pricing/estimate-pricing.service';
import type { WorkingEstimate } from '../working-estimate.model';
import { Draft, isSent, newDraft } from './draft';
import { DraftSender } from './draft-sender.service';
import { DraftWriter } from './draft-writer.service';
import { EstimateDraftDocuments } from './estimate-draft-documents.service';
import { takeFromTab } from './merge-drafts';

/** Milliseconds without another change before the server gets what has changed. */
const PAUSE = 1000;

/**
 * Keeps the drafts that were opened, one record for each lead. Each change goes to the device first, and to the server after a
 * pause; what the server lacks stays noted until it has it. A saved estimate has no draft, so for it nothing happens here.
 */
@Service()
export class EstimateDrafts {
  private readonly state = inject(EstimateState);
  private readonly pricing = inject(EstimatePricing);
  private readonly documents = inject(EstimateDraftDocuments);
  private readonly writer = inject(DraftWriter);
  private readonly sender = inject(DraftSender);
  private readonly config = inject(ConfigService);
  private readonly core = inject(CoreService);

  private readonly drafts = new Map<number, Draft>();
  private readonly writesElsewhere = new Map<number, number>();
  /** Ends when all that other tabs are known to have written is taken over. */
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
    });
    this.documents.writtenElsewhere$.subscribe((leadId) => {
      const [before, following] = [this.followed, this.followOtherTab(leadId)];
      this.followed = before.then(() => following).catch(console.error);
    });
  }

  /** What this device has of the lead's draft. */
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

  /** Writes what was read of it, and sends what the server lacks. */
  async keep(draft: Draft): Promise<void> {
    await this.writer.write(draft);
    await this.send(draft);
  }

  /** All that the device has, the latest first. */
  async all(): Promise<Draft[]> {
    await this.writer.writeNow();
    const drafts = await this.documents.all();
    const time = ({ estimate }: Draft) => estimate.createdAt;
    return drafts.sort((a, b) => time(b).localeCompare(time(a)));
  }

  /** From the device only. Late changes don't bring it back. */
  async removeEstimateDrafts({ leadId }: Pick<WorkingEstimate, 'leadId'>): Promise<void> {
    const draft = this.drafts.get(leadId);
    if (draft) this.writer.forget(draft);
    this.drafts.delete(leadId);
    await this.documents.remove(leadId);
  }

  /** The app may have ended during a save that got through. `ids`: the temporary ones of saves that the server has taken. */
  async removeSaved(ids: number[]): Promise<void> {
    if (!ids.length) return;
    const open = this.state.estimate()?.leadId;
    const isSaved = ({ estimate: { temporaryId, leadId } }: Draft) =>
      !!temporaryId && ids.includes(temporaryId) && leadId !== open;
    const saved = (await this.documents.all()).filter(isSaved);
    await Promise.all(saved.map(({ estimate }) => this.removeEstimateDrafts(estimate)));
  }

  // ── changes ──

  /**
   * `fields` stand under the server's names. Ends when the device has them. `estimate`: for a late answer, whose estimate may
   * no longer be the open one.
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

  /** Call it before the line leaves its list. */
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

  /** Ends when the device has the estimate as it is now. */
  async saveDraft(): Promise<void> {
    const draft = this.draftOf();
    if (draft) void this.writer.write(draft);
    await this.writer.writeNow();
  }

  /** Sends what still waits for its pause. True when the server's draft lacks nothing. */
  async flush(): Promise<boolean> {
    const draft = this.draftOf();
    void this.writer.writeNow();
    return !draft || this.send(draft);
  }

  /**
   * The tabs take turns, and each begins with what the one before has written: a late call with an older price would undo what
   * another tab has sent since.
   */
  private async send(draft: Draft): Promise<boolean> {
    const isDone = () => isSent(draft) || !this.draftOf(draft.estimate);
    if (isDone()) return true;
    return this.sender.inTurn(draft, () =>
      this.inTurnOfTabs('estimate_drafts', async () => {
        await this.followed;
        if (isDone()) return true;
        const isWhole = await this.sender.send(draft, () => {
          if (this.draftOf(draft.estimate)) void this.writer.write(draft);
        });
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

  /** The lead has got its id from the server meanwhile: what is still on its way mustn't write under the former one. */
  private async leaveFormerId(leadId: number): Promise<void> {
    for (const id of this.drafts.keys()) {
      if (id === leadId || (await this.documents.currentId(id)) !== leadId) continue;
      this.drafts.delete(id);
      await this.writer.writeNow();
    }
  }

  /** Takes over what another tab has written. Each sends what the server still lacks when its turn comes. */
  async follow(draft: Draft): Promise<void> {
    const other = await this.documents.get(draft.estimate.leadId);
    if (other) takeFromTab(draft, other);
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
