/*
 * Drives the crew dashboard in a browser and checks expenses, working times and the clock-out,
 * both on the page and in what reaches the server. A test signs in through the page and acts
 * there, then compares with the requests it caught or with `onServer`, which asks the server under
 * the page's own sign-in. An `Office` session stands in for a second device or for the office and
 * changes data behind the page's back. Dates are counted from today by `daysAgo`, so the tests
 * depend on the hour at which they run. Where the server's data can't be relied on, as for
 * yesterday, routes answer with today's crew and altered times.
 */
import type { Page } from '@playwright/test';
import type { FwDashboard } from '../../server/fieldwork/records.ts';
import type { Team } from '../../server/workorders/records.ts';
import { beAway } from '../device.ts';
import { answer, expect, expectTold, offlineNote, signIn, test, toldOn } from '../fixtures.ts';
import { goOffline, goOnline } from '../media/strip.ts';
import { Office } from '../office.ts';
import { skipAroundMidnight } from './midnight.ts';

/**
 * The ids under which the server has these three people. They go into requests as `user_id` and
 * `team_members` and are compared with `member.id`, so they must agree with the data the server
 * starts with.
 */
const [diego, nia, amir] = [4, 5, 8];
/**
 * Lets the page read an answer that a route makes up, even if the API has another origin than the
 * page.
 */
const headers = { 'access-control-allow-origin': '*' };

/** The date some days ago, in the company's time zone. */
function daysAgo(days: number): string {
  // The zone decides the date: at 01:00 UTC it is still the evening before in Toronto, so the date
  // of the machine could be a day ahead of the company's.
  const zone = { timeZone: 'America/Toronto' };
  // The en-CA locale writes year, month and day with leading zeros, as in 2027-03-09. The
  // dashboard's address takes this form, and `chooseDay` splits it at the hyphens.
  return new Intl.DateTimeFormat('en-CA', zone).format(Date.now() - days * 24 * 3600_000);
}

/** The date of a Monday whose wages have been paid on the Friday after it. */
const paidMonday = () =>
  [5, 6, 7, 8, 9, 10, 11].map(daysAgo).find((day) => new Date(day).getUTCDay() === 1)!;

/**
 * Picks a date in the page's own calendar. It turns by one month at most, so the date must lie in
 * the month that is open or in the one beside it; the eleven days that `paidMonday` goes back at
 * most keep within that.
 */
async function chooseDay(page: Page, date: string): Promise<void> {
  await page.getByRole('button', { name: /^Date: / }).click();
  const [year, month, day] = date.split('-');
  // The id keeps the zero of the day but not that of the month: 2027-03-09 becomes
  // `date09/3/2027`. It is matched as an attribute because the slashes would have to be escaped in
  // a `#` selector.
  const cell = page.locator(`[id="date${day}/${Number(month)}/${year}"]`);
  // `count()` below answers at once without waiting, so the grid has to be there first, or a slow
  // calendar would look like the wrong month.
  await expect(page.getByRole('grid')).toBeVisible();
  // it opens with the month of the day before
  const turn = date === daysAgo(0) ? 'Next month' : 'Previous month';
  // Turning is needed only around the start of a month. Going back to today, the calendar is open
  // at an earlier day, hence forward; for the other dates it comes from a later one, hence back.
  if (!(await cell.count())) await page.getByRole('button', { name: turn }).click();
  await cell.click();
}

/** Reads what the server knows of a crew member. */
const onServer = (page: Page, id: number, date = daysAgo(0)) =>
  page.evaluate(
    async ([id, date]) => {
      // Runs inside the page, where nothing of this module can be reached but the pair that is
      // passed in. It takes the authorization the page has stored, so the answer is the dashboard
      // of whoever is signed in there.
      const { authorization } = JSON.parse(localStorage['quorv_http_headers']);
      const url = `${localStorage['quorv_http_url']}/jobs/dashboard/${date}`;
      const { data } = await (await fetch(url, { headers: { authorization } })).json();
      // Finds nobody if the member isn't in that crew on that date; the callers then fail on
      // reading `expenses` or `times`.
      return (data as FwDashboard).members.find((member) => member.id === id)!;
    },
    [id, date] as const,
  );

