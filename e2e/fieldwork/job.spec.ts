/*
 * Browser tests that take a crew's job from setting out, through the start, to its summary, and
 * check what the page shows against what the server holds. The server's event_state is 1 for "On
 * my way", 2 for "In progress" and 3 for "Finished". Around the crew, an office account changes
 * the plan, routes refuse or hold requests, the network goes away, and a fake clock moves the day.
 * Order matters: waits for a new page or a request are set up before the click that causes them,
 * and several tests wait with keysWith until a draft is stored before they leave the page.
 */
import type { BrowserContext, Page, Route } from '@playwright/test';
import type { Company } from '../company.ts';
import { changeConfiguration } from '../configuration.ts';
import { keysWith } from '../device.ts';
import { answer, expect, expectTold, offlineNote, settled, signIn, test } from '../fixtures.ts';
import { goOffline, goOnline } from '../media/strip.ts';
import { Office } from '../office.ts';
import { addressOf, todaysJobs } from './jobs.ts';
import { skipAroundMidnight } from './midnight.ts';

/** Places of three jobs in Diego's day. The one before them is finished. */
const [IN_PROGRESS, NEXT, CERTIFIED] = [1, 2, 3];

const LEADER = 'diego.ramos';

/** Changes the configuration to that of a company that asks for no forms. */
const withoutForms = (context: BrowserContext, company: Company) =>
  changeConfiguration(context, company, { formio_enabled: false });

const state = (page: Page) => page.locator('#jobStatus');

/**
 * Callers pass times from the first minutes of the day, such as 00:02, which are in the past at
 * nearly any hour of a run. Around midnight that doesn't hold, so the guard comes before any field
 * is filled.
 */
async function fillTimes(page: Page, ride: string, start: string, finish: string): Promise<void> {
  skipAroundMidnight();
  await page.getByLabel('Ride time').fill(ride);
  await page.getByLabel('Start work').fill(start);
  await page.getByLabel('Finish work').fill(finish);
}

test('the leader rides to a job; what the server refuses goes back', async ({
  page,
  context,
  company,
}) => {
  await withoutForms(context, company);
  const job = (await todaysJobs(company))[NEXT];
  await signIn(page, LEADER);
  await page.goto(addressOf(job));
  await expect(state(page)).toHaveText('Scheduled');

  const refusal = { status: 403, json: { message: 'Another crew has this job now' } };
  // The route answers in place of the server, which therefore never hears of this ride. It is set
  // on the context, so it holds for other pages of the context too.
  await context.route('**/jobs/ride/*', (route) => route.fulfill(refusal));
  // Double-clicks the ride button, lets the callback deal with the question about the client, and
  // closes the map that opens in a page of its own. The wait for that page must come before the
  // click. Inside, "answer" is the callback and hides the imported helper, which the callers still
  // use in their own callbacks.
  const ride = async (answer: () => Promise<void>) => {
    const map = context.waitForEvent('page');
    await page.locator('#jobRide').dblclick();
    await answer();
    await (await map).close();
  };
  await ride(() => answer(page, 'No'));
  await expect(page.getByText(refusal.json.message)).toBeVisible();
  await expect(state(page)).toHaveText('Scheduled');

  await context.unroute('**/jobs/ride/*');
  // a server that stumbles has refused nothing: the crew is on its way
  const stumble = { status: 500, json: { status: false, message: 'The server has failed' } };
  // Unlike the 403 above, a 500 leaves the ride in the queue: the counter shows 1 and the state
  // stays "On my way". Once the route is gone, the same request is sent again without another tap,
  // and the server reaches event_state 1.
  await context.route('**/jobs/ride/*', (route) => route.fulfill(stumble));
  await ride(() => answer(page, 'No'));
  await expect(page.locator('#usWaiting')).toContainText('1');
  await expect(state(page)).toHaveText('On my way');
  await context.unroute('**/jobs/ride/*');
  await expect.poll(async () => (await todaysJobs(company))[NEXT].event_state).toBe(1);
  await expect(page.locator('#usWaiting')).toBeHidden();

  // The job is on its way already, and this second ride only goes through the other answer: "Yes"
  // leads to a template and an email.
  await ride(async () => {
    await answer(page, 'Yes');
    await page.getByRole('combobox', { name: 'Choose template' }).click();
    await page.getByRole('option').first().click();
    await page.getByRole('button', { name: 'Send', exact: true }).click();
  });
  await expect(state(page)).toHaveText('On my way');
  await expectTold(page, 'Email was successfully sent');
  // a ride whose question stays open until the crew has arrived
  await page.locator('#jobRide').click();
  const question = page.getByText('Would you like to notify the client');
  await expect(question).toBeVisible();
  // the second tap finds "Finish work" in the place of "Start work"
  await page.locator('#jobStartWork').dblclick();
  await expect(state(page)).toHaveText('In progress');
  await expect(question).toBeHidden();
  await expect(page.locator('#jobFinishWork')).toBeVisible();
  await expect.poll(async () => (await todaysJobs(company))[NEXT].event_state).toBe(2);
  // the app has heard of it too: otherwise the start is sent once more, and the summary waits behind it
  await expect.poll(() => keysWith(page, '/jobs/start/')).toEqual([]);
  await page.reload();
  await expect(state(page)).toHaveText('In progress');

  // who goes back before the summary has arrived sees the job finished once it has
  const held = Promise.withResolvers<void>();
  await context.route('**/jobs/stop_summary/*', async (route) => {
    await held.promise;
    await route.continue();
  });
  await page.locator('#jobFinishWork').click();
  const sent = page.waitForRequest('**/jobs/stop_summary/*');
  await page.getByRole('button', { name: 'Save' }).click();
  // Going back before the request has left would test a summary that was never sent.
  await sent;
  await page.goBack();
  // While the request is held, the state must not run ahead. Only the release on the next line may
  // turn it into "Finished", without a reload.
  await expect(state(page)).toHaveText('In progress');
  held.resolve();
  await expect(state(page)).toHaveText('Finished');
});

