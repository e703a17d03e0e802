/*
 * Tests that answers to forms made by companies survive a restart of the app, a time without
 * network and a refusal by the server. Small helpers build the form definitions, and FORMS pairs
 * each of these with the steps before and after a reload and with the answers the server should
 * get. The first test runs all of FORMS offline and compares what is sent afterwards. The second
 * changes a form while its answers wait, then corrects them in the app. In both, a form is opened
 * once with network, so that the device has it later.
 */
import type { Page } from '@playwright/test';
import type { FormComponent } from '../../server/fieldwork/records.ts';
import { keysWith } from '../device.ts';
import { expect, offlineNote, signIn, test } from '../fixtures.ts';
import { goOffline, goOnline, photo } from '../media/strip.ts';

/**
 * The label equals the key, so tests can find a field by either. What is given in `more` comes
 * last and wins, as when a panel sets input to false.
 */
const field = (type: string, key: string, more: object = {}): FormComponent => ({
  ...{ type, key, label: key, input: true },
  ...more,
});
const required = { validate: { required: true } };
const choices = (...values: string[]) => ({
  values: values.map((value) => ({ label: value, value })),
});
/**
 * The data type turns the chosen option into a number, so the answer is 4 and not "4", and can be
 * multiplied.
 */
const grade = (key: string) =>
  field('select', key, { dataType: 'number', data: choices('1', '3', '4'), ...required });
/**
 * Disabled for the user: its value comes from the script, which the form runs anew when answers
 * change.
 */
const calculated = (key: string, script: string) =>
  field('number', key, { disabled: true, calculateValue: `value = ${script};` });

/** The control of a field, by the path of its answer, such as "items.0.state". */
const at = (page: Page, path: string) =>
  page.locator(`[name="data${path.replaceAll(/[^.]+/g, '[$&]').replaceAll('.', '')}"]`);
/**
 * The rows share the same labels, so the row is found first, by the item field it contains.
 */
const mark = (page: Page, row: number, value: string) =>
  page
    .getByRole('row')
    .filter({ has: at(page, `items.${row}.item`) })
    .getByLabel(value)
    .check();
const send = (page: Page) => page.getByRole('button', { name: 'Send', exact: true });

