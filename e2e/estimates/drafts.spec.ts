/*
 * Checks how an estimate draft fares through reloads, lost network, sign-outs and edits made
 * elsewhere. The tests start signed in as olivia.hart on the editor of the ORCHARD lead and mostly
 * work through the page. A second tab shares the browser context and its storage, while a second
 * device is mostly an Office client that calls the draft endpoints directly. Held routes decide
 * which of two competing calls arrives first. Results are read from the page and, mostly by
 * polling onServer, from the server, because drafts are sent in the background. A change usually
 * has to be on the server before another device builds on it.
 */
import type { Page } from '@playwright/test';
import type { Estimate, Line } from '../../server/estimates/records.ts';
import type { Company } from '../company.ts';
import { changeConfiguration } from '../configuration.ts';
import { keptOnDevice } from '../device.ts';
import {
  answer,
  expect,
  expectTold,
  holdNext,
  offlineNote,
  saveUnpriced,
  settled,
  signIn,
  signOut,
  test,
} from '../fixtures.ts';
import { add, expectNames, goOffline, goOnline, photo } from '../media/strip.ts';
import { Office } from '../office.ts';

/** Two leads that have no estimate yet. */
const [ORCHARD, BIRCH] = [
  { client_id: 10036, lead_id: 20068 },
  { client_id: 10010, lead_id: 20067 },
];

/**
 * The address names a client and a lead but no estimate_id, so the editor opens the lead's draft
 * instead of a saved estimate.
 */
const editorOf = (lead: typeof ORCHARD) =>
  `/estimator/estimate/create?type=estimate&client_id=${lead.client_id}&lead_id=${lead.lead_id}`;
const notes = (page: Page) => page.getByLabel('Office notes');
/**
 * The ids of the line menus begin with the same prefix as the lines. Without the :not part they
 * would match too and upset the counts and orders that toHaveText checks with its arrays.
 */
const lines = (page: Page) => page.locator('[id^="estimateLine"]:not([id^="estimateLineMenu"])');

/** Adds a service from the favourites, and ends in its editor with the price typed. */
async function price(page: Page, name: string, amount: string): Promise<void> {
  // A role name matches as a substring by default, so without exact a button with a longer name
  // that contains this one could make the click ambiguous.
  await page.getByRole('button', { name, exact: true }).click();
  await page.locator('#servTotal').fill(amount);
}

/**
 * Takes a line out through its menu and confirms the question. The menu button is not inside the
 * element that lines() finds, so the search steps up to the parent first. The name has to match a
 * single line, or the click is ambiguous.
 */
async function remove(page: Page, name: string): Promise<void> {
  await lines(page)
    .filter({ hasText: name })
    .locator('xpath=..')
    .getByRole('button', { name: 'Menu' })
    .click();
  await page.getByRole('button', { name: 'Delete' }).click();
  await answer(page, 'Yes');
}

/** Reads the notes and lines of the server's draft. */
async function onServer(server: Company, lead = ORCHARD): Promise<unknown> {
  // Signs in anew for each read, from the test process and not from the page. That is why it also
  // works while the browser is offline, and why it shows what the server has and not what the
  // device remembers.
  const office = await new Office(server.port, 'olivia.hart').signIn();
  const { lead: found } = await office.ask<{ lead: { estimate?: Draft } }>(
    '/estimates/getDraftEstimate',
    lead,
  );
  // The defaults tell two cases apart: without a draft the result is [undefined], while a draft
  // with no notes and no lines gives ['']. Notes and one line give, for instance, ['Gate code
  // 4711', 'Crown cleaning 250'].
  const { estimate_office_notes, estimates_service = [] } = found.estimate ?? {};
  return [
    // empty notes aren't sent to a draft that the server has without any
    found.estimate && (estimate_office_notes ?? ''),
    ...estimates_service.map(
      ({ service_name, service_price }) => `${service_name} ${service_price}`,
    ),
  ];
}
/**
 * Covers just what the tests read of a draft. The notes are optional because a draft can exist
 * before they were ever sent.
 */
interface Draft {
  estimate_office_notes?: string;
  estimates_service: Line[];
}

test.beforeEach(async ({ page }) => {
  await signIn(page, 'olivia.hart');
  await page.goto(editorOf(ORCHARD));
  // The notes field is the sign that the editor is ready, so a test can type at once.
  await expect(notes(page)).toBeVisible();
});

