import { isTemporaryId } from '../../core/records';
import type { EstimateModel } from '../../company/models/estimate.model';
import type { InvoiceModel } from '../../company/models/invoice.model';
import { isOpenLine } from '../lines/line-states';

/**
 * Names of the lines that no invoice has: an invoice stays as it is when its estimate gets another line. One that waits for the
 * network will be over all lines, which don't name it yet.
 */
export function linesNotInvoiced(
  invoice: Pick<InvoiceModel, '_id'> | undefined,
  estimate: Pick<EstimateModel, 'items'> | undefined,
): string {
  if (!invoice || isTemporaryId(invoice._id)) return '';
  const open = (estimate?.items ?? []).filter(isOpenLine);
  return open.map(({ name }) => name).join(', ');
}
