/*
 * Corrects the address of a lead, a client or a project in the browser and follows what depends on
 * it: agenda cards, navigation, reminders, other projects, visits and the tax of an estimate. The
 * page plays the user, while an `Office` talks to the server beside it, to prepare records, act as
 * a colleague and read what was stored. What the page has accepted may reach the server later, so
 * server state is mostly polled. Several tests cut the network between two steps; there the order
 * of loading, cutting and correcting is what is being tested.
 */
import type { Page } from '@playwright/test';
import { addDays, today } from '../../server/core/clock.ts';
import { Books } from '../clients/books.ts';
import { create, fillClient, fillLead, next } from '../clients/client-form.ts';
import type { Task } from '../../server/estimatorhome/records.ts';
import type { Estimate } from '../../server/estimates/records.ts';
import type { Lead } from '../../server/leads/records.ts';
import {
  answer,
  expect,
  expectTold,
  saveAllTheSame,
  settled,
  signIn,
  test,
  toldOn,
} from '../fixtures.ts';
import { addressOf, todaysJobs } from '../fieldwork/jobs.ts';
import { goOffline, goOnline } from '../media/strip.ts';
import { Office } from '../office.ts';

/**
 * By default a role is matched by any part of its name, so 'Edit' would also hit the button 'Edit:
 * Address', and Playwright refuses to click when a locator finds several elements.
 */
const choose = (page: Page, name: string) =>
  page.getByRole('button', { name, exact: true }).click();

/** Types another address over that of the lead whose menu is open. */
async function correct(page: Page, address: string): Promise<void> {
  // The lead's menu has to be open already; the callers click `#leadMenu` first.
  await choose(page, 'Edit');
  await page.getByRole('combobox', { name: 'Address' }).fill(address);
  // Keeps the text as it was typed instead of taking a suggestion. The dialog has to stay open
  // through this key, since Apply is clicked next.
  await page.keyboard.press('Escape');
  await choose(page, 'Apply');
}

/** Starts the travel from an open contact sheet, and reads where the navigation app is sent. */
async function destination(page: Page): Promise<string> {
  const isAsked = (url: string) => url.includes('daddr=');
  // Starts listening before the click, or a quick request would be missed. Listening on the
  // context rather than the page also catches a request from a newly opened tab.
  const asked = page.context().waitForEvent('request', (request) => isAsked(request.url()));
  await choose(page, 'Start travel');
  // `searchParams` undoes the URL encoding, so callers can compare with plain text such as '12
  // Quarry Lane, Barrie, ON'.
  return new URL((await asked).url()).searchParams.get('daddr')!;
}

/** Reads the subject of the reminder that the company's server writes to the client of a visit. */
const reminderOf = async (office: Office, id: number) =>
  (
    await office.ask<{ email_template_title: string }>('/templates/getEmailTemplate', {
      ...{ system_label: 'client_schedule_appointment', id },
    })
  ).email_template_title;

// Answers for the map service, so that starting the travel doesn't depend on the outside world.
// `destination` looks only at the request, so the body can be anything.
test.beforeEach(({ context }) =>
  context.route('https://maps.google.com/**', (route) => route.fulfill({ body: 'The way' })),
);

