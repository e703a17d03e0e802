/*
 * Merges corrections and deletions of a member's time entry with what the server holds now. Both
 * records fetch the entry through readTime. A correction nests its times in data, so open() lifts
 * login and logout out for the merge and complete() puts the merged ones back; a deletion has
 * nothing to merge and only rereads the two times.
 */
import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import type { FwDashboard } from '../../../../server/fieldwork/records';
import { formatDate } from '../../core/dates';
import type { MemberNames } from '../../offline/merge/asked-members';
import { clashInMembers, type Read, type SharedRecord } from '../../offline/merge/shared-record';
import type { Clash, MergeShape } from '../../offline/merge/three-way';
import type { Payload } from '../../offline/queue/offline-request';
import { Refused } from '../../offline/replay/outcome';
import type { Call } from '../../offline/queue/temporary-ids';
import { ConfigService } from '../../company/config.service';
import { MembersDay } from '../../company/members-day.service';
import type { TimeEntry } from './dashboard.model';

const NAMES: Record<string, string> = {
  login: 'f.clockIn',
  logout: 'f.clockOut',
} satisfies MemberNames<SharedTime, ReturnType<SharedTime['open']>> &
  MemberNames<SharedTimeDeletion>;

/** Reads a member's time entry from the server; `null` when the entry no longer exists. */
async function readTime(
  { date, member, login_id }: Payload,
  read: Read,
): Promise<TimeEntry | null | undefined> {
  // Three results are kept apart: the entry, null when the member's times are there without it,
  // and undefined when the member or their times are missing from the reply.
  const { data } = await read<{ data?: Partial<FwDashboard> }>(`/jobs/dashboard/${date}`);
  const { times } = data?.members?.find(({ id }) => id === member) ?? {};
  return times && (times.find((time) => time.login_id === login_id) ?? null);
}

/** Merges changes of a crew member's working time, which both the leader and the member may correct. */
@Service()
export class SharedTime implements SharedRecord {
  private readonly config = inject(ConfigService);
  private readonly days = inject(MembersDay);
  private readonly translate = inject(TranslateService);

  readonly kind = 'whole';
  /**
   * The member data stays whole beside the two times taken from it, because complete() needs its
   * other fields.
   */
  readonly shape = {
    fixed: ['member', 'date', 'login_id', 'data'],
    ranges: [['login', 'logout']],
  } as const satisfies MergeShape;

  async read({ body: { date, member, data } }: Call, read: Read): Promise<Payload | undefined> {
    const { login_id } = data as TimeEntry;
    const time = await readTime({ date, member, login_id }, read);
    // the server would take it for a new one
    if (time === null) {
      const [deleted, what] = ['a.deletedByColleague', 'f.workTime'].map((key): string =>
        this.translate.instant(key),
      );
      // Thrown instead of returning undefined, which read() already uses for a member or times
      // that weren't found.
      throw new Refused(`${deleted} ${what}`);
    }
    return time && { data: time, about: this.days.nameOf(member, date) };
  }

  open({ data, ...body }: Payload) {
    const { login, logout } = data as TimeEntry;
    return { ...body, data, login, logout };
  }

  complete({ login, logout, data, ...body }: Payload): Payload {
    // The merged times come after the spread and so win. If data holds logout 07:00 and the merge
    // gives 07:20, 07:20 is sent and login_id stays.
    return { ...body, data: { ...(data as TimeEntry), login, logout } };
  }

  describe(clash: Clash) {
    return clashInMembers(
      clash,
      (member) => this.translate.instant(NAMES[member]),
      (_, time) => formatDate(this.config, String(time ?? ''), 'time'),
    );
  }
}

/** Deletes a crew member's working time only if it is still what the user has seen. */
@Service()
export class SharedTimeDeletion implements SharedRecord {
  private readonly days = inject(MembersDay);
  private readonly time = inject(SharedTime);

  readonly kind = 'decision';
  readonly shape = {} as const;

  async read({ body }: Call, read: Read) {
    // Here login_id lies directly in the body, not in data as for a correction. A deleted entry
    // and an unknown member both end as undefined.
    const { login, logout } = (await readTime(body, read)) ?? {};
    const about = this.days.nameOf(body.member, body.date);
    return login ? { login, logout, about } : undefined;
  }

  describe(clash: Clash) {
    return this.time.describe(clash);
  }
}
