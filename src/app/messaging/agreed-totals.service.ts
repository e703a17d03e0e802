import { inject, Service } from '@angular/core';
import { CoreService } from '../core/core.service';

/**
 * The total to which each estimate comes by its last save, if a question before that has named it. The messages after the save
 * rest on the total of the editor, which lacks what a colleague has changed meanwhile.
 */
@Service()
export class AgreedTotals {
  private readonly totals = new Map<number, number>();

  constructor() {
    inject(CoreService)
      .on('logout')
      .subscribe(() => this.totals.clear());
  }

  /** Notes the total that a question names. Without the user's yes there is no save, and so no message. */
  note(estimateId: unknown, total: number): void {
    this.totals.set(Number(estimateId), total);
  }

  of(estimateId: unknown): number | undefined {
    return this.totals.get(Number(estimateId));
  }
}
