/*
 * Has a colleague change records through the company server while a user has a screen open, and
 * expects the screen to catch up when the user returns. Each screen goes through the same round: a
 * first text is set, the screen is opened, scrolled and perhaps typed into, a second text is set,
 * and the window is told that it has the focus again. The new text must then show, with the scroll
 * position and the typing kept.
 */
import type { Page } from '@playwright/test';
import type { FwDashboard } from '../../server/fieldwork/records.ts';
import { addressOf, todaysJobs } from '../fieldwork/jobs.ts';
import { expect, settled, signIn, test } from '../fixtures.ts';
import { stepTo } from '../media/documents.ts';
import { Office } from '../office.ts';

/** A colleague's change that puts a text on the user's screen. */
type Change = (office: Office, text: string) => Promise<unknown>;

/**
 * Binds the client first and returns the change, so that a row of the tables below can name it and
 * `expectFresh` can call it three times with different texts.
 */
const rename =
  (client: number): Change =>
  (office, client_name) =>
    office.ask(`/clients/update/${client}`, { client_name });
const note =
  (client_id: number, lead_id: number): Change =>
  (office, description) =>
    office.ask('/clientsNotes/addNote', {
      ...{ client_id, lead_id, description, log_name: 'client_info' },
    });

/** Returns to the app, as if the user had been in another window for long enough to count. */
async function comeBack(page: Page): Promise<void> {
  await page.waitForTimeout(600);
  await page.evaluate(() => window.dispatchEvent(new Event('focus')));
}

const open = async (page: Page, address: string) => {
  await stepTo(page, address);
  await expect(page).toHaveURL(address);
};

/** Expects a screen to show a colleague's change when the user returns. `field`: where they are typing. */
async function expectFresh(
  page: Page,
  office: Office,
  [address, change, field]: [address: string, change: Change, field?: string],
): Promise<void> {
  await change(office, 'Before');
  await open(page, address);
  await expect(page.getByText('Before', { exact: true }).first(), address).toBeVisible();
  if (field) await page.locator(field).pressSequentially('Half a sen');
  const box = page.locator('.scroll-box').first();
  await box.evaluate((element) => (element.scrollTop = 60));
  // from the end: what is new above the view doesn't move it
  const place = () => box.evaluate(({ scrollHeight, scrollTop }) => scrollHeight - scrollTop);
  await settled(page); // what is still loading makes the page longer
  // With a height of 2000 and 60 scrolled, this is 1940. If a row of 50 comes in above and the
  // view holds still, it is 2050 - 110, again 1940.
  const before = await place();

  await change(office, 'After');
  await comeBack(page);
  await expect(page.getByText('After', { exact: true }).first(), address).toBeVisible();
  // fractions of a pixel are rounded
  expect(Math.abs((await place()) - before), address).toBeLessThan(3);
  if (field) await expect(page.locator(field)).toHaveText('Half a sen');
  // Takes 'After' off a renamed client again. Later screens may list that client too, and a
  // leftover would let their wait for 'After' pass before they are fresh.
  await change(office, 'Somebody');
}

test('an estimator who comes back finds what colleagues have changed, and the screen as it was', async ({
  page,
  company,
}) => {
  const marcus = await new Office(company.port, 'marcus.lind').signIn();
  await signIn(page, 'olivia.hart');
  for (const screen of [
    ['/estimator/agenda', rename(10002)],
    ['/estimator/lead/list', rename(10002)],
    ['/estimator/estimate/list', rename(10046)],
    ['/estimator/workorder/list', rename(10041)],
    ['/estimator/invoice/list', rename(10015)],
    ['/estimator/client/list', rename(10046)],
    ['/estimator/client/project/workorder/20018', rename(10018)],
    ['/estimator/client/profile/10018?tab=1', rename(10018)],
    ['/estimator/client/profile/10018?tab=4', note(10018, 20018), '#clientNoteText'],
    ['/estimator/task/70013', rename(10002)],
  ] as const)
    await expectFresh(page, marcus, [...screen]);
});

test('so does a crew', async ({ page, company }) => {
  const marcus = await new Office(company.port, 'marcus.lind').signIn();
  const job = (await todaysJobs(company)).find(({ lead_id }) => Number(lead_id) === 20018)!;
  const team_date = job.formatted_event_start.slice(0, 10);
  const diego = await new Office(company.port, 'diego.ramos').signIn();
  // The crew's own dashboard for that day supplies the id that the team note is saved under.
  const { data } = await diego.get<{ data: FwDashboard }>(`/jobs/dashboard/${team_date}`);
  const noteCrew: Change = (office, team_note) =>
    office.ask('/schedule/save_team_note', { team_id: data.id, team_note, team_date });
  await signIn(page, 'diego.ramos');
  for (const screen of [
    // the sign-in leads to the dashboard
    ['/fieldworker/agenda', rename(10018)],
    ['/fieldworker/dashboard', noteCrew],
    [addressOf(job), rename(10018)],
  ] as const)
    await expectFresh(page, marcus, [...screen]);

  // The loop ended on this job's own screen, so the job is deleted while the user still has it
  // open. That row has to stay the last one.
  await marcus.ask('/schedule/event/delete', { id: job.id });
  await comeBack(page);
  await expect(page.getByText('There is no such job')).toBeVisible();
  await expect(page).toHaveURL('/fieldworker/agenda');
});