test('a visit is where its lead is, also after a correction that waits for the network', async ({
  page,
  context,
  appUrl,
  server,
}) => {
  const office = await new Office(server.port, 'olivia.hart').signIn();
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/agenda');
  // A locator is looked up anew at each use, so this one constant still finds the card after the
  // page has gone elsewhere and come back.
  const card = page.locator('.agenda-card').filter({ hasText: 'Margaret Whitlock' });
  await expect(card).toContainText('61 Larkspur Crescent');
  await page.goto('/estimator/client/project/lead/20072');
  await page.locator('#leadMenu').click();
  // the look-up doesn't know it
  await correct(page, '12 Quarry Lane, Barrie, ON');
  // No dialog may be left: an address that the look-up doesn't know is accepted as typed, without
  // a further question.
  await expect(page.getByRole('dialog')).toHaveCount(0);
  await settled(page);
  await page.goto('/estimator/agenda');
  await expect(card).toContainText('12 Quarry Lane, Barrie');
  await card.getByRole('button').first().click();
  await page.locator('#taskAddress').click();
  // The navigation gets the typed text including the province, although the card was only checked
  // up to the town.
  expect(await destination(page)).toBe('12 Quarry Lane, Barrie, ON');
  // The id of the visit is the first run of five digits in the path. Searching the path alone
  // matters, because the port in the whole URL can have five digits too.
  const visit = Number(/\d{5}/.exec(new URL(page.url()).pathname));
  // The server writes this title, so it names the new street only once the correction has arrived
  // there.
  await expect.poll(() => reminderOf(office, visit)).toContain('12 Quarry Lane');

  await page.goto('/estimator/client/project/lead/20072');
  // The lead has to be on the screen before the network goes, as the following steps work with
  // what is loaded.
  await expect(page.locator('#leadMenu')).toBeVisible();
  await goOffline(context, appUrl);
  await page.locator('#leadMenu').click();
  await choose(page, 'Edit');
  // Only the street is replaced. The town stays from the first correction, which is why the card
  // below reads '118 Foundry Street, Barrie'.
  await page.getByRole('textbox', { name: 'Street' }).fill('118 Foundry Street');
  await choose(page, 'Apply');
  await expect(page.getByRole('dialog')).toHaveCount(0);
  await page.locator('#usAgenda').click();
  // The agenda already shows the correction while it still waits to be sent.
  await expect(card).toContainText('118 Foundry Street, Barrie');

  // the open map follows once the address is sent
  await page.locator('#usLeadMap').click();
  await page.getByPlaceholder('Search').fill('118 Foundry');
  // Without network the search finds the lead but not yet its visit, so there is no count of
  // tasks. The counts are separate pieces of text that run together when read, hence '1Users'.
  await expect(page.locator('.map-note')).toHaveText('Leads: 1Users: 3');
  await context.setOffline(false);
  // Nothing is reloaded or searched again after the network is back: the open map itself has to
  // add the visit.
  await expect(page.locator('.map-note')).toHaveText('Leads: 1Tasks: 1Users: 3');
  await expect.poll(() => reminderOf(office, visit)).toContain('118 Foundry Street');
});

test('a new client’s visit that waits goes to the corrected address of its lead', async ({
  page,
  context,
  appUrl,
  server,
}) => {
  await saveAllTheSame(page);
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/client/create');
  // The form must have loaded completely before the network is cut.
  await expect(next(page)).toBeVisible();
  await settled(page);
  await goOffline(context, appUrl);
  await fillClient(page, 'Mill Lofts');
  await next(page).click();
  await fillLead(page, 'Two ash trees');
  await create(page).click();
  // A client made without network gets an id of thirteen digits on the device, unlike the five
  // digits of the server's ids elsewhere in these tests.
  await expect(page).toHaveURL(/client\/profile\/\d{13}/);
  // This id has to work in the URL of the visit's form below, although the server hasn't heard of
  // the client yet.
  const client = /\d{13}/.exec(page.url())![0];
  // Corrects the street of whichever lead stands first in the list, so it relies on the newly made
  // lead being on top both times.
  const moveTo = async (street: string) => {
    await page.goto('/estimator/lead/list');
    await page.locator('#leadList .lead').first().getByRole('button', { name: 'Menu' }).click();
    await choose(page, 'Edit');
    await page.getByRole('textbox', { name: 'Street' }).fill(street);
    await choose(page, 'Apply');
  };
  await moveTo('81 Forest Road');
  await answer(page, 'No'); // the client lives elsewhere
  await page.goto(`/estimator/task/create?client_id=${client}`);
  await page.getByRole('combobox', { name: 'Lead', exact: true }).click();
  await page.getByRole('option', { name: /81 Forest Road|Two ash trees/ }).click();
  await page.getByLabel('Start time').fill('13:00');
  // The text doubles as a mark: the visit has no id known to the test, so it is found by these
  // words on the server later.
  await page.locator('#formWTextarea_details').fill('See the ash');
  await page.locator('#formButton_submit').click();
  // The form has to be gone, which shows that the visit was accepted, before the lead moves a
  // second time.
  await expect(page.locator('#formButton_submit')).toHaveCount(0);
  // The visit was booked while its lead was at number 81. Client, lead and visit are all still
  // unsent, so this correction must also reach the waiting visit.
  await moveTo('83 Forest Road');
  await expect(page.getByRole('dialog')).toHaveCount(0);
  await settled(page);

  await goOnline(context);
  const office = await new Office(server.port, 'olivia.hart').signIn();
  const days = `${today()}/${addDays(today(), 1)}`;
  // Gives the addresses of the visits with the marked text and drops the others by returning an
  // empty list for them.
  const placesOfVisits = async () =>
    (await office.get<{ data: Task[] }>(`/leads/agenda/${days}`)).data.flatMap((visit) =>
      visit.task_desc === 'See the ash' ? visit.task_address : [],
    );
  // Comparing the whole list checks more than the address: a visit that is missing gives [], and
  // one that was sent twice gives two entries.
  await expect.poll(placesOfVisits).toEqual(['83 Forest Road']);
});

