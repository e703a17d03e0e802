import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { formatDate } from '../../core/dates';
import type { MemberNames } from '../../offline/merge/asked-members';
import { clashInMembers, type Read, type SharedRecord } from '../../offline/merge/shared-record';
import type { Clash, MergeShape } from '../../offline/merge/three-way';
import type { Call } from '../../offline/queue/temporary-ids';
import { ConfigService } from '../../company/config.service';
import type { RawInvoice } from '../../company/models/invoice.model';

export const SAVE_DATES = '/invoices/saveDate';

const NAMES: Record<string, string> = {
  date_created: 'e.invoiced',
  due_date: 'e.due',
} satisfies MemberNames<SharedDates>;

/** The body that changes an invoice's dates, as days: the server sends one of them with a time, but takes none. */
export const datesBody = (
  id: number,
  created: string | null | undefined,
  due: string | null | undefined,
) => ({ id, date_created: created?.slice(0, 10), due_date: due?.slice(0, 10) });

/** Merges changed dates of an invoice, when it was made and when it is due, with colleagues' changes. */
@Service()
export class SharedDates implements SharedRecord {
  private readonly config = inject(ConfigService);
  private readonly translate = inject(TranslateService);

  readonly kind = 'whole';
  readonly shape = {
    fixed: ['id'],
    ranges: [['date_created', 'due_date']],
  } as const satisfies MergeShape;

  async read({ body }: Call, read: Read) {
    const { data } = await read<{ data?: RawInvoice }>(`/invoices/fetch/${body.id}`);
    if (!data) return undefined;
    const about = [data.estimate?.client?.name, data.invoice_no].filter(Boolean).join(', ');
    return { ...datesBody(Number(data.id), data.date_created, data.due_date), about };
  }

  describe(clash: Clash) {
    return clashInMembers(
      clash,
      (member) => this.translate.instant(NAMES[member]),
      (_, day) => formatDate(this.config, String(day ?? ''), 'date'),
    );
  }
}
