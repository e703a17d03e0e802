/*
 * Checks the work order tab against answers that are refused, late or changed, and without
 * network. The first test works with the real server except for one refusal; the other two replace
 * the answer that carries the jobs, so that they decide when it comes and what it holds.
 */
import { expect, offlineNote, settled, signIn, test } from '../fixtures.ts';

const TAB = '/estimator/client/project/workorder';

test('a work order asks for a form, unless the server refuses, and also without network', async ({
  page,
  context,
}) => {
  await signIn(page, 'olivia.hart');
  await page.goto(`${TAB}/20017`);
  await expect(page.locator('#woNeeds')).toContainText('Bucket truck (55 ft) Chipper (18 in)');
  const [start, finish] = ['start', 'finish'].map((when) =>
    page.getByLabel(`Require ${when} form`),
  );
  const refusal = { status: false, message: 'The crew is on its way' };
  // Answers a single request in place of the server; the next one goes through and is really
  // saved.
  await page.route('**/change_require_forms', (route) => route.fulfill({ json: refusal }), {
    times: 1,
  });
  // A plain click, because check() would fail when the refusal turns the switch back.
  await start.click();
  await expect(page.getByText(refusal.message)).toBeVisible();
  await expect(start).not.toBeChecked();

  const taken = page.waitForResponse('**/change_require_forms');
  await start.check();
  // The reload must wait for the complete answer, or it could cut off the request that saves the
  // switch.
  await (await taken).finished();
  await expect(start).toBeEnabled();
  await page.reload();
  await expect(start).toBeChecked();

  await context.setOffline(true);
  await expect(offlineNote(page)).toBeVisible();
  await finish.check();
  await expect(page.locator('#usWaiting')).toContainText('1');
  await expect(finish).toBeEnabled();
  await expect(finish).toBeChecked();
  const sent = page.waitForResponse('**/change_require_forms');
  await context.setOffline(false);
  await (await sent).finished();
  await page.reload();
  await expect(finish).toBeChecked();
});

test('the jobs of a work order come with an answer of their own, which never lands on the next one', async ({
  page,
}) => {
  await signIn(page, 'olivia.hart');
  const job = {
    event_date_time: '2026-03-05 08:00:00',
    event_end_date_time: '2026-03-06 16:30:00',
    event_price: 450,
    team: {
      schedule_teams_members_user: [{ id: 5, firstname: 'Noah', lastname: 'Reyes' }],
      schedule_teams_equipments: [{ eq_name: 'Chipper 2' }],
    },
  };
  // Holds back the answer with the jobs until the user has moved on to the other project.
  const gate = Promise.withResolvers<void>();
  await page.route('**/workorders/fetch/60013', async (route) => {
    await gate.promise;
    await route.fulfill({ json: { status: true, data: { id: 60013, schedules: [job] } } });
  });
  await page.goto(`${TAB}/20017`);
  await expect(page.locator('#woNeeds')).toBeVisible();
  const jobs = page.locator('#woShowEvents');

  // the user goes on to another project before the answer
  const go = (lead: number) =>
    page.evaluate((path) => {
      // Changes the project inside the running app. A real navigation would drop the open request,
      // and pushState alone fires no popstate event to tell the app of the new path.
      history.pushState({}, '', path);
      dispatchEvent(new PopStateEvent('popstate'));
    }, `${TAB}/${lead}`);
  await go(20022);
  await expect(page.getByText('20022-W')).toBeVisible();
  const late = page.waitForResponse('**/workorders/fetch/60013');
  gate.resolve();
  await (await late).finished();
  // Gives the page a frame to draw a wrongly placed answer; without it, the check for absence
  // could pass too early.
  await page.evaluate(() => new Promise(requestAnimationFrame));
  await expect(jobs).toHaveCount(0);

  await go(20017);
  await jobs.click();
  const card = page.locator('workorder-jobs');
  for (const text of ['03/05/2026', '03/06/2026', '$ 450.00', 'Noah Reyes', 'Chipper 2'])
    await expect(card).toContainText(text);
});

test('an open work order shows the job that a colleague plans, and its new time', async ({
  page,
  context,
}) => {
  const job = {
    event_date_time: '2026-03-05 14:00:00',
    event_end_date_time: '2026-03-05 16:30:00',
  };
  // The route reads this variable at each request, so a new value takes effect with the next
  // answer.
  let schedules: object[] = [];
  await page.route('**/workorders/fetch/60014', (route) =>
    route.fulfill({ json: { status: true, data: { id: 60014, schedules } } }),
  );
  await signIn(page, 'olivia.hart');
  await page.goto(`${TAB}/20018`);
  const [schedule, jobs] = [page.locator('#woSchedule'), page.locator('workorder-jobs')];
  await expect(schedule).toBeVisible();

  // Going offline and back makes the page fetch the work order again, now with a job.
  await context.setOffline(true);
  await expect(schedule).toBeHidden();
  schedules = [job];
  await context.setOffline(false);
  await jobs.getByRole('button', { name: 'Jobs (1)' }).click();
  await expect(jobs).toContainText('02:00 PM');
  await expect(schedule).toBeHidden();

  await settled(page);
  // The list holds this same object, so the next answer carries the new time without a new list.
  job.event_date_time = '2026-03-05 10:00:00';
  await page.evaluate(() => dispatchEvent(new Event('focus'))); // as when the user returns to the app
  await expect(jobs).toContainText('10:00 AM');
});