test('the crew is led to the corrected address, which a colleague had changed too', async ({
  page,
  browser,
  company,
}) => {
  const [job] = await todaysJobs(company);
  const marcus = await new Office(company.port, 'marcus.lind').signIn();
  await signIn(page, 'olivia.hart');
  await page.goto(`/estimator/client/project/lead/${job.lead_id}`);
  await page.locator('#leadMenu').click();
  await choose(page, 'Edit');
  // The editor is already open when the colleague saves, so the page starts from an address that
  // is no longer the server's. Saving before the editor opens would cause no conflict.
  const elm = { lead_address: '54 Elm Street', latitude: 44.343417, longitude: -79.54 };
  await marcus.ask('/leads/update_lead', { lead_id: job.lead_id, ...elm });
  await page.getByRole('combobox', { name: 'Address' }).fill('7 New Estate Crescent, Barrie, ON');
  await page.keyboard.press('Escape');
  await choose(page, 'Apply');
  // Applying brings up a choice between the rival addresses. The user keeps their own, and only
  // Save settles it.
  await page.getByRole('radio', { name: /New Estate/ }).check();
  await choose(page, 'Save');
  const saved = async () =>
    (await marcus.get<{ data: { lead: Lead } }>(`/leads/fetch/${job.lead_id}`)).data.lead;
  // The coordinates must not stay behind: 44.343417 and -79.54 came with the colleague's Elm
  // Street and would put the new address in the wrong place.
  await expect
    .poll(saved)
    .toMatchObject({ lead_address: '7 New Estate Crescent', latitude: 0, longitude: 0 });

  // A context of its own shares no cookies or storage with the first page, so the crew member and
  // the estimator can be signed in side by side.
  const crew = await (await browser.newContext()).newPage();
  await signIn(crew, 'diego.ramos');
  await crew.goto(addressOf(job));
  await crew.locator('#jobAddress').click();
  // With no coordinates on the lead, the crew's navigation has to be given the address as text.
  expect(await destination(crew)).toBe('7 New Estate Crescent, Barrie, ON');
});

