// Part of the app's interface, not used by its screens.

import { Service } from '@angular/core';
import { DocumentStore } from '../offline/document-store.base';
import type { ClientModel } from '../signin/models/client.model';

/** Cache of clients, by their ids. Whoever needs it adds them. */
@Service()
export class ClientDocumentsStore extends DocumentStore<
  ClientModel & { id: number; localId?: number }
> {
  protected override readonly limit = 200;

  constructor() {
    super('client');
  }
}
