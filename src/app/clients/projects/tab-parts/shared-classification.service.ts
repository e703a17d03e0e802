/*
 * Reads the classification that the server has for an estimate, and puts a clash between two
 * choices into words. A call's body names an estimate or a work order; read gets to the estimate
 * from either, and describe turns the ids of both sides into names.
 */
import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import type { MemberNames } from '../../../offline/merge/asked-members';
import type { Read, SharedRecord } from '../../../offline/merge/shared-record';
import type { Clash } from '../../../offline/merge/three-way';
import type { Payload } from '../../../offline/queue/offline-request';
import type { Call } from '../../../offline/queue/temporary-ids';
import { ConfigService } from '../../../company/config.service';
import type { RawEstimate } from '../../../company/models/estimate.model';
import type { RawWorkorder } from '../../../company/models/workorder.model';

const NAMES: Record<string, string> = {
  pw_certified_job_id: 'f.workClassification',
} satisfies MemberNames<SharedClassification>;

/** Sets the work's classification for the payroll, of an estimate or its work order: both show the estimate's. */
@Service()
export class SharedClassification implements SharedRecord {
  private readonly config = inject(ConfigService);
  private readonly translate = inject(TranslateService);

  readonly kind = 'whole';
  readonly shape = { fixed: ['estimate_id', 'workorder_id'] } as const;

  /**
   * With both ids in the body, the estimate's is used. Without an estimate the result is
   * undefined, whereas an estimate without a classification gives 0.
   */
  async read({ body }: Call, read: Read) {
    const { estimate_id, workorder_id } = body;
    const { data } = await (estimate_id
      ? read<{ data?: RawEstimate }>(`/estimates/fetch/${estimate_id}`)
      : read<{ data?: RawWorkorder }>(`/workorders/fetch/${workorder_id}`));
    // A work order carries its estimate as a member. The test is for the key, so a work order
    // whose estimate is empty isn't taken for an estimate itself.
    const estimate = data && 'estimate' in data ? data.estimate : (data as RawEstimate | undefined);
    const pw_certified_job_id = Number(estimate?.pw_certified_job_id) || 0;
    return estimate ? { pw_certified_job_id, about: data?.client?.name } : undefined;
  }

  /**
   * An id that isn't in the company's list, such as 0 for no choice, gives an empty name.
   */
  describe({ members: [member], mine, theirs }: Clash) {
    const nameOf = (version?: Payload) =>
      this.config.pw_certified_jobs().find(({ id }) => id === version?.pw_certified_job_id)?.name ??
      '';
    const name = this.translate.instant(NAMES[member]);
    return { name, mine: nameOf(mine), theirs: nameOf(theirs) };
  }
}
