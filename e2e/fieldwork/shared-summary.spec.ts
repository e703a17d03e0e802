/*
 * Saves a job's summary in the browser and checks which values survive when the company's server
 * already holds another version. In the first two scenarios a second session of the same user
 * writes straight to the server, once while the browser is offline and once before it saves;
 * differing times then lead to a question. In the third the server stores the browser's own save
 * but the answer is dropped, so the later attempt must pass without a question.
 */
import type { Page } from '@playwright/test';
import { keysWith } from '../device.ts';
import { expect, offlineNote, settled, signIn, test } from '../fixtures.ts';
import { stepTo } from '../media/documents.ts';
import { goOffline, goOnline } from '../media/strip.ts';
import { Office } from '../office.ts';
import { addressOf, todaysJobs } from './jobs.ts';
import { skipAroundMidnight } from './midnight.ts';

/**
 * Index in today's list of jobs, counted from 0.
 */
const IN_PROGRESS = 1;

/**
 * Fills the form and presses Save, but doesn't wait for an outcome, since that may be the next
 * screen or a question about differing times.
 */
async function write(page: Page, finish: string, note: string): Promise<void> {
  skipAroundMidnight();
  // the form stores what is typed once it shows what it had stored before
  await expect(async () => {
    // Filling is repeated until the note is found in the device's storage; text typed too early
    // could be replaced by the restored values.
    await page.getByLabel('Job report note').fill(note);
    expect(await keysWith(page, note)).not.toEqual([]);
  }).toPass();
  await page.getByLabel('Ride time').fill('00:01');
  await page.getByLabel('Start work').fill('00:02');
  await page.getByLabel('Finish work').fill(finish);
  await page.getByRole('button', { name: 'Save' }).click();
}

async function summarize(page: Page, finish: string, note: string): Promise<void> {
  await write(page, finish, note);
  await expect(page.getByText('What to do next?')).toBeVisible();
}

test('the leader writes the summary of a job on two phones', async ({
  page,
  context,
  company,
  appUrl,
}) => {
  // Reads the record anew at each call, so the checks at the end see what the server holds by
  // then.
  const job = async () => (await todaysJobs(company))[IN_PROGRESS];
  const address = addressOf(await job());
  // The address ends in the day, and its ten characters go before a time, as in `${day} 00:05`.
  const day = address.slice(-10);
  await signIn(page, 'diego.ramos');
  await page.goto(`${address}/summary`);
  await expect(page.getByLabel('Start work')).not.toHaveValue('');
  // Requests still under way would be cut off by going offline.
  await settled(page);
  await goOffline(context, appUrl);
  await expect(offlineNote(page)).toBeVisible();
  await summarize(page, '00:03', 'Done');

  // This session talks to the company's port itself, so it gets through while the browser is
  // offline.
  const other = await new Office(company.port, 'diego.ramos').signIn();
  await other.ask(`/jobs/stop_summary/${(await job()).id}`, {
    ...{ ev_start_travel: `${day} 00:01`, ev_start_work: `${day} 00:02` },
    ...{ ev_end_work: `${day} 00:05`, ev_description: 'The stump is out', ev_date: day },
  });
  await goOnline(context);
  await page.locator('#usWaiting', { hasText: 'Not saved' }).click();
  await page.getByRole('button', { name: 'What counts' }).click();
  const question = page.getByRole('radiogroup');
  // Travel and start are 00:01 and 00:02 on both sides, so only the finish is in question: 00:03
  // here against 00:05 there.
  await expect(question).toHaveAccessibleName('Finish work');
  await question.getByText('12:05 AM').click();
  await page.locator('#applyBtn').click();
  await expect(page.locator('#usWaiting')).toBeHidden();
  const { event_report } = await job();
  expect(event_report.ev_end_work).toBe(`${day} 00:05:00`);
  // Notes aren't asked about: both are kept, a line each. Sorting makes the check independent of
  // their order.
  expect(event_report.ev_description.split('\n').sort()).toEqual(['Done', 'The stump is out']);
});

