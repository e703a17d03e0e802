import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { DECLINED } from '../../fieldwork/job-items/job-line';
import type { MemberNames } from '../../offline/merge/asked-members';
import type { ClashText, MergedCall, Read, SharedRecord } from '../../offline/merge/shared-record';
import type { Payload } from '../../offline/queue/offline-request';
import { listIn } from '../../offline/queue/save-body';
import type { RawEstimate } from '../../company/models/estimate.model';
import type { ServiceModel } from '../../company/models/service.model';
import { UxService } from '../../company/ux.service';

const NAMES = { isInvoiced: 'x.workIsInvoiced' } satisfies MemberNames<SharedAddedWork>;

interface Billing extends Payload {
  /** Whether all sold lines among `lines` are invoiced. */
  isInvoiced: boolean;
  /** Ids of the lines that the estimate had when the crew added its work. An older version of the app left them out: then all count. */
  lines?: number[];
}

/**
 * What a crew expects when it adds work to an estimate with these lines: the office still has something to invoice. The crew's
 * screen doesn't show invoices, so that one that was made before it was opened is news, too.
 */
export const billedLater = (items: ServiceModel[]): Billing => ({
  isInvoiced: false,
  lines: items.flatMap(({ _id }) => _id ?? []),
});

/**
 * Whether all that was sold is invoiced already. A line that the office has added since doesn't count: when the crew has called, as
 * it was told to, that may be the same work, and the crew's own must not follow by itself. What a crew has added since does: who has
 * agreed to that needn't agree to the next line, too.
 */
function billingOf(items: ServiceModel[], { lines }: Partial<Billing> = {}): Billing {
  const isKnown = ({ _id, is_additional_work }: ServiceModel) =>
    !lines || is_additional_work || lines.includes(_id!);
  const sold = items.filter((line) => line._id && isKnown(line) && line.statusId !== DECLINED);
  return { isInvoiced: !!sold.length && sold.every(({ invoiceId }) => invoiceId), lines };
}

/** Adds a crew's work to an estimate. If the office has invoiced it already, nobody would bill that work: the crew is told. */
@Service()
export class SharedAddedWork implements SharedRecord {
  private readonly translate = inject(TranslateService);
  private readonly ux = inject(UxService);

  readonly kind = 'decision';
  readonly shape = { fixed: ['lines'] } as const;
  readonly knowsOwnTry = true;

  async read({ body, isTried }: MergedCall, read: Read, seen: Payload[]) {
    const { data } = await read<{ data?: RawEstimate }>(`/estimates/fetch/${body.estimate_id}`);
    const { items = [], client } = this.ux.getFormattedEstimate(data) ?? {};
    // the server may have it, and only its answer was lost
    const added = listIn<Payload>(body.estimates_service).map(({ tempId }) => tempId);
    const isThere = isTried && items.some(({ tempId }) => tempId && added.includes(tempId));
    return isThere ? seen.at(-1) : { ...billingOf(items, seen.at(-1)), about: client?.name };
  }

  describe(): ClashText {
    return { name: this.translate.instant(NAMES.isInvoiced), mine: '', theirs: '' };
  }
}
