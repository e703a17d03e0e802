/*
 * Plays an office user who works through a client's list of projects in a real browser: filtering
 * it, taking a lead from estimate to paid invoice, and changing a project's address, contact and
 * estimator. The helpers at the top find a project's card by its number and act inside that card
 * or in the dialog opened last, so the tests read as steps of the user. Where a colleague has to
 * act meanwhile, a second session made with Office sends requests straight to the server, past the
 * browser. Steps within a test build on what earlier ones saved, so their order matters.
 */
import type { Page } from '@playwright/test';
import { answer, expect, offlineNote, signIn, test } from '../fixtures.ts';
import { stepTo } from '../media/documents.ts';
import { goOffline, goOnline } from '../media/strip.ts';
import { Office } from '../office.ts';
import type { Estimate } from '../../server/estimates/records.ts';
import type { Lead } from '../../server/leads/records.ts';

const profile = (client: number) => `/estimator/client/profile/${client}?tab=2`;
const card = (page: Page, project: number) => page.locator(`#clientProject${project}`);
/**
 * A string in hasText matches any part of the text, whatever its case. So 'Invoice' also finds a
 * step that still reads "Add invoice", and the tests tell the two apart with
 * not.toContainText('Add').
 */
const step = (page: Page, project: number, name: string | RegExp) =>
  card(page, project).locator('.project-step-open').filter({ hasText: name });
/**
 * Locators are resolved anew at each use, so this means the last dialog in the page at that
 * moment, also when one has opened over another.
 */
const dialog = (page: Page) => page.getByRole('dialog').last();
const yes = (page: Page) => answer(page, 'Yes');

/**
 * The options are looked for in the whole page, not within the dialog, so it does not matter where
 * the open list is rendered. The name matches in part, hence the first hit is taken.
 */
async function choose(page: Page, name: string, option: string): Promise<void> {
  await dialog(page).getByRole('combobox', { name }).click();
  await page.getByRole('option', { name: option }).first().click();
}

/**
 * The button is sought in the project's card, but the entry in the whole page. Two open menus with
 * the same entry would make the click fail as ambiguous.
 */
async function fromMenu(page: Page, project: number, stage: string, entry: string): Promise<void> {
  const menu = `Menu: ${stage}`;
  await card(page, project).getByRole('button', { name: menu }).click();
  await page.locator('.popmenu_item').filter({ hasText: entry }).click();
}

/** Chooses an address in the open map. */
async function pickAddress(page: Page, text: string, option: RegExp): Promise<void> {
  // The field is emptied first, or the new text would be added to the address already there. The
  // text is then typed key by key, so that the suggestions appear as they do for a user.
  await dialog(page).getByRole('combobox').fill('');
  await dialog(page).getByRole('combobox').pressSequentially(text);
  await page.getByRole('option', { name: option }).first().click();
  await dialog(page).getByRole('button', { name: 'Set location' }).click();
}

test('the projects of a client stand in their tabs, and filters stay while one of them is looked at', async ({
  page,
}) => {
  await signIn(page, 'olivia.hart');
  await page.goto(profile(10001));
  const tab = (name: string) => page.locator(`#clientProjects_${name}`);
  await expect(tab('all')).toHaveText(/All\s+4/);
  await expect(tab('declined')).toHaveText(/Declined\s+0/);
  await tab('declined').click();
  await expect(page.getByText('Nothing found')).toBeVisible();
  await tab('all').click();

  await page.locator('#clientProjectsFilter').click();
  await choose(page, 'Lead address', '30 Pavilion Way');
  await dialog(page).getByRole('button', { name: 'Apply' }).click();
  // The address filter narrows the four projects to two. The badge checked next counts filters,
  // not projects, and therefore shows 1.
  await expect(tab('all')).toHaveText(/All\s+2/);
  await expect(page.locator('#clientProjectsFilter .count')).toHaveText('1');

  await page.locator('.project-head').first().click();
  await expect(page).toHaveURL(/project\/lead\/\d+$/);
  // Going back must bring the filtered count of 2, not the full 4. The next client then has to
  // show its own count, 3.
  await page.goBack();
  await expect(tab('all')).toHaveText(/All\s+2/);
  await stepTo(page, profile(10002));
  await expect(tab('all')).toHaveText(/All\s+3/);

  // several invoices are listed one by one
  await tab('all').click();
  await step(page, 20002, 'Invoices').click();
  const invoices = card(page, 20002).locator('.project-card-invoices li');
  await expect(invoices).toHaveCount(2);
  await invoices.first().locator('.row-open').click();
  await expect(page).toHaveURL(/project\/invoice\/20002\/\d+$/);
});

