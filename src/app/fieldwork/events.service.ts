import { Service } from '@angular/core';
import { OfflineCrudService } from '../offline/offline-crud.service';

/** The field worker's jobs; also the road on which many services send their calls. */
@Service()
export class EventsService extends OfflineCrudService {
  constructor() {
    super('events');
  }
}
