/*
 * Tells the offline merge how to treat a change of one member's expenses on a day. It reads the
 * server's present amounts and note for comparison, names the parts that are fixed or text, and
 * puts a clash into words with translated labels and formatted money.
 */
import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import type { FwDashboard } from '../../../../server/fieldwork/records';
import type { MemberNames } from '../../offline/merge/asked-members';
import { clashInMembers, type Read, type SharedRecord } from '../../offline/merge/shared-record';
import type { Clash, MergeShape } from '../../offline/merge/three-way';
import type { Payload } from '../../offline/queue/offline-request';
import { MARK } from '../../offline/replay/outcome';
import type { Call } from '../../offline/queue/temporary-ids';
import { MoneyPipe } from '../../company/format/money.pipe';
import { MembersDay } from '../../company/members-day.service';

/**
 * The satisfies clause has the compiler check these keys, while the declared type lets describe()
 * look up a plain string.
 */
const NAMES: Record<string, string> = {
  lunch: 'f.bld',
  extra: 'f.extra',
} satisfies MemberNames<SharedExpenses>;

/** Merges changes of a crew member's expenses on a day, which the leader may enter on more than one device. */
@Service()
export class SharedExpenses implements SharedRecord {
  private readonly days = inject(MembersDay);
  private readonly money = new MoneyPipe();
  private readonly translate = inject(TranslateService);

  readonly kind = 'whole';
  /**
   * The fixed members identify the request and are not among the values that read() returns.
   */
  readonly shape = {
    fixed: ['team_id', 'user_id', 'date', MARK],
    texts: ['note'],
  } as const satisfies MergeShape;

  async read({ body: { date, user_id } }: Call, read: Read) {
    const { data } = await read<{ data?: Partial<FwDashboard> }>(`/jobs/dashboard/${date}`);
    const member = data?.members?.find(({ id }) => id === user_id);
    // the server sends a list for a member without expenses
    const { lunch = 0, extra = 0, note = '' } = { ...member?.expenses } as Payload;
    // A member without expenses gives 0, 0 and an empty note, but a member who isn't in the reply
    // gives undefined.
    return member && { lunch, extra, note, about: this.days.nameOf(user_id, date) };
  }

  describe(clash: Clash) {
    return clashInMembers(
      clash,
      (member) => this.translate.instant(NAMES[member]),
      (_, amount) => this.money.transform(Number(amount)),
    );
  }
}