test('an open job notices that the office has moved it, and taken it off the plan', async ({
  page,
  context,
  company,
}) => {
  await withoutForms(context, company);
  const job = (await todaysJobs(company))[NEXT];
  const olivia = await new Office(company.port, 'olivia.hart').signIn();
  await signIn(page, LEADER);
  await page.goto(addressOf(job));
  await expect(page.locator('#jobStartWork')).toBeVisible();

  // Puts new clock times on the day that the job already has, so the job keeps its date. For
  // example, "13:15" and "14:30" are announced to the crew as "01:15 PM - 02:30 PM".
  const move = (...times: string[]) => {
    const [start_date, end_date] = times.map(
      (clock) => `${job.formatted_event_start.slice(0, 10)} ${clock}`,
    );
    return olivia.ask('/schedule/event/update', [{ id: job.id, start_date, end_date }]);
  };
  // The focus event stands for a user who returns to the app. The test raises it itself, as the
  // page never really loses the focus here.
  const comeBack = () => page.evaluate(() => window.dispatchEvent(new Event('focus')));
  await move('13:15', '14:30');
  await comeBack();
  await expectTold(page, '01:15 PM - 02:30 PM');
  // The day is part of the job's address. As the move stayed within the day, the page has nowhere
  // else to go.
  await expect(page).toHaveURL(addressOf(job));

  const moved = { lead_id: job.lead_id, lead_address: '811 Foundry Street' };
  await olivia.ask('/leads/update_lead', moved);
  // No focus event this time: the tap on "Start work" itself has to bring up the news. The job
  // stays "Scheduled", so the start was held back, not merely followed by a notice.
  await page.locator('#jobStartWork').click();
  await expectTold(page, '811 Foundry Street');
  await expect(state(page)).toHaveText('Scheduled');

  // nobody tells the client that the crew is on its way to a job that isn't due, or that it doesn't have any more
  const message = page.getByRole('dialog');
  await page.locator('#jobRide').click();
  await expect(page.getByText('Would you like to notify the client')).toBeVisible();
  // The job moves while the question is open. "Yes" must then lead to the news about the new time,
  // and no dialog for a message may open.
  await move('16:15', '17:30');
  await answer(page, 'Yes');
  await expectTold(page, '04:15 PM - 05:30 PM');
  await expect(message).toBeHidden();

  await page.locator('#jobRide').click();
  await answer(page, 'Yes');
  // The message has to be open before the office deletes the job. Otherwise its absence at the end
  // would prove nothing.
  await expect(message.getByLabel('Email to').last()).toBeVisible();
  await olivia.ask('/schedule/event/delete', { id: job.id });
  await comeBack();
  await expect(page).toHaveURL(/fieldworker\/agenda/);
  await expect(message).toBeHidden();
});

test('a crew that sets out without network is told of a corrected address when the network is back', async ({
  page,
  context,
  company,
  appUrl,
}) => {
  const job = (await todaysJobs(company))[NEXT];
  const olivia = await new Office(company.port, 'olivia.hart').signIn();
  await signIn(page, LEADER);
  await page.goto(addressOf(job));
  await expect(state(page)).toHaveText('Scheduled');
  // The device needs what it has to read before the network goes, or the ride would start from a
  // half-loaded job.
  await settled(page);
  await goOffline(context, appUrl);
  await expect(offlineNote(page)).toBeVisible();
  // Without network no question is answered here: the tap alone changes the state. The office
  // corrects the address after that, so the crew can only learn of it when the connection returns.
  await page.locator('#jobRide').click();
  await expect(state(page)).toHaveText('On my way');

  const moved = { lead_id: job.lead_id, lead_address: '811 Foundry Street' };
  await olivia.ask('/leads/update_lead', moved);
  await goOnline(context);
  await expectTold(page, '811 Foundry Street');
});