test('what was done last outlasts the end of the app, with and without network', async ({
  page,
  context,
  appUrl,
  server,
}) => {
  // Ends the running page from whatever view is open, such as the editor of a line, and then opens
  // the draft again. The reload drops what was held only in memory.
  const restart = async () => {
    await page.reload();
    await page.goto(editorOf(ORCHARD));
    await expect(notes(page)).toBeVisible();
  };
  await notes(page).fill('Gate code 4711');
  // Nothing waits between typing and restart, so the note has to be kept on the device by then. A
  // note that still sat in a timer would be lost here.
  await restart();
  await expect(notes(page)).toHaveValue('Gate code 4711');
  await price(page, 'Crown cleaning', '250');
  await restart();
  // An array given to toHaveText also fixes the number and order of the lines, so a duplicate
  // after the restart would fail as well.
  await expect(lines(page)).toHaveText([/Crown cleaning.*250/]);
  await price(page, 'Brush hauling', '90');
  await page.goBack();
  await expect
    .poll(() => onServer(server))
    .toEqual(['Gate code 4711', 'Crown cleaning 250', 'Brush hauling 90']);

  await goOffline(context, appUrl);
  await expect(offlineNote(page)).toBeVisible();
  // Offline, the draft gets one change of each kind: a note replaced, a line removed that the
  // server already has, and a line added. The restart in between makes the later ones build on
  // what the device kept.
  await notes(page).fill('Gate code 0815');
  await remove(page, 'Crown cleaning');
  await restart();
  await price(page, 'Stump grinding', '70');
  await restart();
  await expect(notes(page)).toHaveValue('Gate code 0815');
  await expect(lines(page)).toHaveText([/Brush hauling.*90/, /Stump grinding.*70/]);

  await goOnline(context);
  // The server still held Crown cleaning when the network went. Its absence here shows that the
  // removal was sent too, and that joining both copies did not bring the line back.
  await expect
    .poll(() => onServer(server))
    .toEqual(['Gate code 0815', 'Brush hauling 90', 'Stump grinding 70']);
  // One more start, now with network, shows that the server's copy neither revives the removed
  // line nor doubles the new one.
  await restart();
  await expect(lines(page)).toHaveText([/Brush hauling.*90/, /Stump grinding.*70/]);
});

test('an estimate for a lead that was made without network goes on when the server has the lead', async ({
  page,
  context,
  appUrl,
  server,
}) => {
  // the client is chosen from the cache
  const hasClient = async () =>
    Object.keys(await keptOnDevice(page)).some((key) => key.includes('client_details'));
  // Has to hold before the network goes, since nothing can be fetched after that and the client
  // could not be picked.
  await expect.poll(hasClient).toBe(true);
  await page.goto('/estimator/lead/list');
  await expect(page.locator('#leadList .lead').first()).toBeVisible();
  await goOffline(context, appUrl);
  await expect(offlineNote(page)).toBeVisible();
  await page.locator('#usPlus').click();
  await page.locator('#usCreateLead').click();
  for (const [name, option] of [
    ['Client', 'Orchard Street Dental'],
    ['Referred by', 'Website'],
  ]) {
    await page.getByRole('combobox', { name, exact: true }).click();
    await page.keyboard.type(option!);
    await page.getByRole('option', { name: option }).first().click();
  }
  await page.locator('#formButton_createLeadCreate').click();
  // The lead that was just made is expected at the top of the list, so the first entry is taken
  // without knowing its id.
  await page.locator('#leadList .lead').first().getByRole('button', { name: 'Menu' }).click();
  await page.getByRole('button', { name: 'Estimate' }).click();
  await price(page, 'Crown cleaning', '250');
  await page.goBack();
  await expect(lines(page)).toHaveText([/Crown cleaning.*250/]);
  // Until the server has the lead, its id in the address is a number of 13 digits made on the
  // device.
  expect(page.url()).toMatch(/lead_id=\d{13}/);

  await goOnline(context);
  // The reload waits until nothing is left to send, as the lead gets its lasting id from the
  // server.
  await expect(page.locator('#usWaiting')).toBeHidden();
  await page.reload();
  await expect(lines(page)).toHaveText([/Crown cleaning.*250/]);
  // The \b is what tells the two ids apart: in a number of 13 digits the fifth is followed by
  // another digit, so there is no word boundary and the pattern fails.
  await expect(page).toHaveURL(/lead_id=\d{5}\b/);
  const { searchParams } = new URL(page.url());
  // The server chose the id, so the draft can be asked for only with what the address says now.
  const [client_id, lead_id] = ['client_id', 'lead_id'].map((id) => Number(searchParams.get(id)));
  await expect
    .poll(() => onServer(server, { client_id: client_id!, lead_id: lead_id! }))
    .toEqual(['', 'Crown cleaning 250']);
});

