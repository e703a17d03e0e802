import type { TranslateService } from '@ngx-translate/core';
import { leftToRight } from '../../core/text';
import type { ClashText } from '../../offline/merge/shared-record';
import type { Payload } from '../../offline/queue/offline-request';
import type { MoneyPipe } from '../../company/format/money.pipe';

export interface Signed {
  signedAt?: string;
  calculation: { total?: number };
}

/**
 * The total that the client has signed, which stands beside a version of the estimate that is compared. It is null if they
 * haven't signed: a version that was kept by an older app says nothing of it.
 */
export const signedTotal = ({ signedAt, calculation }: Signed) => ({
  signed_total: signedAt ? Number(calculation.total) : null,
});

/** The question before a change of the total that the client has signed. `totals`: the present one, and the new one. */
export function signedTotalQuestion(
  totals: number[],
  translate: TranslateService,
  money: MoneyPipe,
): string {
  const amounts = totals.map((it) => money.inText(it));
  return `${translate.instant('a.sureChangeSignedTotal')} ${leftToRight(amounts.join(' → '))}`;
}

/**
 * The same question right before the change is sent, if the client has signed since the user saw the estimate, or another
 * total than then. `totals`: what it costs now, and what it will cost.
 */
export function signedSince(
  { signed_total: signed }: Payload,
  seen: Payload[],
  totals: number[],
  translate: TranslateService,
  money: MoneyPipe,
): ClashText[] {
  const isKnown = seen.some(({ signed_total: known }) => known === undefined || known === signed);
  if (!signed || isKnown || totals[0] === totals[1]) return [];
  return [{ name: signedTotalQuestion(totals, translate, money), mine: '', theirs: '' }];
}