test('a crew on its way is told on any screen that the address is corrected, and that the job is gone', async ({
  page,
  company,
}) => {
  const job = (await todaysJobs(company))[NEXT];
  const olivia = await new Office(company.port, 'olivia.hart').signIn();
  const correct = (lead_address: string) =>
    olivia.ask('/leads/update_lead', { lead_id: job.lead_id, lead_address });
  await signIn(page, LEADER);
  await page.goto(addressOf(job));
  const map = page.waitForEvent('popup');
  await page.locator('#jobRide').click();
  await answer(page, 'No');
  await (await map).close();
  await expect(state(page)).toHaveText('On my way');
  await settled(page);

  // what is read for the crew on any screen is on the job's page at once, while that hasn't looked itself
  await correct('4 Mill Lane');
  let reads = 0;
  const path = `**/jobs/fetch/${job.id}/*`;
  // The first read of the job gets no answer: the handler returns without continuing or fulfilling
  // the request, so it hangs. With reads at 0 the result is undefined, and from 1 on requests go
  // through. The new address must therefore reach the page from another read.
  await page.route(path, (route) => (reads++ ? route.continue() : undefined));
  await page.evaluate(() => window.dispatchEvent(new Event('focus')));
  await expect(page.getByRole('button', { name: '4 Mill Lane' })).toBeVisible();
  await page.unroute(path);

  // the phone ends the app while the navigation is in front
  await correct('811 Foundry Street');
  // The reload is the app's new start. The correction was made before it, so the notice can't
  // depend on anything that the old page kept in memory.
  await page.reload();
  await expectTold(page, '811 Foundry Street');

  // The same news is expected on a screen that has nothing to do with the job, and after the
  // deletion on the agenda as well.
  await page.goto('/fieldworker/dashboard');
  await settled(page);
  await correct('12 Market Lane');
  await page.evaluate(() => window.dispatchEvent(new Event('focus')));
  await expectTold(page, '12 Market Lane');

  await olivia.ask('/schedule/event/delete', { id: job.id });
  await page.goto('/fieldworker/agenda');
  await expectTold(page, 'There is no such job');
});

test('a job does not begin when the user has left it while a hanging line was asked for news', async ({
  page,
  context,
  company,
}) => {
  await withoutForms(context, company);
  const job = (await todaysJobs(company))[NEXT];
  // at noon it is the same day for the company and in universal time, whenever the test runs
  await page.clock.install({ time: `${addressOf(job).slice(-10)}T16:00:00Z` });
  await signIn(page, LEADER);
  await page.goto('/fieldworker/agenda');
  const open = async () => {
    // The first character of the address is dropped and the link is matched by its end, so it
    // doesn't matter what the link has in front.
    await page.locator(`a[href$="${addressOf(job).slice(1)}"]`).click();
    await expect(state(page)).toHaveText('Scheduled');
  };
  await open();
  const isAsked = Promise.withResolvers<void>();
  // The handler only reports that the question for news was asked, and leaves the request without
  // an answer. The start is now stuck between the tap and the news.
  await page.route('**/jobs/fetch/*/*', () => isAsked.resolve());
  await page.locator('#jobStartWork').click();
  await isAsked.promise;
  await page.goBack();
  await expect(state(page)).toHaveCount(0);
  // Five seconds give a wait in the app time to run out, although the user has gone. If the start
  // went on after that, open() would no longer find the job "Scheduled".
  await page.clock.fastForward(5000);
  await open();
});

test('a job that was opened the evening before can be started in the morning, and on a later day by who has set out', async ({
  page,
  context,
  company,
}) => {
  const job = (await todaysJobs(company))[NEXT];
  const day = 24 * 3600_000;
  // at noon it is the same day for the company and in universal time, whenever the test runs
  const noon = Date.parse(`${addressOf(job).slice(-10)}T16:00:00Z`);
  // The clock starts one day before the job, at the same hour. The page stays open while it jumps
  // ahead, so the start button has to appear without a reload.
  await page.clock.install({ time: noon - day });
  await signIn(page, LEADER);
  await page.goto(addressOf(job));
  await expect(state(page)).toHaveText('Scheduled');
  await expect(page.locator('#jobStartWork')).toHaveCount(0);
  await page.clock.fastForward(day);
  await expect(page.locator('#jobStartWork')).toBeVisible();

  const map = context.waitForEvent('page');
  await page.locator('#jobRide').click();
  await answer(page, 'No');
  await (await map).close();
  await expect(state(page)).toHaveText('On my way');
  // 0.6 of a day is 14 hours and 24 minutes, which takes 16:00 to 06:24 on the day after the job.
  // The crew has set out, so the agenda still has to list the job.
  await page.clock.fastForward(0.6 * day);
  await page.goto('/fieldworker/agenda');
  await page.locator(`.agenda-open[href="${addressOf(job)}"]`).click();
  await expect(page.locator('#jobStartWork')).toBeVisible();
  // Two more days put the clock 2.6 days after the first noon. The job is opened by its address
  // this time, and the start is still offered.
  await page.clock.fastForward(2 * day);
  await page.goto(addressOf(job));
  await expect(page.locator('#jobStartWork')).toBeVisible();
});