test('two tabs with the same draft keep the changes of both', async ({ page, context, server }) => {
  // A page of the same context shares storage and session with the first, which makes it a second
  // tab and not a second device.
  const other = await context.newPage();
  await other.goto(editorOf(ORCHARD));
  await price(page, 'Crown cleaning', '250');
  await page.goBack();
  // The other tab is not reloaded, so the line has to reach it while it is open. Its own changes
  // then start from a draft that has both the line and the notes.
  await expect(lines(other)).toHaveText([/Crown cleaning.*250/]);
  await notes(other).fill('Beware of the dog');
  await price(other, 'Brush hauling', '90');
  await other.goBack();
  await expect(lines(page)).toHaveText([/Crown cleaning.*250/, /Brush hauling.*90/]);
  await remove(page, 'Crown cleaning');
  await expect(lines(other)).toHaveText([/Brush hauling.*90/]);
  await expect.poll(() => onServer(server)).toEqual(['Beware of the dog', 'Brush hauling 90']);
});

test('a late call of one tab does not undo the price that another has given since', async ({
  page,
  context,
  server,
}) => {
  const other = await context.newPage();
  await other.goto(editorOf(ORCHARD));
  await expect(notes(other)).toBeVisible();
  const call = '**/estimates/setEstimateDraftService';
  // The executor of a promise runs at once, so arrive is the real resolver before it is used. The
  // empty function merely gives the variable a value and a type.
  let arrive = () => undefined as void;
  const late = new Promise<void>((resolve) => (arrive = resolve));
  // The route is set on the context because either tab may be the one that sends. With times: 1
  // just the first call is held, so the later price of 90 can pass.
  await context.route(call, (route) => late.then(() => route.continue()), { times: 1 });
  // The wait starts before the price is typed, or the request could be missed. slice(2) drops the
  // two stars of the pattern and leaves the end of the address.
  const asked = context.waitForEvent('request', (it) => it.url().endsWith(call.slice(2)));
  await price(page, 'Brush hauling', '170');
  await expect(lines(other)).toHaveText([/Brush hauling.*170/]);

  // the other tab may have sent the line first, as it has it too
  const sender = (await asked).frame().page();
  const answered = sender.waitForResponse(call);
  // The newer price has to come from the tab whose call is not held. If the first tab sent it, the
  // other one opens the line; otherwise the first tab is still in the line's editor.
  if (sender === page) await lines(other).click();
  const editor = sender === page ? other : page;
  await editor.locator('#servTotal').fill('90');
  // the editor waits for its turn to send
  const waiting = () =>
    editor.evaluate(async () => {
      const { pending = [] } = await navigator.locks.query();
      return pending.map(({ name }) => name);
    });
  // Seeing the lock among the pending ones proves that the price of 90 stands in line behind the
  // held call with 170. Releasing that call sooner could let the test pass without the two ever
  // overlapping.
  await expect.poll(waiting).toContain('quorvin_estimate_drafts');
  arrive();
  await answered;
  await expect.poll(() => onServer(server)).toEqual(['', 'Brush hauling 90']);
});

test('notes that are typed at a desk stay when a phone on a slow line opens the draft meanwhile', async ({
  page,
  server,
}) => {
  await expect.poll(() => onServer(server)).toEqual(['']);
  // Calls that are still under way from opening the page must end here, or they would be caught by
  // the route below or counted as one of the two reads.
  await settled(page);
  const desk = await new Office(server.port, 'olivia.hart').signIn();
  const isTyped = Promise.withResolvers<void>();
  const sending = '**/estimates/setEstimateDraftField';
  await page.route(sending, (route) => isTyped.promise.then(() => route.continue()));
  // the phone reads the draft to show it, and again before it sends anything
  const looked = () => page.waitForResponse('**/estimates/getDraftEstimate');
  // The second wait starts when the first has its response. Two waits started together would both
  // be met by the same response.
  const hasLooked = looked().then(looked);
  await page.reload();
  await hasLooked;

  const typed = { estimate_office_notes: 'Gate code 4711' };
  // The desk writes after both reads of the phone, so whatever the phone is about to send was
  // worked out from a draft without notes.
  await desk.ask('/estimates/setEstimateDraftField', { ...ORCHARD, ...typed });
  isTyped.resolve();
  await settled(page);
  // Read once after the page has settled, and not polled: the notes were right before the held
  // calls went out, so a poll could pass before a late call had overwritten them.
  expect(await onServer(server)).toEqual(['Gate code 4711']);
});

