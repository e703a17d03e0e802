/*
 * Tests what happens to lines of work that more than one party changes: two crews on one line, two
 * jobs with the same lines, and an office that moves, declines, adds or invoices work while a crew
 * is busy. The leader uses the page, at times without network, while office sessions send the
 * other party's changes straight to the server. The order of the two matters: the page has to have
 * read the old state before the change, or there is no conflict to test. Results are read back
 * from the server, by polling where the page may be ahead of it.
 */
import type { Estimate, Line } from '../../server/estimates/records.ts';
import type { AgendaEntry } from '../../server/fieldwork/records.ts';
import type { Team } from '../../server/workorders/records.ts';
import { answer, expect, expectTold, offlineNote, settled, signIn, test } from '../fixtures.ts';
import { goOffline, goOnline } from '../media/strip.ts';
import { Office } from '../office.ts';
import { addressOf, fillTimes, openAdditionalWork, todaysJobs } from './jobs.ts';

/**
 * These are the values of service_status on the server, so the order of the names must match the
 * numbers.
 */
const [NEW, DECLINED, COMPLETED] = [0, 1, 2];

/** Starts a job in the first minutes of the day, with the work classifications that its summary needs. */
async function start(leader: Office, job: AgendaEntry): Promise<void> {
  const day = addressOf(job).slice(-10);
  const times = { event_start_travel: `${day} 00:01`, event_start_work: `${day} 00:02` };
  const members = job.members.map((one) => ({ ...one, pw_work_classification_id: 1 }));
  // Callers do this before the page is opened, so the page meets a job that is already under way.
  await leader.ask(`/jobs/start/${job.id}`, { entity_id: String(job.id), members, ...times });
}

/**
 * Puts a line before the lines nested in it, at any depth: A with item B, followed by C, gives A,
 * B, C. A line without items adds only itself.
 */
const flat = (lines: Line[]): Line[] => lines.flatMap((it) => [it, ...flat(it.items ?? [])]);

test('what two crews have used on one line counts together', async ({
  page,
  context,
  company,
  appUrl,
}) => {
  // These two jobs share a line of the estimate, so the amounts that one crew enters show up in
  // the other's job.
  const [diegos, tomaszs] = [
    (await todaysJobs(company))[1]!,
    (await todaysJobs(company, 'tomasz.wolny'))[2]!,
  ];
  const tomasz = await new Office(company.port, 'tomasz.wolny').signIn();
  const day = addressOf(tomaszs).slice(-10);
  const addons = async () =>
    flat((await todaysJobs(company))[1]!.estimate_services).flatMap((line) => line.addons);
  // The number is the total that the line shall show, not what is added to it: after a total of 4,
  // use(5) means one more. Every addon gets the same number, but only the first is checked.
  const use = async (used: number) =>
    tomasz.ask(`/jobs/stop_summary/${tomaszs.id}`, {
      ...{ ev_start_travel: `${day} 01:00`, ev_start_work: `${day} 01:10` },
      ...{ ev_end_work: `${day} 02:00`, ev_date: day },
      addons: (await addons()).map(({ id }) => ({ id, used })),
    });
  const amount = page.getByLabel('Amount used').first();
  const open = async () => {
    await page.goto(`${addressOf(diegos)}/summary`);
    await page.getByRole('button', { name: 'Removal with stump' }).click();
    await page.getByRole('button', { name: 'Brush hauling' }).click();
  };
  const save = async (used: string) => {
    await amount.fill(used);
    await fillTimes(page);
    await page.getByRole('button', { name: 'Save' }).click();
  };
  await signIn(page, 'diego.ramos');
  await open();
  // The page must have read 0 before Tomasz saves 3. Diego's 1 is then one more than he saw, which
  // makes 3 + 1 = 4 instead of replacing the 3.
  await expect(amount).toHaveValue('0');
  await use(3);
  await save('1');
  // a reload before the answer would bring back what was typed
  await expect(page.getByText('What to do next?')).toBeVisible();
  expect((await addons())[0]!.used).toBe(4);

  // Diego corrects his own to 2, and Tomasz uses another one meanwhile
  await open();
  await expect(amount).toHaveValue('4');
  await goOffline(context, appUrl);
  await expect(offlineNote(page)).toBeVisible();
  await save('5');
  // Diego's summary has to be waiting before Tomasz saves, so that it is sent on top of a total
  // that it doesn't know.
  await expect(page.locator('#usWaiting')).toContainText('1');
  await use(5);
  await goOnline(context);
  // Diego went from 4 to 5, and so did Tomasz meanwhile. Both differences count, 4 + 1 + 1 = 6,
  // where the last one to save would otherwise leave 5.
  await expect.poll(async () => (await addons())[0]!.used).toBe(6);
});

