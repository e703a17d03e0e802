/** An invoice with the related records that a reply nests in it. Without them, it comes from invoices.rows.ts. */
import type { Reader } from '../../core/domain.ts';
import { leadAndClient } from '../../estimates/estimates.nesting.ts';
import { estimateRow } from '../../estimates/estimates.rows.ts';
import { estimates } from '../../estimates/tables.ts';
import { invoiceRow } from './invoices.rows.ts';
import type { Invoice } from './records.ts';
import type { StoredInvoice } from './tables.ts';

export function wholeInvoice(reader: Reader, invoice: StoredInvoice): Invoice {
  const stored = reader.store.need(estimates, invoice.estimate);
  const estimate = { ...estimateRow(reader, stored), ...leadAndClient(reader, stored) };
  return { ...invoiceRow(reader, invoice, estimate), lead: estimate.lead, estimate };
}