test('a photo stays in a draft when the list of another device arrives late without it; a deleted one leaves', async ({
  page,
  browser,
  baseURL,
  storageState,
  server,
}) => {
  const phone = await new Office(server.port, 'olivia.hart').signIn();
  interface Files {
    pre_uploaded_client_files?: { id?: number; name: string }[];
  }
  const onPhone = async () => {
    const path = '/estimates/getDraftEstimate';
    const { lead } = await phone.ask<{ lead: { estimate: Files } }>(path, ORCHARD);
    return lead.estimate.pre_uploaded_client_files ?? [];
  };
  const strip = page.locator('estimate-files');
  for (const name of ['yard.jpg', 'oak.jpg', 'elm.jpg']) await add(strip, await photo(page, name));
  // An entry counts as uploaded when it has an id, which the deletions below need for their
  // address.
  const uploaded = async () => (await onPhone()).filter(({ id }) => id);
  await expect.poll(uploaded).toHaveLength(3);
  await settled(page);

  const [yard, , elm] = await onPhone();
  await phone.ask(`/files/${elm!.id}/delete`, {});
  // This list lacks two photos for different reasons: elm was deleted, while oak is merely unknown
  // to the device that sends it. Afterwards oak has to be there and elm must not.
  const late = { pre_uploaded_client_files: [yard] };
  await phone.ask('/estimates/setEstimateDraftField', { ...ORCHARD, ...late });
  await page.reload();
  await expect.poll(onPhone).toMatchObject([{ name: 'yard.jpg' }, { name: 'oak.jpg' }]);
  await expectNames(strip, [/yard/, /oak/]);

  // a photo that is added on a tablet, where the draft is open, doesn't bring back what another device has deleted since
  const tablet = await (await browser.newContext({ baseURL, storageState })).newPage();
  await signIn(tablet, 'olivia.hart');
  await tablet.goto(editorOf(ORCHARD));
  const ofTablet = tablet.locator('estimate-files');
  await expectNames(ofTablet, [/yard/, /oak/]);
  const [left, oak] = await onPhone();
  await phone.ask(`/files/${oak!.id}/delete`, {});
  // The tablet still shows oak when this shorter list is saved. Its next change, the added ash,
  // therefore starts from a list that is out of date, and the outcome has to be yard and ash.
  const rest = { pre_uploaded_client_files: [left] };
  await phone.ask('/estimates/setEstimateDraftField', { ...ORCHARD, ...rest });
  await add(ofTablet, await photo(tablet, 'ash.jpg'));
  await expect.poll(onPhone).toMatchObject([{ name: 'yard.jpg' }, { name: 'ash.jpg' }]);
  await expectNames(ofTablet, [/yard/, /ash/]);
});

