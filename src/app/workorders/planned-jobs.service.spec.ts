/*
 * Checks which days `PlannedJobs` names when jobs of a work order are still planned, and on which
 * days it finds their lines. `toldOf` starts a call, then plays the server: first it answers the
 * request for the work order, then one for the teams of each job's day. The clock stands at 14:00
 * UTC on 6 May 2031, so on that day a job at 08:00 should have begun and one at 16:00 is still
 * ahead.
 */
import { TestBed } from '@angular/core/testing';
import { ConfigService } from '../company/config.service';
import { COMPLETED, DECLINED } from '../fieldwork/job-items/job-line';
import { FINISHED } from '../fieldwork/job.model';
import { startLists } from '../offline/lists/lists.testing';
import { LastingAlertsService } from '../offline/lasting-alerts.service';
import { PlannedJobs } from './planned-jobs.service';

// Only `Date` is faked; timers run as usual, so that waiting code isn't held up.
beforeEach(() => vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2031-05-06T14:00:00Z') }));
afterEach(() => vi.useRealTimers());

/** What the user is told of a work order's jobs, each on a day of its own. */
async function toldOf(
  tell: 'tellPlanned' | 'tellNeedless',
  jobs: { event_date_time: string }[],
  client?: string,
) {
  const { answer, told } = startLists();
  const config = TestBed.inject(ConfigService);
  // In UTC the days in the jobs' times are the same as those of the faked clock.
  config.timezone.set('UTC');
  config.dateFormat.set('MM/DD/YYYY');
  // The promise is awaited only after the answers below, as the call can't finish without them.
  const telling = TestBed.inject(PlannedJobs)[tell](6, client);
  await answer('/workorders/fetch/6', { status: true, data: { schedules: jobs } });
  for (const job of jobs) {
    // The job is spread last, so its own `event_state`, such as `FINISHED`, replaces the 0.
    const teams = [{ events: [{ event_wo_id: 6, event_state: 0, ...job }] }];
    const day = job.event_date_time.slice(0, 10);
    await answer(`/schedule/teams/get/${day}`, { status: true, teams });
  }
  await telling;
  return told;
}

// At 14:00 a completed job from 08:00 is passed over, as its crew has probably been there. A
// declined one is told even though its time has come, and a completed one is told while its time
// is ahead.
it.each([
  ['has done the work, and taps nothing in the app', '08:00', COMPLETED, false],
  ['is late for work that the client has just declined', '08:00', DECLINED, true],
  ['would come in the afternoon for what is done', '16:00', COMPLETED, true],
])("tells of today's crew that %s: %s, %s, %s", async (_, time, service_status, isTold) => {
  const schedule_event_service = [{ service_status }];
  const job = { event_date_time: `2031-05-06 ${time}:00`, schedule_event_service };
  const told = await toldOf('tellNeedless', [job]);
  expect(told).toEqual(isTold ? ['a.crewsStillPlanned 05/06/2031'] : []);
});

it('tells of a job whose only line was deleted, but not of one that was planned without any', async () => {
  const job = { event_date_time: '2031-05-07 08:00:00', schedule_event_service: [] };
  const jobs = [
    { ...job, event_services: [7] },
    { ...job, event_date_time: '2031-05-08 08:00:00' },
  ];
  expect(await toldOf('tellNeedless', jobs)).toEqual(['a.crewsStillPlanned 05/07/2031']);
});

it('names the days of work that is put off, but not today when its crew has finished', async () => {
  const [today, tomorrow] = ['2031-05-06 08:00:00', '2031-05-07 08:00:00'];
  const jobs = [{ event_date_time: today, event_state: FINISHED }, { event_date_time: tomorrow }];
  expect(await toldOf('tellPlanned', jobs)).toEqual(['a.crewsStillPlanned 05/07/2031']);
});

it('tells of a change that has waited until the user closes the message, as the phone may be in a pocket', async () => {
  // Messages kept in the storage by other tests would be shown again too, and spoil the count.
  localStorage.clear();
  const job = { event_date_time: '2031-05-07 08:00:00', event_services: [7] };
  await toldOf('tellNeedless', [job], 'Elm Farm');
  // The new lists start with an empty record of what was told, so the message found there comes
  // from `showAgain` and not from the first telling.
  const { told } = startLists();
  TestBed.inject(LastingAlertsService).showAgain();
  expect(told).toEqual([expect.stringContaining('a.crewsStillPlanned 05/07/2031')]);
});

it('names the days of the other jobs in which a line is planned already', async () => {
  const { answer } = startLists();
  TestBed.inject(ConfigService).timezone.set('UTC');
  const job = (id: number, day: string, ...event_services: number[]) => ({
    ...{ id, event_wo_id: 6, event_state: 0, event_date_time: `${day} 08:00:00`, event_services },
  });
  const [first, second] = ['2031-05-07', '2031-05-09'];
  const jobs = [job(1, first, 7, 8), job(2, first, 7), job(3, second, 7), job(4, second, 9)];
  const finding = TestBed.inject(PlannedJobs).daysOfLines(6, 4);
  await answer('/workorders/fetch/6', { status: true, data: { schedules: jobs } });
  // Each day is answered once, with all of its jobs, though two of them share it.
  for (const day of [first, second]) {
    const events = jobs.filter(({ event_date_time }) => event_date_time.startsWith(day));
    await answer(`/schedule/teams/get/${day}`, { status: true, teams: [{ events }] });
  }
  expect([...(await finding)]).toEqual([
    [7, [first, second]],
    [8, [first]],
  ]);
});
