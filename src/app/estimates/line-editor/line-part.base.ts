import { Directive, inject, input } from '@angular/core';
import type { ServiceModel } from '../../signin/models/service.model';
import { EstimateService } from '../estimate.service';

/** What the parts of the editor share: the line, which they change in place. */
@Directive()
export abstract class LinePart {
  protected readonly estimates = inject(EstimateService);

  readonly line = input.required<ServiceModel>();

  /** For the template: it is read again after each change. */
  protected readonly live = this.estimates.live(() => this.line());

  /** Takes the changes, prices the line, and keeps it in the draft. A new line stays from now on. */
  protected change(changes: Partial<ServiceModel> = {}, isFromRate = false): void {
    Object.assign(this.line(), { isNewItem: false, ...changes });
    this.estimates.calculateItem(this.line(), true, isFromRate);
  }
}
