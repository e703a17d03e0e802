import { Service } from '@angular/core';
import { RecordCache } from '../../offline/cache/record-cache.store';
import type { InvoiceModel } from '../../company/models/invoice.model';

/** The invoices that the device keeps: those that were listed or opened last, and all that were made without network. */
@Service()
export class InvoiceCache extends RecordCache<InvoiceModel> {
  constructor() {
    super('invoice', 300);
  }
}