test('without network, the next job of the same work begins with what was used at the one before', async ({
  page,
  context,
  company,
  appUrl,
}) => {
  const job = (await todaysJobs(company))[1]!;
  const olivia = await new Office(company.port, 'olivia.hart').signIn();
  const day = addressOf(job).slice(-10);
  const { teams } = await olivia.get<{ teams: Team[] }>(`/schedule/teams/get/${day}`);
  // A second event for the same team, work order and lines, later on the same day. Its id comes
  // from the answer, as the page addresses need it.
  const next = await olivia.ask<{ id: number }>('/schedule/event/create', {
    team_id: teams.find(({ team_leader_user_id: id }) => id === job.team_leader_user_id)!.team_id,
    ...{ wo_id: job.event_wo_id, start_date: `${day} 17:00`, end_date: `${day} 18:00` },
    services: job.estimate_services.map(({ id }) => ({ estimate_service_id: id })),
  });
  await signIn(page, 'diego.ramos');
  // The agenda is visited with network after the new event exists, so that the device knows both
  // jobs before it goes offline.
  await page.goto('/fieldworker/agenda');
  await settled(page);
  const amount = page.getByLabel('Amount used').first();
  const open = async (id: number) => {
    await page.goto(`/fieldworker/job/${id}/${day}/summary`);
    await page.getByRole('button', { name: 'Removal with stump' }).click();
    await page.getByRole('button', { name: 'Brush hauling' }).click();
  };
  await goOffline(context, appUrl);
  // The first job takes the amount from 0 to 2. The second has to begin with that 2, although the
  // server hasn't heard of it, and takes it to 5.
  for (const [id, before, after] of [
    [job.id, '0', '2'],
    [next.id, '2', '5'],
  ] as const) {
    await open(id);
    await expect(amount).toHaveValue(before);
    await amount.fill(after);
    await fillTimes(page);
    await page.getByRole('button', { name: 'Save' }).click();
    await expect(page.getByText('What to do next?')).toBeVisible();
  }
  await goOnline(context);
  await expect(page.locator('#usWaiting')).toBeHidden();
  // Reads the first line that has addons, nested or not. The total must be 5: the second job's
  // amount includes the first one's 2, so adding them up to 7 would be wrong.
  const [line] = flat((await todaysJobs(company))[1]!.estimate_services).filter(
    ({ addons }) => addons.length,
  );
  expect(line!.addons[0]!.used).toBe(5);
});