test('a line keeps the price of another device when its text is changed here; two prices are a question', async ({
  page,
  server,
}) => {
  await price(page, 'Stump grinding', '100');
  await expect.poll(() => onServer(server)).toEqual(['', 'Stump grinding 100']);
  const desk = await new Office(server.port, 'olivia.hart').signIn();
  const onDesk = async () => {
    const answer = await desk.ask<{ lead: { estimate: Draft } }>(
      '/estimates/getDraftEstimate',
      ORCHARD,
    );
    return answer.lead.estimate.estimates_service[0]!;
  };
  // Reads the line afresh and replaces just the price, so that the desk does not put back an older
  // text along with it.
  const priceAtDesk = async (service_price: number) => {
    const estimates_service = { ...(await onDesk()), service_price };
    await desk.ask('/estimates/setEstimateDraftService', { ...ORCHARD, estimates_service });
  };
  await priceAtDesk(180);
  // The page last sent a price of 100 while the server has 180. As just the text is changed here,
  // the line has to end with the new text and 180, and the open editor has to show that price.
  await page.locator('#servDescription').fill('Two stumps at the fence');
  await expect
    .poll(onDesk)
    .toMatchObject({ service_price: 180, service_description: 'Two stumps at the fence' });
  await expect(page.locator('#servTotal')).toHaveValue('$ 180.00');

  let isPriced = () => undefined as void;
  const priced = new Promise<void>((resolve) => (isPriced = resolve));
  // Keeps the page from learning of the desk's 190 until both prices are given. From a common 180,
  // one side goes to 150 and the other to 190, so neither can be taken without asking. Once
  // released, the route lets later reads through at once.
  await page.route('**/estimates/getDraftEstimate', (route) => priced.then(() => route.continue()));
  await page.locator('#servTotal').fill('150');
  await priceAtDesk(190);
  isPriced();
  await page.goBack();
  await page.locator('#estimateSubmit').click();
  await expect(page.getByText('Saved meanwhile')).toBeVisible();
  // While the question is open, the server keeps the desk's price; 150 gets there with the user's
  // choice.
  expect((await onDesk()).service_price).toBe(190);
  await page.getByText('$ 150.00').last().click();
  await page.getByRole('dialog').getByRole('button', { name: 'Save' }).click();
  await expect(page.locator('estimate-navigate strong')).toContainText('is created');
  // The lead tells the id of the estimate that was just created, and the second call fetches it
  // with its lines.
  const { data } = await desk.get<{ data: { lead: { estimate: Estimate } } }>(
    `/leads/fetch/${ORCHARD.lead_id}`,
  );
  const { data: saved } = await desk.get<{ data: Estimate }>(
    `/estimates/fetch/${data.lead.estimate.estimate_id}`,
  );
  expect(saved.estimates_service).toMatchObject([
    { service_price: 150, service_description: 'Two stumps at the fence' },
  ]);
});

test('a price that a late call of another device has undone is told', async ({ page, server }) => {
  await price(page, 'Stump grinding', '100');
  await expect.poll(() => onServer(server)).toEqual(['', 'Stump grinding 100']);
  const phone = await new Office(server.port, 'olivia.hart').signIn();
  // The phone takes its copy while the price is 100, and holds on to it while the page goes to
  // 120.
  const { lead } = await phone.ask<{ lead: { estimate: Draft } }>(
    '/estimates/getDraftEstimate',
    ORCHARD,
  );
  await page.locator('#servTotal').fill('120');
  await expect.poll(() => onServer(server)).toEqual(['', 'Stump grinding 120']);
  await page.goBack();
  await settled(page);
  const [line] = lead.estimate.estimates_service;
  // The whole line is sent, so the new text carries the old price of 100 along and undoes the 120
  // that the page had already seen accepted.
  const estimates_service = { ...line, service_description: 'Two stumps at the fence' };
  await phone.ask('/estimates/setEstimateDraftService', { ...ORCHARD, estimates_service });
  await page.reload();
  await expect(page.getByText(/Stump grinding\W+Another device has put back/)).toBeVisible();
  // The page shows the price that now counts, 100, together with the notice, and does not quietly
  // set 120 again.
  await expect(lines(page)).toHaveText([/Stump grinding.*100/]);
});

test('a price that is typed at a desk stays while a phone sends its lines one after the other', async ({
  page,
  context,
  appUrl,
  server,
}) => {
  const names = ['Stump grinding', 'Brush hauling'];
  for (const name of names) {
    await price(page, name, '100');
    await page.goBack();
  }
  await expect.poll(() => onServer(server)).toEqual(['', ...names.map((name) => `${name} 100`)]);
  await goOffline(context, appUrl);
  await expect(offlineNote(page)).toBeVisible();
  // Both lines are changed offline, so two calls are due when the network returns, and there is a
  // moment between them.
  for (const name of names) {
    await lines(page).filter({ hasText: name }).click();
    await page.locator('#servDescription').fill('At the fence');
    await page.goBack();
  }
  // Set before the network returns, or the first call could slip past.
  const first = holdNext(page, '**/estimates/setEstimateDraftService');
  await goOnline(context);
  const sending = await first;
  const desk = await new Office(server.port, 'olivia.hart').signIn();
  const onDesk = async () =>
    (await desk.ask<{ lead: { estimate: Draft } }>('/estimates/getDraftEstimate', ORCHARD)).lead
      .estimate.estimates_service;
  // Index 1 is Brush hauling, whose text has yet to be sent. The desk prices it at 180 while the
  // call for the first line hangs.
  const estimates_service = { ...(await onDesk())[1], service_price: 180 };
  await desk.ask('/estimates/setEstimateDraftService', { ...ORCHARD, estimates_service });
  await sending.continue();
  const service_description = 'At the fence';
  // The second line needs both the desk's 180 and the text from here. Had it been sent with the
  // 100 that the page knew when it went offline, the desk's price would be gone.
  await expect.poll(onDesk).toMatchObject([
    { service_price: 100, service_description },
    { service_price: 180, service_description },
  ]);
});

