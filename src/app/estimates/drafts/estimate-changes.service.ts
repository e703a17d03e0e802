import { effect, inject, Service, untracked } from '@angular/core';
import { areIdsEqual, deepClone, deepEqual } from '../../core/records';
import { APP_LIFE } from '../../core/platform/app-life';
import { holdRestartWhile } from '../../core/unsaved';
import { KeptInputService } from '../../offline/input/kept-input.service';
import type { Payload } from '../../offline/queue/offline-request';
import { ServiceCatalogService } from '../../company/catalogue/service-catalog.service';
import { EstimateState } from '../estimate-state.service';
import { briefSave, isSameSave, keptSave } from '../merging/estimate-shape';
import { type ChosenMessages, messagesOf } from '../recipients';
import { estimateForBackend } from '../saving/estimate-payload';
import { answerOf } from '../saving/client-answer';
import type { SchemeState, WorkingEstimate } from '../working-estimate.model';
import type { Progress } from './draft';
import { DraftJoining } from './draft-joining.service';
import { EstimateDraftDocuments } from './estimate-draft-documents.service';

/** What is known of a saved estimate since the user opened it. */
interface Opening {
  /** The time at which the user opened the estimate, in milliseconds. */
  at?: number;
  /** The estimate without any unsaved change of the user's, not even those from before a restart of the app. */
  before: WorkingEstimate;
  /** What the server may have had when the user began, if that isn't `before`; null when nobody knows. */
  seen?: Payload[] | null;
  /** The versions that the user knew, as in `KeptChanges.seen`, if they began before a restart of the app. */
  versions?: Payload[];
  /** Mark of the queued save that the user began with; "" when none was queued. */
  shown?: string;
  /** The lines that were added from the user's draft, by their `tempId`s. */
  added?: Set<unknown>;
  /** Whether a crew adds work to the estimate. */
  isJob: boolean;
  /** The drawing that the device holds for the server, so that leaving the estimate doesn't lose it. */
  heldScheme?: SchemeState;
  isKept?: boolean;
  /** The user's choice of messages, as it was with the queued save that they began with. */
  queuedMessages?: ChosenMessages['chosen'];
  /** Set while the estimate is being saved, and once it was saved or left: then nobody loses anything by leaving it. */
  phase?: 'saving' | 'over';
}

export interface KeptChanges {
  /** The body of the save that the user would have made. */
  save: Payload;
  /** The versions of the estimate that the user knew, each as the body of a save: see `mergeThree`. */
  seen: Payload[];
  /** What was to be sent with the save. */
  messages?: ChosenMessages;
  /** What the user knew of the draft that other devices have gone on with, if the estimate waits for the network. */
  drafted?: Progress;
  /** `tempId`s of the lines that were added from the user's draft. Those that `save` lacks were deleted since. */
  added?: unknown[];
}

/** Milliseconds from a change of a saved estimate until it is written to the device. */
const PAUSE = 500;

/**
 * Knows what the user has changed in a saved estimate. The changes reach the server only with a save, and are dropped
 * when the user leaves the estimate; but they survive a restart of the app.
 */
@Service()
export class EstimateChanges {
  private readonly catalogue = inject(ServiceCatalogService);
  private readonly documents = inject(EstimateDraftDocuments);
  private readonly joining = inject(DraftJoining);
  private readonly kept = inject(KeptInputService);
  private readonly state = inject(EstimateState);

  private readonly openings = new WeakMap<WorkingEstimate, Opening>();
  private timer?: ReturnType<typeof setTimeout>;
  /** Whether the device couldn't keep the last changes. */
  private isRefused = false;

  constructor() {
    // each change of the estimate is followed by a `redraw()`, which runs this effect
    effect(() => {
      const estimate = this.state.estimate();
      untracked(() => this.keepSoon(estimate));
    });
    inject(APP_LIFE).onActive((isActive) => isActive || this.keepNow());
    addEventListener('pagehide', () => this.keepNow());
    holdRestartWhile(() => this.isRefused);
  }

  begin(estimate: WorkingEstimate, opening: Opening): void {
    this.openings.set(estimate, { at: Date.now(), ...opening });
  }

  /** The estimate as the user has opened it, without their changes. */
  beforeOf(estimate: WorkingEstimate): WorkingEstimate | undefined {
    return this.openings.get(estimate)?.before;
  }

  /** The `tempId`s of the lines that were added from the user's draft, also before a restart of the app. */
  addedTo(estimate: WorkingEstimate): Set<unknown> | undefined {
    return this.openings.get(estimate)?.added;
  }

  /** Stops counting the estimate's present drawing as an unsaved change, because the device holds it for the server. */
  ignoreScheme(estimate: WorkingEstimate): void {
    const opening = this.openings.get(estimate);
    if (opening) opening.heldScheme = { ...estimate.scheme };
  }

  /**
   * What the server may have had when the user began, each version as the body of a save; none for a new estimate, or if
   * unknown. If the user has opened an estimate whose save was queued, `isQueued` says whether that save still is: once it
   * has left, the server may have it too.
   */
  seenOf(estimate: WorkingEstimate, isQueued: boolean): Payload[] {
    const opening = this.openings.get(estimate);
    if (!opening) return [];
    const { at: seen_at, seen, versions, before } = opening;
    const isBeforeKnown = seen === undefined || !isQueued;
    const opened = () => ({
      ...{ ...this.saveOf(before), ...answerOf(before) },
      ...{ invoices: before.invoices ?? [], seen_at },
    });
    const known = [...(seen ?? []), ...(isBeforeKnown ? [opened()] : [])];
    return (isQueued ? known : (versions ?? known)).map(briefSave);
  }

