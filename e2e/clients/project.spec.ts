/*
 * Opens projects in a browser through lists, tabs and direct addresses, and checks that the screen
 * shows the right project whether the server answers, is late, fails or can't be reached. The
 * small helpers build the addresses and the patterns by which requests for a project's details are
 * held, counted or answered with a fault. A repeated pattern is to open records while the server
 * is well, then take it away and open them again from what the device has. The tests name projects
 * of the sample data by number, so these must exist there.
 */
import type { Page } from '@playwright/test';
import type { Lead } from '../../server/leads/records.ts';
import {
  answer,
  expect,
  FAULT,
  offlineNote,
  settled,
  signIn,
  test,
  toldOn,
  tryAgain,
} from '../fixtures.ts';
import { stepTo } from '../media/documents.ts';
import { goOffline, goOnline } from '../media/strip.ts';
import { Office } from '../office.ts';

/**
 * The numbers are optional and appended in order: 'invoice', 20003 and 50001 give
 * /estimator/client/project/invoice/20003/50001, while a tab alone ends with its name.
 */
const project = (tab: string, ...ids: number[]) =>
  ['/estimator/client/project', tab, ...ids].join('/');
const details = (id: number) => `**/project/details/${id}`;

const title = (page: Page) => page.locator('header h1');
const active = (page: Page) => page.locator('.stem-tab._active');

test('a project is opened from the list of leads, looked through, and left with one step back', async ({
  page,
}) => {
  await signIn(page, 'olivia.hart');
  await stepTo(page, '/estimator/lead/list');
  await page.locator('#leadList .row-open').first().click();
  await expect(page).toHaveURL(/client\/project\/lead\/\d+$/);
  await stepTo(page, project('lead', 20003));
  await expect(title(page)).toHaveText('Project 20003');
  await expect(page.locator('app-client-project-lead')).toContainText('20003-L');

  await settled(page); // a cached project is read again
  let loads = 0;
  // Adds 1 for a request that asks for project 20003 and 0 for others. Counting starts after the
  // app has settled, so the repeated read of a cached project isn't included and the tabs must
  // manage with no request at all.
  page.on('request', (request) => void (loads += Number(request.url().includes('details/20003'))));
  for (const [tab, address] of [
    ['#prTabEstimate', project('estimate', 20003)],
    ['#prTabWorkorder', project('workorder', 20003)],
    ['#prTabInvoice', project('invoices', 20003)],
    ['#prTabPayments', project('payments', 20003)],
  ]) {
    await page.locator(tab).click();
    await expect(page).toHaveURL(new RegExp(`${address}$`));
    await expect(active(page)).toHaveId(tab.slice(1));
    // The ratio of 1 asks for the whole tab to be visible, so the row of tabs has to scroll along
    // with the choice.
    await expect(active(page)).toBeInViewport({ ratio: 1 });
  }
  await expect(page.locator('#projectPayments .payment')).toHaveCount(3);
  expect(loads).toBe(0);
  // One step back must skip the four tabs just visited and reach the lead opened from the list.
  // The lookahead rules out 20003, so this also needs the first row of the list to be another
  // project.
  await page.goBack();
  await expect(page).toHaveURL(/client\/project\/lead\/(?!20003)\d+$/);
  await page.goBack();
  await expect(page).toHaveURL(/lead\/list$/);
});