test('a crew completes the lines that the office has moved to another job meanwhile, and is told what was used there', async ({
  page,
  company,
}) => {
  const job = async () => (await todaysJobs(company))[1]!;
  const { id, estimate_id, estimate_services } = await job();
  // The sessions come back in the order of the names, whichever sign-in ends first.
  const [olivia, diego] = await Promise.all(
    ['olivia.hart', 'diego.ramos'].map((name) => new Office(company.port, name).signIn()),
  );
  // The extra line gives the office something to leave on the job when it takes the others off
  // below.
  await diego!.ask('/estimatesservices/add_additional_services', {
    ...{ estimate_id, schedule_event_id: id },
    estimates_service: [{ service_name: 'One more stump', service_price: 80 }],
  });
  await signIn(page, 'diego.ramos');
  await page.goto(`${addressOf(await job())}/summary`);
  await page.getByRole('button', { name: 'Removal with stump' }).click();
  await page.getByRole('button', { name: 'Brush hauling' }).click();
  await page.getByLabel('Amount used').first().fill('3');
  await fillTimes(page);
  await page.getByLabel('Work is done').check();
  // The job is read again because the copy above is older than the extra line, which comes last.
  const added = (await job()).estimate_services.at(-1)!;
  // The update names the lines that stay. The page still shows the old ones, so its save covers
  // work that is no longer on the job.
  await olivia!.ask('/schedule/event/update', [{ id, services: [added.id] }]);
  await page.getByRole('button', { name: 'Save' }).click();
  const told = page.getByRole('dialog').filter({ hasText: 'no longer part of the job' });
  await expect(told).toContainText('Brush hauling: Brush at the transfer station 3');
  await told.getByRole('button', { name: 'Go on all the same' }).click();
  await expect(page.getByText('What to do next?')).toBeVisible();
  const statuses = async () => {
    const { data } = await olivia!.get<{ data: Estimate }>(`/estimates/fetch/${estimate_id}`);
    // One line that was taken off and the one that stayed: going on has to complete both.
    const ids = [estimate_services[0]!.id, added.id];
    return ids.map((line) => data.estimates_service.find((it) => it.id === line)?.service_status);
  };
  await expect.poll(statuses).toEqual([COMPLETED, COMPLETED]);
});

test('a line that the office has declined stays so when its crew is done, and who chooses another status is asked', async ({
  page,
  context,
  company,
  appUrl,
}) => {
  const job = (await todaysJobs(company))[3]!;
  const [hedge, mulch] = job.estimate_services as [Line, Line];
  const [olivia, diego] = await Promise.all(
    ['olivia.hart', 'diego.ramos'].map((name) => new Office(company.port, name).signIn()),
  );
  // Sets a line's status as the office, past the page, so that the page learns of it only from the
  // server.
  const set = ({ id }: Line, status: number) =>
    olivia!.ask('/estimatesservices/update_status', {
      ...{ estimates_services_id: id, estimates_services_status_id: status },
    });
  const statuses = async () => {
    const { data } = await olivia!.get<{ data: Estimate }>(`/estimates/fetch/${hedge.estimate_id}`);
    return [hedge, mulch].map(
      ({ id }) => data.estimates_service.find((line) => line.id === id)!.service_status,
    );
  };
  await start(diego!, job);
  await signIn(page, 'diego.ramos');
  await page.goto(`${addressOf(job)}/summary`);
  // The start time shows that the page has loaded the running job, which it needs before the
  // network goes.
  await expect(page.getByLabel('Start work')).not.toHaveValue('');
  await goOffline(context, appUrl);
  await expect(offlineNote(page)).toBeVisible();
  await fillTimes(page);
  await page.getByLabel('Work is done').check();
  await page.getByRole('button', { name: 'Save' }).click();
  await expect(page.locator('#usWaiting')).toContainText('3');
  // The crew's completion of the work is already waiting when the office declines the mulch.
  // Sending it must complete the hedge and leave the mulch declined.
  await set(mulch, DECLINED);
  await goOnline(context);
  await expect(page.locator('#usWaiting')).toBeHidden();
  expect(await statuses()).toEqual([COMPLETED, DECLINED]);

  await page.goto(addressOf(job));
  const line = page.getByRole('button', { name: 'Cedar mulch' });
  await expect(line).toContainText('Declined');
  await line.click();
  await page.getByRole('button', { name: 'Change status' }).click();
  // The choice is made while the page shows Declined. The office then sets New, so on Apply the
  // server's status is neither the one seen nor the one chosen, and the user is asked.
  await page.getByRole('dialog', { name: 'Cedar mulch' }).getByLabel('Completed').check();
  // the client has changed their mind, and the office has it as open again
  await set(mulch, NEW);
  await page.getByRole('button', { name: 'Apply' }).click();
  const question = page.getByRole('dialog').filter({ hasText: 'What counts?' });
  await expect(question).toContainText('Beatrice Lavoie');
  // Choosing the status saved meanwhile gives up Completed, so the line ends as New on the page
  // and on the server.
  await question.getByRole('radio', { name: /^saved meanwhile New/ }).check();
  await question.getByRole('button', { name: 'Save' }).click();
  await expect(line).toContainText('New');
  expect(await statuses()).toEqual([COMPLETED, NEW]);
});

