import type { TranslateService } from '@ngx-translate/core';
import { leftToRight } from '../../core/text';
import type { ClashText } from '../../offline/merge/shared-record';
import type { Payload } from '../../offline/queue/offline-request';
import type { ConfigService } from '../../company/config.service';
import type { MoneyPipe } from '../../company/format/money.pipe';

/** How the questions are worded. */
interface Words {
  translate: TranslateService;
  money: MoneyPipe;
  config: Pick<ConfigService, 'estimateStatus'>;
}

export interface Signed {
  statusId?: number;
  signedAt?: string;
  calculation: { total?: number };
}

/**
 * What the client has answered, which stands beside a version of the estimate that is compared: the total that they have signed, null
 * if they haven't, and the estimate's status. A version that was kept by an older app says nothing of it.
 */
export const answerOf = ({ signedAt, calculation, statusId }: Signed) => ({
  signed_total: signedAt ? Number(calculation.total) : null,
  estimate_status: statusId,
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

/** Versions of an estimate, and its `totals`: what it costs now, and what it will cost after the change. */
type Since = [theirs: Payload, seen: Payload[], totals: number[], words: Words];

/**
 * The same question right before a change is sent, if the client has signed since the user saw the estimate, or another total than
 * then. It names the new total.
 */
export function signedSince(
  ...[{ signed_total: signed }, seen, totals, { translate, money }]: Since
): ClashText[] {
  const isKnown = seen.some(({ signed_total: known }) => known === undefined || known === signed);
  if (!signed || isKnown || totals[0] === totals[1]) return [];
  return [{ name: signedTotalQuestion(totals, translate, money), mine: '', theirs: '' }];
}

/**
 * Questions right before a change is sent, if the client has answered since the user saw the estimate: they have signed, they have
 * accepted another total, or have declined.
 */
export function answeredSince(...since: Since): ClashText[] {
  const [theirs, seen, totals, { translate, config }] = since;
  const signed = signedSince(...since);
  if (signed.length) return signed;
  const [before, now] = statusSince(theirs, seen, 'estimate_status').map(config.estimateStatus);
  // a company may have several statuses for the same answer
  const isDeclined = now?.declined && !before.declined;
  const isConfirmed = now?.confirmed && !before.confirmed;
  if (!isDeclined && !(isConfirmed && totals[0] !== totals[1])) return [];
  return [{ name: translate.instant('c.estStatus'), mine: before.name, theirs: now.name }];
}

/** The status that the user has seen, and the one of now. Empty if it is the same, or if an older app hasn't noted it. */
export function statusSince(theirs: Payload, seen: Payload[], member: string): number[] {
  const [before, now] = [seen.at(-1), theirs].map((version) => Number(version?.[member]));
  const isKnown = !before || !now || seen.some((version) => Number(version[member]) === now);
  return isKnown ? [] : [before, now];
}