test('two devices remove a line each while one is on a slow line: the others stay', async ({
  page,
  server,
}) => {
  const desk = await new Office(server.port, 'olivia.hart').signIn();
  const expectSent = (...names: string[]) =>
    expect.poll(() => onServer(server)).toEqual(['', ...names.map((name) => `${name} 100`)]);
  const addLine = async (name: string) => {
    await price(page, name, '100');
    await page.goBack();
  };
  /** Removes a line while the desk removes the first one. */
  const removeWithFirst = async (name: string, ...others: string[]) => {
    const removing = '/estimates/deleteEstimateDraftItem';
    const late = holdNext(page, `**${removing}`);
    await remove(page, name);
    const call = await late;
    // The desk removes by position, which shifts the rest. With Crown cleaning, Brush hauling,
    // Stump grinding and Tree removal, the page removes the second one; once the first is gone,
    // position 1 is Stump grinding, and a call that went by position alone would take that
    // instead.
    await desk.ask(removing, { ...ORCHARD, criteria: { serviceIndex: 0 } });
    await call.continue();
    await expectSent(...others);
    await expect(lines(page)).toHaveText(others.map((other) => new RegExp(other)));
  };

  const names = ['Crown cleaning', 'Brush hauling', 'Stump grinding', 'Tree removal'];
  for (const name of names) await addLine(name);
  await expectSent(...names);
  await removeWithFirst('Brush hauling', 'Stump grinding', 'Tree removal');

  await addLine('Crown cleaning');
  // Three lines are enough for the two cases that follow: the first round leaves Tree removal and
  // Crown cleaning, the second leaves none.
  await expectSent('Stump grinding', 'Tree removal', 'Crown cleaning');
  // both remove the same one
  await removeWithFirst('Stump grinding', 'Tree removal', 'Crown cleaning');
  // there is no line any more at the place of the last one
  await removeWithFirst('Crown cleaning');
});

test('what the draft has got on another device is shown before the save, and saved', async ({
  page,
  server,
}) => {
  for (const [name, amount] of [
    ['Stump grinding', '100'],
    ['Brush hauling', '200'],
  ]) {
    await price(page, name!, amount!);
    await page.goBack();
  }
  await expect
    .poll(() => onServer(server))
    .toEqual(['', 'Stump grinding 100', 'Brush hauling 200']);
  const desk = await new Office(server.port, 'olivia.hart').signIn();
  const { lead } = await desk.ask<{ lead: { estimate: Draft } }>(
    '/estimates/getDraftEstimate',
    ORCHARD,
  );
  // the app also looks when the network was gone for a moment, and would then show the news before the save
  const isSaving = Promise.withResolvers<void>();
  const drafts = '**/estimates/getDraftEstimate';
  await page.route(drafts, (route) => isSaving.promise.then(() => route.continue()));
  const estimates_service = { ...lead.estimate.estimates_service[0], service_price: 180 };
  await desk.ask('/estimates/setEstimateDraftService', { ...ORCHARD, estimates_service });
  const discount = { discount_amount: 30, discount_percents: 0, discount_comment: 'Neighbour' };
  const fields = { estimate_office_notes: 'Wants a call before', discount };
  await desk.ask('/estimates/setEstimateDraftField', { ...ORCHARD, ...fields });

  const save = page.locator('#estimateSubmit');
  // The clock is replaced before the click, so that timers started by the save obey runFor and ten
  // seconds pass at once.
  await page.clock.install();
  await save.click();
  isSaving.resolve();
  // The s flag lets the dot match line breaks, as the client's name and the notice may stand on
  // separate lines.
  const news = page.getByText(/Orchard Street Dental.*changed elsewhere/s);
  await expect(news).toBeVisible();
  // the client is talking meanwhile
  await page.clock.runFor(10_000);
  await expect(news).toBeVisible();
  await expect(lines(page)).toHaveText([/Stump grinding.*180/, /Brush hauling.*200/]);
  await expect(notes(page)).toHaveValue('Wants a call before');
  // The first click brought the news and saved nothing; this one saves what the user has now seen.
  await save.click();
  await expect(page.locator('estimate-navigate strong')).toContainText('is created');
  const { data } = await desk.get<{ data: { lead: { estimate: Estimate } } }>(
    `/leads/fetch/${ORCHARD.lead_id}`,
  );
  const saved = await desk.get<{ data: Estimate }>(
    `/estimates/fetch/${data.lead.estimate.estimate_id}`,
  );
  expect(saved.data).toMatchObject({
    ...{ estimate_office_notes: 'Wants a call before', discount },
    estimates_service: [{ service_price: 180 }, { service_price: 200 }],
  });
});

