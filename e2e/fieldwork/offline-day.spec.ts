/*
 * Plays a leader's day on a phone that loses its network before the first job and regains it only
 * after he has signed out. The jobs and an incident report are worked through offline, then
 * another user signs in, and finally the leader returns and his requests go out. A listener
 * collects the paths of accepted posts during the whole test: the list has to stay empty until his
 * return and then show the expected order. The server's records and the outbox confirm the
 * contents. The page is a variable, because restarts replace it midway.
 */
import { keysWith } from '../device.ts';
import { sign } from '../estimates/signature.ts';
import {
  expect,
  expectSignedIn,
  offlineNote,
  settled,
  signIn,
  signOut,
  submitSignIn,
  test,
} from '../fixtures.ts';
import { add, goOffline, goOnline, photo } from '../media/strip.ts';
import { addressOf, todaysJobs } from './jobs.ts';
import { skipAroundMidnight } from './midnight.ts';

/** Places of two of Diego's jobs today, which both ask for both forms. */
const [NEXT, CERTIFIED] = [2, 3];

test('a whole day without network arrives once, in order and with its own times', async ({
  page: first,
  context,
  company,
  appUrl,
}) => {
  skipAroundMidnight();
  test.setTimeout(300_000); // a busy machine is no fault of the app
  let page = first;
  /** Ends the app, as a phone may do, and starts it anew where the user was. */
  const restart = async () => {
    // The new page belongs to the same context, so what the app has stored on the device survives,
    // while anything held only in the old page's memory is lost.
    const url = page.url();
    await page.close();
    page = await context.newPage();
    await page.goto(url);
  };
  // These are functions so that they look at the current page; a locator made once would stay
  // bound to the page that a restart has closed.
  const send = () => page.getByRole('button', { name: 'Send', exact: true });
  const state = () => page.locator('#jobStatus');

  // what the servers accept
  const taken: string[] = [];
  // Listening on the context instead of the page keeps the record going across restarts.
  context.on('response', (response) => {
    const { pathname } = new URL(response.url());
    const isPost = response.request().method() === 'POST';
    // Refused posts don't count. The path loses its /app prefix and the form's id, so
    // /app/jobs/start/7 becomes /jobs/start/7 and /forms/form/abc/submission becomes
    // /forms/form//submission.
    if (isPost && /\/(jobs|safety|forms|estimatesservices)\//.test(pathname) && response.ok())
      taken.push(pathname.replace(/^\/app|\w+(?=\/submission)/g, ''));
  });

  const jobs = (await todaysJobs(company)).slice(NEXT);
  await signIn(page, 'diego.ramos');
  await page.goto('/incedent');
  await expect(page.locator('selector-address input').first()).not.toHaveValue('');
  // Both forms have to be on the device before the network goes, since the jobs below open them
  // offline.
  for (const form of ['Job site safety', 'Leaving the site'])
    await expect.poll(() => keysWith(page, form), { timeout: 60_000 }).not.toEqual([]);
  await settled(page);
  await goOffline(context, appUrl);
  await expect(offlineNote(page)).toBeVisible();

  for (const [place, job] of jobs.entries()) {
    await page.goto(addressOf(job));
    await expect(state()).toHaveText('Scheduled');
    // Only such a job asks for work classifications. The inner place counts crew members and hides
    // the outer one, which counts jobs.
    if (job.pw_certified_job_id) {
      for (const [place, name] of ['Climber', 'Ground worker'].entries()) {
        await page.locator('#jobCrew').getByRole('combobox').nth(place).click();
        await page.getByRole('option', { name }).click();
      }
    }
    await page.locator('#jobStartWork').click();
    await page.getByLabel('Likelihood').selectOption('1 Rare');
    // A restart before the answer is stored would lose it, so the test waits for the device to
    // hold it.
    await expect.poll(() => keysWith(page, /likelihood\W+1/)).not.toEqual([]);
    // Only the first job goes through restarts: here in the middle of a form, after its photo, and
    // before its summary is saved.
    if (place === 0) await restart();
    await page.getByLabel('Severity').selectOption('5 Fatal');
    // Dragging from the canvas to the button draws the stroke that serves as signature.
    await page.locator('.formio-component-signature canvas').dragTo(send());
    await send().click();
    await expect(state()).toHaveText('In progress');
    await add(page.locator('#jobPhotos'), await photo(page, `job${place}.jpg`));
    // until then, the app would open the photo in the editor again
    await expect.poll(() => keysWith(page, `job${place}.jpg`)).toContain('quorvin_uploadRequests');
    if (place === 0) await restart();

    await page.locator('#jobFinishWork').click();
    await page.getByLabel('All tools and ropes').check();
    await page.getByLabel('No', { exact: true }).check();
    await send().click();
    // The page enters a finish time by itself; waiting for it keeps it from replacing the one
    // typed below.
    await expect(page.getByLabel('Finish work')).not.toHaveValue('');
    // The job at place 1 gets 00:01, 00:02 and 00:03. Times that differ by job would reveal a
    // mix-up, and they have passed already, as the test is skipped before 00:10.
    await page.getByLabel('Ride time').fill(`00:0${place}`);
    await page.getByLabel('Start work').fill(`00:0${place + 1}`);
    await page.getByLabel('Finish work').fill(`00:0${place + 2}`);
    await page.getByLabel('Work is done').check();
    await page.getByLabel('Job report note').fill(`Raked ${place}`);
    await expect.poll(() => keysWith(page, `Raked ${place}`)).not.toEqual([]);
    if (place === 0) await restart();
    await expect(page.getByLabel('Job report note')).toHaveValue(`Raked ${place}`);
    await page.getByRole('button', { name: 'Save' }).click();
    await expect(page.getByText('What to do next?')).toBeVisible();
  }

  await page.goto('/incedent');
  await page.getByLabel('Describe injury').fill('A branch fell beside the truck');
  await add(page.locator('photos'), await photo(page, 'branch.jpg'));
  await sign(page);
  await send().click();
  await expect(page).not.toHaveURL(/incedent/);
  await signOut(page);

  // somebody else uses the phone, and sends none of it
  await goOnline(context);
  expect(taken).toEqual([]);
  await expect(page.locator('#loginForgotPassword')).toBeVisible(); // only with a network
  await submitSignIn(page, 'nia.brooks');
  await expectSignedIn(page);
  await page.goto(addressOf(jobs[0]!));
  // The other user sees the job as the server has it, without the start that still waits on this
  // phone.
  await expect(state()).toHaveText('Scheduled');
  await settled(page);
  expect(taken).toEqual([]);
  await signOut(page);

  await signIn(page, 'diego.ramos');
  await expect(page.getByText('All delayed requests have been saved.')).toBeVisible({
    timeout: 60_000,
  });
  // Uploads are left out of the comparison of order; the files and the photo count checked below
  // show that they arrived.
  const photos = (path: string) => path.endsWith('/upload');
  expect(taken.filter((path) => !photos(path))).toEqual([
    ...jobs.flatMap(({ id, estimate_services }) => [
      ...['/forms/form//submission', `/jobs/start/${id}`],
      ...['/forms/form//submission', `/jobs/stop/${id}`],
      `/jobs/stop_summary/${id}`,
      ...estimate_services.map(() => '/estimatesservices/update_status'),
    ]),
    '/safety/incident',
  ]);
  const day = addressOf(jobs[0]!).slice(-10);
  const ref = { form_id: expect.any(String), submission_id: expect.any(String) };
  const now = (await todaysJobs(company)).slice(NEXT);
  expect(now).toMatchObject(
    jobs.map(({ estimate_services }, place) => ({
      event_state: 3,
      forms: { safety: ref, finish: ref },
      files: [expect.any(String)],
      event_report: {
        ev_start_travel: `${day} 00:0${place}:00`,
        ev_start_work: `${day} 00:0${place + 1}:00`,
        ev_end_work: `${day} 00:0${place + 2}:00`,
        ev_description: `Raked ${place}`,
        work_done: 'yes',
      },
      estimate_services: estimate_services.map(() => ({ service_status: 2 })),
    })),
  );
  // The list was cut at NEXT, so the certified job is at 3 - 2 = 1. Its classifications follow the
  // choice made above, Climber first and Ground worker second.
  expect(now[CERTIFIED - NEXT]!.members).toMatchObject([
    { pw_work_classification_id: 1 },
    { pw_work_classification_id: 2 },
  ]);
  const reports = (await company.outbox()).filter(({ subject }) => subject.startsWith('Near Miss'));
  expect(reports.map(({ text }) => text)).toEqual([expect.stringContaining('Photos: 1')]);
});