test('an address never shows the records of another project', async ({ page }) => {
  await signIn(page, 'olivia.hart');
  await stepTo(page, project('lead', 20001));
  await expect(page.locator('app-client-project-lead')).toContainText('20001-L');

  // Keeps back the details of 20002 until the gate is opened, so that their answer arrives after
  // the user has gone on to 20003.
  const gate = Promise.withResolvers<void>();
  await page.route(details(20002), (route) => gate.promise.then(() => route.continue()));
  await stepTo(page, project('lead', 20002));
  // The previous project must vanish while the next one is still loading, rather than stand under
  // the wrong address.
  await expect(page.getByText('20001-L')).toHaveCount(0);
  await expect(page.locator('project-tabs .loading')).toBeVisible();
  await stepTo(page, project('lead', 20003));
  await expect(page.locator('app-client-project-lead')).toContainText('20003-L');
  // The wait begins before the gate opens, or a quick answer could slip by. The body is awaited
  // too, so the late records have fully arrived when the screen is checked.
  const late = page.waitForResponse(details(20002));
  gate.resolve();
  await (await late).finished();
  await expect(title(page)).toHaveText('Project 20003');
  await expect(page.getByText('20002-L')).toHaveCount(0);

  // a message about the open project leads to where the user is already: something has changed there
  const anew = page.waitForRequest(details(20003));
  await stepTo(page, project('lead', 20003));
  await anew;

  // an invoice of another project, a tab that doesn't exist
  for (const address of [project('invoice', 20003, 50001), project('crew', 20003)]) {
    // Both addresses name an existing project, so the tabs may stay. A project that isn't there,
    // or an id that is no number, gets a different message and, for 29999, no tabs.
    await stepTo(page, address);
    await expect(page.getByText('Nothing found')).toBeVisible();
  }
  await stepTo(page, project('invoice', 29999, 50004));
  await expect(page.getByText('Project profile is not available.')).toBeVisible();
  await expect(page.locator('.stem')).toHaveCount(0);
  await stepTo(page, project('lead', 20003));
  await expect(page.locator('.stem')).toBeVisible();
  await stepTo(page, `${project('lead')}/none`);
  await expect(page.getByText('Project profile is not available.')).toBeVisible();

  // a fault of the server says nothing about the project
  await page.route(details(20004), (route) => route.fulfill(FAULT));
  await stepTo(page, project('lead', 20004));
  await tryAgain(page, details(20004));
  await expect(page.locator('.stem')).toBeVisible();
});