test('a crew that comes after midnight can start the job of that night', async ({
  page,
  company,
}) => {
  const job = (await todaysJobs(company))[NEXT];
  const [day, hour] = [addressOf(job).slice(-10), 3600_000];
  const noon = Date.parse(`${day}T16:00:00Z`);
  const office = await new Office(company.port, 'olivia.hart').signIn();
  // The planned end is 23:45, so a crew at 2 AM is two hours and a quarter late, and already on
  // the next date. The job keeps the date on which it was planned, and its link is looked up with
  // that date.
  const night = { start_date: `${day} 22:30`, end_date: `${day} 23:45` };
  await office.ask('/schedule/event/update', [{ id: job.id, date: day, ...night }]);
  await page.clock.install({ time: noon });
  await signIn(page, LEADER);
  await page.goto('/fieldworker/agenda');
  const link = page.locator(`.agenda-open[href="${addressOf(job)}"]`);
  await expect(link).toBeVisible();
  // with Playwright's clock, the company's zone shows universal time: it is 2 AM
  await page.clock.fastForward(10 * hour);
  await page.goto('/fieldworker/agenda');
  await link.click();
  await expect(page.locator('#jobStartWork')).toBeVisible();
});

test('the summary closes the job, and leads on', async ({ page, company }) => {
  const job = (await todaysJobs(company))[IN_PROGRESS];
  await signIn(page, LEADER);
  await page.goto(addressOf(job));
  await page.locator('#jobFinishWork').click();

  // The ride is later than the start here, 00:02 against 00:01, and the summary is refused. Once
  // the start is 00:02 as well it passes, so equal times are allowed.
  await fillTimes(page, '00:02', '00:01', '00:03');
  await page.getByLabel('Job report note').fill('Raked');
  await page.getByRole('button', { name: 'Removal with stump' }).click();
  await page.getByRole('button', { name: 'Save' }).click();
  await expectTold(page, 'Start travel time must be less');
  // The draft has to be in the device's storage before the reload, or the test would race against
  // the write.
  await expect.poll(() => keysWith(page, 'Raked')).not.toEqual([]);

  // the app starts anew, and has what was typed
  await page.reload();
  await expect(page.getByLabel('Start work')).toHaveValue('00:01');
  await expect(page.getByLabel('Job report note')).toHaveValue('Raked');
  await page.getByLabel('Start work').fill('00:02');
  const line = page.getByRole('button', { name: 'Removal with stump' });
  // The box and the lines move together: checking it completes the line, and unchecking it sets
  // the line back to "New".
  await page.getByLabel('Work is done').check();
  await expect(line).toContainText('Completed');
  await page.getByLabel('Work is done').uncheck();
  await expect(line).toContainText('New');
  // a line that the leader sets back is not completed all the same
  await page.getByLabel('Work is done').check();
  await line.click();
  await page.getByRole('button', { name: 'Change status' }).click();
  await page.getByRole('dialog').getByLabel('New').check();
  await page.getByRole('button', { name: 'Apply' }).click();
  // The link works the other way too. A line set back by hand takes the check from the box, so it
  // has to be checked again before saving.
  await expect(page.getByLabel('Work is done')).not.toBeChecked();
  await expect(line).toContainText('New');
  await page.getByLabel('Work is done').check();
  // A double-click, as an impatient user may do: the second click must neither disturb the page
  // that follows nor the saved report.
  await page.getByRole('button', { name: 'Save' }).dblclick();

  await expect(page.getByText('What to do next?')).toBeVisible();
  await expect(page.getByText('Raked')).toBeVisible();
  const day = addressOf(job).slice(-10);
  // The server stores each time with the job's date and with seconds, so "00:03" becomes the day
  // followed by 00:03:00. A service_status of 2 is a completed line.
  await expect
    .poll(async () => (await todaysJobs(company))[IN_PROGRESS])
    .toMatchObject({
      event_state: 3,
      event_report: {
        ev_start_travel: `${day} 00:02:00`,
        ev_start_work: `${day} 00:02:00`,
        ev_end_work: `${day} 00:03:00`,
        ev_description: 'Raked',
        work_done: 'yes',
      },
      estimate_services: [{ service_status: 2 }],
    });

  await page.getByRole('button', { name: 'Create partial invoice' }).click();
  const dialog = page.getByRole('dialog');
  await dialog.getByRole('checkbox').first().check();
  await dialog.getByRole('button', { name: 'Create' }).click();
  await expect(page.getByRole('button', { name: 'Send invoice' })).toBeVisible();
  // The partial invoice can be created once: afterwards the button to send it has taken the place
  // of the one that made it.
  await expect(page.getByRole('button', { name: 'Create partial invoice' })).toHaveCount(0);
  await page.getByRole('button', { name: 'Open next job' }).click();
  await expect(state(page)).toHaveText('Scheduled');
  await page.goBack();
  await expect(state(page)).toHaveText('Finished');
});

