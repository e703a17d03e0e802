import type { InvoiceStatus } from '../../company/configuration.model';

/** The CSS classes that colour the status of an invoice. The server makes it overdue, after its due date. */
export function invoiceTone({
  completed,
  overdue,
  default: isNew,
}: Partial<InvoiceStatus>): string {
  if (overdue) return '_danger';
  if (completed) return '_ok';
  return isNew ? '' : '_warning _begun';
}