  /** Mark of the queued save that the user began with, "" for none. Undefined if unknown, as after a save. */
  shownSave(estimate: WorkingEstimate): string | undefined {
    return this.openings.get(estimate)?.shown;
  }

  /** Notes that the messages which are chosen now wait in the queue. */
  noteQueuedMessages(estimate: WorkingEstimate): void {
    const opening = this.openings.get(estimate);
    if (opening) opening.queuedMessages = deepClone(messagesOf(estimate).chosen);
  }

  /** Lets a save that begins now send the chosen messages, also if those in the queue leave before it. */
  claimMessages(estimate: WorkingEstimate): void {
    const opening = this.openings.get(estimate);
    if (opening) opening.queuedMessages = undefined;
  }

  /** Whether the chosen messages are those that wait in the queue, and no save has claimed them. */
  hasQueuedMessages(estimate: WorkingEstimate): boolean {
    const queued = this.openings.get(estimate)?.queuedMessages;
    return !!queued && deepEqual(queued, messagesOf(estimate).chosen);
  }

  /** Whether the user would lose something by leaving the estimate now. */
  hasChanges(estimate: WorkingEstimate): boolean {
    const opening = this.openings.get(estimate);
    if (!opening || opening.phase) return false;
    const { before, heldScheme: scheme = before.scheme } = opening;
    return !isSameSave(this.saveOf({ ...before, scheme }), this.saveOf(estimate));
  }

  /** Runs a save. Until it has worked the device keeps the user's changes, also when they leave the estimate. */
  async whileSaving<T>(estimate: WorkingEstimate, save: () => Promise<T>): Promise<T> {
    const opening = this.openings.get(estimate);
    this.keepNow();
    if (opening) opening.phase = 'saving';
    let saved: T | undefined;
    try {
      return (saved = await save());
    } finally {
      if (opening) opening.phase = undefined;
      if (!saved) this.keepNow(estimate);
    }
  }

  /**
   * Deletes the changes that the device keeps while the estimate is being saved, once the queue has them. After a restart
   * of the app they would be changed again, although the queue may have sent them long ago.
   */
  handOver(estimate: WorkingEstimate): void {
    const opening = this.openings.get(estimate);
    if (opening) void this.drop(estimate, opening);
  }

  /** Deletes the changes that the device keeps, once the user has saved them or left the estimate. */
  async forget(estimate: WorkingEstimate): Promise<void> {
    const opening = this.openings.get(estimate);
    if (!opening || opening.phase) return;
    opening.phase = 'over';
    opening.shown = undefined;
    await this.drop(estimate, opening);
  }

  /**
   * Forgets a saved estimate of which a new one is made, because a colleague has deleted it. The new one's save isn't merged: if
   * the lead has another estimate by then, the user is offered that.
   */
  async forgetSaved(estimate: WorkingEstimate): Promise<void> {
    await this.forget(estimate);
    this.openings.delete(estimate);
  }

  private async drop({ leadId }: WorkingEstimate, { isJob }: Opening): Promise<void> {
    // the app may be started anew in the next moment
    await this.kept.drop(formOf(leadId, isJob));
    for (const form of await this.formsOf(leadId, isJob)) await this.kept.drop(form);
  }

  /** What the user had changed in the estimate when the app ended. */
  async find(leadId: number, id: number, isJob: boolean): Promise<KeptChanges | undefined> {
    for (const form of await this.formsOf(leadId, isJob)) {
      const changes = await this.kept.read<KeptChanges>(form);
      // another estimate may have taken its place
      const { estimate_id = id } = changes?.save ?? {};
      if (changes && areIdsEqual(estimate_id as number, id)) return changes;
    }
    return undefined;
  }

  private keepSoon(estimate: WorkingEstimate | undefined): void {
    if (!estimate || !this.openings.has(estimate)) return;
    this.timer ??= setTimeout(() => this.keepNow(), PAUSE);
  }

  private keepNow(estimate = this.state.estimate()): void {
    clearTimeout(this.timer);
    this.timer = undefined;
    const opening = estimate && this.openings.get(estimate);
    if (!opening || opening.phase) return;
    // who has deleted all lines that were added from their draft has changed nothing, but would get them again
    const isWorthIt = this.hasChanges(estimate) || !!opening.added?.size;
    if (!isWorthIt && !opening.isKept) return;
    opening.isKept = isWorthIt;
    const form = formOf(estimate.leadId, opening.isJob);
    if (!isWorthIt) return void this.kept.drop(form);
    // the queued save may be sent before the app is started again
    const seen = opening.versions ?? this.seenOf(estimate, false);
    const save = keptSave(this.saveOf(estimate));
    // those in the queue may have been sent when the app starts again
    const messages = this.hasQueuedMessages(estimate) ? undefined : messagesOf(estimate);
    const drafted = this.joining.savedDrafts.get(estimate);
    const changes: KeptChanges = {
      save,
      seen,
      messages,
      drafted,
      added: [...(opening.added ?? [])],
    };
    void this.kept.keep(form, changes).then((isKept) => (this.isRefused = !isKept));
  }

  private saveOf(estimate: WorkingEstimate): Payload {
    return estimateForBackend(estimate, (id) => this.catalogue.crew(id));
  }

  /** Keys under which a lead's changes may be kept: the lead may have had another id when they were made. */
  private async formsOf(leadId: number, isJob: boolean): Promise<string[]> {
    const ids = [leadId, ...(await this.documents.formerIds(leadId))];
    return ids.map((id) => formOf(id, isJob));
  }
}

const formOf = (leadId: number, isJob: boolean) =>
  `${isJob ? 'additional_work' : 'estimate'}_${leadId}`;