test("who corrects a client's address is asked about projects and visits that are still at the former one", async ({
  page,
  server,
}) => {
  await signIn(page, 'olivia.hart');
  const office = await new Office(server.port, 'olivia.hart').signIn();
  const placeOf = async (lead: number) =>
    (await office.get<{ data: { lead: Lead } }>(`/leads/fetch/${lead}`)).data.lead.lead_address;
  // A visit that belongs to the client but to no lead, at the client's own address. The variants
  // below copy it and override single fields, as the later key wins in a spread.
  const visit = {
    ...{ category: 1, assigned_id: 2, client_id: 10010, description: 'Look at the hedge' },
    ...{ start_date: today(), start_time: '11:00', end_time: '11:30' },
    ...{ address: '132 Birch Avenue', city: 'Fernhollow', state: 'ON', zip: 'L9F 2C1' },
  };
  const { task_id } = await office.ask<{ task_id: number }>('/tasks/create_task', visit);
  // The same place, but booked for lead 20067 and at another hour, so the two visits don't
  // overlap.
  const ofLead = { ...visit, lead_id: 20067, start_time: '13:00', end_time: '13:30' };
  const { task_id: second } = await office.ask<{ task_id: number }>('/tasks/create_task', ofLead);
  // nobody has ticked it off
  const past = { ...visit, start_date: addDays(today(), -300) };
  // Its id isn't kept, because this visit matters only by its absence from the question.
  await office.ask('/tasks/create_task', past);
  // the client hasn't chosen yet
  const offer = { service_id: 101, service_name: 'Pruning', optional: '1', service_status: 1 };
  const estimate = { client_id: 10010, lead_id: 20067, estimates_service: [offer] };
  // Lead 20067 now has an estimate with nothing but an undecided option, and must still count as
  // open work in the question.
  await office.ask('/estimates/save', estimate);
  const placeOfVisit = async () =>
    (await office.get<{ task: Task }>(`/tasks/fetch/${task_id}`)).task.task_address;
  const question = page.getByText('Still at the former address');
  // Corrects the client's address from a freshly loaded form, so the second call starts from the
  // address that the first one saved.
  const move = async (address: string) => {
    await page.goto('/estimator/client/create?client_id=10010');
    await page.getByRole('combobox', { name: 'Address' }).fill(address);
    await page.keyboard.press('Escape');
    await choose(page, 'Update');
  };
  await move('134 Birch Avenue, Fernhollow, ON');
  // work that is done stays where it was done
  await expect(question).toContainText(/20067-L[^,]*, [^,]*Appointment \d[^,]*, [^,]*132 Birch/);
  await expect(question).not.toContainText('20010-L');
  await answer(page, 'Yes');
  await expect(page).toHaveURL(/client\/profile\/10010/);
  // The open project has moved and 20010, which the question left out, has not.
  expect([await placeOf(20067), await placeOf(20010)]).toEqual([
    '134 Birch Avenue',
    '132 Birch Avenue',
  ]);
  expect(await placeOfVisit()).toBe('134 Birch Avenue');
  expect(await reminderOf(office, second)).toContain('134 Birch Avenue');

  // The second time the answer is No: the client moves on to Elm Street, while the project stays
  // at number 134 from the first round.
  await move('9 Elm Street, Fernhollow, ON');
  await expect(question).toBeVisible();
  await answer(page, 'No');
  await expect(page).toHaveURL(/client\/profile\/10010/);
  expect(await placeOf(20067)).toBe('134 Birch Avenue');
});

test("who corrects a client's address without network is asked later about what a colleague has made there since", async ({
  page,
  context,
  appUrl,
  server,
}) => {
  const office = await new Office(server.port, 'marcus.lind').signIn();
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/client/create?client_id=10010');
  // Waits until the form holds the server's address; that is the former one with which the
  // correction is later compared.
  await expect(page.getByRole('combobox', { name: 'Address' })).toHaveValue(/132 Birch Avenue/);
  await settled(page);
  await goOffline(context, appUrl);
  await page.getByLabel('Street').fill('134 Birch Avenue');
  await choose(page, 'Update');
  const question = page.getByText('Still at the former address');
  // Offline the question can name only the projects that the device already knows.
  await expect(question).toContainText('20067-L');
  await answer(page, 'Yes');
  await expect(page).toHaveURL(/client\/profile\/10010/);

  const second = { client_id: 10010, new_client_lead: 'Look at the hedge' };
  // The correction hasn't been sent, so for the server the client still lives at number 132, and
  // the colleague's new lead starts out there.
  const { lead_id } = await office.ask<{ lead_id: number }>('/leads/create_lead', second);
  await page.reload(); // the phone has ended the app meanwhile
  await goOnline(context);
  // The question must outlast the reload: it comes up again by itself and names a lead that the
  // device learns of only now.
  await expect(question).toContainText(`${lead_id}-L`);
  await page.reload(); // once more, before the answer
  await expect(question).toContainText(`${lead_id}-L`);
  // Project 20067 was answered for while offline and mustn't be asked about twice.
  await expect(question).not.toContainText('20067-L');
  await answer(page, 'Yes');
  const placeOf = async () =>
    (await office.get<{ data: { lead: Lead } }>(`/leads/fetch/${lead_id}`)).data.lead.lead_address;
  await expect.poll(placeOf).toBe('134 Birch Avenue');
});

