import { Service } from '@angular/core';
import type { WorkorderModel } from '../company/models/workorder.model';
import { RecordCache } from '../offline/cache/record-cache.store';

/** The work orders that the device keeps: those that were listed or opened last, and all that were made without network. */
@Service()
export class WorkorderCache extends RecordCache<WorkorderModel> {
  constructor() {
    super('workorder', 150);
  }
}
