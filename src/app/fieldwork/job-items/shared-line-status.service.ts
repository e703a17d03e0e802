import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import type { Estimate, Line } from '../../../../server/estimates/records';
import type { Read, SharedRecord } from '../../offline/merge/shared-record';
import { type Clash, saysSame } from '../../offline/merge/three-way';
import type { Payload } from '../../offline/offline-request';
import type { Call } from '../../offline/temporary-ids';
import { ConfigService } from '../../signin/config.service';
import { toArray } from '../../signin/models/raw';
import { NEW, titleOf } from './job-line';

const STATUS = 'estimates_services_status_id';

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
  private readonly translate = inject(TranslateService);

  readonly kind = 'whole';
  readonly shape = {
    fixed: ['estimates_services_id', 'estimate_id', 'user_type', 'job_id', 'title'],
  };

  async read({ body }: Call, read: Read, [seen]: Payload[]): Promise<Payload | undefined> {
    // what an older version of the app has cached doesn't name it
    if (!seen.estimate_id) return undefined;
    const { data } = await read<{ data?: Estimate }>(`/estimates/fetch/${seen.estimate_id}`);
    const line = linesIn(toArray(data?.estimates_service)).find(({ id }) =>
      saysSame(id, body.estimates_services_id),
    );
    if (!line || (saysSame(seen[STATUS], body[STATUS]) && line.service_status === NEW))
      return undefined;
    return { [STATUS]: line.service_status, title: titleOf(line), about: data!.client?.name };
  }

  describe({ mine, theirs }: Clash) {
    const name = `${theirs?.title}: ${this.translate.instant('c.status')}`;
    return { name, mine: this.nameOf(mine?.[STATUS]), theirs: this.nameOf(theirs?.[STATUS]) };
  }

  private nameOf(status: unknown): string {
    const { name = '' } = this.config.estimateServiceStatus(Number(status)) ?? {};
    const key = `e.${name.toLowerCase()}`;
    const word = this.translate.instant(key);
    return word === key ? name : word;
  }
}