// Each stage needs the one before it: the work order is made from the estimate, the invoice from
// the work order, and the payment from the invoice.
test('a lead becomes a paid invoice from the list of projects', async ({ page }) => {
  await signIn(page, 'olivia.hart');
  await page.goto(profile(10001));
  await step(page, 20058, 'Add estimate').click();
  await yes(page);
  await page.getByRole('button', { name: 'Bundle', exact: true }).click();
  await dialog(page).getByText('Bed clean-up', { exact: true }).click();
  await page.locator('#estimateSubmit').click();
  // Waits for the submitted estimate to show its status before leaving the editor, since the next
  // step in the list needs that estimate.
  await expect(page.locator('#openStatus')).toBeVisible();

  await stepTo(page, profile(10001));
  await step(page, 20058, 'Add workorder').click();
  await yes(page);
  // The step loses its "Add" once the work order exists, so this also holds the test back until
  // the invoice can be made.
  await expect(step(page, 20058, 'Workorder')).not.toContainText('Add');
  await step(page, 20058, 'Add invoice').click();
  await yes(page);
  // Making the invoice asks two questions in turn. Waiting for the text of the second one keeps
  // the next yes from answering the first one again.
  await expect(page.getByText('Change status of all services')).toBeVisible();
  await yes(page);
  await expect(step(page, 20058, 'Invoice')).not.toContainText('Add');

  await fromMenu(page, 20058, 'Invoice', 'Add payment');
  await choose(page, 'Payment method', 'Cheque');
  await choose(page, 'Payment account', 'Tree services');
  // The double click checks that the payment is booked once: the balance must end at exactly "= $
  // 0.00" below.
  await dialog(page).getByRole('button', { name: 'Add payment' }).dblclick();
  await expect(page.getByRole('dialog')).toHaveCount(0);
  // A fully paid project is looked for under the completed tab.
  await page.locator('#clientProjects_completed').click();
  await expect(step(page, 20058, 'Invoice')).toContainText('Paid');
  await expect(card(page, 20058).locator('.project-amounts')).toContainText(/= \$ 0\.00/);
});

test('a part of a project is invoiced, also when the client cannot be loaded again', async ({
  page,
}) => {
  await signIn(page, 'olivia.hart');
  await page.goto(profile(10036));
  await step(page, 20036, 'Add workorder').click();
  await yes(page);
  const part = card(page, 20036).getByRole('button', { name: 'Create partial invoice' });
  await part.click();
  await dialog(page).getByRole('checkbox').first().check();
  const details = '**/clients/details/10036';
  // Set only after the card and the dialog are there, so it hits just the later loads of the
  // client. Although they fail, the dialog must close and the profile must stay open.
  await page.route(details, (route) => route.fulfill({ status: 500, json: {} }));
  await page.locator('#createBtn').dblclick();
  await expect(page.getByRole('dialog')).toHaveCount(0);
  await expect(page).toHaveURL(/client\/profile\/10036/);

  // what was invoiced can't be chosen again
  await part.click();
  await expect(dialog(page).getByRole('checkbox').first()).toBeVisible();
  // The reload below needs the real answer again, so the failing route is taken away first.
  await page.unroute(details);
  await page.keyboard.press('Escape');
  await page.reload();
  await expect(step(page, 20036, 'Invoice')).not.toContainText('Add');
  // Only the first checkbox was ticked, so some work is left to invoice and the button remains.
  await expect(part).toBeVisible();
});

// At first the project is invoiced in full and offers no partial invoice. Extra work is then added
// and its status updated through the server, which must bring the button back.
test('work that the crew has done after the invoice can be invoiced too', async ({
  page,
  server,
}) => {
  await signIn(page, 'olivia.hart');
  await page.goto(profile(10003));
  await page.locator('#clientProjects_all').click();
  const part = card(page, 20003).getByRole('button', { name: 'Create partial invoice' });
  await expect(step(page, 20003, 'Invoice')).not.toContainText('Add');
  await expect(part).toHaveCount(0);

  const diego = await new Office(server.port, 'diego.ramos').signIn();
  const line = { service_name: 'Extra stump', service_price: 220, is_additional_work: true };
  const added = { estimate_id: 30003, estimates_service: [line] };
  await diego.ask('/estimatesservices/add_additional_services', added);
  const { data } = await diego.get<{ data: Estimate }>('/estimates/fetch/30003');
  // The new line's id is read from the estimate fetched just before. This relies on the server
  // putting an added line last.
  await diego.ask('/estimatesservices/update_status', {
    estimates_services_id: data.estimates_service.at(-1)!.id,
    estimates_services_status_id: 2,
  });
  await page.reload();
  await page.locator('#clientProjects_inProgress').click();
  await part.click();
  await expect(dialog(page)).toContainText('Extra stump');
});

