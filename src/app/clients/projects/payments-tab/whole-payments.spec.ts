/*
 * Checks the joining of payments whose parts come interleaved.
 */
import type { PaymentModel } from '../../../company/models/payment.model';
import { wholePayments } from './whole-payments';

const part = (_id: number, amount: number, type: string) =>
  ({ _id, amount, type, tips: 20 }) as PaymentModel;

// Payment 2 adds up 5, 7 and 1 to 13 and names "deposit" once, though two parts have it.
it('lists each payment once, with all that it has paid here and one tip', () => {
  const parts = [part(1, 0.1, 'deposit'), part(2, 5, 'invoice'), part(1, 0.2, 'deposit')];
  const rest = [part(2, 7, 'deposit'), part(2, 1, 'deposit')];
  expect(wholePayments([...parts, ...rest])).toEqual([
    part(1, 0.3, 'deposit'),
    part(2, 13, 'invoice, deposit'),
  ]);
});
