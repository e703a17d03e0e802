import { inject, Service } from '@angular/core';
import { CoreService } from '../core/core.service';
import { DataStoreService } from '../core/data-store.service';
import { isTemporaryId } from '../core/records';
import { emptyStep, snapshot, SyncStep } from './offline-request';

export type NextToSyncProperty = Exclude<keyof SyncStep, 'type'>;

/** Where the step of a temporary estimate is kept for the screen that opens it again. */
export const stepKey = (id: number | string) => `nextToSync_${id}`;

/**
 * The chain that a screen prepares for the client, lead or estimate that it is about to queue: which held images belong
 * to that record, and what the device no longer needs once the server has it.
 */
@Service()
export class NextToSyncService {
  private readonly store = inject(DataStoreService);

  nextToSync: SyncStep | null = null;

  constructor() {
    inject(CoreService)
      .on('logout')
      .subscribe(() => (this.nextToSync = null));
  }

  preventEmptyNextToSync(type: SyncStep['type']): SyncStep {
    return (this.nextToSync ??= emptyStep(type));
  }

  /** An empty value removes the property. */
  setNextProperty<P extends NextToSyncProperty>(
    value: SyncStep[P],
    type: SyncStep['type'],
    property: P,
  ): void {
    if (value) this.preventEmptyNextToSync(type)[property] = value;
    else this.removeNextStepProperty(property);
  }

  removeNextStepProperty(property: NextToSyncProperty): void {
    if (this.nextToSync) this.nextToSync[property] = undefined;
    if (this.emptyNext()) this.nextToSync = null;
  }

  emptyNext(): boolean {
    return !this.nextToSync?.nextStep || !this.nextToSync.backupImagesKey;
  }

  /**
   * The chain's last step, for the request that is being queued under this path. The chain ends with that, so that it
   * never gets onto the next record too.
   */
  takeStep(path: string): SyncStep | undefined {
    const chain = this.nextToSync;
    this.nextToSync = null;
    if (!chain) return undefined;
    let [previous, step]: [SyncStep | undefined, SyncStep] = [undefined, chain];
    while (step.nextStep) [previous, step] = [step, step.nextStep];
    return snapshot({ ...step, prevId: previous?.currentId ?? step.prevId, singleUploadUrl: path });
  }

  // Part of the service's interface, not used by the app's screens.

  /** Goes on with the stored step of a temporary record; for any other, with the given step or an empty one. */
  async initNextStep(
    step: SyncStep | null | undefined,
    type: SyncStep['type'],
    id: number | string = '',
  ): Promise<void> {
    const next = isTemporaryId(id)
      ? await this.store.getJsonAsync<SyncStep>(stepKey(id))
      : (step ?? emptyStep(type));
    if (next) this.addNextStep(next);
  }

  /** A step of the same request as the chain's first takes its place; any other comes last. */
  addNextStep(step: SyncStep): void {
    const chain = this.nextToSync;
    if (!chain || chain.currentId === step.currentId) this.nextToSync = step;
    else lastOf(chain).nextStep = { ...step, nextStep: undefined };
  }

  /** Without a chain there is nothing to do: a record's own key is cleared anyway. */
  addHoldToClearOptions(key: string): void {
    const holds = this.nextToSync?.clearOptions?.holds;
    if (holds && !holds.includes(key)) holds.push(key);
  }
}

const lastOf = (step: SyncStep): SyncStep => (step.nextStep ? lastOf(step.nextStep) : step);