/** Adds a third member to today's crew. */
async function addAmir(port: number): Promise<void> {
  const office = await new Office(port, 'olivia.hart').signIn();
  const { teams } = await office.get<{ teams: Team[] }>(`/schedule/teams/get/${daysAgo(0)}`);
  // Takes the first team of the day, and fails if there is none.
  const [{ team_id }] = teams;
  // Amir stands before Nia in the list that is sent, so that something the page remembered by
  // position rather than by member could show up on the wrong person.
  await office.ask('/schedule/team/update', { team_id, team_members: [diego, amir, nia] });
}

test('expenses that are typed without network arrive for their day, beside those of another device; a refusal brings the old ones back', async ({
  page,
  context,
  appUrl,
  companyPort,
}) => {
  await signIn(page, 'diego.ramos');
  await page.getByRole('button', { name: 'Expenses' }).click();
  await page.getByRole('button', { name: 'Nia Brooks' }).click();
  // Locators are looked up anew at each use, so these two still work after the day has been
  // changed and the member unfolded again.
  const [lunch, note] = [page.getByLabel('B.L.D.'), page.getByLabel('Expense note')];

  await goOffline(context, appUrl);
  await expect(offlineNote(page)).toBeVisible();
  await lunch.fill('12.5');
  await note.fill('Ferry');
  const tablet = await new Office(companyPort, 'diego.ramos').signIn();
  const { data: day } = await tablet.get<{ data: FwDashboard }>(`/jobs/dashboard/${daysAgo(0)}`);
  // Sends `extra`, a field that the page leaves alone. If the waiting input replaced the whole
  // record once it arrives, `extra` would no longer be 7 at the end.
  const sent = { team_id: day.teamId, user_id: nia, date: daysAgo(0), extra: 7 };
  await tablet.ask('/jobs/save_expenses/-1', sent);
  // `paidMonday` tries the seven days from 5 to 11 days ago, so exactly one is a Monday, and its
  // Friday, four days later, was yesterday at the latest. Leaving for it and coming back shows
  // that the input stays with its own day.
  await chooseDay(page, paidMonday());
  await expect(page.locator('#usWaiting')).toBeVisible();
  await chooseDay(page, daysAgo(0));
  await page.getByRole('button', { name: 'Nia Brooks' }).click();
  // Still without network, so this amount can't come from the server: 12.5 was kept on the device
  // and is shown again as an amount.
  await expect(lunch).toHaveValue('$ 12.50');
  await goOnline(context);
  // Once nothing waits any more, the input has arrived. Asking the server earlier could find the
  // record without it.
  await expect(page.locator('#usWaiting')).toBeHidden();
  const expected = { lunch: 12.5, extra: 7, note: 'Ferry' };
  expect((await onServer(page, nia)).expenses).toMatchObject(expected);

  // The wait starts before the input, as the answer could otherwise come before anybody listens
  // for it.
  const saved = page.waitForResponse('**/jobs/save_expenses/*');
  await lunch.fill('13');
  const { data } = (await (await saved).json()) as { data: { expense_id: number } };
  const json = { status: false, message: 'The books are closed' };
  // Registered after the answer for 13 has been read, so that it catches the request for 90 and
  // not the one before.
  const refused = page.waitForRequest('**/jobs/save_expenses/*');
  await page.route('**/jobs/save_expenses/*', (route) => route.fulfill({ status: 409, json }));
  await lunch.fill('90');
  await expect(page.getByText('The books are closed')).toBeVisible();
  // 13 is the last amount the server accepted, so the refusal of 90 has to bring back 13 and not
  // the 12.5 from before.
  await expect(lunch).toHaveValue(/13/);
  // The refused request was aimed at the id that the previous save returned: the page corrects the
  // same record instead of adding another.
  expect((await refused).url()).toContain(`/${data.expense_id}`);
});