test('a client whom the device knows only from the list moves with their projects once the network is back', async ({
  page,
  context,
  appUrl,
}) => {
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/client/list');
  // Typed without the accent, this must still find 'Álvarez'.
  await page.getByRole('searchbox').fill('alvarez');
  const row = page.getByRole('listitem').filter({ hasText: 'Rosa Álvarez' });
  await expect(row).toBeVisible();
  await settled(page);
  await goOffline(context, appUrl);
  // The client is opened only after the network is gone, so the device has nothing but the row of
  // the list to go by.
  await row.click();
  await page.locator('#clientTabProjects').click();
  // Proves that the projects are unknown here, so nothing can be asked about them when the address
  // is corrected.
  await expect(page.locator('.empty')).toContainText('cannot be loaded when you are offline');
  await page.locator('#clientTabInfo').click();
  await page.locator('#clientMenu').click();
  await choose(page, 'Edit');
  await page.getByLabel('Street').fill('134 Birch Avenue');
  await choose(page, 'Update');
  await expect(page).toHaveURL(/client\/profile\/10010/);

  // the phone is in a pocket when the network comes back
  const hide = (isHidden: boolean) =>
    page.evaluate((value) => {
      // `hidden` can't be assigned, but a property on the document itself covers the built-in one.
      // Without `configurable`, the second call could not change the value back and would throw.
      Object.defineProperty(document, 'hidden', { value, configurable: true });
      // Covering the property fires no event, so the app has to be told of the change by hand.
      document.dispatchEvent(new Event('visibilitychange'));
    }, isHidden);
  await hide(true);
  // Waiting starts before the network returns, since the correction may be sent at once.
  const sent = page.waitForResponse('**/clients/update/10010');
  await goOnline(context);
  await sent;
  // Everything is sent while the page counts as hidden. Only then is it shown again, and the
  // question has to be there although nobody was looking when the answer came.
  await settled(page);
  await hide(false);
  await expect(page.getByText('Still at the former address')).toContainText('20067-L');
});

test('whoever lets projects and visits move with the client can put the phone away on a line that hangs', async ({
  page,
  server,
}) => {
  const office = await new Office(server.port, 'olivia.hart').signIn();
  const second = { client_id: 10010, new_client_lead: 'Look at the hedge' };
  const { lead_id } = await office.ask<{ lead_id: number }>('/leads/create_lead', second);
  const visit = {
    ...{ category: 1, assigned_id: 2, client_id: 10010, description: 'Look at the hedge' },
    ...{ start_date: today(), start_time: '11:00', end_time: '11:30' },
  };
  // The visit is given no address, yet it is expected among those that move with the client.
  const { task_id } = await office.ask<{ task_id: number }>('/tasks/create_task', visit);
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/client/create?client_id=10010');
  await page.getByRole('combobox', { name: 'Address' }).fill('134 Birch Avenue, Fernhollow, ON');
  await page.keyboard.press('Escape');
  await choose(page, 'Update');
  await expect(page.getByText('Still at the former address')).toBeVisible();
  const hanging = new Set<unknown>();
  const changes = /\/leads\/update_(lead|task)$/;
  // The handler neither answers nor passes the request on, so it hangs and never reaches the
  // server. Each parsed body is a new object, so the set counts requests, even equal ones.
  await page.route(changes, (route) => void hanging.add(route.request().postDataJSON()));
  await answer(page, 'Yes');
  // one of the two leads has a visit as well
  await expect.poll(() => hanging.size).toBe(4);
  // The block is lifted before the reload, or the repeated changes would hang as well.
  await page.unroute(changes);
  // The reload drops the four hanging requests, so the addresses can change only if the device has
  // kept what was still to be sent and sends it again.
  await page.reload();
  const places = async () => {
    const { task } = await office.get<{ task: Task }>(`/tasks/fetch/${task_id}`);
    const leads = [20067, lead_id].map((id) =>
      office.get<{ data: { lead: Lead } }>(`/leads/fetch/${id}`),
    );
    const found = (await Promise.all(leads)).map(({ data }) => data.lead.lead_address);
    return [task.task_address, ...found];
  };
  // The order is the visit, 20067 and the new lead, and all three must have arrived.
  await expect.poll(places).toEqual(Array(3).fill('134 Birch Avenue'));
});

