import { readdirSync } from 'node:fs';
import type { Locator, Page } from '@playwright/test';
import { beAway } from '../device.ts';
import { answer, expect, signIn, signOut } from '../fixtures.ts';
import { open, read, test } from './whole.ts';
import { estimator, LEFT_OUT, registered, type Tap, tapAll } from './ways.ts';

// Whoever adds a form or a dialog says here where the user types in it, or what they choose.

/** The id of each screen's form and one of its fields, by the form's address. */
const PAGES: Record<string, [form: string, field: string]> = {
  '/estimator/lead/create': ['formLead', '#formTextarea_description'],
  '/estimator/client/create': ['formClient', '#formTextInput_name'],
  '/estimator/client/create?client_id=10017': ['formClient', '#formTextInput_name'],
  '/estimator/task/create': ['taskMutateForm', '#formWTextarea_details'],
  '/estimator/task/edit/70014': ['taskMutateForm', '#formWTextarea_details'],
  '/incedent': ['incident', '#formTextarea_injury'],
  '/repair': ['repair', '#formTextarea_repair_description'],
};
/** Ids of forms that aren't tested by address: dialogs' forms are tested below, others belong to guests or jobs. */
const OTHER_FORMS = [
  ...['ti_', 'ti_filter', 'ti_marker', 'payment', 'invoicePayment'],
  ...['formCompany', 'requestId', 'jobCrew', 'summary_'],
];

/** The field in which the user types in each dialog, by the dialog's key. */
const TYPED: Record<string, string> = {
  clientContact: 'input[name=name]',
  communicationNotes: 'textarea',
  coreLeadCreate: '#formTextarea_description',
  discount: 'textarea#discountComment',
  editNotes: 'textarea#officeNotes',
  payment: '#formTextarea_note',
  teamEditor: 'textarea#teamTeamNote',
  treeMarker: '#formTextarea_ti_remark',
  treeProject: '#formTextInput_title',
};
/** What the user chooses in dialogs without text, by the dialogs' keys. A restart needn't bring it back. */
const CHOSEN: Record<string, Tap[]> = {
  changeServiceStatus: ['#statusItem1'],
  changeStatus: ['#statusItem1'],
  clientProjectFilters: ['role=combobox', 'role=option'],
  createInvoice: ['role=checkbox'],
  leadMapFilters: ['role=checkbox[name="Tasks"]'],
  listFilters: [(page) => page.getByRole('textbox', { name: 'Price from' }).fill('5')],
  mapPicker: [
    async (page) => {
      await page.locator('lib-modal input').first().fill('61 lark');
      await page.getByRole('option').first().waitFor();
      // the first one closes the suggestions
      await page.keyboard.press('Escape');
    },
  ],
  refferedBy: ['role=combobox', 'role=option[name="Website"]'],
  tagsSelect: ['role=option >> nth=1'],
  tax: ['#taxIncluded'],
  treeEstimate: ['role=radio >> nth=1'],
  treeFilter: ['role=combobox', 'role=option >> nth=1'],
  workorderSelectFilters: [(page) => page.getByRole('textbox', { name: 'Price from' }).fill('5')],
};
/** Keys of dialogs with nothing to lose, or whose drawings, letters, cards and corners other tests check. */
const OTHERS = [
  ...['addCreditCard', 'areaMap', 'calendar', 'changeEstimator', 'changeJobStatus', 'copy'],
  ...['email', 'gallery', 'imageEditor', 'lastEmail', 'routes', 'searchHistory', 'selectClass'],
  ...['serviceExpenses', 'servicesSelect', 'termsConditions', 'treeHistory', 'treeWorkHistory'],
  ...['treesFilters', 'waitingWork', 'workorderSelectDetails'],
];

const TEXT = 'Half a sen';
const question = (page: Page) => page.getByText('Leave without saving your changes?');
const dialog = (page: Page) => page.locator('lib-modal').last();
const tapBeside = (page: Page) => dialog(page).click({ position: { x: 190, y: 5 } });

/** Opens each of the wanted dialogs. */
async function visitAll(
  page: Page,
  wanted: object,
  visit: (key: string, taps: Tap[]) => Promise<void>,
): Promise<void> {
  for (const [address, dialogs] of Object.entries(estimator)) {
    for (const [key, taps] of Object.entries(dialogs)) {
      if (!(key in wanted)) continue;
      await open(page, address);
      await tapAll(page, taps);
      await visit(key, taps);
    }
  }
}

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

test('what is typed into a form outlasts a phone call and the end of the app, for its user alone', async ({
  page,
}) => {
  test.slow();
  const openAll = async (visit: (field: Locator, address: string) => Promise<unknown>) => {
    for (const [address, [, field]] of Object.entries(PAGES)) {
      await open(page, address);
      await visit(page.locator(field), address);
    }
  };
  await signIn(page, 'olivia.hart');
  await openAll((field) => field.fill(TEXT));
  await beAway(page, 11, true);
  await openAll((field, address) => expect(field, address).toHaveValue(TEXT));

  await signOut(page);
  await signIn(page, 'marcus.lind');
  await openAll((field, address) => expect(field, address).not.toHaveValue(TEXT));
});

test('a dialog keeps what is typed until it is thrown away, and asks before that', async ({
  page,
}) => {
  test.slow();
  await signIn(page, 'olivia.hart');
  await visitAll(page, TYPED, async (key, taps) => {
    const field = dialog(page).locator(TYPED[key]);
    await field.fill(TEXT);
    if (key === 'payment') await beAway(page, 11, false);
    // some browsers leave the screen with a step back, and the dialog goes without a question
    await page.evaluate(() => dispatchEvent(new PopStateEvent('popstate')));
    await expect(dialog(page), key).toHaveCount(0);
    await tapAll(page, taps);
    await expect(field, key).toHaveValue(TEXT);
    await expect(async () => {
      await tapBeside(page); // right after the tap that has opened it, this counts as a double tap
      await expect(question(page), key).toBeVisible({ timeout: 1000 });
    }).toPass();
    await answer(page, 'Yes');
    await expect(dialog(page), key).toHaveCount(0);
    await tapAll(page, taps);
    await expect(field, key).not.toHaveValue(TEXT);
  });
});

test('a dialog asks before a choice goes', async ({ page }) => {
  test.slow();
  await signIn(page, 'olivia.hart');
  await visitAll(page, CHOSEN, async (key) => {
    await tapAll(page, CHOSEN[key].map(inDialog));
    await page.keyboard.press('Escape');
    await expect(question(page), key).toBeVisible();
    await answer(page, 'Yes');
    await expect(dialog(page), key).toHaveCount(0);
  });
});

const inDialog = (tap: Tap): Tap =>
  typeof tap === 'string' ? (page) => dialog(page).locator(tap).first().click() : tap;
