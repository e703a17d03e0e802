/*
 * Checks when taking people off a crew needs a confirmation, and which names and days the question
 * contains. Each row gives the crew's days and the state and start of today's job, as the server
 * reports them; the clock stands still, so that "an hour ago" is the same in each run.
 */
import { signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { TranslateService } from '@ngx-translate/core';
import { AlertService } from '../../../core/alert/alert.service';
import { AskService } from '../../../offline/ask.service';
import { ConfigService } from '../../../company/config.service';
import type { TeamItem, TeamModel } from '../../../company/models/schedule.model';
import { RemovedMembersService } from './removed-members.service';

const [YESTERDAY, TODAY, TOMORROW] = ['2026-06-01', '2026-06-02', '2026-06-03'];
const [DIEGO, NIA]: TeamItem[] = [
  { _id: 4, name: 'Diego', type: 'user' },
  { _id: 5, name: 'Nia', type: 'user' },
];
/** A machine with the same id as Nia. */
const TRUCK: TeamItem = { _id: 5, name: 'Truck', type: 'equipment' };

// Noon in Toronto, so an hour ago is 11:00:00. A job due at 11:00:00 counts as begun even with
// state 0, while the usual 11:30:00 doesn't.
beforeEach(() => void vi.useFakeTimers({ now: Date.parse(`${TODAY}T12:00:00-04:00`) }));
afterEach(() => void vi.useRealTimers());

it.each([
  ['that begins tomorrow', TOMORROW, TOMORROW, 0, ''],
  ['that has not set out yet', TODAY, TODAY, 0, ''],
  ['that should have begun long ago', TODAY, TODAY, 0, '06/02/2026', '11:00:00'],
  ['that is at work today', TODAY, TOMORROW, 2, '06/02/2026'],
  ['that was at work yesterday', YESTERDAY, TOMORROW, 0, '06/01/2026'],
  ['that is at work since yesterday', YESTERDAY, TOMORROW, 1, '06/01/2026 - 06/02/2026'],
  ['of an earlier day', YESTERDAY, YESTERDAY, 0, '06/01/2026'],
])('names whom the user takes off a crew %s', async (...row) => {
  // `days` is the span expected in the question, and an empty one means that nothing is asked. A
  // crew since yesterday whose job today hasn't begun gives 06/01/2026 twice, which is shown once.
  const [, dateStart, dateEnd, event_state, days, start = '11:30:00'] = row;
  // The user declines, so `confirm` of the service returns false exactly when it has asked.
  const confirm = vi.fn(async () => false);
  const event = { event_state, event_date_time: `${TODAY} ${start}` };
  const reply = { teams: [{ team_id: 7, events: [event] }] };
  TestBed.configureTestingModule({
    providers: [
      { provide: AlertService, useValue: { confirm } },
      { provide: AskService, useValue: { get: async () => ({ reply }) } },
      {
        provide: ConfigService,
        useValue: {
          ...{ timezone: () => 'America/Toronto', dateFormat: () => 'MM/DD/YYYY' },
          modalSpinner: signal(false),
        },
      },
      { provide: TranslateService, useValue: { instant: (key: string) => key } },
    ],
  });
  const removals = TestBed.inject(RemovedMembersService);
  // the schedule shows tomorrow, on which no job has begun
  const team = { _id: 7, dateStart, dateEnd, items: [DIEGO, NIA, TRUCK], events: [{}] };
  // Only the truck is missing from the new items, and machines never lead to a question.
  expect(await removals.confirm(team as TeamModel, [NIA, DIEGO])).toBe(true);
  // Nia is missing now. The truck that stays has her id 5, but must not pass for her.
  expect(await removals.confirm(team as TeamModel, [DIEGO, TRUCK])).toBe(!days);
  // Strips the invisible marks that isolate text direction, which would break the comparison.
  const asked = (confirm.mock.calls as unknown[][]).map(([text]) =>
    String(text).replace(/[\u2068\u2069]/g, ''),
  );
  expect(asked).toEqual(days ? [`Nia, ${days}\na.removeFromCrewAtWork`] : []);
});