test("a job that the client has paid before the work moves with the client's corrected address, too", async ({
  page,
  company,
}) => {
  const books = await Books.open(company.port, 20029);
  await books.addInvoice();
  // `due` is keyed by invoice, and keys of an object are strings, hence `Number(invoice)` below.
  // Paying the whole amount leaves nothing due.
  const [[invoice, total]] = Object.entries((await books.read()).due);
  await books.pay(Number(invoice), total);
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/client/create?client_id=10029');
  await page.getByRole('combobox', { name: 'Address' }).fill('203 Cedar Ridge Drive, Barrie, ON');
  await page.keyboard.press('Escape');
  await choose(page, 'Update');
  // Being paid doesn't make the job done, so it must still be offered to move.
  await expect(page.getByText('Still at the former address')).toContainText('20029-L');
});

test("a project moves with its client, but not with the code of the former house's gate", async ({
  page,
  server,
}) => {
  const office = await new Office(server.port, 'marcus.lind').signIn();
  const code = 'Side gate, code 1952';
  // Client and project get the same gate code, so the one on the project can be recognised as
  // belonging to the former address.
  await office.ask('/clients/update/10010', { client_main_intersection: code });
  await office.ask('/leads/update_lead', { lead_id: 20067, lead_add_info: code });
  const second = { client_id: 10010, new_client_lead: 'Look at the hedge' };
  const { lead_id } = await office.ask<{ lead_id: number }>('/leads/create_lead', second);
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/client/create?client_id=10010');
  await page.getByRole('combobox', { name: 'Address' }).fill('61 Larkspur');
  await page.getByRole('option', { name: '61 Larkspur Crescent' }).click();
  await choose(page, 'Update');
  const question = page.getByText('Still at the former address');
  await expect(question).toContainText(`${lead_id}-L`);
  // The lead disappears after the question has named it and before the answer, so one of the moves
  // must fail.
  await office.ask('/leads/delete', { id: lead_id });
  await answer(page, 'Yes');
  await expectTold(page, 'There is no such lead');
  // The failure is told but doesn't hold the user back, and the move of 20067 goes through all the
  // same.
  await expect(page).toHaveURL(/client\/profile\/10010/);
  const { data } = await office.get<{ data: { lead: Lead } }>('/leads/fetch/20067');
  // The code opened the former gate, so it is emptied with the move instead of being carried
  // along.
  expect(data.lead).toMatchObject({ lead_address: '61 Larkspur Crescent', lead_add_info: '' });

  // only who corrects the address is asked
  await page.goto('/estimator/client/create?client_id=10010');
  await page.getByRole('textbox', { name: 'Name', exact: true }).fill('Rosa Álvarez-Gil');
  // A colleague moves the client while the form is open, so the address in the form differs from
  // the server's although the user has touched only the name.
  await office.ask('/clients/update/10010', { client_address: '9 Elm Street' });
  await choose(page, 'Update');
  await expect(page).toHaveURL(/client\/profile\/10010/);
  // Nothing may have been shown, neither a question nor a message.
  expect(await toldOn(page)).toEqual([]);
});

test("a corrected unit or gate code of the client's reaches the projects that have the former one", async ({
  page,
  server,
}) => {
  const office = await new Office(server.port, 'olivia.hart').signIn();
  const ofNeighbour = { client_id: 10010, new_client_lead: 'Look at the hedge' };
  const { lead_id } = await office.ask<{ lead_id: number }>('/leads/create_lead', ofNeighbour);
  // This address begins with the client's own but is another place. It must be left out each time,
  // so a mere match at the beginning isn't enough.
  await office.ask('/leads/update_lead', { lead_id, lead_address: '132 Birch Avenue, Unit 9' });
  await signIn(page, 'olivia.hart');
  const question = page.getByText('Still at the former address');
  const place = async (lead: number) =>
    (await office.get<{ data: { lead: Lead } }>(`/leads/fetch/${lead}`)).data.lead;
  // The rounds build on each other, as each saves what the next finds. The second adds a code
  // where there was none, and the third replaces 'Code 1952', by then also the project's, with
  // 'Code 7788'.
  for (const [field, text, former] of [
    ['Street', '132B Birch Avenue', '132 Birch Avenue'],
    ['Add. info', 'Code 1952', ''],
    ['Add. info', 'Code 7788', 'Code 1952'],
  ]) {
    await page.goto('/estimator/client/create?client_id=10010');
    // The add. info has a field of its own only in this layout.
    await choose(page, 'Address in separate fields');
    await page.getByLabel(field).fill(text);
    await choose(page, 'Update');
    await expect(question).toContainText(former);
    await expect(question).toContainText('20067-L');
    await expect(question).not.toContainText(`${lead_id}-L`);
    await answer(page, 'Yes');
    await expect(page).toHaveURL(/client\/profile\/10010/);
  }
  // Street and code come from different rounds, so a later round mustn't undo an earlier one.
  expect(await place(20067)).toMatchObject({
    lead_address: '132B Birch Avenue',
    lead_add_info: 'Code 7788',
  });
  expect((await place(lead_id)).lead_address).toBe('132 Birch Avenue, Unit 9');
});

