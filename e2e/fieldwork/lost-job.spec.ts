/*
 * Two browser tests in which the office deletes something under a crew leader's running work:
 * first the planned event while the device has no network, then the work order of a job already
 * started. The crew's side runs through the page, the office's through server calls signed in as
 * olivia.hart. Both tests read the job from today's agenda before anything changes and keep that
 * copy, because its ids, date and lines are still needed once the server has dropped it. The
 * outcome is finally checked in the server's records.
 */
import type { Team } from '../../server/workorders/records.ts';
import { changeConfiguration } from '../configuration.ts';
import { answer, expect, offlineNote, settled, signIn, test } from '../fixtures.ts';
import { goOffline, goOnline } from '../media/strip.ts';
import { Office } from '../office.ts';
import { addressOf, todaysJobs } from './jobs.ts';

test('work on a job that the office has deleted meanwhile goes to the one that it plans instead', async ({
  page,
  context,
  company,
  appUrl,
}) => {
  await changeConfiguration(context, company, { formio_enabled: false });
  const job = (await todaysJobs(company))[2]!;
  // The address ends in the ten characters of the job's date, so cutting them off gives the day
  // that the schedule calls below expect.
  const day = addressOf(job).slice(-10);
  await signIn(page, 'diego.ramos');
  await page.goto(addressOf(job));
  await expect(page.locator('#jobStatus')).toHaveText('Scheduled');
  await settled(page);
  await goOffline(context, appUrl);
  await expect(offlineNote(page)).toBeVisible();
  await page.locator('#jobStartWork').click();
  await page.locator('#jobFinishWork').click();
  await page.getByLabel('Job report note').fill('Hedge cut');
  await page.getByLabel('Work is done').check();
  await page.getByRole('button', { name: 'Save' }).click();
  await expect(page.getByText('What to do next?')).toBeVisible();

  const olivia = await new Office(company.port, 'olivia.hart').signIn();
  // Only the event goes; its work order stays, so that a new event can be planned for it below.
  await olivia.ask('/schedule/event/delete', { id: job.id });
  await goOnline(context);
  await page.locator('#usWaiting', { hasText: 'Not saved' }).click();
  const dialog = page.getByRole('dialog');
  await expect(dialog.getByRole('listitem')).toHaveCount(1);
  // With the s flag the dots also match line breaks, so the customer, the step and the note may
  // stand on separate lines but have to come in this order.
  await expect(dialog).toContainText(/Yuki Nakamura.*Start work.*Hedge cut.*call the office/s);

  const { teams } = await olivia.get<{ teams: Team[] }>(`/schedule/teams/get/${day}`);
  const lines = job.estimate_services.map(({ id }) => id);
  // The replacement has the team, work order and lines of the lost event. Its late hours put it at
  // the end of today's jobs, where at(-1) looks for it.
  await olivia.ask('/schedule/event/create', {
    team_id: teams.find(({ team_leader_user_id: id }) => id === job.team_leader_user_id)!.team_id,
    ...{ wo_id: job.event_wo_id, start_date: `${day} 17:00`, end_date: `${day} 18:00` },
    services: lines.map((id) => ({ workorder_id: job.event_wo_id, estimate_service_id: id })),
  });
  await dialog.getByRole('button', { name: 'Try again' }).click();
  await answer(page, 'Yes');
  await expect(page.locator('#usWaiting')).toBeHidden();
  expect((await todaysJobs(company)).at(-1)).toMatchObject({
    event_state: 3,
    event_report: { ev_description: 'Hedge cut', work_done: 'yes' },
    estimate_services: lines.map((id) => ({ id, service_status: 2 })),
  });
});

test('a crew finishes its work although the office has deleted the work order meanwhile', async ({
  page,
  context,
  company,
}) => {
  await changeConfiguration(context, company, { formio_enabled: false });
  const job = (await todaysJobs(company))[2]!;
  await signIn(page, 'diego.ramos');
  await page.goto(addressOf(job));
  // The wait is set up before the click, as a quick answer could otherwise pass unseen.
  const started = page.waitForResponse(/jobs\/start/);
  await page.locator('#jobStartWork').click();
  await started;
  await settled(page); // the device notes that the server knows of the start
  const olivia = await new Office(company.port, 'olivia.hart').signIn();
  await olivia.ask('/workorders/delete', { id: job.event_wo_id });

  await page.goto('/fieldworker/agenda');
  await settled(page);
  await page.getByText('Yuki Nakamura').click();
  await expect(page.getByText('The work order of this job was deleted')).toBeVisible();
  await page.locator('#jobFinishWork').click();
  await page.getByLabel('Job report note').fill('Hedge cut');
  // the day's list, which lacks the job by now, comes before the job's own answer
  const listed = page.waitForResponse(/jobs\/agenda\//);
  // The save is held until the inner route is in place, so a fetch of the job that follows the
  // save can't slip past it. That fetch is then held until the day's list has arrived in full.
  await page.route(/stop_summary/, async (saving) => {
    await page.route(/jobs\/fetch\//, async (asking) => {
      await (await listed).finished();
      await asking.continue();
    });
    await saving.continue();
  });
  await page.getByRole('button', { name: 'Save' }).click();
  await listed;
  await settled(page);
  await expect(page.getByText('What to do next?')).toBeVisible();
  await expect(page.locator('#jobCreatePartialInvoice')).toHaveCount(0);
  const { teams } = await olivia.get<{ teams: Team[] }>(
    `/schedule/teams/get/${addressOf(job).slice(-10)}`,
  );
  // The office's schedule is searched here, because the crew's own list no longer has the job.
  expect(teams.flatMap(({ events }) => events).find(({ id }) => id === job.id)).toMatchObject({
    event_state: 3,
    event_report: { ev_description: 'Hedge cut' },
  });
});
