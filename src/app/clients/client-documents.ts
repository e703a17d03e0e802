import { Service } from '@angular/core';
import { DocumentStore } from '../offline/document-store.base';
import type { ClientModel } from '../signin/models/client.model';

export const RECENT_CLIENTS = 200;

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