test('the leader reads which work the office has taken off the job under way', async ({
  page,
  company,
}) => {
  const job = (await todaysJobs(company))[3]!;
  const olivia = await new Office(company.port, 'olivia.hart').signIn();
  await start(await new Office(company.port, 'diego.ramos').signIn(), job);
  await signIn(page, 'diego.ramos');
  await page.goto(addressOf(job));
  await expect(page.getByRole('button', { name: 'Cedar mulch' })).toBeVisible();
  // The page has to have seen the mulch on the job, or it couldn't notice later that it is gone.
  await settled(page);
  const services = [job.estimate_services[0]!.id];
  // The list holds only the first line, which takes the mulch off the job.
  await olivia.ask('/schedule/event/update', [{ id: job.id, services }]);
  await page.locator('#jobFinishWork').click();
  // The two escapes are Unicode isolates, which keep an inserted name from disturbing the
  // direction of the text around it. They are part of the message and have to match.
  await expectTold(page, '\u2068Cedar mulch\u2069\nThe office has taken this off your job');
});

// Makes two tests of one course of events: online the leader reads the message before the summary
// is saved, offline only after the waiting summary has gone out.
for (const isOffline of [false, true]) {
  const when = isOffline ? 'once the waiting summary is sent' : 'before the summary is saved';
  test(`the leader reads what the office has added to the job meanwhile, ${when}`, async ({
    page,
    context,
    company,
    appUrl,
  }) => {
    const job = (await todaysJobs(company))[3]!;
    const [hedge, mulch] = job.estimate_services.map(({ id }) => id);
    const olivia = await new Office(company.port, 'olivia.hart').signIn();
    await start(await new Office(company.port, 'diego.ramos').signIn(), job);
    // Each call names the full set of lines for the job: plan(hedge) takes the mulch off, and
    // plan(hedge, mulch) puts it back.
    const plan = (...services: unknown[]) =>
      olivia.ask('/schedule/event/update', [{ id: job.id, services }]);
    // The mulch is gone before the page opens, so its return later counts as an addition.
    await plan(hedge);
    await signIn(page, 'diego.ramos');
    await page.goto(`${addressOf(job)}/summary`);
    await fillTimes(page);
    await page.getByLabel('Work is done').check();
    await settled(page);
    const save = page.getByRole('button', { name: 'Save' });
    if (isOffline) {
      await goOffline(context, appUrl);
      await expect(offlineNote(page)).toBeVisible();
      await save.click();
      // The leader has left the job when the message comes, which is why it names the client as
      // well as the line.
      await page.getByRole('button', { name: 'Open next job' }).click();
      await plan(hedge, mulch);
      await goOnline(context);
      const told = `\u2068${job.client_name}\u2069, \u2068Cedar mulch\u2069\nThe office has added this to a job that you have finished`;
      // The offline case ends here, since the summary is already saved and there is no second save
      // to make.
      return expectTold(page, told);
    }
    await plan(hedge, mulch);
    await save.click();
    await expectTold(
      page,
      '\u2068Cedar mulch\u2069\nThe office has added this to your job. The summary',
    );
    await expect(page.getByRole('button', { name: 'Cedar mulch' })).toBeVisible();
    // The first click brought the message and the new line instead of a saved summary; this second
    // one saves, and completes both lines.
    await save.click();
    await expect(page.getByText('What to do next?')).toBeVisible();
    const statuses = async () =>
      (await todaysJobs(company))[3]!.estimate_services.map((line) => line.service_status);
    await expect.poll(statuses).toEqual([COMPLETED, COMPLETED]);
  });
}

