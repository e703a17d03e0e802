/*
 * Lets a discount or tax that was changed on this device be merged with the estimate as the server
 * has it now. `read` fetches that estimate and puts its terms into the form that `bodyOf` gives a
 * change, so that both can be compared member by member. `doubts` goes the other way: `changed`
 * turns a body back into terms, by which the estimate is added up to see whether the user must be
 * asked. `describe` words a clash between two bodies. The base class holds what both kinds share,
 * and the subclasses convert their own members.
 */
import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import type { PartNames } from '../../offline/merge/asked-members';
import type { ClashText, Read, SharedRecord } from '../../offline/merge/shared-record';
import type { Clash, MergeShape } from '../../offline/merge/three-way';
import type { Payload } from '../../offline/queue/offline-request';
import type { Call } from '../../offline/queue/temporary-ids';
import { ConfigService } from '../../company/config.service';
import { taxModel } from '../../company/configuration';
import { MoneyPipe } from '../../company/format/money.pipe';
import type { EstimateModel, RawEstimate } from '../../company/models/estimate.model';
import { UxService } from '../../company/ux.service';
import { savedSums } from '../saving/saved-sums';
import { answeredSince, answerOf } from '../saving/client-answer';
import type { Terms } from './totals';

export const UPDATE_DISCOUNT = '/estimates/updateDiscount';
export const UPDATE_TAX = '/estimates/updateTax';

export type SavedDiscount = Partial<
  Pick<EstimateModel['discount'], 'amount' | 'isPercent' | 'comment'>
>;
/**
 * Without a `title`, `bodyOf` derives one from the name, value and rate.
 */
export type SavedTax = Partial<EstimateModel['tax']> & { title?: string };

/** Members that only stand beside a discount or a tax. `whole`: the estimate to which it belongs. */
const BESIDE = ['signed_total', 'estimate_status', 'whole'] as const;

/**
 * Has no entry for the percent flag, as `describe` shows it as part of the amount.
 */
const DISCOUNT_NAMES: Record<string, string> = {
  discount_amount: 'c.discount',
} satisfies PartNames<SharedDiscount, ReturnType<SharedDiscount['bodyOf']>>;

const TAX_NAMES: Record<string, string> = {
  disabled: 'c.tax',
  inclTax: 'e.taxIncluded',
} satisfies PartNames<SharedTax, ReturnType<SharedTax['bodyOf']>>;

/** Merges a changed discount or tax of a saved estimate with what colleagues have made of it. */
abstract class SharedTerms {
  protected readonly config = inject(ConfigService);
  protected readonly money = new MoneyPipe();
  protected readonly translate = inject(TranslateService);
  private readonly ux = inject(UxService);

  readonly kind = 'whole';

  /**
   * Must give the same members as the body of a change, or the two versions couldn't be compared.
   */
  protected abstract termsOf(estimate: EstimateModel): Payload;
  /** The changed terms, by which the estimate is added up. */
  protected abstract changed(body: Payload): Partial<Terms>;

  /**
   * Gives undefined if there is no estimate to compare with. `whole` keeps the complete estimate
   * beside the terms, because `doubts` needs its lines.
   */
  async read({ body }: Call, read: Read): Promise<Payload | undefined> {
    const reply = await read<{ data?: RawEstimate }>(`/estimates/fetch/${body.estimate_id}`);
    const estimate = this.ux.getFormattedEstimate(reply.data);
    if (!estimate) return undefined;
    const about = estimate.client?.name;
    return { ...this.termsOf(estimate), ...answerOf(estimate), whole: estimate, about };
  }

  doubts(merged: Payload, theirs: Payload, seen: Payload[]): ClashText[] {
    // Replaces only the discount or only the tax; the lines and the other terms stay those of the
    // given estimate.
    const totalOf = (estimate: EstimateModel, body: Payload) => {
      const summed = { ...estimate, items: estimate.items ?? [], ...this.changed(body) };
      return savedSums(summed).calculation.total;
    };
    // The version that the user saw last, and the present one. The first may be missing, which is
    // why `known` is checked below.
    const [known, estimate] = [seen.at(-1), theirs].map((one) => one?.['whole'] as EstimateModel);
    // Both totals are over the present lines, first with the present terms and then with the
    // merged ones, so they differ by the change alone.
    const totals = [theirs, merged].map((body) => totalOf(estimate, body));
    const { translate, money, config } = this;
    const doubts = answeredSince(theirs, seen, totals, { translate, money, config });
    // A question about the client's answer goes first. Without the lines that the user saw there
    // is nothing to compare, and a change that leaves the total alone needs no question.
    if (doubts.length || !known?.items || totals[0] === totals[1]) return doubts;
    // The dialog has shown the new total, which the user may have named to the client: other lines make it another one.
    const sums = [totalOf(known, merged), totals[1]];
    // With lines of 1000, no tax and a new discount of 10%, the user saw 900. If a colleague has
    // since added a line of 200, the total is now 1080, and the question names both.
    if (sums[0] === sums[1]) return [];
    const [mine, now] = sums.map((sum) => money.inText(sum));
    return [{ name: translate.instant('e.totalTaxt'), mine, theirs: now }];
  }
}