test("a project's address that a colleague has corrected meanwhile changes only after a question", async ({
  page,
  context,
  appUrl,
  server,
}) => {
  const marcus = await new Office(server.port, 'marcus.lind').signIn();
  // Sends just the fields it is given, so a colleague can correct the note on the address without
  // touching the address itself.
  const correct = (place: Partial<Lead>) =>
    marcus.ask('/leads/update_lead', { lead_id: 20058, ...place });
  const saved = async () => (await marcus.ask<{ lead: Lead }>('/project/details/20058')).lead;
  await signIn(page, 'olivia.hart');
  await page.goto(profile(10001));
  const project = card(page, 20058);
  const edit = project.getByRole('button', { name: 'Edit: Address' });

  // The editor is opened before the colleague's correction, so the browser still holds the old
  // address when the user picks another.
  await edit.click();
  const elm = { lead_address: '54 Elm Street', lead_add_info: 'Gate 5' };
  await correct(elm);
  await pickAddress(page, '61 lark', /^61 Larkspur Crescent/);
  await dialog(page)
    .getByRole('radio', { name: /54 Elm Street/ })
    .check();
  await dialog(page).getByRole('button', { name: 'Save' }).click();
  await expect(project).toContainText(/54 Elm Street.*Gate 5/);
  // Choosing the colleague's address must leave both of his fields on the server, the note "Gate
  // 5" included.
  expect(await saved()).toMatchObject(elm);

  await goOffline(context, appUrl);
  await expect(offlineNote(page)).toBeVisible();
  await edit.click();
  await pickAddress(page, '600', /^600 Main Street/);
  await expect(page.locator('#usWaiting')).toBeVisible(); // the project's visits follow
  // This time the colleague changes another field than the user. No question is expected: after
  // the network returns, her "600 Main Street" and his "Gate 6" are joined.
  await correct({ lead_add_info: 'Gate 6' });
  await goOnline(context);
  const both = { lead_address: '600 Main Street', lead_add_info: 'Gate 6' };
  // The waiting change is sent some time after the network is back, so the server is asked until
  // both values are there.
  await expect.poll(saved).toMatchObject(both);
  await expect(project).toContainText(/600 Main Street.*Gate 6/);
});

test('address, contact and estimator of a project change, unless the server refuses, and wait without network', async ({
  page,
  context,
  appUrl,
  server,
}) => {
  await signIn(page, 'olivia.hart');
  let changes = 0;
  // The comparison gives true or false, and the plus turns it into 1 or 0 to add. The listener is
  // set before the page loads, so a save sent while loading would be counted too.
  page.on('request', (it) => void (changes += +it.url().endsWith('/leads/update_lead')));
  await page.goto(profile(10001));
  const project = card(page, 20058);
  const contact = project.getByRole('combobox');
  await expect(contact).toContainText('Priya Raman');

  const changeAddress = async (text: string, option: RegExp) => {
    await project.getByRole('button', { name: 'Edit: Address' }).click();
    await pickAddress(page, text, option);
  };
  // Answers one request in the server's place and then steps aside, so the second attempt with the
  // same choice reaches the real server.
  const refuse = (message: string) =>
    page.route('**/leads/update_lead', (it) => it.fulfill({ json: { status: false, message } }), {
      times: 1,
    });

  // nothing is saved before the user chooses something
  expect(changes).toBe(0);
  await refuse('The office has this lead open');
  await contact.click();
  await page.getByRole('option', { name: 'Mei Tanaka' }).click();
  await expect(page.getByText('The office has this lead open')).toBeVisible();
  // After the refusal the field must fall back to the contact that is really saved.
  await expect(contact).toContainText('Priya Raman');
  // The wait starts before the clicks, because an answer that came before it began would be
  // missed.
  const saved = page.waitForResponse('**/leads/update_lead');
  await contact.click();
  await page.getByRole('option', { name: 'Mei Tanaka' }).click();
  await saved;
  await expect(contact).toContainText('Mei Tanaka');

  await refuse('The place is locked');
  await changeAddress('61 lark', /^61 Larkspur Crescent/);
  await expect(page.getByText('The place is locked')).toBeVisible();
  await expect(project).toContainText('300 Station Road');
  await changeAddress('61 lark', /^61 Larkspur Crescent/);
  await expect(project).toContainText('61 Larkspur Crescent');

  await project.getByRole('button', { name: 'Estimator: Olivia Hart' }).click();
  await dialog(page).getByText('Marcus Lind').click();
  await expect(project).toContainText('Marcus Lind');

  const office = await new Office(server.port, 'marcus.lind').signIn();
  const lead = async () => (await office.ask<{ lead: Lead }>('/project/details/20058')).lead;
  // The card may show the address before the server has it, so the server is polled. The note
  // "Station forecourt" must outlast the change of address.
  await expect.poll(async () => (await lead()).lead_address).toBe('61 Larkspur Crescent');
  expect(await lead()).toMatchObject({ lead_add_info: 'Station forecourt' });

  await goOffline(context, appUrl);
  await expect(offlineNote(page)).toBeVisible();
  // Without network the contact can't be chosen, so the combobox goes while the name stays as
  // text. Once the network is back, the combobox returns.
  await expect(contact).toHaveCount(0);
  await expect(project).toContainText('Mei Tanaka');
  await project.locator('.project-head').click();
  await expect(page).toHaveURL(/project\/lead\/20058$/);
  await page.goBack();
  await expect(project).toContainText('61 Larkspur Crescent');
  await goOnline(context);
  await expect(contact).toContainText('Mei Tanaka');
});
