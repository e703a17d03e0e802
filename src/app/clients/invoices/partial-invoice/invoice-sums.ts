import { cents } from '../../../core/money';
import { isOpenLine } from '../../../estimates/lines/line-states';
import { sum } from '../../../estimates/pricing/line-price';
import { addPart } from '../../../estimates/pricing/totals';
import type { DiscountModel, EstimateModel } from '../../../company/models/estimate.model';
import type { ServiceModel } from '../../../company/models/service.model';

/** The lines that can be invoiced, a bundle's in its place, without those that are declined or on an invoice. */
const openLines = (lines: ServiceModel[]) =>
  lines.flatMap((line) => (line.items?.length ? line.items : [line])).filter(isOpenLine);

/** The sum of the lines that can be invoiced, before tax. */
export const sumOfLines = (lines: ServiceModel[]) =>
  cents(sum(openLines(lines), ({ price }) => price));

/** A total less its discount. A percentage applies to each invoice; of an amount, this one takes what is `typed`. */
export const afterDiscount = (total: number, { isPercent, amount }: DiscountModel, typed: number) =>
  cents(total - (isPercent ? cents((total * amount) / 100) : typed));

/** Translation key of the reason why an invoice over `total` can't take this much of the discount. */
export function discountFault(
  typed: number,
  total: number,
  { free }: DiscountModel,
): string | undefined {
  if (free && typed > free) return 'a.discountAmountBiggerThanAllowed';
  return typed > total ? 'a.discountMustBeLessEqualTotal' : undefined;
}

/** The parts of an estimate that an invoice over some of its lines depends on. */
export type BilledEstimate = Pick<EstimateModel, 'items' | 'discount' | 'tax'>;

/**
 * How much the client pays above the agreed total in the end, if an invoice over the `chosen` lines takes this much of
 * a discount in money: the lines that are left may come to less than the rest of it, or save less tax by it.
 */
export function aboveAgreed(
  { items = [], discount: { isPercent, free }, tax }: BilledEstimate,
  chosen: ServiceModel[],
  typed: number,
): number {
  if (isPercent || !free) return 0;
  const total = (lines: ServiceModel[], amount: number) =>
    addPart(openLines(lines), { amount, isPercent: false }, tax).total;
  const others = items.filter((line) => !chosen.includes(line));
  return cents(total(chosen, typed) + total(others, free - typed) - total(items, free));
}

/** The least of a discount in money that this invoice has to take, so that the client never pays more than was agreed. */
export function leastDiscount(estimate: BilledEstimate, chosen: ServiceModel[]): number {
  const free = estimate.discount.free ?? 0;
  const [own, all] = [sumOfLines(chosen), sumOfLines(estimate.items ?? [])];
  const share = cents((free * own) / all) || 0;
  // a cent may come of rounding each invoice
  const isEnough = (amount: number) => aboveAgreed(estimate, chosen, amount) <= 0.01;
  return [0, cents(Math.max(0, free - all + own))].find(isEnough) ?? share;
}
