import { Component, computed, inject, input, ViewEncapsulation } from '@angular/core';
import type { ServiceModel } from '../../company/models/service.model';
import { EstimateService } from '../estimate.service';
import { EstimateBundleComponent } from './estimate-bundle.component';
import { EstimateLineComponent } from './estimate-line.component';
import { keyOfLine } from './line-order';
import type { SavedLines } from './line-states';

/** The lines of the estimate that is being edited, as rows of the card around them. */
@Component({
  selector: 'services-view',
  imports: [EstimateBundleComponent, EstimateLineComponent],
  template: `
    @for (line of lines(); track keyOfLine(line)) {
      @if (line.type === 'bundle') {
        <estimate-bundle [bundle]="line" [saved]="saved()" />
      } @else {
        <estimate-line [line]="line" [saved]="saved()" />
      }
    }
  `,
  styleUrl: './services-view.component.css',
  encapsulation: ViewEncapsulation.None,
})
export class ServicesViewComponent {
  private readonly estimates = inject(EstimateService);

  /** Whether lines that the server has are locked, as for a field worker, who only adds new ones. */
  readonly lockSaved = input(false);
  /** Whether locked lines show what they cost. */
  readonly showPrice = input(true);
  /** Whether the estimate was made in a period that the company has closed. */
  readonly isFinancialLocked = input(false);

  private readonly items = this.estimates.live((estimate) => estimate?.items ?? []);
  protected readonly lines = computed<ServiceModel[]>(() => [...this.items()], {
    equal: (a, b) => a.length === b.length && a.every((line, i) => line === b[i]),
  });
  protected readonly saved = computed<SavedLines>(() => ({
    areLocked: this.lockSaved(),
    showPrice: this.showPrice(),
    isFinancialLocked: this.isFinancialLocked(),
  }));
  protected readonly keyOfLine = keyOfLine;
}
