import { Service } from '@angular/core';
import { RecordCopies } from '../../offline/lists/record-copies.store';
import { roomFor } from '../../offline/lists/room';
import type { EstimateModel } from '../../signin/models/estimate.model';

/** The estimates that the device keeps: those that were listed or opened last, and all that were made without network. */
@Service()
export class EstimateCopies extends RecordCopies<EstimateModel> {
  constructor() {
    super('estimate', roomFor(60));
  }
}
