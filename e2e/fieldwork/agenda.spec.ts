/*
 * Tests a field worker's agenda in a browser: which jobs it lists for the chosen days, what it
 * still shows without network, and what is there on the next day. The tests steer the page's clock
 * and the requests for the agenda, which they hold back at a gate or abort, and daysOf tells those
 * requests apart by the span they cover. Before a test cuts the network, it polls keysWith until
 * the device holds the jobs, as the page could otherwise be cut off too early.
 */
import type { Page } from '@playwright/test';
import { keysWith } from '../device.ts';
import type { Team } from '../../server/workorders/records.ts';
import { expect, signIn, test } from '../fixtures.ts';
import { goOffline } from '../media/strip.ts';
import { Office } from '../office.ts';
import { addressOf, todaysJobs } from './jobs.ts';

const NIA = 5;

const AGENDA = '/fieldworker/agenda';

const jobs = (page: Page) => page.locator('.agenda-card');
const dates = (page: Page) => page.locator('#agendaDates button');

/** How many days a request for the agenda asks for. */
function daysOf(address: string): number {
  // The last two parts of the path are the first and the last day, and both count, hence the + 1:
  // from the 6th to the 8th is 2 + 1 = 3. If one of them does not parse, the result is NaN, which
  // matches none of the comparisons below.
  const [from, to] = address.split('/').slice(-2).map(Date.parse) as [number, number];
  return (to - from) / (24 * 3600_000) + 1;
}

/** Opens the agenda again at noon of the next day. */
async function openNextDay(page: Page): Promise<void> {
  // The link ends in the job's day, ten characters long. It is read before the reload, since the
  // list may differ afterwards.
  const job = await jobs(page).first().getByRole('link').getAttribute('href');
  const noon = Date.parse(`${job!.slice(-10)}T16:00:00Z`);
  // The clock is set before the reload, so the app starts with the new time.
  await page.clock.install({ time: noon + 24 * 60 * 60_000 });
  await page.reload();
}

async function choose(page: Page, days: string): Promise<void> {
  await dates(page).click();
  await page.getByRole('button', { name: days, exact: true }).click();
}

test('a crew leader sees the day’s jobs, and those that are finished @wide', async ({ page }) => {
  await signIn(page, 'diego.ramos');
  await page.locator('#usAgenda').click();
  await expect(jobs(page)).toHaveCount(3);
  await expect(jobs(page).first()).toContainText(/#2.*Ravi Subramanian.*In progress/s);
  await page.getByRole('button', { name: 'Finished (1)' }).click();
  await expect(jobs(page)).toHaveCount(1);
  // The choice of finished jobs has to outlast a reload.
  await page.reload();
  await expect(jobs(page)).toHaveCount(1);

  // The button in the card opens a menu; the address must stay, so the tap may not count as one on
  // the card's link.
  await jobs(page).getByRole('button').click();
  await expect(page.locator('.popmenu')).toBeVisible();
  await expect(page).toHaveURL(AGENDA);
});

test('an answer for days that are no longer chosen changes nothing', async ({ page }) => {
  await signIn(page, 'diego.ramos');
  await page.goto(AGENDA);
  await expect(jobs(page)).toHaveCount(3);
  const gate = Promise.withResolvers<void>();
  // on the first of a month, the day before is asked for too, so only the length tells it
  const isMonth = (address: string) => daysOf(address) > 7;
  // A month has at least 28 days and so passes the limit of 7. Its request waits here until the
  // gate opens.
  await page.route(
    ({ href }) => isMonth(href),
    (route) => gate.promise.then(() => route.continue()),
  );
  await choose(page, 'This month');
  await choose(page, 'Today');
  await expect(jobs(page)).toHaveCount(3);
  // The wait begins before the gate opens, or the answer could slip by unnoticed.
  const late = page.waitForResponse((reply) => isMonth(reply.url()));
  gate.resolve();
  await (await late).finished();
  await expect(dates(page)).toHaveText('Today');
  await expect(jobs(page)).toHaveCount(3);
});

test('the jobs of the next morning are there without network, also after a look at the finished ones', async ({
  page,
  context,
  appUrl,
}) => {
  await signIn(page, 'diego.ramos');
  await page.goto(AGENDA);
  await expect(jobs(page)).toHaveCount(3);
  await expect.poll(() => keysWith(page, '20020-W')).not.toEqual([]);
  // This look at another list comes before the network goes, to show that it doesn't displace the
  // jobs kept for the next day.
  await page.getByRole('button', { name: 'Finished (1)' }).click();
  await expect(jobs(page)).toHaveCount(1);
  await goOffline(context, appUrl);
  await openNextDay(page);
  await expect(jobs(page).filter({ hasText: 'Grace Adeyemi' })).toHaveCount(1);
});

test('the next morning, yesterday’s job doesn’t pass for all of today’s', async ({ page }) => {
  // the device has only the jobs of the day before
  await page.route(
    ({ href }) => daysOf(href) === 3,
    (route) => route.abort(),
  );
  await signIn(page, 'diego.ramos');
  await page.goto(AGENDA);
  await expect(jobs(page)).toHaveCount(3);
  await expect.poll(() => keysWith(page, '20029-W')).not.toEqual([]);
  const gate = Promise.withResolvers<void>();
  // Playwright asks the route added last first, and continue() doesn't pass on to the earlier one.
  // So the three-day request, aborted until now, waits here too and gets through once the gate
  // opens.
  await page.route('**/jobs/agenda/**', (route) => gate.promise.then(() => route.continue()));
  await openNextDay(page);
  // One pattern for the whole locator also demands that there is exactly one card.
  await expect(jobs(page)).toHaveText(/Ravi Subramanian.*In progress/s);
  await expect(page.getByText('Loading...')).toBeVisible();
  gate.resolve();
  await expect(page.getByText('Loading...')).toBeHidden();
});

test('a job that nobody has finished stays in the agenda of its leader, whoever that is by now', async ({
  page,
  company,
}) => {
  const day = addressOf((await todaysJobs(company))[1]!).slice(-10);
  // another phone has begun it three days ago
  await page.clock.install({ time: Date.parse(`${day}T16:00:00Z`) + 3 * 24 * 60 * 60_000 });
  await signIn(page, 'diego.ramos');
  await page.goto(AGENDA);
  await expect.poll(() => keysWith(page, '20029-W')).not.toEqual([]);
  await page.reload();
  const unfinished = jobs(page).filter({ hasText: 'Ravi Subramanian' });
  await expect(unfinished).toContainText('In progress');

  const office = await new Office(company.port, 'olivia.hart').signIn();
  const { teams } = await office.get<{ teams: Team[] }>(`/schedule/teams/get/${day}`);
  const [{ team_id }] = teams;
  await office.ask('/schedule/team/update', { team_id, team_leader_user_id: NIA });
  await page.reload();
  // A list that is still loading could show the old state, so the count is taken after it.
  await expect(page.getByText('Loading...')).toBeHidden();
  await expect(unfinished).toHaveCount(0);
});

test('without network the jobs are there; some see only today, and no names', async ({
  page,
  context,
  appUrl,
}) => {
  await signIn(page, 'nia.brooks');
  await page.goto(AGENDA);
  await expect(dates(page)).toBeDisabled();
  await expect(jobs(page).first()).toBeVisible();
  const before = await jobs(page).allTextContents();
  expect(before.join()).not.toContain('Ravi Subramanian');
  await expect.poll(() => keysWith(page, '20031-W')).not.toEqual([]);
  await goOffline(context, appUrl);
  await page.reload();
  // An array compares the number, the order and the text of the cards.
  await expect(jobs(page)).toHaveText(before);
});
