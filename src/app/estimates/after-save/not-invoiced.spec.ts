/*
 * Checks that open lines are returned by name for a saved invoice, and that a temporary invoice id
 * gives an empty text.
 */
import { newTemporaryId } from '../../core/records';
import { linesNotInvoiced } from './not-invoiced';

it('names the lines that no invoice has, but none while the invoice waits for the network', () => {
  const line = (name: string, invoiceId?: number, statusId = 0) => ({ name, invoiceId, statusId });
  const items = [line('Prune', 50026), line('Grind'), line('Declined', undefined, 1)];
  expect(linesNotInvoiced({ _id: 50026 }, { items } as never)).toBe('Grind');
  expect(linesNotInvoiced({ _id: newTemporaryId() }, { items } as never)).toBe('');
});