test('"Work is done" completes no line that was set back to "New", and all others', async ({
  page,
  company,
}) => {
  const jobs = await todaysJobs(company);
  // Reads the jobs again at each call, so that a poll sees the server's present state and not that
  // of the list above.
  const statuses = async (place: number) =>
    (await todaysJobs(company))[place]!.estimate_services.map((line) => line.service_status);
  const [first, second] = [0, 1].map((place) => page.locator(`#serviceItem${place}`));
  const isDone = page.getByLabel('Work is done');
  await signIn(page, LEADER);
  await page.goto(`${addressOf(jobs[CERTIFIED])}/summary`);
  await isDone.check();
  await first!.getByRole('button').click();
  await first!.getByRole('button', { name: 'Change status' }).click();
  await page.getByRole('dialog').getByLabel('New').check();
  await page.getByRole('button', { name: 'Apply' }).click();
  await expect(isDone).not.toBeChecked();
  await expect(first!).toContainText('New');
  await expect(second!).toContainText('Completed');
  // No "Save" has been pressed yet. The server must already hold 0 for the line set back to "New"
  // and 2 for the completed one.
  await expect.poll(() => statuses(CERTIFIED)).toEqual([0, 2]);

  // all of this job was done, and its second line was set back since
  expect(jobs[0]).toMatchObject({ event_state: 3, event_report: { work_done: 'yes' } });
  await page.goto(addressOf(jobs[0]!));
  await page.locator('#jobMenu').click();
  await page.getByRole('button', { name: 'Edit Job summary' }).click();
  await expect(second!).toContainText('New');
  // The saved report says that the work is done, yet one line is "New". The lines win, and saving
  // the summary unchanged must not complete that line.
  await expect(isDone).not.toBeChecked();
  await page.getByRole('button', { name: 'Save' }).click();
  await expect(page.getByText('What to do next?')).toBeVisible();
  expect(await statuses(0)).toEqual([2, 0]);
});

test('an end of work that the leader has corrected is never replaced by another tap on "Finish work"', async ({
  page,
  context,
  company,
}) => {
  await withoutForms(context, company);
  const job = (await todaysJobs(company))[IN_PROGRESS]!;
  await page.clock.install({ time: `${addressOf(job).slice(-10)}T17:00:00Z` });
  // Diego's clock-in depends on when the test runs. Just before the end of the work it would be the end of a break.
  await context.route('**/tracker/*', (route) => route.fulfill({ json: { status: true } }));
  await signIn(page, LEADER);
  await page.goto(addressOf(job));
  await page.locator('#jobFinishWork').click();
  const finish = page.getByLabel('Finish work');
  // The tap on "Finish work" fills in an end by itself. Waiting for it makes sure that 12:30
  // replaces that value and isn't overwritten by it.
  await expect(finish).not.toHaveValue('');
  await finish.fill('12:30');
  await page.getByLabel('Job report note').fill('Raked');
  await expect.poll(() => keysWith(page, 'Raked')).not.toEqual([]);
  await page.goBack();
  // 900,000 milliseconds are a quarter of an hour. After so short an absence the corrected end
  // still counts, and the second tap doesn't put the present time in its place.
  await page.clock.fastForward(900_000);
  await page.locator('#jobFinishWork').click();
  await expect(page.getByLabel('Job report note')).toHaveValue('Raked');
  await expect(finish).toHaveValue('12:30');

  // the crew may have worked on since, or not
  await page.goBack();
  await page.clock.fastForward(3600_000);
  await page.locator('#jobFinishWork').click();
  await expect(page.getByLabel('Job report note')).toHaveValue('Raked');
  // An hour later the end is empty, so the leader has to enter it again. The note stays: only the
  // time has become doubtful.
  await expect(finish).toHaveValue('');
});

