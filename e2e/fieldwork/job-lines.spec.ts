/*
 * Browser tests that change the status of single job lines and fill in the summary of a job. Jobs
 * come from todaysJobs and are picked by their place in that list, so the tests depend on its
 * order. setStatus is the shared way through the status dialog. Results are read from the page,
 * from the request that it sends, or from the server's answer.
 */
import type { Page } from '@playwright/test';
import { answer, expect, expectTold, settled, signIn, test } from '../fixtures.ts';
import { Office } from '../office.ts';
import { addressOf, fillTimes, todaysJobs } from './jobs.ts';

async function setStatus(page: Page, line: string, status: string): Promise<void> {
  const head = page.getByRole('button', { name: line });
  await head.click();
  await page.getByRole('button', { name: 'Change status' }).click();
  await page.getByRole('dialog', { name: line }).getByLabel(status).check();
  await page.getByRole('button', { name: 'Apply' }).click();
  // The wait keeps the next step from starting before the line shows its new status.
  await expect(head).toContainText(status);
}

const complete = (page: Page, line: string) => setStatus(page, line, 'Completed');

test('the leader completes the lines, and then the work order', async ({ page, company }) => {
  const job = (await todaysJobs(company)).at(-1)!;
  await signIn(page, 'diego.ramos');
  await page.goto(addressOf(job));
  await complete(page, 'Hedge trimming');
  // A second click on the head folds the line again. With two lines open, "Change status" would
  // match two buttons, and Playwright refuses such a click.
  await page.getByRole('button', { name: 'Hedge trimming' }).click();
  await complete(page, 'Cedar mulch');
  // The wait is set up before the answer, or a quick response could be missed.
  const finished = page.waitForResponse('**/workorders/update_status');
  await answer(page, 'Yes');
  expect(await (await finished).json()).toMatchObject({ invoice_id: expect.any(Number) });
});

test('a line whose status gets no answer is completed in the summary too', async ({
  page,
  company,
}) => {
  const job = (await todaysJobs(company))[1]!;
  const line = 'Removal with stump';
  await signIn(page, 'diego.ramos');
  await page.goto(addressOf(job));
  await expect(page.getByRole('button', { name: line })).toBeVisible();
  await settled(page);
  // Aborted requests get no answer at all, which is different from a refusal. The block starts
  // after the page has settled, so its own reads aren't hit.
  await page.route(/localhost:3000/, (route) => route.abort());
  await complete(page, line);
  await page.getByRole('button', { name: 'Finish work' }).click();
  await expect(page).toHaveURL(/summary$/);
  await expect(page.getByRole('button', { name: line })).toContainText('Completed');
});

test('the summary takes what was used, however it is typed', async ({ page, company }) => {
  const [job] = await todaysJobs(company);
  // the summary stays open
  await page.route('**/jobs/stop_summary/*', (route) =>
    route.fulfill({ json: { status: false, message: 'Not yet' } }),
  );
  await signIn(page, 'diego.ramos');
  await page.goto(`${addressOf(job!)}/summary`);
  await page.getByRole('button', { name: 'Steel cabling' }).click();
  const used = page.getByLabel('Amount used').first();
  // A comma before three digits and a point groups thousands, while in "0,125" it is the decimal
  // sign. Digits after the eighth decimal are cut: rounding would turn 2.123456789 into
  // 2.12345679.
  for (const [typed, shown, amount] of [
    ['1,250.5', '1,250.5', 1250.5],
    ['0,125', '0.125', 0.125],
    ['2.123456789', '2.12345678', 2.12345678],
    ['x', '0', 0],
  ] as const) {
    await used.clear();
    await used.pressSequentially(typed);
    const sent = page.waitForRequest('**/jobs/stop_summary/*');
    await page.getByRole('button', { name: 'Save' }).click();
    expect((await sent).postDataJSON().addons[0].used).toBe(amount);
    await expect(used).toHaveValue(shown);
  }
});

test("a crew whose work goes on tomorrow is told which of it isn't in its next jobs", async ({
  page,
  company,
}) => {
  const job = (await todaysJobs(company))[1]!;
  const diego = await new Office(company.port, 'diego.ramos').signIn();
  await diego.ask('/estimatesservices/add_additional_services', {
    ...{ estimate_id: job.estimate_id, schedule_event_id: job.id },
    estimates_service: [{ service_name: 'One more stump', service_price: 80 }],
  });
  await signIn(page, 'diego.ramos');
  await page.goto(`${addressOf(job)}/summary`);
  await fillTimes(page);
  await page.getByRole('button', { name: 'Save' }).click();
  // the other line is planned for tomorrow, too; and whether this one is done, only the crew knows
  await expectTold(page, `\u2068${job.client_name}\u2069, \u2068One more stump\u2069\nNot marked`);
});

test('a leader who declines the last work is told on which day the crew would come for nothing', async ({
  page,
  company,
}) => {
  const job = (await todaysJobs(company))[1]!;
  // A bare date is parsed as midnight UTC and printed in UTC, so the local zone can't shift the
  // day.
  const tomorrow = new Date(Date.parse(addressOf(job).slice(-10)) + 24 * 3600_000);
  const [year, month, day] = tomorrow.toISOString().slice(0, 10).split('-');
  await signIn(page, 'diego.ramos');
  await page.goto(addressOf(job));
  await setStatus(page, 'Removal with stump', 'Declined');
  await expectTold(page, `Crews are still planned for this work: ${month}/${day}/${year}`);
});
