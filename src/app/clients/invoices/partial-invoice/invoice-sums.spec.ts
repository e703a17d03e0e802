/*
 * Checks the sums behind an invoice over part of an estimate: what its open lines come to, what a
 * discount leaves, and how much of a money discount it must take so the client doesn't end up
 * paying more than agreed.
 */
import type { DiscountModel } from '../../../company/models/estimate.model';
import type { ServiceModel } from '../../../company/models/service.model';
import {
  aboveAgreed,
  afterDiscount,
  type BilledEstimate,
  discountFault,
  leastDiscount,
  sumOfLines,
} from './invoice-sums';

it('sums the lines to cents, and of a bundle what is still open', () => {
  const items = [{ price: 20 }, { price: 30, invoiceId: 50001 }, { price: 40, statusId: 1 }];
  // The bundle's own 90 gives way to its one open line, while an empty bundle counts itself: 0.1 +
  // 0.2 + 20 + 7.
  const lines = [{ price: 0.1 }, { price: 0.2 }, { price: 90, items }, { price: 7, items: [] }];
  expect(sumOfLines(lines as ServiceModel[])).toBe(27.3);
});

// 5% of 33.30 is 1.665, rounded to 1.67 before it is subtracted.
it.each<[typed: number, DiscountModel, total: number, fault?: string]>([
  [0, { isPercent: true, amount: 5 }, 31.63],
  [12.35, { isPercent: false, amount: 50, free: 50 }, 20.95],
  [33.3, { isPercent: false, amount: 50, free: 50 }, 0],
  [40, { isPercent: false, amount: 50, free: 50 }, -6.7, 'a.discountMustBeLessEqualTotal'],
  [20, { isPercent: false, amount: 50, free: 15 }, 13.3, 'a.discountAmountBiggerThanAllowed'],
])('an invoice over 33.30 that takes %d of %o costs %d', (typed, discount, total, fault) => {
  expect(afterDiscount(33.3, discount, typed)).toBe(total);
  expect(discountFault(typed, 33.3, discount)).toBe(fault);
});

const untaxed = { nonTaxable: true };

// An untaxed other line forces the proportional share, 100 × 540 / 965 = 55.96; taking nothing
// loses its 13% tax, 7.27.
it.each<[string, off: number, other: Partial<ServiceModel>, isInclude: boolean, number, number]>([
  ['carries all of the rest', 425, {}, false, 0, 0],
  ['carries less', 450, {}, false, 25, 28.25],
  ['is declined', 100, { statusId: 1 }, false, 100, 113],
  ['saves no tax', 100, untaxed, false, 55.96, 7.27],
  ['saves no tax, which the prices contain', 100, untaxed, true, 0, 0],
])('if the other line %s', (_, free, other, isInclude, least, aboveWithout) => {
  const chosen = [{ price: 540 }] as ServiceModel[];
  // Both lists must hold the same object, as aboveAgreed tells the other lines by identity.
  const estimate = {
    items: [...chosen, { price: 425, ...other }],
    discount: { amount: free, free, isPercent: false },
    tax: { value: 13, isInclude },
  } as BilledEstimate;
  expect(leastDiscount(estimate, chosen)).toBe(least);
  expect(aboveAgreed(estimate, chosen, 0)).toBe(aboveWithout);
  expect(aboveAgreed(estimate, chosen, least)).toBeLessThanOrEqual(0.01);
});