test('what was saved without network and is corrected after a desk has gone on with the draft stays corrected', async ({
  page,
  context,
  appUrl,
  server,
}) => {
  await price(page, 'Tree removal', '900');
  await page.goBack();
  await expect.poll(() => onServer(server)).toEqual(['', 'Tree removal 900']);
  await settled(page);
  await goOffline(context, appUrl);
  await page.locator('#estimateSubmit').click();
  // The estimate counts as created for the user although the server has yet to hear of it.
  await expect(page.locator('estimate-navigate strong')).toContainText('is created');
  const desk = await new Office(server.port, 'olivia.hart').signIn();
  const { lead } = await desk.ask<{ lead: { estimate: Draft } }>(
    '/estimates/getDraftEstimate',
    ORCHARD,
  );
  for (const line of [
    { tempId: 1, service_name: 'Stump grinding', service_price: 300 },
    { tempId: 2, service_name: 'Crown cleaning', service_price: 500 },
  ]) {
    // The desk's lines are copies of Tree removal with their own tempId, name and price. The
    // tempId makes them join the draft instead of replacing the line, hence the count of three
    // below.
    const estimates_service = { ...lead.estimate.estimates_service[0], ...line };
    await desk.ask('/estimates/setEstimateDraftService', { ...ORCHARD, estimates_service });
  }
  await goOnline(context);

  // The save that waited is not carried out, since the draft has gained two lines meanwhile. It is
  // left to the user to open it and decide.
  await page.locator('#usWaiting', { hasText: 'Not saved' }).click();
  await page.getByRole('dialog').getByRole('button', { name: 'Edit' }).click();
  await expect(lines(page)).toHaveCount(3);
  await remove(page, 'Crown cleaning');
  await lines(page).filter({ hasText: 'Stump grinding' }).click();
  await page.locator('#servTotal').fill('200');
  await page.goBack();
  // The line's editor has to be gone before the reload, so that the draft is what opens again.
  await expect(page.locator('#servTotal')).toBeHidden();
  await page.reload();
  await expect(lines(page)).toHaveText([/Stump grinding.*200/, /Tree removal.*900/]);
  await page.locator('#estimateSubmit').click();
  await expect(page.locator('estimate-navigate strong')).toContainText('is updated');
  const { data } = await desk.get<{ data: { lead: { estimate: Estimate } } }>(
    `/leads/fetch/${ORCHARD.lead_id}`,
  );
  const saved = await desk.get<{ data: Estimate }>(
    `/estimates/fetch/${data.lead.estimate.estimate_id}`,
  );
  const prices = saved.data.estimates_service.map(
    ({ service_name, service_price }) => `${service_name} ${service_price}`,
  );
  // Sorted because the order is not at issue here, just that the removed line stays away and the
  // corrected price of 200 holds.
  expect(prices.sort()).toEqual(['Stump grinding 200', 'Tree removal 900']);
});

test('a draft waits for its user through a sign-out, and nobody else sees it', async ({
  page,
  server,
}) => {
  // With these calls failing, the note exists on the device alone when Olivia signs out.
  await page.route('**/estimates/setEstimateDraft*', (route) => route.abort());
  await notes(page).fill('Only for Olivia');
  await page.goto('/estimator/lead/list');
  await signOut(page);
  // From here on calls get through again, so the note could be sent or shown while Marcus is
  // signed in. His empty field shows that it isn't taken for his.
  await page.unrouteAll();
  await signIn(page, 'marcus.lind');
  await page.goto(editorOf(ORCHARD));
  await expect(notes(page)).toHaveValue('');
  await page.goto('/estimator/lead/list');
  await signOut(page);
  await signIn(page, 'olivia.hart');
  await page.goto(editorOf(ORCHARD));
  await expect(notes(page)).toHaveValue('Only for Olivia');
  await expect.poll(() => onServer(server)).toEqual(['Only for Olivia']);
});

