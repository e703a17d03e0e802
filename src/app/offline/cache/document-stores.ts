import { Service } from '@angular/core';
import type { AgendaEntry } from '../../../../server/fieldwork/records';
import type { TaxModel } from '../../company/configuration.model';
import type { LeadModel } from '../../company/models/lead.model';
import type { UserModel } from '../../signin/user.model';
import { DocumentStore } from './document-store.base';

/** Cache of the company's users. */
@Service()
export class UserDocumentsStore extends DocumentStore<UserModel> {
  constructor() {
    super('user');
  }
}

/** Cache of the leads that were listed or opened last, for the estimates that are begun on them. */
@Service()
export class FormattedLeadDocuments extends DocumentStore<
  LeadModel & { id: number; localId?: number }
> {
  protected override readonly limit = 100;

  constructor() {
    super('formattedLead');
  }
}

/** Cache of the local taxes that came with leads, by the places where they apply. Null where there is none. */
@Service()
export class LocalTaxDocuments extends DocumentStore<{ id: string; tax: TaxModel | null }> {
  protected override readonly limit = 300;

  constructor() {
    super('localTax');
  }
}

/** Cache of the field worker's jobs, as the server sent them. */
@Service()
export class JobDocumentsStore extends DocumentStore<AgendaEntry> {
  protected override readonly limit = 400;

  constructor() {
    super('job');
  }
}
