import { Component, inject } from '@angular/core';
import { ActivatedRoute, RouterLink } from '@angular/router';
import { EstimateService } from '../app/estimates/estimate.service';

/** Leads to the property scheme as the estimate's editor does. It opens `?client_id=…&lead_id=…`, of a saved one
 * `&estimate_id=…` too. */
@Component({
  selector: 'bench-scheme',
  imports: [RouterLink],
  template: `<div class="scroll-box">
    <div class="pad">
      <button type="button" class="btn _secondary" (click)="open()">Open the estimate again</button>
      @if (estimates.estimate(); as estimate) {
        <a class="btn" routerLink="/estimator/estimate/create/scheme">
          {{ estimates.showRestore() ? 'Restore' : estimate.scheme.result ? 'Edit' : 'Add' }} scheme
        </a>
        <button
          type="button"
          class="btn _secondary"
          [disabled]="estimates.schemeIsStoring()"
          (click)="save()"
        >
          Save the estimate
        </button>
        <p role="status">{{ estimates.schemeIsStoring() ? 'Storing' : 'Ready' }}</p>
        <p id="result">{{ estimate.scheme.result?.slice(0, 100) }}</p>
      }
    </div>
  </div>`,
})
export default class SchemeScreen {
  protected readonly estimates = inject(EstimateService);
  private readonly query = inject(ActivatedRoute).snapshot.queryParamMap;

  constructor() {
    if (!this.estimates.estimate()) void this.open();
  }

  protected async save(): Promise<void> {
    if (await this.estimates.createEstimate('estimate')) this.estimates.close();
  }

  protected async open(): Promise<void> {
    const ids = ['client_id', 'lead_id', 'estimate_id'].map((name) => Number(this.query.get(name)));
    await this.estimates.getDraft(ids[0], ids[1], ids[2] || undefined);
  }
}
