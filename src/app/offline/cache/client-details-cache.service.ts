import { Service } from '@angular/core';
import type { ClientModel } from '../../company/models/client.model';
import { RecordCache } from './record-cache.store';

/**
 * Cache of the clients that were opened last, with contacts and projects. Change its records only by its own methods. Other
 * caches hold copies of a client: `CLIENTS` in `withdrawn-records.service.ts` lists them.
 */
@Service()
export class ClientDetailsCache extends RecordCache<ClientModel> {
  constructor() {
    super('client', 50, 'client_details');
  }
}
