import { computed, inject, Service, Signal, signal } from '@angular/core';
import { CoreService } from '../core/core.service';
import type { WorkingEstimate } from './working-estimate.model';

/**
 * The one estimate that is being edited. The screens and rules of estimates change it and its lines in place, so call
 * `redraw()` after each change, and read what a template shows through `live()` or `estimate()`.
 */
@Service()
export class EstimateState {
  private readonly current = signal<WorkingEstimate | undefined>(undefined, { equal: () => false });
  readonly estimate = this.current.asReadonly();

  /** Whether an estimate is being opened, and the server's changes are on their way. */
  readonly gettingDraft = signal(false);
  /** Whether a line is on an invoice, so that discount and tax stay as they are. */
  readonly isEstimateInvoiced = signal(false);
  /** Whether the device holds a drawing of the scheme that the server lacks. */
  readonly showRestore = signal(false);
  readonly blockRestoreToggling = signal(false);
  /** Whether a new drawing of the scheme is being stored. */
  readonly schemeIsStoring = signal(false);
  /** Whether the user is typing the price of a man-hour. */
  readonly isMHRFocused = signal(false);

  constructor() {
    inject(CoreService)
      .on('logout')
      .subscribe(() => this.open(undefined));
  }

  private openings = 0;

  /** Closes the estimate to open another. The returned function tells whether the user still waits for this opening. */
  startOpening(): () => boolean {
    this.open(undefined);
    this.gettingDraft.set(true);
    const own = this.openings;
    return () => own === this.openings;
  }

  /** Makes an estimate the open one; `undefined` only closes the last. */
  open(estimate: WorkingEstimate | undefined): void {
    if (!estimate) {
      this.openings++;
      this.gettingDraft.set(false);
    }
    this.showRestore.set(false);
    this.schemeIsStoring.set(false);
    this.isMHRFocused.set(false);
    this.isEstimateInvoiced.set(
      !!estimate?.items.some(
        ({ invoiceId, items }) => invoiceId || items?.some((it) => it.invoiceId),
      ),
    );
    this.current.set(estimate);
  }

  redraw(): void {
    this.current.update((estimate) => estimate);
  }

  /**
   * A value of the estimate or of one of its lines, read again after each `redraw()`. A record counts as changed each time,
   * because it may have changed in place.
   */
  live<T>(read: (estimate: WorkingEstimate | undefined) => T): Signal<T> {
    return computed(() => read(this.current()), {
      equal: (a, b) => Object.is(a, b) && (a === null || typeof a !== 'object'),
    });
  }

  isOpen(estimate: WorkingEstimate): boolean {
    return this.current() === estimate;
  }
}