/** Forms as companies build them. The app ends between `begin` and `end`. */
const FORMS: {
  title: string;
  components: FormComponent[];
  begin: (page: Page) => Promise<unknown>;
  end: (page: Page) => Promise<unknown>;
  /**
   * Compared as a subset: a field that isn't named here may be sent or not.
   */
  answers: object;
}[] = [
  {
    title: 'Job hazard analysis',
    components: [
      field('editgrid', 'hazards', {
        components: [
          field('textfield', 'hazard', required),
          field('number', 'people', { defaultValue: 2 }),
          ...['likelihood', 'severity'].map(grade),
          calculated('risk', 'row.likelihood * row.severity || 0'),
          field('textfield', 'measures', {
            customConditional: 'show = row.risk > 9;',
            ...required,
          }),
        ],
      }),
      calculated('highest', "_.max(_.map(data.hazards, 'risk')) || 0"),
    ],
    async begin(page) {
      await page.getByRole('button', { name: 'Add another' }).click();
      await at(page, 'hazards.0.hazard').fill('Dead branch');
      // The field starts with 2. Emptying it is an answer too, and the restart must not bring the
      // 2 back.
      await at(page, 'hazards.0.people').fill('');
      await at(page, 'hazards.0.likelihood').selectOption('4');
      await at(page, 'hazards.0.severity').selectOption('3');
      // 4 * 3 makes 12, which is above 9, so the field for measures appears. The reload then meets
      // a row with a calculated value and a required field that is still empty.
      await expect(at(page, 'hazards.0.risk')).toHaveValue('12');
    },
    // the row is still open
    async end(page) {
      await expect(at(page, 'hazards.0.hazard')).toHaveValue('Dead branch');
      await expect(at(page, 'hazards.0.people')).toHaveValue('');
      await at(page, 'hazards.0.measures').fill('Rope it down');
      await page.getByRole('button', { name: 'Save' }).click();
      // The highest risk is taken over all rows; with one row it is that row's 12.
      await expect(at(page, 'highest')).toHaveValue('12');
    },
    answers: {
      hazards: [
        { hazard: 'Dead branch', likelihood: 4, severity: 3, risk: 12, measures: 'Rope it down' },
      ],
      highest: 12,
    },
  },
  {
    title: 'Truck inspection',
    components: [
      field('datagrid', 'items', {
        defaultValue: [{ item: 'Brakes' }, { item: 'Lights' }],
        components: [
          field('textfield', 'item'),
          field('radio', 'state', { ...choices('OK', 'Defect'), ...required }),
          field('textfield', 'wrong', {
            customConditional: "show = row.state === 'Defect';",
            ...required,
          }),
          field('file', 'photos', { storage: 'base64', image: true, multiple: true }),
        ],
      }),
      calculated('defects', "_.filter(data.items, { state: 'Defect' }).length"),
      field('textfield', 'trailer', { defaultValue: 'T1' }),
      field('number', 'axles', { defaultValue: 2 }),
      field('currency', 'toll', { defaultValue: 5 }),
      field('panel', 'repair', {
        ...{ input: false, customConditional: 'show = data.defects > 0;' },
        components: [field('number', 'hours', { defaultValue: 1 })],
      }),
      field('panel', 'order', {
        ...{ input: false, hidden: true },
        logic: [
          {
            trigger: { type: 'javascript', javascript: 'result = data.defects > 0;' },
            actions: [
              { type: 'property', property: { value: 'hidden', type: 'boolean' }, state: false },
            ],
          },
        ],
        components: [field('number', 'spares', { defaultValue: 1 })],
      }),
    ],
    async begin(page) {
      // All three have default values, which must not return after the restart.
      for (const given of ['trailer', 'axles', 'toll']) await at(page, given).fill('');
      // One defect makes both hidden panels appear, one by its condition and one by its logic. The
      // fields cleared two steps later don't show before that.
      await mark(page, 1, 'Defect');
      await at(page, 'items.1.wrong').fill('Left lamp');
      for (const shown of ['hours', 'spares']) await at(page, shown).fill('');
      // The wait starts before the click that opens the chooser, so the event can't be missed.
      const chooser = page.waitForEvent('filechooser');
      await page.getByText('browse').last().click();
      const lamp = await photo(page, 'lamp.jpg');
      // Zeros after the end of a JPEG make the file larger and leave the picture as it is.
      const sized = (size: number) => Buffer.concat([lamp.buffer, Buffer.alloc(size)]);
      // more than a browser has for the queue, as only a JPEG is scaled down
      const large = { ...lamp, mimeType: 'image/png', buffer: sized(6_000_000) };
      // Both files have the same name. The answers expect the second one as "lamp 2.jpg", so that
      // the two stay apart.
      await (await chooser).setFiles([large, { ...lamp, buffer: sized(2_000_000) }]);
      // The reload follows right after this, so the photos have to be stored by now.
      await expect.poll(() => keysWith(page, 'lamp.jpg')).not.toEqual([]);
    },
    async end(page) {
      await expect(page.getByAltText(/lamp/)).toHaveCount(2);
      // Soft checks go on after a failure, so one run names every field whose default came back.
      for (const given of ['trailer', 'axles', 'toll', 'hours', 'spares'])
        await expect.soft(at(page, given)).toHaveValue('');
      // The state is required in each row. It was left open for the first one, so the form can be
      // sent only now.
      await mark(page, 0, 'OK');
    },
    answers: {
      items: [
        { item: 'Brakes', state: 'OK' },
        {
          ...{ state: 'Defect', wrong: 'Left lamp' },
          photos: [{ originalName: 'lamp.jpg' }, { originalName: 'lamp 2.jpg' }],
        },
      ],
      ...{ defects: 1, trailer: '' },
    },
  },
];

test('forms as companies build them outlast the end of the app, and are sent after a day without network', async ({
  page,
  context,
  appUrl,
  company,
}) => {
  // The forms are set before the sign-in, so the list holds them when it is opened.
  for (const { title, components } of FORMS) await company.setForm(title, components);
  await signIn(page, 'diego.ramos');
  await page.goto('/forms');
  // each is on the device once it was open
  for (const { title } of FORMS) {
    await page.getByText(title, { exact: true }).click();
    await expect(send(page)).toBeVisible();
    await page.locator('#formClose').click();
  }
  await goOffline(context, appUrl);
  for (const { title, begin, end } of FORMS) {
    await test.step(title, async () => {
      await page.getByText(title, { exact: true }).click();
      await expect(send(page)).toBeVisible();
      await begin(page);
      // Ends the app half way through the form. There is no network, so the form and its answers
      // have to come from the device.
      await page.reload();
      await expect(send(page)).toBeVisible();
      await end(page);
      await send(page).click();
      await expect(page).toHaveURL(/forms$/);
    });
  }
  const sent: { data: object }[] = [];
  // Listens before the network returns, since the app may send at once.
  page.on('request', (request) => {
    if (request.method() === 'POST' && /\/submission$/.test(request.url()))
      sent.push(request.postDataJSON());
  });
  await goOnline(context);
  // Nothing waits any more once this is hidden, so the list of what was sent is complete.
  await expect(page.locator('#usWaiting')).toBeHidden({ timeout: 60_000 });
  const answers = sent.filter(({ data }) => data).map(({ data }) => data);
  // With an array, the length and the order must agree too: each form is sent once, in the order
  // of FORMS.
  expect(answers).toMatchObject(FORMS.map((form) => form.answers));
});