test('who corrects the house number in a lead can correct the client too, and the visit that is booked for them', async ({
  page,
  server,
}) => {
  const office = await new Office(server.port, 'olivia.hart').signIn();
  const visit = {
    ...{ category: 1, assigned_id: 2, client_id: 10010, description: 'Look at the hedge' },
    ...{ start_date: today(), start_time: '11:00', end_time: '11:30' },
  };
  const { task_id } = await office.ask<{ task_id: number }>('/tasks/create_task', visit);
  const placeOfVisit = async () =>
    (await office.get<{ task: Task }>(`/tasks/fetch/${task_id}`)).task.task_address;
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/client/project/lead/20067');
  const move = async (address: string) => {
    await page.locator('#leadMenu').click();
    await correct(page, address);
  };
  await move('134 Birch Avenue, Fernhollow, ON');
  // The lead stood at the client's address, so the client is asked about first, by name and with
  // the former address.
  await expect(page.getByText("This is still the client's own address")).toContainText(
    /Rosa Álvarez.*132 Birch Avenue/,
  );
  await answer(page, 'Yes');
  // Only the Yes for the client leads to this second question, about what else is still booked at
  // their former address.
  await expect(page.getByText('Still at the former address')).toContainText('Appointment');
  await answer(page, 'Yes');
  await expect.poll(placeOfVisit).toBe('134 Birch Avenue');
  await page.goto('/estimator/client/profile/10010?tab=1');
  await expect(page.locator('#clientAddress')).toContainText('134 Birch Avenue');

  // the pencil beside a project's address is nearer than the lead's menu
  await page.locator('#clientTabProjects').click();
  await page.getByRole('button', { name: 'Edit: Address' }).first().click();
  const map = page.getByRole('dialog');
  await map.getByRole('combobox').fill('9 elm');
  // Anchored at the start, so that a suggestion such as '19 Elm Street' wouldn't match.
  await page.getByRole('option', { name: /^9 Elm Street/ }).click();
  await choose(page, 'Set location');
  // The former address is now number 134, so the question must go by the client as corrected in
  // the first half.
  await expect(page.getByText("This is still the client's own address")).toContainText(
    /Rosa Álvarez.*134 Birch Avenue/,
  );
  await answer(page, 'Yes');
  await expect(page.getByText('Still at the former address')).toContainText('Appointment');
  await answer(page, 'Yes');
  await expect.poll(placeOfVisit).toBe('9 Elm Street');
  await page.locator('#clientTabInfo').click();
  await expect(page.locator('#clientAddress')).toContainText('9 Elm Street');
});

