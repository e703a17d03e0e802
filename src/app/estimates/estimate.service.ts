import { inject, Service } from '@angular/core';
import { ChangeOutcome, ChangesService } from '../offline/changes.service';

@Service()
export class EstimateService {
  private readonly changes = inject(ChangesService);

  /** Null for nobody. */
  changeEstimator(estimateId: number, estimatorId: number | null): Promise<ChangeOutcome> {
    return this.changes.send('/estimates/change_estimator', {
      estimate_id: estimateId,
      estimator_id: estimatorId,
    });
  }
}
