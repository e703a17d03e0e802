import { cents } from '../../core/money';
import type { MergeShape } from '../../offline/merge/three-way';
import type { Payload } from '../../offline/queue/offline-request';
import type { EstimateStatus } from '../../company/configuration.model';
import { countedLines } from '../saving/saved-sums';
import type { StoredEstimate } from '../working-estimate.model';

/** The content that a client signs, as it is stored with their signature. */
export interface SignedContent extends Payload {
  estimate_id: number;
  /**
   * The total as the client sees it: with tax, unless the company shows none. It follows from `terms`, and the device
   * may round it otherwise than the server.
   */
  total: number;
  terms: { lines: SignedLine[]; discount: Payload; tax: Payload };
  status: string;
  is_confirmed: boolean;
  is_declined: boolean;
  /** Whether the lines have their descriptions. */
  is_described: boolean;
}

interface SignedLine extends Payload {
  name: string;
  price: number;
  description?: string;
}

/**
 * How signed contents are compared: only `terms` and `is_declined` have to stay for a signature to hold. An estimate
 * that is confirmed with the same terms may have got this very signature, whose answer was lost.
 */
export const SIGNED_SHAPE: MergeShape = {
  fixed: ['estimate_id', 'total', 'status', 'is_confirmed', 'is_described', 'address'],
};

interface Company {
  estimateStatuses(): readonly EstimateStatus[];
  isShowTaxInEstimate(): number | boolean;
}

/** What a client signs. A record made on the device has no descriptions, as the server may write them otherwise. */
export function signedContent(
  estimate: StoredEstimate,
  company: Company,
  is_described = !estimate.temporaryId,
): SignedContent {
  const { _id, items = [], discount, tax, calculation, statusId, statusName } = estimate;
  const status = company.estimateStatuses().find(({ id }) => id === statusId);
  const amount = Number(discount.amount) || 0;
  const lines = countedLines(items).map(
    ({ name, price, type, quantity, nonTaxable, description = '' }): SignedLine => ({
      name: name.trim(),
      price: cents(Number(price) || 0),
      quantity: type === 'product' ? (quantity ?? 1) : 1,
      is_untaxed: !!nonTaxable,
      ...(is_described && { description: plain(description) }),
    }),
  );
  return {
    estimate_id: _id,
    total: cents(company.isShowTaxInEstimate() ? calculation.total : calculation.totalServices),
    terms: {
      // their order says nothing
      lines: lines.sort((one, other) => (JSON.stringify(one) < JSON.stringify(other) ? -1 : 1)),
      discount: { amount, is_percent: !!amount && discount.isPercent },
      tax: { value: Number(tax.value) || 0, is_included: !!tax.isInclude },
    },
    status: status?.name ?? statusName ?? '',
    is_confirmed: !!status?.confirmed,
    is_declined: !!status?.declined,
    is_described,
  };
}

const plain = (html: string) =>
  html
    .replace(/<[^>]*>|&nbsp;/g, ' ')
    .replace(/\s+/g, ' ')
    .trim();
