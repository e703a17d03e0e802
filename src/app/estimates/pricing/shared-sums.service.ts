import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import type { Read, SharedRecord } from '../../offline/merge/shared-record';
import type { Clash, MergeShape } from '../../offline/merge/three-way';
import type { Payload } from '../../offline/offline-request';
import type { Call } from '../../offline/temporary-ids';
import { ConfigService } from '../../signin/config.service';
import { taxModel } from '../../signin/configuration';
import { MoneyPipe } from '../../signin/format/money.pipe';
import type { EstimateModel, RawEstimate } from '../../signin/models/estimate.model';
import { UxService } from '../../signin/ux.service';

export const UPDATE_DISCOUNT = '/estimates/updateDiscount';
export const UPDATE_TAX = '/estimates/updateTax';

export type SavedDiscount = Partial<
  Pick<EstimateModel['discount'], 'amount' | 'isPercent' | 'comment'>
>;
export type SavedTax = Partial<EstimateModel['tax']> & { title?: string };

/** Merges a changed discount of a saved estimate with what colleagues have made of it. */
@Service()
export class SharedDiscount implements SharedRecord {
  private readonly money = new MoneyPipe();
  private readonly translate = inject(TranslateService);
  private readonly ux = inject(UxService);

  readonly kind = 'whole';
  readonly shape: MergeShape = {
    fixed: ['estimate_id'],
    groups: [['discount_amount', 'discount_percents']],
    texts: ['discount_comment'],
  };

  bodyOf(estimate_id: number, { amount, isPercent, comment }: SavedDiscount): Payload {
    return {
      estimate_id,
      discount_amount: amount ?? 0,
      discount_percents: isPercent ? 1 : 0,
      discount_comment: comment || '',
    };
  }

  async read(call: Call, read: Read): Promise<Payload | undefined> {
    const estimate = this.ux.getFormattedEstimate(await fetchEstimate(call, read));
    return estimate && this.bodyOf(estimate._id, estimate.discount);
  }

  describe({ mine, theirs }: Clash) {
    const textOf = ({ discount_amount, discount_percents }: Payload = {}) =>
      discount_percents
        ? `${Number(discount_amount)}%`
        : this.money.transform(Number(discount_amount));
    return {
      name: this.translate.instant('c.discount'),
      mine: textOf(mine),
      theirs: textOf(theirs),
    };
  }
}

/** Merges a changed tax of a saved estimate with what colleagues have made of it. */
@Service()
export class SharedTax implements SharedRecord {
  private readonly config = inject(ConfigService);
  private readonly translate = inject(TranslateService);
  private readonly ux = inject(UxService);

  readonly kind = 'whole';
  readonly shape: MergeShape = {
    fixed: ['estimate_id', 'estimate_no'],
    groups: [['disabled', 'recommendationValue']],
  };

  /** The body that changes the tax. A local one, or one that isn't listed, is sent with its value too. */
  bodyOf(estimate_id: number, tax: SavedTax, isLocal = false): Payload {
    const title = tax.title || taxModel(tax.name ?? '', tax.value, tax.rate).title;
    const isListed = this.config.taxes().some((listed) => listed.title === title);
    return {
      estimate_id,
      inclTax: tax.isInclude ? 1 : 0,
      disabled: title,
      ...((isLocal || !isListed) && { recommendationValue: tax.value }),
    };
  }

  async read(call: Call, read: Read): Promise<Payload | undefined> {
    const estimate = this.ux.getFormattedEstimate(await fetchEstimate(call, read));
    return estimate && this.bodyOf(estimate._id, estimate.tax);
  }

  describe({ members, mine, theirs }: Clash) {
    const isTitle = !members.includes('inclTax');
    const textOf = ({ disabled, inclTax }: Payload = {}): string =>
      isTitle ? String(disabled) : this.translate.instant(inclTax ? 'c.yes' : 'c.no');
    return {
      name: this.translate.instant(isTitle ? 'c.tax' : 'e.taxIncluded'),
      mine: textOf(mine),
      theirs: textOf(theirs),
    };
  }
}

const fetchEstimate = async ({ body }: Call, read: Read) =>
  (await read<{ data?: RawEstimate }>(`/estimates/fetch/${body.estimate_id}`)).data;
