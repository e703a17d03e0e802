import { effect, inject, Service, untracked } from '@angular/core';
import { areIdsEqual } from '../../core/records';
import { APP_LIFE } from '../../core/platform/app-life';
import { holdRestartWhile } from '../../core/unsaved';
import { KeptInputService } from '../../offline/kept-input.service';
import type { Payload } from '../../offline/offline-request';
import { ServiceCatalogService } from '../../signin/catalogue/service-catalog.service';
import { EstimateState } from '../estimate-state.service';
import { briefSave, isSameSave, keptSave } from '../merging/estimate-shape';
import { estimateForBackend } from '../saving/estimate-payload';
import type { SchemeState, WorkingEstimate } from '../working-estimate.model';
import { EstimateDraftDocuments } from './estimate-draft-documents.service';

/** A saved estimate as the user has opened it. */
interface Opening {
  /** Without what they have changed and not saved, also before the app was started anew. */
  before: WorkingEstimate;
  /** What the server had when they began, if that isn't `before`; null when nobody knows. */
  seen?: Payload | null;
  /** As `KeptChanges.seen`, when they began before the app was started anew. */
  versions?: Payload[];
  /** A crew adds work to it. */
  isJob: boolean;
  /** A drawing that the device holds for the server. */
  heldScheme?: SchemeState;
  isKept?: boolean;
  /** Nobody loses anything by leaving the estimate: it is being saved, or that is over. */
  phase?: 'saving' | 'over';
}

export interface KeptChanges {
  /** The save that the user would have made. */
  save: Payload;
  /** The saves that the estimate would have given as the user knew it: see `mergeThree`. */
  seen: Payload[];
}

/** Milliseconds from a change to its writing. */
const PAUSE = 500;

/**
 * Knows what the user has changed in a saved estimate. Only a save brings it to the server, and whoever leaves the estimate
 * gives it up; but it outlasts the end of the app.
 */
@Service()
export class EstimateChanges {
  private readonly catalogue = inject(ServiceCatalogService);
  private readonly documents = inject(EstimateDraftDocuments);
  private readonly kept = inject(KeptInputService);
  private readonly state = inject(EstimateState);

  private readonly openings = new WeakMap<WorkingEstimate, Opening>();
  private timer?: ReturnType<typeof setTimeout>;
  /** The device is full. */
  private isRefused = false;

  constructor() {
    // whoever changes the estimate has it drawn anew
    effect(() => {
      const estimate = this.state.estimate();
      untracked(() => this.keepSoon(estimate));
    });
    inject(APP_LIFE).onActive((isActive) => isActive || this.keepNow());
    addEventListener('pagehide', () => this.keepNow());
    holdRestartWhile(() => this.isRefused);
  }

  begin(estimate: WorkingEstimate, opening: Opening): void {
    this.openings.set(estimate, opening);
  }

  /** As the user has opened it. */
  beforeOf(estimate: WorkingEstimate): WorkingEstimate | undefined {
    return this.openings.get(estimate)?.before;
  }

  /** The device holds the drawing that the estimate has now for the server: nobody loses it. */
  ignoreScheme(estimate: WorkingEstimate): void {
    const opening = this.openings.get(estimate);
    if (opening) opening.heldScheme = { ...estimate.scheme };
  }

  /** The save that the estimate would have given when the user began; nothing for a new one. */
  seenOf(estimate: WorkingEstimate): Payload | undefined {
    const opening = this.openings.get(estimate);
    if (!opening || opening.seen === null) return undefined;
    return briefSave(opening.seen ?? this.saveOf(opening.before));
  }

  /** Whether the user would lose something by leaving the estimate now. */
  hasChanges(estimate: WorkingEstimate): boolean {
    const opening = this.openings.get(estimate);
    if (!opening || opening.phase) return false;
    const { before, heldScheme: scheme = before.scheme } = opening;
    return !isSameSave(this.saveOf({ ...before, scheme }), this.saveOf(estimate));
  }

  /** What the device keeps of them stays until the save has worked, also when the user leaves the estimate meanwhile. */
  async whileSaving<T>(estimate: WorkingEstimate, save: () => Promise<T>): Promise<T> {
    const opening = this.openings.get(estimate);
    this.keepNow();
    if (opening) opening.phase = 'saving';
    return save().finally(() => opening && (opening.phase = undefined));
  }

  /** The user has saved them, or has left the estimate. */
  async forget(estimate: WorkingEstimate): Promise<void> {
    const opening = this.openings.get(estimate);
    if (!opening || opening.phase) return;
    opening.phase = 'over';
    // the app may be started anew in the next moment
    await this.kept.drop(formOf(estimate.leadId, opening.isJob));
    for (const form of await this.formsOf(estimate.leadId, opening.isJob))
      await this.kept.drop(form);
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

  private keepNow(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
    const estimate = this.state.estimate();
    const opening = estimate && this.openings.get(estimate);
    if (!opening || opening.phase) return;
    const hasChanges = this.hasChanges(estimate);
    if (!hasChanges && !opening.isKept) return;
    opening.isKept = hasChanges;
    const form = formOf(estimate.leadId, opening.isJob);
    if (!hasChanges) return void this.kept.drop(form);
    const seen =
      opening.versions ??
      [this.seenOf(estimate) ?? [], briefSave(this.saveOf(opening.before))].flat();
    const changes: KeptChanges = { save: keptSave(this.saveOf(estimate)), seen };
    void this.kept.keep(form, changes).then((isKept) => (this.isRefused = !isKept));
  }

  private saveOf(estimate: WorkingEstimate): Payload {
    return estimateForBackend(estimate, (id) => this.catalogue.crew(id));
  }

  /** The lead may have had another id when the estimate was changed. */
  private async formsOf(leadId: number, isJob: boolean): Promise<string[]> {
    const ids = [leadId, ...(await this.documents.formerIds(leadId))];
    return ids.map((id) => formOf(id, isJob));
  }
}

const formOf = (leadId: number, isJob: boolean) =>
  `${isJob ? 'additional_work' : 'estimate'}_${leadId}`;
