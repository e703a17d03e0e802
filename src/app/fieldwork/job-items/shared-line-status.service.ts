import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import type { Estimate, Line } from '../../../../server/estimates/records';
import { withLineStatus } from '../../estimates/lines/line-states';
import { savedSums } from '../../estimates/saving/saved-sums';
import { answeredSince, answerOf } from '../../estimates/saving/client-answer';
import type { MemberNames } from '../../offline/merge/asked-members';
import type { ClashText, Read, SharedRecord } from '../../offline/merge/shared-record';
import { type Clash, saysSame } from '../../offline/merge/three-way';
import type { Payload } from '../../offline/queue/offline-request';
import type { Call } from '../../offline/queue/temporary-ids';
import { ConfigService } from '../../company/config.service';
import { MoneyPipe } from '../../company/format/money.pipe';
import type { RawEstimate } from '../../company/models/estimate.model';
import { toArray } from '../../company/models/raw';
import { UxService } from '../../company/ux.service';
import { NEW, titleOf } from './job-line';

const STATUS = 'estimates_services_status_id';

const NAMES: Record<string, string> = {
  [STATUS]: 'c.status',
} satisfies MemberNames<SharedLineStatus>;

const linesIn = (lines: Line[]): Line[] =>
  lines.flatMap((line) => [line, ...linesIn(toArray(line.items))]);

/**
 * Changes the status of an estimate's line. What the user saw also names the estimate. Who chooses a status that a colleague
 * has changed meanwhile is asked. "Work is done" completes what is still new, and leaves any other line as it is: for that,
 * the status that the call sets counts as the one that the user saw.
 */
@Service()
export class SharedLineStatus implements SharedRecord {
  private readonly config = inject(ConfigService);
  private readonly money = new MoneyPipe();
  private readonly translate = inject(TranslateService);
  private readonly ux = inject(UxService);

  readonly kind = 'whole';
  readonly shape = {
    fixed: [
      ...['estimates_services_id', 'estimate_id', 'user_type', 'job_id', 'title'],
      ...['signed_total', 'estimate_status', 'totals'],
    ],
  } as const;

  async read({ body }: Call, read: Read, [seen]: Payload[]) {
    // what an older version of the app has cached doesn't name it
    if (!seen.estimate_id) return undefined;
    const { data } = await read<{ data?: Estimate }>(`/estimates/fetch/${seen.estimate_id}`);
    const line = linesIn(toArray(data?.estimates_service)).find(({ id }) =>
      saysSame(id, body.estimates_services_id),
    );
    if (!line || (saysSame(seen[STATUS], body[STATUS]) && line.service_status === NEW))
      return undefined;
    const estimate = this.ux.getFormattedEstimate(data as RawEstimate);
    const { items = [] } = estimate;
    const totals = [items, withLineStatus(items, line.id, Number(body[STATUS]))].map(
      (lines) => savedSums({ ...estimate, items: lines }).calculation.total,
    );
    return {
      ...{ [STATUS]: line.service_status, title: titleOf(line), about: data!.client?.name },
      ...{ ...answerOf(estimate), totals },
    };
  }

  doubts(merged: Payload, theirs: Payload, seen: Payload[]): ClashText[] {
    if (saysSame(merged[STATUS], theirs[STATUS])) return [];
    const { translate, money, config } = this;
    return answeredSince(theirs, seen, theirs.totals as number[], { translate, money, config });
  }

  describe({ members: [member], mine, theirs }: Clash) {
    const name = `${theirs?.title}: ${this.translate.instant(NAMES[member])}`;
    return { name, mine: this.nameOf(mine?.[STATUS]), theirs: this.nameOf(theirs?.[STATUS]) };
  }

  private nameOf(status: unknown): string {
    const { name = '' } = this.config.estimateServiceStatus(Number(status)) ?? {};
    const key = `e.${name.toLowerCase()}`;
    const word = this.translate.instant(key);
    return word === key ? name : word;
  }
}
