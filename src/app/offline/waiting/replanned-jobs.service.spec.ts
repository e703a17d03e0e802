/*
 * Checks which visit on the agenda takes over the work on a deleted job. The helper replaces the
 * services around ReplannedJobsService with stubs, hands it one lost job and returns the ids that
 * the work was redirected to. The user's answer is fixed to yes, so the choice depends only on the
 * work order, the leader, the times and whether the work was reported as done.
 */
import { TestBed } from '@angular/core/testing';
import { TranslateService } from '@ngx-translate/core';
import { AlertService } from '../../core/alert/alert.service';
import { AskService } from '../ask.service';
import { ConfigService } from '../../company/config.service';
import { UserService } from '../../signin/user.service';
import { ServerIdsService } from '../replay/server-ids.service';
import type { LostJob } from './lost-jobs';
import { ReplannedJobsService } from './replanned-jobs.service';

const [MORNING, INSTEAD, TOMORROW] = [1, 2, 3];

/** A visit on the agenda. `end`: when its crew has finished it. */
const visit = (id: number, start: string, event_state = 0, end = '') => ({
  ...{ id, formatted_event_start: `${start}:00`, event_state },
  ...{ event_wo_id: 60014, workorder_no: '20018-W' },
  ...{ team_leader_user_id: 4, event_report: { ev_end_work: end && `${end}:00` } },
});

/** Directs the work on a job that was deleted, and gives the ids of the jobs that it went to. */
async function take(events: object[], work_done?: string): Promise<number[]> {
  const redirect = vi.fn();
  const config = { timezone: () => 'America/Toronto', permissions: () => ({}) };
  const patterns = { dateFormat: () => 'MM/DD/YYYY', timeFormat: () => 'HH:mm' };
  TestBed.configureTestingModule({
    providers: [
      { provide: AlertService, useValue: { confirm: async () => true } },
      { provide: AskService, useValue: { get: async () => ({ data: { jobs: { events } } }) } },
      { provide: ConfigService, useValue: { ...config, ...patterns } },
      { provide: ServerIdsService, useValue: { redirect } },
      { provide: TranslateService, useValue: { instant: (key: string) => key } },
      { provide: UserService, useValue: { user: () => ({ id: 4 }) } },
    ],
  });
  // The job was planned for 13:00 and its first entry was made at 13:05 Toronto time. That moment
  // is what the end of each visit and its day are compared with.
  const lost = {
    ...{ id: '9', isOffPlan: true },
    job: { workorder: 60014, workorderNo: '20018-W', start: '2026-06-01 13:00:00' },
    entries: [{ note: { made: Date.parse('2026-06-01T13:05:00-04:00') }, body: { work_done } }],
  };
  await TestBed.inject(ReplannedJobsService).take([lost as unknown as LostJob]);
  // This also holds when nothing was redirected, so the returned ids have to be compared by each
  // test.
  expect(redirect.mock.calls.every(([name]) => name === 'job_9')).toBe(true);
  return redirect.mock.calls.map(([, id]) => id);
}

it.each([
  ['not begun', visit(INSTEAD, '2026-06-01 16:00')],
  ['begun by the crew meanwhile', visit(INSTEAD, '2026-06-01 16:00', 2)],
  ['finished by the crew meanwhile', visit(INSTEAD, '2026-06-01 16:00', 3, '2026-06-01 15:00')],
  [
    'of a work order that was made anew',
    { ...visit(INSTEAD, '2026-06-01 16:00'), event_wo_id: 60099 },
  ],
])(
  'the work on a deleted job goes to the one that is planned instead, and to no other visit: %s',
  async (_, instead) => {
    // The morning visit is only one hour from 13:00 and would win as the closest, but it ended at
    // 12:30, before the work began at 13:05. The one at 16:00 stays even if finished, as 15:00 is
    // after 13:05. Tomorrow's is left out because nothing says that the work is done.
    const events = [
      visit(MORNING, '2026-06-01 12:00', 3, '2026-06-01 12:30'),
      instead,
      visit(TOMORROW, '2026-06-02 08:00'),
    ];
    // In the last case the work order has another id, 60099 and not 60014, and is recognised by
    // its number, 20018-W.
    expect(await take(events)).toEqual([INSTEAD]);
  },
);

it.each([
  ['no', []],
  ['yes', [TOMORROW]],
])(
  "the next day's job takes the work on a deleted one only if all is done: %s",
  async (done, jobs) => {
    // The visit is on June 2 and the work began on June 1. With "no" that later visit is still
    // needed for its own work, so there is no redirect; with "yes" it may take over.
    expect(await take([visit(TOMORROW, '2026-06-02 08:00')], done)).toEqual(jobs);
  },
);
