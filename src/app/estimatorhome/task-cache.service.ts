import { Service } from '@angular/core';
import type { Task } from '../../../server/estimatorhome/records';
import { RecordCache } from '../offline/cache/record-cache.store';
import type { Raw } from '../company/models/raw';

/** The cache of recently opened tasks, as the server sent them. */
@Service()
export class TaskCache extends RecordCache<Raw<Task>> {
  constructor() {
    super('task', 100);
  }
}