// Both ways of moving on to the next job must have the same effect on this one, so the same test
// runs once for a ride and once for a start.
for (const step of ['set out for', 'begun']) {
  test(`who has ${step} the next job without finishing this one enters when it ended`, async ({
    page,
    context,
    company,
  }) => {
    await withoutForms(context, company);
    const [, job, next] = await todaysJobs(company);
    await page.clock.install({ time: `${addressOf(job!).slice(-10)}T17:00:00Z` });
    await signIn(page, LEADER);
    await page.goto(addressOf(next!));
    if (step === 'begun') {
      await page.locator('#jobStartWork').click();
      await expect(state(page)).toHaveText('In progress');
    } else {
      await page.locator('#jobRide').click();
      await answer(page, 'No');
      await expect(state(page)).toHaveText('On my way');
    }
    await page.clock.fastForward(3600_000);
    await page.goto(addressOf(job!));
    await page.locator('#jobFinishWork').click();
    await expect(page.getByLabel('Start work')).toHaveValue('09:45');
    // Normally the tap fills in an end. Here the crew has moved on to another job and an hour has
    // passed, so the present time would be wrong. The field stays empty, and "Save" insists on a
    // time.
    await expect(page.getByLabel('Finish work')).toHaveValue('');
    await page.getByRole('button', { name: 'Save' }).click();
    await expect(page.getByText('Enter the time')).toBeVisible();
    await page.getByLabel('Finish work').fill('11:50');
    await page.getByRole('button', { name: 'Save' }).click();
    await expect(page.getByText('What to do next?')).toBeVisible();
    await expect(page.getByLabel('Finish work')).toHaveValue('11:50');
  });
}

test('who finishes a job on the next day reads which day the summary is about, and is asked about a night', async ({
  page,
  context,
  company,
}) => {
  await withoutForms(context, company);
  const job = (await todaysJobs(company))[IN_PROGRESS]!;
  const [year, month, day] = addressOf(job).slice(-10).split('-');
  // One day after 20:00 on the job's date, so the clock and the summary are on different dates.
  // The page has to name the date that the times belong to.
  await page.clock.install({
    time: Date.parse(`${year}-${month}-${day}T20:00:00Z`) + 24 * 3600_000,
  });
  await signIn(page, LEADER);
  await page.goto(addressOf(job));
  await page.locator('#jobFinishWork').click();
  await expect(page.locator('#jobSummaryDay')).toHaveText(`${month}/${day}/${year}`);
  const finish = page.getByLabel('Finish work');
  await expect(finish).toHaveValue('');
  // An end that lies before the start of the work could only be right if the crew worked through
  // the night, hence the question. After "No", 12:10 lies behind the start and is saved without
  // asking, with the job's own date.
  await finish.fill('09:30');
  await page.getByRole('button', { name: 'Save' }).click();
  await expect(page.getByText('Did the work last until the next day?')).toBeVisible();
  await answer(page, 'No');
  await finish.fill('12:10');
  await page.getByRole('button', { name: 'Save' }).click();
  await expect(page.getByText('What to do next?')).toBeVisible();
  expect((await todaysJobs(company))[IN_PROGRESS]!.event_report.ev_end_work).toBe(
    `${year}-${month}-${day} 12:10:00`,
  );
});

test('lines are completed with their summary, also when the app ends meanwhile, and not without it', async ({
  page,
  context,
  company,
}) => {
  // A function rather than a value, since the job is read again after each step and is also handed
  // to a poll.
  const job = async () => (await todaysJobs(company))[IN_PROGRESS];
  await signIn(page, LEADER);
  await page.goto(`${addressOf(await job())}/summary`);
  await fillTimes(page, '00:01', '00:02', '00:03');
  await page.getByLabel('Work is done').check();
  await page.getByLabel('Job report note').fill('Raked');
  const save = page.getByRole('button', { name: 'Save' });

  const message = 'The office has confirmed this report already';
  // This refusal comes with status 200 and says false only in its body, so the app has to read the
  // answer to notice it.
  const refuse = (route: Route) => route.fulfill({ json: { status: false, message } });
  await context.route('**/jobs/stop_summary/*', refuse);
  await save.click();
  await expect(page.getByText(message)).toBeVisible();
  await expect(page.getByLabel('Job report note')).toHaveValue('Raked');
  await expect(save).toBeEnabled();
  // Line changes that were sent by mistake could still be under way. Only once the page has
  // settled does an unchanged service_status of 0 show that none were sent.
  await settled(page);
  expect(await job()).toMatchObject({ event_state: 2, estimate_services: [{ service_status: 0 }] });

  await context.unroute('**/jobs/stop_summary/*');
  // The summary now hangs without an answer, so the line changes that depend on it have to wait on
  // the device. The page is closed once they are stored there.
  await context.route('**/jobs/stop_summary/*', () => undefined);
  await save.click();
  await expect.poll(() => keysWith(page, 'estimatesservices/update_status')).not.toEqual([]);
  await page.close();
  await context.unroute('**/jobs/stop_summary/*');
  // A screen without any job is enough to send what waits. The new page shares the context, and
  // with it the device's storage.
  await (await context.newPage()).goto('/profile');
  await expect
    .poll(job, { timeout: 30_000 })
    .toMatchObject({ event_state: 3, estimate_services: [{ service_status: 2 }] });
});