test('while the server has an error of its own, clients, projects and their records open as the device knows them', async ({
  page,
}) => {
  // Pairs of an address and a text that proves the record itself is shown, across projects, single
  // records, a tree inventory and a client.
  const screens = [
    [project('estimate', 20043), '20043-E'],
    ['/estimator/lead/profile/20004', '20004-L'],
    ['/estimator/workorder/profile/60012', '20015-W'],
    ['/estimator/invoice/profile/50024', '20017-I'],
    ['/estimator/tree_inventory/10030', 'Ninth fairway'],
    ['/estimator/client/profile/10003', 'Daniel Okonkwo'],
  ];
  await signIn(page, 'olivia.hart');
  const open = async () => {
    for (const [address, text] of screens) {
      await stepTo(page, address);
      await expect(page.locator('main')).toContainText(text);
    }
  };
  await open();
  // Lets the reads of the first round finish, as the second round lives on what they left on the
  // device.
  await settled(page);
  // Fails requests with /fetch/ or /details/ in their address; the others still reach the server.
  await page.route(/\/(fetch|details)\//, (route) => route.fulfill(FAULT));
  await open();
  expect((await toldOn(page)).join()).not.toContain('Something went wrong');
});

test('the way to contact the client is changed on the lead, and comes back when it is refused', async ({
  page,
  company,
}) => {
  const office = await new Office(company.port, 'olivia.hart').signIn();
  const onServer = async () =>
    (await office.ask<{ lead: Lead }>('/project/details/20048')).lead.lead_call;
  const before = await onServer();
  // Leaves out the value the server has now, so that both clicks are real changes. If it is 1, the
  // next values are 2 and then 0.
  const [other, another] = [1, 2, 0].filter((value) => value !== before);
  // The buttons are numbered by their place in 1, 2, 0 and not by value: the value 0 belongs to
  // #leadCall3.
  const choice = (value?: number) => page.locator(`#leadCall${[1, 2, 0].indexOf(value!) + 1}`);
  await signIn(page, 'olivia.hart');
  await stepTo(page, project('lead', 20048));
  await choice(other).click();
  await expect.poll(onServer).toBe(other);
  await settled(page); // the app has the answer, too

  const message = 'The office has this lead open';
  // The refusal is an ordinary answer whose body has a status of false, so the app must read the
  // body and not rely on the HTTP status.
  await page.route('**/leads/update_lead', (route) =>
    route.fulfill({ json: { status: false, message } }),
  );
  await choice(another).click();
  await expect(page.getByText(message)).toBeVisible();
  // The choice goes back to the last one the server accepted, not to the one the test began with.
  await expect(choice(other)).toHaveAttribute('aria-pressed', 'true');

  await page.locator('#leadCreateEstimate').click();
  await answer(page, 'Yes');
  await expect(page).toHaveURL(/estimate\/create\?.*lead_id=20048/);
});

test("on a phone the next step lies free at the foot of each record's tab", async ({ page }) => {
  await signIn(page, 'olivia.hart');
  for (const [path, button] of [
    [project('lead', 20071), '#leadCreateEstimate'],
    [project('estimate', 20047), '#estimateOpenSign'],
    [project('workorder', 20017), '#woSchedule'],
    ['/estimator/client/project/invoice/20017/50024', '#invoiceAddPayment'],
  ] as const) {
    await stepTo(page, path);
    // a click would scroll to the button first
    const isFree = () =>
      page.locator(button).evaluate((element) => {
        // Looks up what lies on top at the middle of the button. For one of 20 by 10 pixels at
        // 100, 700 that is the point 110, 705. Anything drawn over it, or a middle outside the
        // window, gives another element or null and so false.
        const { x, y, width, height } = element.getBoundingClientRect();
        return element === document.elementFromPoint(x + width / 2, y + height / 2);
      });
    // Polled, because the layout may still be moving after the step. The button's selector serves
    // as the message when it fails.
    await expect.poll(isFree, button).toBe(true);
  }
});

test('without network a project that was seen opens, and its estimate alone', async ({
  page,
  context,
  appUrl,
}) => {
  await signIn(page, 'olivia.hart');
  await stepTo(page, project('estimate', 20003));
  await expect(page.locator('app-client-project-estimate')).toContainText('20003-E');
  await goOffline(context, appUrl);
  await expect(offlineNote(page)).toBeVisible();
  await stepTo(page, '/estimator/lead/list');
  // Only the estimate was opened online, yet the payments tab must work offline as well, since the
  // project is kept as a whole. The estimate is then reached by its own number, 30003, without the
  // project's.
  await stepTo(page, project('payments', 20003));
  await expect(page.locator('#projectPayments .payment')).toHaveCount(3);
  await stepTo(page, '/estimator/estimate/profile/30003');
  await expect(page.locator('app-client-project-estimate')).toContainText('20003-E');

  // This project wasn't opened before, so the device has nothing to show. Once the network is back
  // the page must load it by itself, without a reload or another step.
  await stepTo(page, project('lead', 20004));
  await expect(page.getByText('Project profile is not available.')).toBeVisible();
  await goOnline(context);
  await expect(page.locator('app-client-project-lead')).toContainText('20004-L');
});

test('a lead that was made without network is shown under its number as soon as it has one', async ({
  page,
  context,
  appUrl,
}) => {
  await signIn(page, 'olivia.hart');
  await stepTo(page, '/estimator/lead/create');
  for (const [name, option] of [
    ['Client', 'Daniel Okonkwo'],
    ['Referred by', 'Website'],
  ]) {
    await page.getByRole('combobox', { name, exact: true }).click();
    await page.keyboard.type(option);
    await page.getByRole('option', { name: option }).first().click();
  }
  await page.getByLabel('Lead description').fill('Two birches');
  await goOffline(context, appUrl);
  await expect(offlineNote(page)).toBeVisible();
  await page.locator('#formButton_createLeadCreate').click();
  await page.locator('#leadList .row-open').first().click();
  // Until the server has given a number, the title says 'No id', and the lead can be opened from
  // the list all the same.
  await expect(title(page)).toHaveText('Project No id');
  await expect(page.locator('app-client-project-lead')).toContainText('Two birches');

  await goOnline(context);
  // The page stays open while the lead is sent. Title and address must both change to the new
  // five-digit number, with the description still in place.
  await expect(title(page)).toHaveText(/Project 2\d{4}$/);
  await expect(page).toHaveURL(/client\/project\/lead\/2\d{4}$/);
  await expect(page.locator('app-client-project-lead')).toContainText('Two birches');
});
