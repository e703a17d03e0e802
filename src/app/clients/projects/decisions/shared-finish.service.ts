import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { cents } from '../../../core/money';
import { areIdsEqual } from '../../../core/records';
import { addPart } from '../../../estimates/pricing/totals';
import { countedLines } from '../../../estimates/saving/saved-sums';
import type { MemberNames } from '../../../offline/merge/asked-members';
import type {
  ClashText,
  MergedCall,
  Read,
  SharedRecord,
} from '../../../offline/merge/shared-record';
import { type Clash, lackingIn } from '../../../offline/merge/three-way';
import type { Payload } from '../../../offline/queue/offline-request';
import { MoneyPipe } from '../../../company/format/money.pipe';
import type { EstimateModel } from '../../../company/models/estimate.model';
import type { RawWorkorder } from '../../../company/models/workorder.model';
import { UxService } from '../../../company/ux.service';

export const FINISH = '/workorders/update_status';

/** The parts of an estimate that its work order's invoice depends on. */
export type FinishedEstimate = Pick<EstimateModel, 'items' | 'discount' | 'tax'>;

const NAMES: Record<string, string> = {
  lines: 'c.services',
  total: 'c.total',
} satisfies MemberNames<SharedFinish>;

interface OpenLine extends Payload {
  name: string;
  price?: number;
}

/** The work that is completed and invoiced when a work order is finished, as the user has seen it. */
export interface OpenWork extends Payload {
  lines: OpenLine[];
  /** The sum of the invoice, with tax. A crew knows neither it nor the prices. */
  total?: number;
}

/** What a crew has seen that finishes a work order after its last line: that nothing is left to do. */
export const NOTHING_LEFT: OpenWork = { lines: [] };

const openLines = ({ items = [] }: FinishedEstimate) =>
  countedLines(items).filter(({ invoiceId }) => !invoiceId);

/** All lines that are neither declined nor invoiced, and what they come to. */
export function openWork(estimate: FinishedEstimate): OpenWork {
  const { isPercent, amount, free } = estimate.discount;
  const discount = { isPercent, amount: isPercent ? amount : (free ?? amount) };
  const lines = openLines(estimate);
  return {
    lines: sorted(lines.map(({ name, price }) => ({ name, price: cents(Number(price) || 0) }))),
    total: addPart(lines, discount, estimate.tax).total,
  };
}

const workLeft = (estimate: FinishedEstimate): OpenWork => ({
  lines: sorted(openLines(estimate).flatMap(({ name, statusId }) => (statusId ? [] : { name }))),
});

/** Their order says nothing. */
const sorted = (lines: OpenLine[]): OpenLine[] =>
  lines.sort((one, other) => (JSON.stringify(one) < JSON.stringify(other) ? -1 : 1));

/**
 * Finishes a work order only while its open work is what the user has seen: the server completes and invoices all lines
 * that are open by then.
 */
@Service()
export class SharedFinish implements SharedRecord {
  private readonly money = new MoneyPipe();
  private readonly translate = inject(TranslateService);
  private readonly ux = inject(UxService);

  readonly kind = 'decision';
  readonly shape = {} as const;
  readonly knowsOwnTry = true;

  /** Reads the work order. Undefined if nothing is open any more: then nothing is completed, nor invoiced. */
  async read({ body, isTried }: MergedCall, read: Read, [seen]: Payload[]) {
    const { data } = await read<{ data?: RawWorkorder }>(`/workorders/fetch/${body.workorder_id}`);
    const { estimate, statusId } = (data && this.ux.getFormattedWorkorder(data)) ?? {};
    if (!estimate) return undefined;
    const { lines, total } = seen as OpenWork;
    const now = total === undefined ? workLeft(estimate) : openWork(estimate);
    // the server has finished it, and only its answer was lost: what is open now was added later
    const isFinished = areIdsEqual(statusId, body.workorder_status_id);
    if (isTried && isFinished && lackingIn(now.lines, lines).length === lines.length) return seen;
    return now.lines.length ? { ...now, about: estimate.client?.name } : undefined;
  }

  describe({ members: [name], mine, theirs }: Clash): ClashText {
    const [seen, now] = [mine, theirs] as [OpenWork, OpenWork];
    const text = (of: (work: OpenWork, other: OpenWork) => string): ClashText => ({
      name: this.translate.instant(NAMES[name]),
      mine: of(seen, now),
      theirs: of(now, seen),
    });
    if (name === 'total') return text(({ total }) => this.money.inText(total));
    return text((work, other) =>
      lackingIn(other.lines, work.lines)
        .map(({ name, price }) =>
          price === undefined ? name : `${name} ${this.money.inText(price)}`,
        )
        .join('; '),
    );
  }
}