test('"Work is done" that is taken back before it was sent completes no line', async ({
  page,
  context,
  company,
  appUrl,
}) => {
  const job = async () => (await todaysJobs(company))[IN_PROGRESS];
  await signIn(page, LEADER);
  await page.goto(`${addressOf(await job())}/summary`);
  // A filled start shows that the summary has its data. Without network it couldn't be loaded any
  // more.
  await expect(page.getByLabel('Start work')).not.toHaveValue('');
  await goOffline(context, appUrl);
  await expect(offlineNote(page)).toBeVisible();
  const line = page.getByRole('button', { name: 'Removal with stump' });
  const isDone = page.getByLabel('Work is done');
  // Without network, saving leads on just as it does with it. The times are filled in anew for
  // each of the two rounds.
  const save = async (status: string) => {
    await fillTimes(page, '00:01', '00:02', '00:03');
    await page.getByRole('button', { name: 'Save' }).click();
    await expect(page.getByText('What to do next?')).toBeVisible();
    await expect(line).toContainText(status);
  };
  await isDone.check();
  await save('Completed');
  await page.reload();
  // The first save with the completed line is still waiting when the second one takes it back.
  // Were both sent as they stood, or in the wrong order, the line could end up completed.
  await isDone.uncheck();
  await save('New');
  await goOnline(context);
  // With nothing left waiting, the server has its final state, and one look is enough.
  await expect(page.locator('#usWaiting')).toBeHidden();
  expect(await job()).toMatchObject({ event_state: 3, estimate_services: [{ service_status: 0 }] });
});

test('a job that is done without network arrives with its own times, though the app ends after each step', async ({
  page: first,
  context,
  company,
  appUrl,
}) => {
  await withoutForms(context, company);
  // Each restart puts a new page into this variable. Locators belong to the page they were made
  // from, so they are built anew from it at each step and not kept.
  let page = first;
  // Closes the page and opens its address in a new one of the same context. Memory is lost and
  // storage remains, as when a phone ends the app.
  const restart = async () => {
    const url = page.url();
    await page.close();
    page = await context.newPage();
    await page.goto(url);
  };
  const job = (await todaysJobs(company))[NEXT];
  await signIn(page, LEADER);
  await page.goto(addressOf(job));
  await expect(state(page)).toHaveText('Scheduled');
  await settled(page);
  await goOffline(context, appUrl);
  await expect(offlineNote(page)).toBeVisible();

  // nobody is asked whether to write to the client
  await page.locator('#jobRide').click();
  await expect(state(page)).toHaveText('On my way');
  await page.locator('#jobStartWork').click();
  await expect(state(page)).toHaveText('In progress');
  // The ride and the start are two separate entries, and both have to outlive the restart.
  await expect(page.locator('#usWaiting')).toContainText('2');
  await restart();
  await expect(state(page)).toHaveText('In progress');
  await page.locator('#jobFinishWork').click();
  await expect(page.getByLabel('Finish work')).not.toHaveValue('');
  await fillTimes(page, '00:01', '00:02', '00:03');
  await page.getByLabel('Work is done').check();
  // The pattern allows any punctuation between the name and the value, so it finds the stored
  // check however it is quoted.
  await expect.poll(() => keysWith(page, /workIsDone\W+true/)).not.toEqual([]);
  await restart();
  await expect(page.getByLabel('Start work')).toHaveValue('00:02');
  await page.getByRole('button', { name: 'Save' }).click();
  await expect(page.getByText('What to do next?')).toBeVisible();
  await restart();
  // The summary has been saved but not sent, so these times can only come from the device.
  await expect(page.getByLabel('Start work')).toHaveValue('00:02');

  await goOnline(context);
  await expect
    .poll(async () => (await todaysJobs(company))[NEXT], { timeout: 30_000 })
    .toMatchObject({
      event_state: 3,
      event_report: { ev_start_work: expect.stringContaining('00:02'), work_done: 'yes' },
      estimate_services: job.estimate_services.map(() => ({ service_status: 2 })),
    });
});

