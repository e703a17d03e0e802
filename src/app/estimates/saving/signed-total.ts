import type { TranslateService } from '@ngx-translate/core';
import { leftToRight } from '../../core/text';
import { MoneyPipe } from '../../signin/format/money.pipe';
import { savedSums, type Summed } from './saved-sums';

const NO_BREAK = '\u00a0';

/** The question before a change of the total that the client has signed; undefined when it isn't needed. */
export function signedTotalQuestion(
  estimate: Summed & { signedAt?: string },
  translate: TranslateService,
  money: MoneyPipe,
): string | undefined {
  const totals = [estimate.calculation.total, savedSums(estimate).calculation.total];
  if (!estimate.signedAt || totals[0] === totals[1]) return undefined;
  const amounts = totals.map((it) => money.transform(it).replaceAll(' ', NO_BREAK));
  return `${translate.instant('a.sureChangeSignedTotal')} ${leftToRight(amounts.join(' → '))}`;
}
