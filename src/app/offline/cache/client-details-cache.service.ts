import { Service } from '@angular/core';
import type { ClientModel } from '../../company/models/client.model';
import { RecordCache } from './record-cache.store';

/** Cache of the clients that were opened last, with contacts and projects. Cached clients are changed only here. */
@Service()
export class ClientDetailsCache extends RecordCache<ClientModel> {
  constructor() {
    super('client', 50, 'client_details');
  }
}