test('without network both forms of a job and its summary wait, and arrive in their order', async ({
  page,
  context,
  company,
  appUrl,
}) => {
  await signIn(page, LEADER);
  await page.goto(addressOf((await todaysJobs(company))[NEXT]));
  await expect(state(page)).toHaveText('Scheduled');
  // the device fetches the forms ahead
  await expect.poll(() => keysWith(page, 'Leaving the site'), { timeout: 40_000 }).not.toEqual([]);
  await settled(page);
  await goOffline(context, appUrl);
  await expect(offlineNote(page)).toBeVisible();

  const send = page.getByRole('button', { name: 'Send' });
  await page.locator('#jobStartWork').click();
  for (const grade of ['Likelihood', 'Severity']) {
    await page.getByRole('combobox', { name: grade }).selectOption({ index: 1 });
  }
  // The drag draws a stroke on the canvas, which serves as the signature. It merely ends over
  // "Send"; the form is sent by the click that follows.
  await page.locator('.formio-component-signature canvas').dragTo(send);
  await send.click();
  await expect(state(page)).toHaveText('In progress');
  // Measures the vertical middle of a button, so that buttons of different heights can be
  // compared. With a precision of 0 the middles may differ by less than half a pixel.
  const middleOf = async (button: string) => {
    const { y, height } = (await page.locator(button).boundingBox())!;
    return y + height / 2;
  };
  expect(await middleOf('#jobMenu')).toBeCloseTo(await middleOf('#usBack'), 0);
  await page.locator('#jobFinishWork').click();
  await page.getByLabel('All tools and ropes').check();
  await page.getByLabel('No', { exact: true }).check();
  await send.click();
  await expect(page.getByLabel('Finish work')).not.toHaveValue('');

  // the summary was left, and is found again
  await page.goBack();
  await page.locator('#jobMenu').click();
  await page.getByRole('button', { name: 'Edit Job summary' }).click();
  await fillTimes(page, '00:01', '00:02', '00:03');
  await page.getByRole('button', { name: 'Save' }).click();
  await expect(page.getByText('What to do next?')).toBeVisible();

  await goOnline(context);
  // The server gives out these ids, so only their type is known beforehand. Both forms must have
  // one, which shows that neither was lost on the way.
  const ref = { form_id: expect.any(String), submission_id: expect.any(String) };
  await expect
    .poll(async () => (await todaysJobs(company))[NEXT], { timeout: 30_000 })
    .toMatchObject({
      event_state: 3,
      forms: { safety: ref, finish: ref },
      event_report: { ev_start_work: expect.stringContaining('00:02') },
    });
});

test('a certified job starts once everybody has a classification', async ({
  page,
  context,
  company,
}) => {
  await withoutForms(context, company);
  const job = (await todaysJobs(company))[CERTIFIED];
  await signIn(page, LEADER);
  await page.goto(addressOf(job));
  const start = page.locator('#jobStartWork');
  const classes = page.locator('#jobCrew');
  // the classifications are below the edge: the button leads there
  await expect(classes.getByRole('combobox')).toHaveCount(2);
  // The button counts as disabled while a classification is missing, and an ordinary click would
  // wait for it in vain. With force the tap is made anyway, and has to move the focus to the first
  // choice.
  await start.click({ force: true });
  await expect(classes.getByRole('combobox').first()).toBeFocused();
  for (const [place, name] of ['Climber', 'Ground worker'].entries()) {
    // Checked before each choice: with none and with one of the two made, the start has to stay
    // closed.
    await expect(start).toBeDisabled();
    await classes.getByRole('combobox').nth(place).click();
    await page.getByRole('option', { name }).click();
    await expect(classes).toContainText(name);
  }
  await expect(start).toBeEnabled();
  // The reload shows that the choices are kept with the job and not just on the page. The start
  // then sends them, in the order of the crew's members.
  await page.reload();
  await start.click();
  await expect
    .poll(async () => (await todaysJobs(company))[CERTIFIED].members)
    .toMatchObject([{ pw_work_classification_id: 1 }, { pw_work_classification_id: 2 }]);
});

test('who has the least rights sees what there is to do, and no client and no prices', async ({
  page,
  company,
}) => {
  const [, job] = await todaysJobs(company);
  await signIn(page, 'nia.brooks');
  await page.goto(addressOf(job));
  // The missing name and prices can be judged only once the job is shown, as an empty page would
  // pass those checks too.
  await expect(page.getByText('Removal with stump')).toBeVisible();
  await expect(page.getByText(job.client_name)).toHaveCount(0);
  await expect(page.locator('#jobServices')).not.toContainText('$');
  await expect(page.locator('#jobFinishWork')).toHaveCount(0);
  await expect(page.locator('#jobMenu')).toHaveCount(0); // none of its entries is for them
  // a crew that isn't theirs
  await page.goto(addressOf({ ...job, id: 1 }));
  await expect(page).not.toHaveURL(/job/);
});