test('a form that was refused after it had waited is corrected, though the company has changed it', async ({
  page,
  context,
  appUrl,
  company,
}) => {
  await company.setForm('Rope check', [field('textfield', 'rope'), field('textfield', 'wear')]);
  await signIn(page, 'lea.martin');
  const open = (name: string) => page.getByText(name).click();
  // These two forms come up by themselves after the sign-in, in this order, and have to be closed
  // to reach the dashboard.
  for (const due of ['Emergency contact', 'Heat and cold']) {
    await expect(page.locator('form-fill h1')).toHaveText(due);
    await page.locator('#formClose').click();
  }
  await expect(page).toHaveURL(/dashboard$/);
  await page.goto('/forms');
  // Opened and closed with network, so the device has the old version, with "wear", to fill in
  // offline.
  await open('Rope check');
  await expect(page.getByLabel('rope')).toBeVisible();
  await page.locator('#formClose').click();
  await open('Truck check');
  await expect(page.getByLabel('Truck')).toBeVisible();
  await goOffline(context, appUrl);
  await expect(offlineNote(page).or(page.getByText('No internet connection'))).toBeVisible();
  await page.getByLabel('Truck').selectOption('Pickup');
  await page.getByLabel('Yes').check();
  await send(page).click();
  await open('Rope check');
  await page.getByLabel('rope').fill('R 12');
  await page.getByLabel('wear').fill('Frayed');
  await send(page).click();

  // The answers for the old version are waiting at this point. The new one drops "wear" and asks
  // for "who", which they can't contain.
  await company.setForm('Rope check', [
    field('textfield', 'rope'),
    field('textfield', 'who', required),
  ]);
  const details = [{ message: '', path: [], context: { label: 'Mileage' } }];
  const clockForm = /\/submission$/;
  // Refuses the truck's answers, known by the chosen "pickup", and passes other requests on. The
  // header lets the page read an answer from another origin; without it, the app would see a
  // failed request and no refusal.
  await page.route(clockForm, (route) =>
    route.request().postData()?.includes('pickup')
      ? route.fulfill({
          ...{ status: 400, json: { message: 'ValidationError', details } },
          headers: { 'access-control-allow-origin': '*' },
        })
      : route.fallback(),
  );
  await goOnline(context);
  const waiting = page.locator('#usWaiting');
  // One was refused for the changed form and one by the route above, and both are kept.
  await expect(waiting).toHaveText('Not saved 2', { timeout: 60_000 });

  await waiting.click();
  await expect(page.getByText('Form is invalid, check: who')).toBeVisible();
  await page.getByRole('button', { name: 'Edit Rope check' }).click();
  await expect(page.getByText('Form is invalid, check: who')).toBeVisible();
  await expect(page.getByLabel('rope')).toHaveValue('R 12');
  // The new form has no field for "wear", so the earlier answer is shown beside it and isn't lost.
  await expect(page.locator('#formEarlier')).toHaveText(/wear\s*Frayed/);
  await page.getByLabel('who').fill('Lea');
  await send(page).click();
  await expect(waiting).toHaveText('Not saved 1');

  await waiting.click();
  await page.getByRole('button', { name: 'Edit Truck check' }).click();
  await expect(page.getByText('Form is invalid, check: Mileage')).toBeVisible();
  await expect(page.getByLabel('Truck')).toHaveValue('pickup');
  // The corrected answers still contain "pickup", so the route has to go before they are sent
  // again.
  await page.unroute(clockForm);
  await page.getByLabel('Mileage').fill('1200');
  await send(page).click();
  await expect(waiting).toBeHidden();
});
