/** Payments in the form in which replies contain them. */
import type { Reader } from '../../core/domain.ts';
import { fileRows } from '../../media/files.ts';
import { company } from '../../company/company.ts';
import type { Payment } from '../invoices/records.ts';
import { payments, shares } from '../invoices/tables.ts';

/** The payments for a project, with a row for each share. */
export function paymentRows({ store, web }: Reader, estimate: number): Payment[] {
  const methods = company(store).payment_methods;
  // A payment for two invoices gives two rows with the same `payment_id`. Each has its own share
  // as `amount`, but notes and tips repeat those of the whole payment, so adding up tips over the
  // rows would count them twice.
  return store.list(shares, { estimate }).map((share) => {
    const payment = store.need(payments, share.payment);
    // Only the first file counts as the receipt; without one, the path is empty and `file` is
    // null.
    const [receipt] = fileRows(store, { kind: 'payment', id: payment.id }, web);
    return {
      payment_id: payment.id,
      amount: share.amount,
      estimate_id: estimate,
      invoice_id: share.invoice,
      payment: {
        payment_notes: payment.notes,
        payment_tips: payment.tips,
        payment_date: payment.time,
        payment_type: share.isDeposit ? 'deposit' : 'invoice',
        pay_method_string: methods[payment.method],
        file_path: receipt?.url ?? '',
        file: receipt ? { name: receipt.name, extension: receipt.extension } : null,
      },
    };
  });
}
