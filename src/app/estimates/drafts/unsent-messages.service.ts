import { effect, inject, Service, untracked } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { AlertService } from '../../core/alert/alert.service';
import { messagesAfter } from '../../offline/replay/order';
import { ReplayService } from '../../offline/replay/replay.service';
import type { Entry, Waiting } from '../../offline/queue/waiting-work';
import { WaitingWorkService } from '../../offline/queue/waiting-work.service';
import { SyncService } from '../../offline/sync.service';
import { ConfigService } from '../../company/config.service';
import { EstimateState } from '../estimate-state.service';
import { allLines } from '../lines/line-order';
import { chooseAgain, messagesOf } from '../recipients';
import { isKnown } from '../saving/estimate-payload';
import type { WorkingEstimate } from '../working-estimate.model';
import { EstimateChanges } from './estimate-changes.service';
import { EstimateDrafts } from './estimate-drafts.service';
import type { SavedEstimate } from './opened-estimate';
import { SavedEstimates } from './saved-estimates.service';

/**
 * Chooses the messages again that were to follow a save which the server has refused, or doesn't have yet. They won't be sent once
 * another save takes its place, so that one has to send them. If they leave while the estimate is open, they aren't chosen any more:
 * the next save would send them a second time.
 */
@Service()
export class UnsentMessages {
  private readonly alert = inject(AlertService);
  private readonly changes = inject(EstimateChanges);
  private readonly config = inject(ConfigService);
  private readonly drafts = inject(EstimateDrafts);
  private readonly replay = inject(ReplayService);
  private readonly saved = inject(SavedEstimates);
  private readonly state = inject(EstimateState);
  private readonly sync = inject(SyncService);
  private readonly translate = inject(TranslateService);
  private readonly work = inject(WaitingWorkService);

  /** The estimate that was opened last with messages that wait in the queue, and these. */
  private followed?: { estimate: WorkingEstimate; queued: Waiting };

  constructor() {
    effect(() => {
      this.replay.waiting(); // a new list after each change of the queue
      untracked(() => void this.dropSent().catch(console.error));
    });
  }

  async choose(estimate: WorkingEstimate): Promise<void> {
    const { clientId, leadId } = estimate;
    const save = await this.sync.waitingSave(clientId, leadId);
    const waiting = await this.work.readAll();
    const draft = (await this.drafts.find(leadId))?.estimate;
    const isRefused = draft?.isRefused && draft.temporaryId;
    const unsaved = isRefused ? draft : await this.saved.waiting(clientId, leadId);
    if (!unsaved?.isSendEmail && !unsaved?.isSendSms) return;
    const isNew = isRefused || !save?.body.estimate_id;
    if (isNew && this.wasSent(estimate, unsaved)) return;
    chooseAgain(estimate, messagesOf(unsaved as WorkingEstimate));
    const entries = save ? messagesAfter(save, waiting) : [];
    if (!entries.length) return;
    this.changes.noteQueuedMessages(estimate);
    this.followed = { estimate, queued: { ...waiting, entries } };
    await this.dropSent();
  }

  /** Whether another device has saved all of the user's new estimate, and sent it: whoever wants to send it again chooses that. */
  private wasSent(estimate: WorkingEstimate, { items = [] }: SavedEstimate): boolean {
    const known = new Set(allLines(estimate.items).map(({ tempId }) => tempId));
    const isWhole =
      items.every(({ tempId }) => known.has(tempId)) && !this.changes.hasChanges(estimate);
    return isKnown(estimate) && isWhole && !!this.config.estimateStatus(estimate.statusId!).sent;
  }

  private async dropSent(): Promise<void> {
    if (!this.followed) return;
    const { estimate, queued } = this.followed;
    const sent = this.work.sentSince(queued, await this.work.readAll());
    // who has changed the choice, or is saving, wants to send the estimate as it is now
    if (!sent.length || !this.changes.hasQueuedMessages(estimate)) return;
    for (const { path } of sent)
      if (path === '/templates/sendSms') estimate.isSendSms = false;
      else estimate.isSendEmail = false;
    this.changes.noteQueuedMessages(estimate);
    const isLeft = ({ note }: Entry) => !sent.some((entry) => entry.note.mark === note.mark);
    const entries = queued.entries.filter(isLeft);
    this.followed = entries.length ? { estimate, queued: { ...queued, entries } } : undefined;
    this.state.redraw();
    // the letter may name a price that the user has just corrected
    if (this.state.isOpen(estimate) && this.changes.hasChanges(estimate))
      this.alert.info({ text: this.translate.instant('a.sentWithoutChanges'), unique: 'sent' });
  }
}