test('a crew whose extra work nobody would bill, as the office has invoiced the rest, is told before it is added', async ({
  page,
  company,
}) => {
  const job = (await todaysJobs(company))[1]!;
  const olivia = await new Office(company.port, 'olivia.hart').signIn();
  const estimate = async () =>
    (await olivia.get<{ data: Estimate }>(`/estimates/fetch/${job.estimate_id}`)).data;
  await signIn(page, 'diego.ramos');
  await openAdditionalWork(page, job);
  await page.getByRole('button', { name: 'Stump grinding', exact: true }).click();
  await page.getByRole('button', { name: 'Save', exact: true }).click();
  // The lines are counted before anything is submitted, to compare with at the end.
  const { workorder_id, estimates_service } = await estimate();
  const finish = { workorder_id, workorder_status_id: 0 };
  // The order changes after the crew's page has loaded, so the warning has to come from a fresh
  // look at the server.
  await olivia.ask('/workorders/update_status', finish);
  await page.locator('#estimateSubmit').click();
  await answer(page, 'Yes');
  // A locator searches anew at each use, so the same one also finds the dialog that opens after
  // the reload.
  const told = page.getByRole('dialog').filter({ hasText: 'nobody would bill what you add' });
  await expect(told).toContainText('Ravi Subramanian');
  await told.getByRole('button', { name: 'Cancel' }).click();
  // Cancelling has to free the button again, or the crew couldn't try once more.
  await expect(page.locator('#estimateSubmit')).not.toHaveClass(/_busy/);

  // also when the invoice is older than the crew's screen
  await page.reload();
  // The work chosen before the reload is still there to submit, without being picked again.
  await page.locator('#estimateSubmit').click();
  await answer(page, 'Yes');
  await told.getByRole('button', { name: 'Cancel' }).click();
  // After two cancelled tries the estimate has as many lines as before.
  expect((await estimate()).estimates_service).toHaveLength(estimates_service.length);
});

test('extra work that a crew has to call the office about is not added by itself once the office has added it', async ({
  page,
  context,
  company,
  appUrl,
}) => {
  const job = (await todaysJobs(company))[1]!;
  const olivia = await new Office(company.port, 'olivia.hart').signIn();
  const estimate = async () =>
    (await olivia.get<{ data: Estimate }>(`/estimates/fetch/${job.estimate_id}`)).data;
  const waiting = page.locator('#usWaiting');
  await signIn(page, 'diego.ramos');
  await openAdditionalWork(page, job);
  await page.getByRole('button', { name: 'Stump grinding', exact: true }).click();
  await goOffline(context, appUrl);
  await page.getByRole('button', { name: 'Save', exact: true }).click();
  await page.locator('#estimateSubmit').click();
  await answer(page, 'Yes');
  await expect(waiting).toHaveText('Waiting to be sent 1');
  // Office sessions call the server from the test itself, so they work while the browser is
  // offline. The order's status changes before the waiting work can be sent.
  const { workorder_id, client_id, lead_id, discount } = await estimate();
  await olivia.ask('/workorders/update_status', { workorder_id, workorder_status_id: 0 });
  await goOnline(context);
  // The request has now been tried and held back, so it needs a decision from the user.
  await expect(waiting).toHaveText('Not saved 1');

  const { estimates_service } = await estimate();
  const added = { service_name: 'Stump grinding', service_price: 220, tempId: 1 };
  // The estimate is saved as a whole, so the existing lines go along with the office's own stump
  // grinding.
  const lines = [...estimates_service, added];
  const save = { estimate_id: job.estimate_id, client_id, lead_id, discount };
  await olivia.ask('/estimates/save', { ...save, estimates_service: lines });
  await page.reload();
  await settled(page);
  // The office's line removes neither the waiting request nor the need to decide, and a reload
  // doesn't send it: the estimate keeps the office's count.
  await expect(waiting).toHaveText('Not saved 1');
  expect((await estimate()).estimates_service).toHaveLength(lines.length);

  await waiting.click();
  await page.getByRole('button', { name: 'What counts' }).click();
  await page.getByRole('button', { name: 'Go on all the same' }).click();
  await expect(waiting).toBeHidden();
  // Only the user's consent adds the crew's line, next to the office's equal one. An estimate of
  // two lines would have three after the office's save and four here.
  expect((await estimate()).estimates_service).toHaveLength(lines.length + 1);
});