@Service()
export class SharedDiscount extends SharedTerms implements SharedRecord {
  /**
   * The amount and its kind form one group, as 10 may be 10% or 10 in money: half of each version
   * would be a discount that nobody gave.
   */
  readonly shape = {
    fixed: ['estimate_id', ...BESIDE],
    groups: [['discount_amount', 'discount_percents']],
    texts: ['discount_comment'],
  } as const satisfies MergeShape;

  /**
   * Fills in what is missing, so that an absent comment and an empty one compare as equal.
   */
  bodyOf(estimate_id: number, { amount, isPercent, comment }: SavedDiscount) {
    return {
      estimate_id,
      discount_amount: amount ?? 0,
      discount_percents: isPercent ? 1 : 0,
      discount_comment: comment || '',
    };
  }

  protected termsOf({ _id, discount }: EstimateModel): Payload {
    return this.bodyOf(_id, discount);
  }

  protected changed({ discount_amount, discount_percents }: Payload): Partial<Terms> {
    const discount = { amount: Number(discount_amount), isPercent: !!discount_percents };
    return { discount };
  }

  describe({ mine, theirs }: Clash) {
    const textOf = ({ discount_amount, discount_percents }: Payload = {}) =>
      discount_percents
        ? `${Number(discount_amount)}%`
        : this.money.transform(Number(discount_amount));
    return {
      name: this.translate.instant(DISCOUNT_NAMES.discount_amount),
      mine: textOf(mine),
      theirs: textOf(theirs),
    };
  }
}

@Service()
export class SharedTax extends SharedTerms implements SharedRecord {
  /**
   * `disabled` holds the tax's title and belongs with its value. `inclTax` stands outside the
   * group, so it can clash by itself.
   */
  readonly shape = {
    fixed: ['estimate_id', 'estimate_no', ...BESIDE],
    groups: [['disabled', 'recommendationValue']],
  } as const satisfies MergeShape;

  /** The body that changes the tax. A local one, or one that isn't listed, is sent with its value too. */
  bodyOf(estimate_id: number, tax: SavedTax, isLocal = false) {
    const title = tax.title || taxModel(tax.name ?? '', tax.value, tax.rate).title;
    // Compares titles only, as `changed` does when it looks up the value.
    const isListed = this.config.taxes().some((listed) => listed.title === title);
    return {
      estimate_id,
      inclTax: tax.isInclude ? 1 : 0,
      disabled: title,
      ...((isLocal || !isListed) && { recommendationValue: tax.value }),
    };
  }

  protected termsOf({ _id, tax }: EstimateModel): Payload {
    return this.bodyOf(_id, tax);
  }

  /**
   * A listed tax may come without a value, which is then taken from the company's list. A value in
   * the body goes first: with 8 in the body and 13 in the list, it is 8.
   */
  protected changed({ disabled, recommendationValue, inclTax }: Payload): Partial<Terms> {
    const listed = this.config.taxes().find(({ title }) => title === disabled);
    const value = Number(recommendationValue ?? listed?.value);
    return { tax: { value, isInclude: !!inclTax } };
  }

  describe({ members, mine, theirs }: Clash) {
    // A clash is either over `inclTax`, shown as yes or no, or over the tax itself, shown by its
    // titles.
    const isTitle = !members.includes('inclTax');
    const textOf = ({ disabled, inclTax }: Payload = {}): string =>
      isTitle ? String(disabled) : this.translate.instant(inclTax ? 'c.yes' : 'c.no');
    return {
      name: this.translate.instant(TAX_NAMES[isTitle ? 'disabled' : 'inclTax']),
      mine: textOf(mine),
      theirs: textOf(theirs),
    };
  }
}
