import { Directive, inject, input } from '@angular/core';
import type { ServiceModel } from '../../company/models/service.model';
import { EstimateService } from '../estimate.service';

/** Base of the parts of the line's editor: each has the line, and changes it in place. */
@Directive()
export abstract class LinePart {
  protected readonly estimates = inject(EstimateService);

  readonly line = input.required<ServiceModel>();

  /** The line for the template, which reads it again after each change. */
  protected readonly live = this.estimates.live(() => this.line());

  /** Applies changes to the line, prices it, and keeps it in the draft. A new line stays from now on. */
  protected change(changes: Partial<ServiceModel> = {}, isFromRate = false): void {
    Object.assign(this.line(), { isNewItem: false, ...changes });
    this.estimates.calculateItem(this.line(), true, isFromRate);
  }
}
