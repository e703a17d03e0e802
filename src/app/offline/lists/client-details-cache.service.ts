import { Service } from '@angular/core';
import type { ClientModel } from '../../signin/models/client.model';
import { RecordCache } from './record-cache.store';
import { roomFor } from './room';

/** The clients that were opened last, with their contacts and projects. Whoever changes a copy does it here. */
@Service()
export class ClientDetailsCache extends RecordCache<ClientModel> {
  constructor() {
    super('client', roomFor(10), 'client_details');
  }
}
