import { cents } from '../../../core/money';
import type { PaymentModel } from '../../../company/models/payment.model';

/** Joins the parts of each payment: the server lists one for each record that was paid, and each has the whole tip. */
export function wholePayments(parts: PaymentModel[]): PaymentModel[] {
  const whole = new Map<number, PaymentModel>();
  for (const part of parts) {
    const { amount, type } = whole.get(part._id) ?? { amount: 0, type: part.type };
    const types = new Set([...(type?.split(', ') ?? []), part.type]);
    whole.set(part._id, {
      ...part,
      type: [...types].join(', '),
      amount: cents(amount + part.amount),
    });
  }
  return [...whole.values()];
}