for (const isLeft of [false, true]) {
  const when = isLeft ? ', also if they leave before the answer' : '';
  test(`the summary shows the other phone's times once the user has taken them${when}`, async ({
    page,
    company,
  }) => {
    const job = (await todaysJobs(company))[IN_PROGRESS]!;
    const day = addressOf(job).slice(-10);
    await signIn(page, 'diego.ramos');
    await page.goto(`${addressOf(job)}/summary`);
    const start = page.getByLabel('Start work');
    await expect(start).not.toHaveValue('');
    const { ev_start_travel, ev_start_work } = job.event_report;
    const other = await new Office(company.port, 'diego.ramos').signIn();
    // Travel and start go back as the record has them; the finish becomes 23:05, against the 00:03
    // typed below.
    await other.ask(`/jobs/stop_summary/${job.id}`, {
      ...{ ev_start_travel, ev_start_work, ev_end_work: `${day} 23:05`, ev_date: day },
    });
    let goOn!: () => void;
    const hasLeft = new Promise<void>((resolve) => (goOn = resolve));
    // With `isLeft`, the page's request stays held until `goOn` is called, so the user can be gone
    // before the answer.
    await page.route('**/jobs/stop_summary/*', async (route) => {
      if (isLeft) await hasLeft;
      await route.continue();
    });
    await write(page, '00:03', 'Done');
    await page.getByRole('radiogroup').getByText('11:05 PM').click();
    // Waiting starts before the click, or a quick request could be missed.
    const sent = page.waitForRequest('**/jobs/stop_summary/*');
    await page.locator('#applyBtn').click();
    await sent;
    const expectTheirs = async () => {
      await expect(page.getByLabel('Finish work')).toHaveValue('23:05');
      // Characters 11 to 15 are hours and minutes: `${day} 00:02:00` gives 00:02.
      await expect(start).toHaveValue(ev_start_work.slice(11, 16));
    };
    if (isLeft) {
      await stepTo(page, addressOf(job));
      await expect(page.locator('#jobStatus')).toBeVisible();
      goOn();
      // The form is no longer open, so the device's storage shows that the answer has been taken
      // in.
      await expect.poll(() => keysWith(page, '"finishWork":"23:05"')).not.toEqual([]);
    } else {
      await expect(page.getByText('What to do next?')).toBeVisible();
      await expectTheirs();
    }
    // nor does what was typed come back with the form
    await page.goto(`${addressOf(job)}/summary`);
    await expect(page.getByLabel('Job report note')).toHaveValue('Done');
    await expectTheirs();
  });
}

for (const isCorrected of [false, true]) {
  const what = isCorrected ? 'corrected' : 'repeated';
  test(`nobody is asked about a summary that is ${what} after its answer was lost`, async ({
    page,
    context,
    company,
    appUrl,
  }) => {
    const job = async () => (await todaysJobs(company))[IN_PROGRESS];
    const address = addressOf(await job());
    await signIn(page, 'diego.ramos');
    await page.goto(`${address}/summary`);
    await context.route('**/jobs/stop_summary/*', async (route) => {
      const { pathname } = new URL(route.request().url());
      // The server stores the summary first; then the network goes, and only then does the app see
      // its request fail. Going offline before the abort keeps a prompt second attempt from
      // getting through.
      await route.fetch({ url: `http://127.0.0.1:${company.port}${pathname}` });
      await goOffline(context, appUrl);
      await route.abort();
    });
    await summarize(page, '00:03', 'Done');
    expect((await job()).event_report.ev_description).toBe('Done');
    // Without this, the attempt after going online would lose its answer as well.
    await context.unroute('**/jobs/stop_summary/*');
    await expect(offlineNote(page)).toBeVisible();
    if (isCorrected) {
      await page.reload();
      await summarize(page, '00:04', 'Done and raked');
    }
    await expect(page.locator('#usWaiting')).toBeVisible();
    await goOnline(context);
    // The test answers nothing here, so the entry can go only if the app settles it by itself.
    await expect(page.locator('#usWaiting')).toBeHidden();
    expect((await job()).event_report).toMatchObject({
      ev_end_work: expect.stringContaining(isCorrected ? '00:04' : '00:03'),
      ev_description: isCorrected ? 'Done and raked' : 'Done',
    });
  });
}