test('an open dashboard shows whom the office adds to the crew, and the unfolded expenses stay those of the same member', async ({
  page,
  companyPort,
}) => {
  // Has to come before the page loads, so that the timers the app sets from the start run on the
  // clock that the test moves on below.
  await page.clock.install();
  await signIn(page, 'diego.ramos');
  await page.getByRole('button', { name: 'Expenses' }).click();
  const [own, added] = ['Nia Brooks', 'Amir Saleh'].map((name) =>
    page.getByRole('button', { name }),
  );
  await own.click();
  await addAmir(companyPort);
  // One minute and one second pass at once, which fires a refresh that is due every minute without
  // a real wait.
  await page.clock.fastForward('01:01');
  // The newcomer's expenses start folded while Nia's stay open.
  await expect(added).toHaveAttribute('aria-expanded', 'false');
  await expect(own).toHaveAttribute('aria-expanded', 'true');
});

test('working times that cannot be right are refused, and stay as they were typed', async ({
  page,
}) => {
  // The test needs 00:02 of today to be past and 23:59 to be still ahead, which isn't so close to
  // midnight.
  skipAroundMidnight();
  await signIn(page, 'diego.ramos');
  await page.getByRole('button', { name: 'Work time' }).click();
  const block = page.getByRole('region', { name: 'Nia Brooks' });
  const [login, logout] = [block.getByLabel('Clock in'), block.getByLabel('Clock out')];
  const save = block.getByRole('button', { name: 'Save' });
  // Fills in the last entry of the block, which is the new one when an older one stands above it.
  const type = async (from: string, to: string) => {
    await login.last().fill(from);
    await logout.last().fill(to);
    await save.last().click();
  };

  await block.getByRole('button', { name: 'Add time' }).click();
  await type('00:02', '00:01');
  await expectTold(page, 'Clock in time is greater than clock out');
  await expect(save).toBeDisabled();
  // In the right order this time, but the end is still ahead today, so another rule refuses it.
  await type('00:00', '23:59');
  await expectTold(page, 'Clock out time is greater than the current');
  // the app starts anew, and has what was typed
  await beAway(page, 11, true);
  await expect(logout.last()).toHaveValue('23:59');
  const sent: string[] = [];
  // Collects requests whose address ends in `MemberTime`. It starts after the two refused entries,
  // so the double click below alone accounts for what it counts.
  page.on('request', (request) => request.url().endsWith('MemberTime') && sent.push(request.url()));
  await login.last().fill('00:00');
  await logout.last().fill('00:02');
  await save.dblclick();
  await expect(save).toBeDisabled();
  // The page may show the save before the server has it, hence the polling. `toMatchObject` also
  // compares the length of an array, so a second entry would fail here too.
  await expect
    .poll(async () => (await onServer(page, nia)).times)
    .toMatchObject([{ logout: '00:02' }]);
  expect(sent).toHaveLength(1);

  await block.getByRole('button', { name: 'Add time' }).click();
  await expect(login).toHaveCount(2); // the last one is the new one
  // 00:01 to 00:03 cuts into the saved 00:00 to 00:02, so the entry is refused though its own
  // times are fine.
  await type('00:01', '00:03');
  await expect(page.getByText('This overlaps another entry')).toBeVisible();
  await expect(logout.last()).toHaveValue('00:03');
  // The refused entry was never saved and goes without a question; the saved one, deleted next,
  // asks first.
  await block.getByRole('button', { name: 'Delete' }).last().click();
  await expect(login).toHaveCount(1);
  await block.getByRole('button', { name: 'Delete' }).click();
  await answer(page, 'Yes');
  await expect(login).toHaveCount(0);

  await chooseDay(page, paidMonday());
  const own = page.getByRole('region', { name: 'Diego Ramos' });
  await expect(own.getByText('Already paid')).toBeVisible();
  // The paid time can be read but not changed. The entry added below it can be typed into, and is
  // refused on saving.
  await expect(own.getByLabel('Clock in')).toHaveAttribute('readonly');
  await own.getByRole('button', { name: 'Add time' }).click();
  await expect(own.getByLabel('Clock in')).toHaveCount(2);
  await own.getByLabel('Clock in').last().fill('00:01');
  await own.getByLabel('Clock out').last().fill('00:02');
  await own.getByRole('button', { name: 'Save' }).click();
  await expect(page.getByText('This day is paid already')).toBeVisible();
  await expect(own.getByLabel('Clock out').last()).toHaveValue('00:02');
});

