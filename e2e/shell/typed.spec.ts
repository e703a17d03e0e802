import { readdirSync } from 'node:fs';
import type { Locator, Page } from '@playwright/test';
import { beAway } from '../device.ts';
import { expect, signIn, signOut } from '../fixtures.ts';
import { open, read, settled, test } from './whole.ts';
import { estimator, LEFT_OUT, registered, type Tap, tapAll } from './ways.ts';

// Whoever adds a form or a dialog says here where the user types in it, or what they choose.

/** By the addresses of forms: their ids, and a field of each. */
const PAGES: Record<string, [form: string, field: string]> = {
  '/estimator/lead/create': ['formLead', '#formTextarea_description'],
  '/estimator/client/create': ['formClient', '#formTextInput_name'],
  '/estimator/client/create?client_id=10017': ['formClient', '#formTextInput_name'],
  '/estimator/task/create': ['taskMutateForm', '#formWTextarea_details'],
  '/estimator/task/edit/70014': ['taskMutateForm', '#formWTextarea_details'],
  '/incedent': ['incident', '#formTextarea_injury'],
  '/repair': ['repair', '#formTextarea_repair_description'],
};
/** Those of dialogs stand below by their dialogs; the others belong to guests, or to a job, which has tests of its own. */
const OTHER_FORMS = [
  ...['ti_', 'ti_filter', 'ti_marker', 'payment', 'invoicePayment'],
  ...['formCompany', 'requestId', 'jobCrew', 'summary_'],
];

/** By the keys of dialogs: where the user types. */
const TYPED: Record<string, string> = {
  clientContact: 'input[name=name]',
  communicationNotes: 'textarea',
  coreLeadCreate: '#formTextarea_description',
  discount: '#discountComment',
  editNotes: 'textarea >> nth=0',
  payment: '#formTextarea_note',
  teamEditor: 'textarea >> nth=0',
  treeMarker: '#formTextarea_ti_remark',
  treeProject: '#formTextInput_title',
};
/** What they choose, and lose without a question. */
const CHOSEN: Record<string, Tap[]> = {
  changeServiceStatus: ['#statusItem1'],
  changeStatus: ['#statusItem1'],
  clientProjectFilters: ['role=combobox', 'role=option'],
  createInvoice: ['role=checkbox'],
  leadMapFilters: ['role=combobox', 'role=option'],
  listFilters: ['role=combobox', 'role=option'],
  mapPicker: [(page) => page.locator('lib-modal input').first().fill('61 lark')],
  refferedBy: ['role=combobox', 'role=option[name="Website"]'],
  servicesSelect: ['role=option >> nth=1'],
  tagsSelect: ['role=option >> nth=1'],
  tax: ['#taxIncluded'],
  treeEstimate: ['role=radio >> nth=1'],
  treeFilter: ['role=combobox', 'role=option >> nth=1'],
  workorderSelectFilters: ['role=combobox', 'role=option'],
};
/** There is nothing to lose, or another test sees to it: drawings, letters, cards, corners on a map. */
const OTHERS = [
  ...['addCreditCard', 'areaMap', 'calendar', 'changeEstimator', 'changeJobStatus', 'copy'],
  ...['email', 'gallery', 'imageEditor', 'lastEmail', 'routes', 'searchHistory', 'selectClass'],
  ...['serviceExpenses', 'termsConditions', 'treeHistory', 'treeWorkHistory', 'treesFilters'],
  ...['waitingWork', 'workorderSelectDetails'],
];

const TEXT = 'Half a sen';
const question = (page: Page) => page.getByText('Leave without saving your changes?');
const dialog = (page: Page) => page.locator('lib-modal').last();
const tapBeside = (page: Page) => dialog(page).click({ position: { x: 190, y: 5 } });

test.use({ actionTimeout: 20_000 });

test('no form and no dialog is forgotten here', () => {
  const files = readdirSync('src/app', { recursive: true, encoding: 'utf8' });
  const sources = files.filter((file) => /(?<!\.spec)\.ts$/.test(file));
  const ids = sources.flatMap((file) =>
    Array.from(read(`src/app/${file}`).matchAll(/getForm\(\s*['`](\w+)/g), ([, id]) => id),
  );
  const known = [...Object.values(PAGES).map(([form]) => form), ...OTHER_FORMS];
  expect([...new Set(ids)].sort()).toEqual([...new Set(known)].sort());
  const dialogs = [...Object.keys(TYPED), ...Object.keys(CHOSEN), ...OTHERS, ...LEFT_OUT];
  expect(dialogs.sort()).toEqual(registered().sort());
});

test('what is typed into a form outlasts a phone call, another screen and the end of the app, for its user alone', async ({
  page,
}) => {
  test.slow();
  await signIn(page, 'olivia.hart');
  const expectAll = async (text: string | undefined, visit = open) => {
    for (const [address, [, field]] of Object.entries(PAGES)) {
      await visit(page, address);
      if (text) await expect(page.locator(field), address).toHaveValue(text);
      else await expect(page.locator(field), address).not.toHaveValue(TEXT);
    }
  };
  for (const [address, [, field]] of Object.entries(PAGES)) {
    await open(page, address);
    await page.locator(field).fill(TEXT);
  }
  await beAway(page, 11, true);
  await expectAll(TEXT);
  await expectAll(TEXT, async (_, address) => void (await page.goto(address)));

  await signOut(page);
  await signIn(page, 'marcus.lind');
  await expectAll(undefined);
});

test('a dialog keeps what is typed, and asks before it goes', async ({ page }) => {
  test.slow();
  await signIn(page, 'olivia.hart');
  for (const [address, dialogs] of Object.entries(estimator)) {
    for (const [key, taps] of Object.entries(dialogs)) {
      if (!(key in TYPED)) continue;
      const field: Locator = dialog(page).locator(TYPED[key]);
      await open(page, address);
      await tapAll(page, taps);
      await field.fill(TEXT);
      await tapBeside(page);
      await expect(question(page), key).toBeVisible();
      await page.getByRole('button', { name: 'No', exact: true }).click();
      await beAway(page, 11, false);
      await expect(field, key).toHaveValue(TEXT);

      await page.reload();
      await settled(page);
      await tapAll(page, taps);
      await expect(field, key).toHaveValue(TEXT);
      await page.keyboard.press('Escape');
      await page.getByRole('button', { name: 'Yes', exact: true }).click();
      await expect(dialog(page), key).toHaveCount(0);
    }
  }
});

test('a dialog asks before a choice goes, and closes at once without one', async ({ page }) => {
  test.slow();
  await signIn(page, 'olivia.hart');
  for (const [address, dialogs] of Object.entries(estimator)) {
    for (const [key, taps] of Object.entries(dialogs)) {
      if (!(key in CHOSEN)) continue;
      await open(page, address);
      await tapAll(page, taps);
      await settled(page);
      await page.keyboard.press('Escape');
      await expect(dialog(page), key).toHaveCount(0);

      await tapAll(page, taps);
      await tapAll(page, CHOSEN[key].map(inDialog));
      await page.keyboard.press('Escape');
      await expect(question(page), key).toBeVisible();
      await page.getByRole('button', { name: 'Yes', exact: true }).click();
      await expect(dialog(page), key).toHaveCount(0);
    }
  }
});

const inDialog = (tap: Tap): Tap =>
  typeof tap === 'string' ? (page) => dialog(page).locator(tap).first().click() : tap;
