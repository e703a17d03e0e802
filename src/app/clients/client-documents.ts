import { Service } from '@angular/core';
import { DocumentStore } from '../offline/document-store.base';
import { roomFor } from '../offline/lists/room';
import type { ClientModel } from '../signin/models/client.model';

export const RECENT_CLIENTS = roomFor(40);

/** Cache of the clients that were listed or opened last. */
@Service()
export class ClientDocumentsStore extends DocumentStore<
  ClientModel & { id: number; localId?: number }
> {
  protected override readonly limit = RECENT_CLIENTS;

  constructor() {
    super('client');
  }
}