/** Shows yesterday, when nobody in the leader's crew has clocked out. */
async function showYesterday(page: Page, office: Office): Promise<void> {
  // Today's dashboard serves as the pattern for yesterday's: the same crew, with a single time put
  // in for each member.
  const { data } = await office.get<{ data: FwDashboard }>(`/jobs/dashboard/${daysAgo(0)}`);
  // yesterday may be a Sunday, or paid already
  const time = { login: '06:58', logout: '00:00', login_id: 41 };
  const members = data.members.map((member) => ({ ...member, times: [time] }));
  await page.route(`**/jobs/dashboard/${daysAgo(1)}`, (route) =>
    route.fulfill({ headers, json: { status: true, data: { ...data, members } } }),
  );
  // Stores what the page sends in the same `members` array from which the route above answers, so
  // that loading yesterday again shows the corrected time.
  await page.route('**/payroll/setTeamMemberTime', (route) => {
    const sent = route.request().postDataJSON() as { member: number; data: typeof time };
    members.find(({ id }) => id === sent.member)!.times = [sent.data];
    return route.fulfill({ headers, json: { login_id: 41, total_hrs: 10.2 } });
  });
  await page.getByRole('button', { name: 'Work time' }).click();
  await chooseDay(page, daysAgo(1));
}

/**
 * Corrects the end of a member's working time after `showYesterday` has set up the day. It needs
 * exactly one time in the member's block, as its locators don't choose among several.
 */
async function enterEnd(page: Page, member: string): Promise<void> {
  const block = page.getByRole('region', { name: member });
  // today's times are there until yesterday has loaded
  await expect(block.getByLabel('Clock in')).toHaveValue('06:58');
  await block.getByLabel('Clock out').fill('17:10');
  await block.getByRole('button', { name: 'Save' }).click();
}

test('a leader who corrects forgotten clock-outs of yesterday reads who is clocked out by that today', async ({
  page,
  companyPort,
}) => {
  // Comes before the dashboard is read below, so that the copied crew already includes Amir.
  await addAmir(companyPort);
  const office = await new Office(companyPort, 'diego.ramos').signIn();
  const { data } = await office.get<{ data: FwDashboard }>(`/jobs/dashboard/${daysAgo(0)}`);
  // Amir has clocked out in the morning, and Diego has deleted that time
  let atWork = [nia];
  const running = [{ login: '00:00', logout: '', login_id: 41 }];
  await page.route(`**/jobs/dashboard/${daysAgo(0)}`, (route) => {
    const members = data.members.map((one) => ({
      ...one,
      times: atWork.includes(one.id) ? running : [],
    }));
    return route.fulfill({ headers, json: { status: true, data: { ...data, members } } });
  });
  await signIn(page, 'diego.ramos');
  await showYesterday(page, office);
  // The page last heard that Nia was at work; from now on the server would say that nobody is.
  // Amir's correction must not announce him, as he wasn't running before, while Nia's must
  // announce her.
  atWork = [];
  // Saving Amir's time makes the page ask for today again. Waiting for that answer keeps the two
  // corrections apart, so that the second doesn't start from a half-finished first.
  const isAsked = page.waitForResponse(`**/jobs/dashboard/${daysAgo(0)}`);
  await enterEnd(page, 'Amir Saleh');
  await isAsked;
  await enterEnd(page, 'Nia Brooks');
  await expectTold(page, 'Clocked out now');
  // Compares the whole list of such messages, so one for Amir, or a second one for Nia, fails as
  // well.
  const told = (await toldOn(page)).filter((text) => text.includes('Clocked out now'));
  expect(told).toEqual([expect.stringContaining('Nia Brooks')]);

  atWork = [amir];
  await chooseDay(page, daysAgo(0));
  await page.route('**/payroll/delTeamMemberTime', (route) =>
    route.fulfill({ headers, json: { total_hrs: 0 } }),
  );
  const block = page.getByRole('region', { name: 'Amir Saleh' });
  await block.getByRole('button', { name: 'Delete' }).click();
  await answer(page, 'Yes');
  // The `s` flag lets the dot also match line breaks between the name and the message.
  await expect(page.getByText(/Amir Saleh.*Clocked out now/s)).toBeVisible();
});

