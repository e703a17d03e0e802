/*
 * Checks which visits `PlannedVisits` finds for lead 7, and what its warnings say about them.
 * `plannedAmong` sets the clock, puts plain objects in place of the services and returns what `of`
 * finds. It has to run first in each test, as it also sets up the injector from which the later
 * calls take their services.
 */
import { signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { TranslateService } from '@ngx-translate/core';
import { AlertService } from '../core/alert/alert.service';
import { ConfigService } from '../company/config.service';
import { TaskService } from '../estimatorhome/task/task.service';
import { LeadService } from '../leads/lead.service';
import type { UserModel } from '../signin/user.model';
import { UserService } from '../signin/user.service';
import { ClientService } from './client.service';
import { PlannedVisits } from './planned-visits.service';

afterEach(() => vi.useRealTimers());

const warning = vi.fn();

const visit = (day: string, status = 'new', leadId: number | null = 7) => ({
  ...{ status, leadId, startDate: `2026-06-${day} 11:00:00`, endDate: `2026-06-${day} 11:30:00` },
});

/** Finds the planned visits of lead 7, whose client has these tasks and other leads. In place of its id, each status stands itself. */
async function plannedAmong(tasks: object[], others: object[] = []) {
  // A visit that starts on June 1 at 11:00 has begun ten minutes ago, so it no longer counts as
  // planned, though it lasts until 11:30.
  vi.useFakeTimers({ now: new Date('2026-06-01T11:10:00Z') });
  // The first lead gets id 7 and the others 8, 9 and so on. An empty status is neither declined
  // nor finished, so a lead is open unless its own fields say otherwise.
  const leads = [{}, ...others].map((one, place) => ({ _id: 7 + place, statusId: {}, ...one }));
  const status = (id: object) => id;
  const statuses = { leadStatus: status, estimateStatus: status, workorderStatus: status };
  const config = {
    timezone: () => 'Etc/UTC',
    taskCategories: () => [],
    dateFormat: () => 'MM/dd',
    ...statuses,
  };
  TestBed.configureTestingModule({
    providers: [
      { provide: AlertService, useValue: { warning } },
      { provide: ClientService, useValue: { fetch: async () => ({ name: 'Ann', tasks, leads }) } },
      { provide: ConfigService, useValue: config },
      { provide: LeadService, useValue: { fetch: async () => ({ clientId: 5 }) } },
      { provide: TaskService, useValue: { asChanged: async (all: object[]) => all } },
      { provide: TranslateService, useValue: { instant: String } },
      { provide: UserService, useValue: { users: signal([]), inactiveUsers: signal([]) } },
    ],
  });
  return TestBed.inject(PlannedVisits).of(7);
}

// Of the four, the first has begun, the third is cancelled and the last belongs to lead 8.
it('finds the visits to which somebody would still drive, without the one at which the client declines', async () => {
  const next = visit('02');
  const tasks = [visit('01'), next, visit('02', 'cancelled'), visit('02', 'new', 8)];
  expect(await plannedAmong(tasks)).toEqual({ name: 'Ann', visits: [next] });
});

const declined = { statusId: { declined: true } };
const sold = { estimate: { statusId: {}, workorder: { statusId: {} } } };
const finished = { estimate: { statusId: {}, workorder: { statusId: { finished: true } } } };
// The visit names no lead, so `of` counts it for lead 7 only if `isOpen` is false for each other
// lead. The sold one has a work order that isn't finished, so it is still open and the count is 0.
it.each([
  ['the only one', [], 1],
  ['the only one that is open', [declined, { estimate: declined }, finished], 1],
  ['one of two that are open', [{}], 0],
  ['there beside work that is still to be done', [sold], 0],
])('counts a visit without a lead if the lead is %s', async (_, others, count) => {
  const { visits } = await plannedAmong([visit('02', 'new', null)], others);
  expect(visits).toHaveLength(count);
});

it('names whose visits stay when a lead gets another estimator, also of somebody who has left the company', async () => {
  // The lead goes to estimator 4, so the visit on June 4 is already with the right one and isn't
  // named.
  const of = (day: string, estimatorId: number) => ({ ...visit(day), estimatorId });
  await plannedAmong([of('02', 2), of('03', 3), of('04', 4)]);
  // The users can be set only now, since the injector is configured in `plannedAmong`. One name is
  // found among the active users, the other among the inactive.
  const users = TestBed.inject(UserService);
  users.users.set([{ id: 2, name: 'Olivia Hart' }] as UserModel[]);
  users.inactiveUsers.set([{ id: 3, name: 'Ines Costa' }] as UserModel[]);
  await TestBed.inject(PlannedVisits).tellLeft(7, 4);
  const text = 'a.visitsStayWith Olivia Hart (06/02), Ines Costa (06/03)';
  expect(warning.mock.lastCall).toMatchObject([{ text: expect.stringContaining(text) as string }]);
});

it('names the visits that stay cancelled when a declined lead is opened again', async () => {
  await plannedAmong([visit('01', 'cancelled'), visit('02', 'cancelled'), visit('03')]);
  await TestBed.inject(PlannedVisits).tellCancelled(7);
  // June 1 has begun and June 3 isn't cancelled, which leaves June 2. The pattern below is tied to
  // the end of the text, so a further date after it would fail the test.
  const text = 'a.visitsStayCancelled 06/02';
  expect(warning.mock.lastCall).toMatchObject([
    { text: expect.stringMatching(`${text}$`) as string },
  ]);
});
