import { cents } from '../../../core/money';
import { isOpenLine } from '../../../estimates/lines/line-states';
import { sum } from '../../../estimates/pricing/line-price';
import type { DiscountModel } from '../../../signin/models/estimate.model';
import type { ServiceModel } from '../../../signin/models/service.model';

/** Lines before tax. Those of a bundle that are declined, or on another invoice, don't come along. */
export const sumOfLines = (lines: ServiceModel[]) =>
  cents(
    sum(lines, ({ price, items }) =>
      items?.length ? sum(items.filter(isOpenLine), (line) => line.price) : price,
    ),
  );

/** A percentage goes along with each invoice; of an amount of money the user says how much this one takes. */
export const afterDiscount = (total: number, { isPercent, amount }: DiscountModel, typed: number) =>
  cents(total - (isPercent ? (total * amount) / 100 : typed));

/** Key of the text that says why an invoice over `total` can't take this much of the discount. */
export function discountFault(
  typed: number,
  total: number,
  { free }: DiscountModel,
): string | undefined {
  if (free && typed > free) return 'a.discountAmountBiggerThanAllowed';
  return typed > total ? 'a.discountMustBeLessEqualTotal' : undefined;
}
