import { inject, Service } from '@angular/core';
import { CoreService } from '../../core/core.service';
import { DataStoreService } from '../../core/data-store.service';
import { isTemporaryId } from '../../core/records';
import { emptyStep, snapshot, SyncStep } from './offline-request';

export type NextToSyncProperty = Exclude<keyof SyncStep, 'type'>;

/** Storage key of the step of a temporary estimate, for the screen that opens the estimate again. */
export const stepKey = (id: number | string) => `nextToSync_${id}`;

/**
 * Prepares the chain of a client, lead or estimate that is about to be queued: which held images belong to that record,
 * and what the device no longer needs once the server has it. Other code may call it. Not used by the app's screens:
 * `SyncService` makes the steps of their saves itself.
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

  /** Sets a property of the chain's first step. An empty value removes it. */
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

  /** Returns the chain's last step, for the request that is queued now, and ends the chain. */
  takeStep(): SyncStep | undefined {
    const chain = this.nextToSync;
    this.nextToSync = null;
    if (!chain) return undefined;
    let previous: SyncStep | undefined;
    let step = chain;
    while (step.nextStep) {
      previous = step;
      step = step.nextStep;
    }
    return snapshot({ ...step, prevId: previous?.currentId ?? step.prevId });
  }

  /** Adds the stored step of a temporary record to the chain; for any other, the given step or an empty one. */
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

  /** Adds a step to the chain. It replaces the first one if both are of the same request; otherwise it comes last. */
  addNextStep(step: SyncStep): void {
    const chain = this.nextToSync;
    if (!chain || chain.currentId === step.currentId) this.nextToSync = step;
    else lastOf(chain).nextStep = { ...step, nextStep: undefined };
  }

  /** Adds a key to those that the chain clears. Nothing to do without a chain: a record's own key is cleared anyway. */
  addHoldToClearOptions(key: string): void {
    const holds = this.nextToSync?.clearOptions?.holds;
    if (holds && !holds.includes(key)) holds.push(key);
  }
}

const lastOf = (step: SyncStep): SyncStep => (step.nextStep ? lastOf(step.nextStep) : step);
