/** Receiving payments, shared by all calls that do this. */
import type { StoredCard } from '../tables.ts';
import { type Actor, Refusal } from '../../core/domain.ts';
import type { Store } from '../../core/store.ts';
import { estimateNo, invoiceNo } from '../../leads/project.ts';
import { leads } from '../../leads/tables.ts';
import { noteOnProject } from '../../messaging/notes.ts';
import { company, moneyText } from '../../company/company.ts';
import { cents, sumOf } from '../../estimates/sums.ts';
import { estimates } from '../../estimates/tables.ts';
import { settleInvoice } from '../invoices/invoices.changes.ts';
import {
  invoices,
  payments,
  shares,
  type StoredPayment,
  type StoredShare,
} from '../invoices/tables.ts';

/** The fee for paying this amount by card. */
export function cardFee(store: Store, amount: number, species: StoredCard['species']): number {
  const { cc_extra_fee, cc_fee_applies_on_above, cc_fee_not_charge_debit_cards } = company(store);
  // The limit itself is charged: only amounts below it are free. Debit cards are free at any
  // amount if the company has set this.
  const isFree =
    amount < cc_fee_applies_on_above || (species === 'DEBIT' && cc_fee_not_charge_debit_cards);
  // The setting is a percentage: at 3, an amount of 250 costs 7.50.
  return isFree ? 0 : cents((amount * cc_extra_fee) / 100);
}

export type Share = Pick<StoredShare, 'estimate' | 'invoice' | 'amount'>;

/** Stores a payment with its shares in `parts`. What exceeds these is added to the last one. */
export function addPayment(
  actor: Actor,
  details: Omit<StoredPayment, 'id' | 'user'>,
  parts: Share[],
): StoredPayment {
  const { store, user } = actor;
  // Rounded to cents, so that tiny errors of the addition neither refuse a payment nor leave a
  // remainder. A payment of 133 for parts of 100 leaves 33 for the last part. The refusal comes
  // before anything is stored.
  const above = cents(details.amount - sumOf(parts.map(({ amount }) => amount)));
  if (above < 0) throw new Refusal(200, 'The payment is less than its parts');

  const payment = store.add(payments, { ...details, user: user.id });
  const settings = company(store);
  parts.forEach((part, index) => {
    const amount = cents(part.amount + (index === parts.length - 1 ? above : 0));
    // A part without money gets no share and no note, and its invoice isn't settled.
    if (!amount) return;
    // `isDeposit` records how the money came in. It stays true when the share is passed to an
    // invoice later, as `addInvoice` copies it.
    store.add(shares, { ...part, payment: payment.id, isDeposit: !part.invoice, amount });

    const lead = store.need(leads, store.need(estimates, part.estimate).lead);
    // No invoice has the id 0, as their ids start at 50001, so a deposit finds none and takes the
    // branch below.
    const invoice = store.get(invoices, part.invoice ?? 0);
    const paid = `${moneyText(settings, amount)} paid (${settings.payment_methods[details.method]})`;
    if (!invoice) {
      const subject = { type: 'Estimate', id: part.estimate } as const;
      noteOnProject(actor, lead, `Estimate ${estimateNo(lead.id)}: ${paid} ahead`, subject);
      return;
    }
    const subject = { type: 'Invoice', id: invoice.id } as const;
    noteOnProject(actor, lead, `Invoice ${invoiceNo(lead.id, invoice.part)}: ${paid}`, subject);
    // Must come after the share is stored, because the amount due decides whether the invoice
    // becomes paid or overpaid.
    settleInvoice(actor, invoice);
  });
  return payment;
}