test('nobody waits for a late draft, and it never reaches the estimate that was opened after it', async ({
  page,
  server,
}) => {
  await notes(page).fill('Orchard');
  await expect.poll(() => onServer(server)).toEqual(['Orchard']);
  await page.goto('/estimator/lead/list');

  // Inside this test the name hides the imported answer helper; here it releases the held read.
  let answer = () => undefined as void;
  const late = new Promise<void>((resolve) => (answer = resolve));
  await page.route('**/estimates/getDraftEstimate', async (route) => {
    // Holds just the read for ORCHARD, so that the draft of BIRCH loads as usual and the late
    // answer comes in while that one is open.
    if (route.request().postDataJSON().lead_id === ORCHARD.lead_id) await late;
    await route.continue();
  });
  // Changes the address within the running app. A page.goto would load the page anew and end the
  // call whose late answer is the point of the test.
  const open = (lead: typeof ORCHARD) =>
    page.evaluate((url) => {
      history.pushState({}, '', url);
      dispatchEvent(new PopStateEvent('popstate', { state: {} }));
    }, editorOf(lead));
  await open(ORCHARD);
  // The server's answer is still held, so this text comes from what the device has kept.
  await expect(notes(page)).toHaveValue('Orchard');
  await notes(page).fill('Orchard gate');
  await open(BIRCH);
  await expect(notes(page)).toHaveValue('');
  await notes(page).fill('Birch');
  answer();
  await expect.poll(() => onServer(server, BIRCH)).toEqual(['Birch']);
  await expect(notes(page)).toHaveValue('Birch');
  // Both drafts arrive with their own text: the change made to ORCHARD before leaving is not lost,
  // nor does it end up in BIRCH.
  await expect.poll(() => onServer(server)).toEqual(['Orchard gate']);
});

test('a listed lead is priced without network, though its client was never looked at', async ({
  page,
  context,
  appUrl,
}) => {
  await page.goto('/estimator/lead/list');
  await expect(page.locator('#leadListItemMenu20072-L')).toBeVisible();
  // What the list fetches in the background has to be on the device before the network goes, as
  // the client's details are needed offline.
  await settled(page);
  await goOffline(context, appUrl);
  await page.locator('#leadListItemMenu20072-L').click();
  await page.getByRole('button', { name: 'Add estimate' }).click();
  await expect(page.locator('client-info')).toContainText('Margaret Whitlock');
  await page.getByRole('button', { name: 'Storm set' }).first().click();
  await saveUnpriced(page);
  await expect(page.locator('estimate-navigate strong')).toContainText('Margaret Whitlock');
});

test("an open draft has the local tax of the lead's corrected address, and the usual tax where there is none", async ({
  page,
  context,
  company,
}) => {
  // The page was opened before this change, so the reload below is needed for it to take effect
  // there.
  await changeConfiguration(context, company, { autocomplete_restriction: 'us', auto_tax: 1 });
  const office = await new Office(company.port, 'marcus.lind').signIn();
  const correct = (lead_state: string) =>
    office.ask('/leads/update_lead', { lead_id: ORCHARD.lead_id, lead_state });
  await correct('VT');
  await page.reload();
  await settled(page);
  await price(page, 'Stump grinding', '100');
  await page.goBack();
  const tax = page.locator('#estimateTaxModal');
  await tax.click();
  await page.getByLabel('Use your local tax').check();
  await page.getByRole('button', { name: 'Apply' }).click();
  await expect(tax).toHaveText('Tax (6%)');

  const save = page.locator('#estimateSubmit');
  // The save is clicked in each round but ends in a notice, because the address has changed the
  // tax. OR has no local tax here and falls back to HST at 13%; returning to VT shows that the
  // choice of local tax has outlasted that.
  for (const [state, name, percent] of [
    ['NY', 'Sales tax', 4],
    ['OR', 'HST', 13],
    ['VT', 'Sales tax', 6],
  ] as const) {
    await correct(state);
    await save.click();
    // The two escapes are Unicode isolates that set the inserted text apart from the direction of
    // the sentence around it. They are part of the message and have to be matched.
    await expectTold(page, `Tax: \u2066${name} (${percent}%)\u2069`);
    await expect(tax).toHaveText(`Tax (${percent}%)`);
  }
  // No correction precedes this click, so there is nothing to tell and the estimate is saved.
  await save.click();
  await expect(page.locator('estimate-navigate strong')).toContainText('is created');
});