/** Shows yesterday to Diego. Nia hasn't clocked out then, but only today after midnight. */
async function showNight(page: Page, port: number): Promise<void> {
  await signIn(page, 'diego.ramos');
  // Five minutes right after midnight, dated today. Nia's own session records them, so they are on
  // the real server, unlike yesterday, which `showYesterday` makes up.
  const [login, logout] = ['00:00:00', '00:05:00'].map((time) => `${daysAgo(0)}T${time}`);
  const phone = await new Office(port, 'nia.brooks').signIn();
  await phone.ask('/tracker/timer', { login, logout });
  await showYesterday(page, await new Office(port, 'diego.ramos').signIn());
}

test('a leader who corrects a forgotten clock-out of yesterday is asked about the night, which still counts', async ({
  page,
  companyPort,
}) => {
  skipAroundMidnight();
  await showNight(page, companyPort);
  await enterEnd(page, 'Nia Brooks');
  // The page writes the night on a 12-hour clock: 00:00 to 00:05 reads as 12:00 AM to 12:05 AM.
  await expect(page.getByText(/Nia Brooks.*12:00 AM - 12:05 AM/)).toBeVisible();
  await answer(page, 'Yes');
  // Yes takes the night off today, which empties Nia's list on the server.
  await expect.poll(async () => (await onServer(page, nia)).times).toEqual([]);
});

test('a leader who corrects a forgotten clock-out without network is asked about the night once that is sent', async ({
  page,
  context,
  appUrl,
  companyPort,
}) => {
  skipAroundMidnight();
  await showNight(page, companyPort);
  // The dashboard has to be up before the network goes.
  await expect(page.getByRole('region', { name: 'Nia Brooks' })).toBeVisible();
  await goOffline(context, appUrl);
  await expect(offlineNote(page)).toBeVisible();
  await enterEnd(page, 'Nia Brooks');
  await expect(page.locator('#usWaiting')).toBeVisible();
  // A full page load while the correction waits: it has to outlive that, and the question must
  // come on a page other than the dashboard.
  await page.goto('/profile');
  await expect(page.locator('#usWaiting')).toBeVisible();
  await goOnline(context);
  await expect(page.getByText(/Nia Brooks.*12:00 AM - 12:05 AM/)).toBeVisible();
  await answer(page, 'Yes');
  await expect.poll(async () => (await onServer(page, nia)).times).toEqual([]);
});

test('a time that is added without network can be taken back, or waits and arrives once', async ({
  page,
  context,
}) => {
  skipAroundMidnight();
  await signIn(page, 'diego.ramos');
  await page.getByRole('button', { name: 'Work time' }).click();
  const block = page.getByRole('region', { name: 'Nia Brooks' });
  await expect(page.locator('app-alert-wrapper')).toBeAttached(); // it loads in idle time
  await context.setOffline(true);
  await expect(offlineNote(page)).toBeVisible();
  // Expects a block without any time, since its locators must match one field each; the first
  // entry therefore has to be gone before the second is added.
  const add = async (login: string, logout: string) => {
    await block.getByRole('button', { name: 'Add time' }).click();
    await block.getByLabel('Clock in').fill(login);
    await block.getByLabel('Clock out').fill(logout);
    await block.getByRole('button', { name: 'Save' }).click();
    await expect(block.getByText('Waiting to be sent')).toBeVisible();
  };
  await add('00:00', '00:01');
  await expectTold(page, 'Your data has been saved');
  await block.getByRole('button', { name: 'Delete' }).click();
  await answer(page, 'Yes');
  await expect(block.getByLabel('Clock in')).toBeHidden();
  await add('00:00', '00:02');
  // Going to another tab and back draws the block anew, and the waiting time must still be in it.
  await page.getByRole('button', { name: 'Team info' }).click();
  await page.getByRole('button', { name: 'Work time' }).click();
  await expect(block.getByLabel('Clock out')).toHaveValue('00:02');
  await context.setOffline(false);
  await expect(block.getByText('Waiting to be sent')).toBeHidden();
  await expect(block.getByLabel('Clock out')).toHaveValue('00:02');
  // One time in all: the entry that was taken back never arrived, and the other one arrived once.
  expect((await onServer(page, nia)).times).toHaveLength(1);
});

