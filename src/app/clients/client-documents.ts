import { Service } from '@angular/core';
import { DocumentStore } from '../offline/cache/document-store.base';
import type { ClientModel } from '../company/models/client.model';

export const RECENT_CLIENTS = 200;

/**
 * Cache of the clients that were listed or opened last, which other code may read. Not used by the app's screens: they take
 * a client from `ClientDetailsCache`.
 */
@Service()
export class ClientDocumentsStore extends DocumentStore<
  ClientModel & { id: number; localId?: number }
> {
  protected override readonly limit = RECENT_CLIENTS;

  constructor() {
    super('client');
  }
}
