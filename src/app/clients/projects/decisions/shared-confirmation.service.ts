/*
 * Compares the estimate a user decided on with the one the server has now. Both sides pass through
 * seenOf, which reduces an estimate to a status and a total, so that differences without meaning
 * for the decision vanish before the comparison. The read gives the present version, or undefined
 * if the decision is already made, and describe puts a remaining difference into words for the
 * user.
 */
import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import type { MemberNames } from '../../../offline/merge/asked-members';
import type { Read, SharedRecord } from '../../../offline/merge/shared-record';
import type { Clash } from '../../../offline/merge/three-way';
import type { Payload } from '../../../offline/queue/offline-request';
import type { Call } from '../../../offline/queue/temporary-ids';
import { ConfigService } from '../../../company/config.service';
import { MoneyPipe } from '../../../company/format/money.pipe';
import type { EstimateModel, RawEstimate } from '../../../company/models/estimate.model';
import { UxService } from '../../../company/ux.service';
import { isOtherSum } from './consequences';

/**
 * Translation keys by member name; satisfies makes the compiler check them against the members of
 * this record.
 */
const NAMES: Record<string, string> = {
  status: 'c.status',
  total: 'c.total',
} satisfies MemberNames<SharedConfirmation>;

interface SeenEstimate extends Payload {
  status?: number;
  total?: number;
}

/** Confirms an estimate only while its status and its total with tax are those that the user has seen. */
@Service()
export class SharedConfirmation implements SharedRecord {
  private readonly config = inject(ConfigService);
  private readonly money = new MoneyPipe();
  private readonly translate = inject(TranslateService);
  private readonly ux = inject(UxService);

  readonly kind = 'decision';
  readonly shape = {} as const;

  seenOf({ statusId, calculation }: Pick<EstimateModel, 'statusId' | 'calculation'>): SeenEstimate {
    // A new and a sent estimate both get the id of the default status. With ids 1 for new and 2
    // for sent, an estimate seen as 1 and sent since still gives 1, so nobody is asked; any other
    // status keeps its own id.
    const { default: isNew, sent } = this.config.estimateStatus(statusId);
    // it is sent by an e-mail, which decides nothing
    const status =
      isNew || sent ? this.config.estimateStatuses().find((it) => it.default)?.id : statusId;
    return { status, total: calculation?.total };
  }

  /** Reads the estimate. Undefined if it is confirmed already, as there is nothing left to decide. */
  async read({ body }: Call, read: Read, seen: SeenEstimate[]) {
    const { data } = await read<{ data?: RawEstimate }>(`/estimates/fetch/${body.estimate_id}`);
    const estimate = this.ux.getFormattedEstimate(data);
    const isOpen = estimate && !this.config.estimateStatus(estimate.statusId).confirmed;
    if (!isOpen) return undefined;
    const now = this.seenOf(estimate);
    // A seen total within the tolerance of isOtherSum replaces the server's, so the later
    // comparison finds them equal: seen 100 and now 100.01 gives 100. If none is that close, the
    // server's total stays and shows up as a change.
    const known = seen.find(({ total }) => !isOtherSum(total, now.total));
    return { ...now, total: (known ?? now).total, about: estimate.client?.name };
  }

  describe({ members: [name], mine, theirs }: Clash) {
    // A status is told by its configured name, any other member as the total in money.
    const textOf = (version?: Payload) =>
      name === 'status'
        ? this.config.estimateStatus(Number(version?.status)).name
        : this.money.transform(Number(version?.total));
    return {
      name: this.translate.instant(NAMES[name]),
      mine: textOf(mine),
      theirs: textOf(theirs),
    };
  }
}