test('a late answer for another day is dropped, and each day is there without network', async ({
  page,
  context,
}) => {
  await signIn(page, 'diego.ramos');
  await expect(page.getByRole('button', { name: 'Chipper' })).toBeVisible();
  // Holds back the answer for the Monday until the test lets it go, so that it arrives after the
  // user has gone back to today.
  const late = Promise.withResolvers<void>();
  const first = `**/jobs/dashboard/${paidMonday()}`;
  await page.route(first, async (route) => {
    await late.promise;
    await route.continue();
  });
  const asked = page.waitForRequest(first);
  await chooseDay(page, paidMonday());
  // The request must be on its way before the day changes, or there would be no late answer to
  // drop.
  await asked;
  await chooseDay(page, daysAgo(0));
  const answered = page.waitForResponse(first);
  late.resolve();
  // `finished()` waits for the whole body, so the page has received the late answer before the
  // checks below.
  await (await answered).finished();
  await page.locator('#dashTab2').click();
  await expect(page.getByLabel('B.L.D.')).toBeEnabled();
  await expect(page.getByRole('button', { name: 'Date: Today' })).toBeVisible();

  await context.setOffline(true);
  await expect(offlineNote(page)).toBeVisible();
  await chooseDay(page, paidMonday());
  // The Monday shows the notice in place of a crew, and going back to today must bring the crew up
  // again.
  await expect(page.getByRole('main')).toContainText('No internet connection');
  await chooseDay(page, daysAgo(0));
  await expect(page.getByRole('button', { name: 'Diego Ramos' })).toBeVisible();
});

// Nia is in the crew without leading it: she can't change the day, has no tab for working times,
// and finds the expenses locked.
test('who leads no crew changes nothing, and who is in none sees none', async ({ page }) => {
  await signIn(page, 'nia.brooks');
  await expect(page.getByRole('button', { name: 'Date: Today' })).toBeDisabled();
  await expect(page.getByRole('button', { name: 'Work time' })).toHaveCount(0);
  await page.getByRole('button', { name: 'Expenses' }).click();
  await expect(page.getByLabel('B.L.D.')).toBeDisabled();
});

test('who is in no crew is told so, and not before that is known', async ({ page }) => {
  // Hides the imported helper of the same name within this test. The dashboard's answer is held
  // until `resolve()`, so the loading text can be checked without a race.
  const answer = Promise.withResolvers<void>();
  await page.route('**/jobs/dashboard/*', async (route) => {
    await answer.promise;
    await route.continue();
  });
  await signIn(page, 'amir.saleh');
  await expect(page.getByRole('main').getByText('Loading...')).toBeVisible();
  answer.resolve();
  await expect(page.getByText('Nothing found')).toBeVisible();
  await expect(page.getByRole('button', { name: 'Expenses' })).toHaveCount(0);
});

test('a tracked user clocks out once the browser tells where they are', async ({
  page,
  context,
}) => {
  await signIn(page, 'diego.ramos');
  await page.goto('/profile');
  const clockOut = page.getByRole('button', { name: 'Clock out' });
  const warning = page.getByRole('button', { name: /enable Location Access/ });
  await expect(warning).toBeVisible();
  // The button is marked as disabled through ARIA until a position can be read.
  await expect(clockOut).toHaveAttribute('aria-disabled', 'true');
  // The position is set before the permission is granted, so that it is there as soon as the page
  // may ask. The same pair must turn up in the clock-out request.
  await context.setGeolocation({ latitude: 44.35, longitude: -79.55 });
  await context.grantPermissions(['geolocation']);
  await warning.click();
  await expect(warning).toBeHidden();
  const sent = page.waitForRequest('**/tracker/timer');
  await clockOut.click();
  expect((await sent).postDataJSON()).toMatchObject({ lat: 44.35, lng: -79.55 });
  await expect(page.getByRole('button', { name: 'Clock in' })).toBeVisible();
});
