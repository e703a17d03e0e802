import type { PaymentModel } from '../../../signin/models/payment.model';
import { wholePayments } from './whole-payments';

const part = (_id: number, amount: number, type: string) =>
  ({ _id, amount, type, tips: 20 }) as PaymentModel;

it('lists each payment once, with all that it has paid here and one tip', () => {
  const parts = [part(1, 0.1, 'deposit'), part(2, 5, 'invoice'), part(1, 0.2, 'deposit')];
  expect(wholePayments([...parts, part(2, 7, 'deposit')])).toEqual([
    part(1, 0.3, 'deposit'),
    part(2, 12, 'invoice, deposit'),
  ]);
});