test("who corrects a project's address is asked about the client's other project at the same site", async ({
  page,
  server,
}) => {
  const office = await new Office(server.port, 'olivia.hart').signIn();
  const leads: number[] = [];
  // Two leads at one site that isn't the client's address, differing only in the add. info. They
  // are made one after another, so the first in the list is the one with 'Rink door'.
  for (const info of ['Rink door', '']) {
    const lead = { client_id: 10010, new_client_lead: 'Look at the hedge' };
    const { lead_id } = await office.ask<{ lead_id: number }>('/leads/create_lead', lead);
    const site = { lead_address: '7 Arena Way', lead_add_info: info };
    await office.ask('/leads/update_lead', { lead_id, ...site });
    leads.push(lead_id);
  }
  const [corrected, other] = leads;
  await signIn(page, 'olivia.hart');
  await page.goto(`/estimator/client/project/lead/${corrected}`);
  await page.locator('#leadMenu').click();
  await correct(page, '70 Arena Way, Fernhollow, ON');
  const question = page.getByText('Still at the former address');
  // Names the other project followed directly by the former address, with no further item in
  // between.
  await expect(question).toContainText(new RegExp(`${other}-L[^,]*, [^,]*7 Arena Way`));
  await expect(question).not.toContainText(`${corrected}-L`);
  await answer(page, 'Yes');
  const place = async () =>
    (await office.get<{ data: { lead: Lead } }>(`/leads/fetch/${other}`)).data.lead;
  // The address moves over, but the 'Rink door' of the corrected lead isn't copied to the other
  // one.
  await expect.poll(place).toMatchObject({ lead_address: '70 Arena Way', lead_add_info: '' });
});

test("who corrects the town of a lead is asked about its estimate's local tax, and told once that is invoiced", async ({
  page,
  context,
  appUrl,
  company,
}) => {
  await company.changeSettings({ autocomplete_restriction: 'us', auto_tax: 1 });
  const office = await new Office(company.port, 'marcus.lind').signIn();
  const barre = { lead_address: '1 Main Street', lead_city: 'Barre', lead_state: 'VT' };
  await office.ask('/leads/update_lead', { lead_id: 20068, ...barre });
  // The estimate starts with the 6% that is later offered for Vermont, so at this point tax and
  // address agree.
  const { estimate_id } = await office.ask<{ estimate_id: number }>('/workorder/create_force', {
    ...{ client_id: 10036, lead_id: 20068 },
    estimates_service: [{ service_id: 101, service_price: 100 }],
    ...{ estimate_tax_name: 'Sales tax', estimate_tax_value: 6 },
  });
  const project = () => office.ask<{ estimate: Estimate }>('/project/details/20068');
  const tax = async () => (await project()).estimate.tax_value;

  await signIn(page, 'olivia.hart');
  // a colleague's correction is told in the editor
  await office.ask('/leads/update_lead', { lead_id: 20068, lead_state: 'NY' });
  await page.goto(
    `/estimator/estimate/create?type=estimate&client_id=10036&lead_id=20068&estimate_id=${estimate_id}`,
  );
  const told = 'At the present address: \u2066Sales tax';
  await expectTold(page, `${told} (4%)`);
  // Puts the lead back in Vermont, so the correction by the user starts from a tax that fits.
  await office.ask('/leads/update_lead', { lead_id: 20068, ...barre });

  await page.goto('/estimator/client/project/lead/20068');
  await page.locator('#leadMenu').click();
  await correct(page, '1 Main Street, Albany, NY');
  await expect(page.getByText('At the present address')).toContainText('Sales tax (4%)');
  // The question alone changes nothing; the estimate has 6% until the answer is Yes.
  expect(await tax()).toBe(6);
  await answer(page, 'Yes');
  await expect.poll(tax).toBe(4);

  // without network, the question waits until the correction is sent
  await settled(page);
  await goOffline(context, appUrl);
  await page.locator('#leadMenu').click();
  await choose(page, 'Edit');
  await page.getByLabel('State').fill('VT');
  await choose(page, 'Apply');
  // Offline, Apply closes the dialog without mentioning the tax, which comes up only after
  // `goOnline`.
  await expect(page.getByRole('dialog')).toHaveCount(0);
  await goOnline(context);
  await expect(page.getByText('At the present address')).toContainText('Sales tax (6%)');
  await answer(page, 'Yes');
  await expect.poll(tax).toBe(6);

  // From here on the estimate is invoiced, so the same kind of correction brings a message instead
  // of a question.
  await (await Books.open(company.port, 20068)).addInvoice();
  await page.locator('#leadMenu').click();
  await correct(page, '1 Main Street, Toledo, OH');
  await expectTold(page, `${told} (5.75%)`);
  // Read once rather than polled, as the value has to be what it was: 5.75% is told but not
  // applied.
  expect(await tax()).toBe(6);
});
