/*
 * Runs `TaskDoubts.isSure` against stubbed services and compares the lines of the question it
 * asks. `questionFor` fixes the clock, builds the stubs and gives the doubts without the closing
 * line, or undefined if nothing was asked. The first table changes one base visit so that doubts
 * arise, the second so that none do.
 */
import { signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { TranslateService } from '@ngx-translate/core';
import { PlannedVisits } from '../../clients/planned-visits.service';
import { AlertService } from '../../core/alert/alert.service';
import { ConfigService } from '../../company/config.service';
import { TaskDocuments } from '../../leads/lead-map/task-documents';
import { UserService } from '../../signin/user.service';
import { TaskDoubts } from './task-doubts.service';
import type { TaskValues } from './task-rules';

// `questionFor` replaces the clock; without this, later tests would go on with the frozen one.
afterEach(() => vi.useRealTimers());

const client = { _id: 5, address: '30 Foundry Street' };
const visit: TaskValues = {
  ...{ type: 1, assigned_id: 2, details: '', start_date: ['2026-06-02'], client, lead: null },
  ...{ start_time: '09:00', end_time: '10:00', office_task: false, address: {} },
};
/**
 * Overlaps the base visit from 09:30 to 10:00 and shares its day, assignee and category, all of
 * which `aboutTime` compares.
 */
const planned = {
  id: 1,
  category_id: 1,
  user_id: 2,
  date: '2026-06-02',
  start: '09:30',
  end: '11:00',
};

/** Asks about a visit on June 1, 2026 at noon. Gives the question, if there is one. */
async function questionFor(change: Partial<TaskValues>, others = [planned], edited?: object) {
  vi.useFakeTimers({ now: new Date('2026-06-01T12:00:00Z') });
  const confirm = vi.fn(async (_text: string) => false);
  const config = {
    ...{ timezone: () => 'Etc/UTC', dateFormat: () => 'MM/dd', timeFormat: () => 'HH:mm' },
    taskCategories: () => [],
  };
  const users = [
    { id: 2, name: 'Ann' },
    { id: 3, name: 'Lea', inactive: true },
  ];
  const use = (provide: object, useValue: object) => ({ provide, useValue });
  TestBed.configureTestingModule({
    providers: [
      use(AlertService, { confirm }),
      use(ConfigService, config),
      use(PlannedVisits, {
        isOpen: () => true,
        of: async () => ({ visits: [{ category: 1, startDate: '2026-06-04 09:00:00' }] }),
      }),
      use(TaskDocuments, {
        // Applies the service's own condition, so the tests cover which tasks it picks.
        getMany: async (isFound: (task: object) => boolean) => others.filter(isFound),
      }),
      use(TranslateService, { instant: String }),
      use(UserService, {
        ...{ users: signal(users), inactiveUsers: signal([]) },
        getUser: (id: number) => users.find((user) => user.id === id),
      }),
    ],
  });
  const leads = [{ no: '7-L', address: '17 Pavilion Way', city: 'Fernhollow' }] as never[];
  const doubts = TestBed.inject(TaskDoubts);
  // `confirm` answers false, so the result has to be true exactly when no question was asked.
  expect(await doubts.isSure({ ...visit, ...change }, leads, edited)).toBe(!confirm.mock.lastCall);
  const lines = confirm.mock.lastCall?.[0].split('\n').slice(0, -1);
  return lines?.map((line) => line.replace(/\p{Cf}/gu, '')); // without the marks of its direction
}

const lead = { _id: 7 };
const also = 'a.alsoPlanned 06/04';
// A lead rules out doubts about the place, but lets the stubbed visit of June 4 add `also`. From
// 08:00 to 09:30 the visit merely touches the planned one, which is no overlap. The last case
// moves to June 3, where nothing is planned, so the place is its sole doubt.
it.each<[string, Partial<TaskValues>, string[]]>([
  ['at the time of another', { lead }, ['Ann: a.alreadyPlannedThen 09:30 – 11:00', also]],
  ['right before another', { lead, start_time: '08:00', end_time: '09:30' }, [also]],
  ['for somebody who has left', { lead, assigned_id: 3 }, ['Lea: x.inactive', also]],
  ['earlier today', { lead, start_date: ['2026-06-01'] }, ['06/01 09:00: a.timeIsPast', also]],
  [
    'without the lead, whose address is another',
    { start_date: ['2026-06-03'] },
    ['a.atClientsAddress', '7-L, 17 Pavilion Way, Fernhollow'],
  ],
])('asks about a visit %s', async (_, change, doubts) => {
  expect(await questionFor(change)).toEqual(doubts);
});

/**
 * Starts at the same minute as the base visit, so that one doesn't count as moved. The equal
 * client rules out a doubt about the place.
 */
const edited = { ass_id: 2, client_id: 5, task_start_date: '2026-06-02 09:00:00' };
const done = { ...edited, task_status: 'done' };
const today = ['2026-06-01'];
// Lea is inactive, but nobody has to come for a finished visit that isn't moved. The busy time
// began at 11:30, before the clock's noon, yet it is judged by its end at 13:00 and so isn't past.
it.each<[string, Partial<TaskValues>, object?]>([
  ['a visit gets only another text', { details: 'Bring the plans' }, edited],
  ['a visit that is done goes to somebody else', { assigned_id: 3 }, done],
  [
    'somebody is busy by now',
    { type: 0, start_date: today, start_time: '11:30', end_time: '13:00' },
  ],
])('asks nothing when %s', async (_, change, task) => {
  expect(await questionFor(change, [planned], task)).toBeUndefined();
});
