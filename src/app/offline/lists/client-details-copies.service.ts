import { Service } from '@angular/core';
import type { ClientModel } from '../../signin/models/client.model';
import { RecordCopies } from './record-copies.store';
import { roomFor } from './room';

/** The clients that were opened last, with their contacts and projects. Whoever changes a copy does it here. */
@Service()
export class ClientDetailsCopies extends RecordCopies<ClientModel> {
  constructor() {
    super('client', roomFor(10), 'client_details');
  }
}
