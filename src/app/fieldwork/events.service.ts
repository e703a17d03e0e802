import { Service } from '@angular/core';
import { OfflineCrudService } from '../offline/offline-crud.service';

/** The field worker's jobs; also the road on which many services send their calls. */
@Service()
export class EventsService extends OfflineCrudService {
  /** The current job. */
  jobId?: number;

  constructor() {
    super('events');
    this.core.on('logout').subscribe(() => (this.jobId = undefined));
  }

  /** The device's copy of the current job; with an id, that job becomes the current one. */
  loadOne(id = this.jobId): Record<string, unknown> | undefined {
    this.jobId = id;
    return this._docs.find((job) => Number(job['id']) === id);
  }
}
