import type { Page } from '@playwright/test';
import { addressOf, todaysJobs } from '../fieldwork/jobs.ts';
import { expect, signIn } from '../fixtures.ts';
import { barriers, errorsIn, open, read, settled, test } from './whole.ts';

/** What to tap, or what else has to be done. */
type Tap = string | ((page: Page) => Promise<unknown>);

/** By the addresses of screens: the dialogs that each opens, by their keys, and what a user taps for them. */
type Ways = Record<string, Record<string, Tap[]>>;

/** The first is a screen too, the second needs a colleague, and no screen opens the others. */
const LEFT_OUT = ['pdf', 'clashes', 'changeProjectContact', 'coreClientCreate', 'wform'];

const today = new Intl.DateTimeFormat('en-CA', { timeZone: 'America/Toronto' }).format();
const entry = (text: string) => `.popmenu_item:has-text("${text}")`;
const filters = 'role=button[name=/^Filters/]';
const photo = '.photo:not(._add)';
const row = '.list-row .row-menu';

const estimator: Ways = {
  '/estimator/agenda': { calendar: ['role=button[name=/^Date/]'] },
  '/estimator/search': {
    searchHistory: [
      (page) => page.getByRole('searchbox').fill('Marinescu'),
      (page) => page.keyboard.press('Enter'),
      '#globalSearchHistory',
    ],
  },
  '/estimator/lead/map': { leadMapFilters: [filters] },
  '/estimator/lead/list': {
    coreLeadCreate: [row, entry('Edit')],
    changeEstimator: [row, entry('Change assignee')],
  },
  '/estimator/estimate/list': {
    listFilters: [filters],
    lastEmail: ['.last-email'],
    copy: [row, entry('Copy')],
    changeStatus: [row, entry('Change status')],
    email: [row, entry('Send email')],
    payment: [row, entry('Add payment')],
  },
  '/estimator/client/profile/10017?tab=1': {
    clientContact: ['#addContact'],
    addCreditCard: ['#addCard'],
  },
  '/estimator/client/profile/10017?tab=2': {
    clientProjectFilters: [filters],
    mapPicker: ['role=button[name="Edit: Address"]'],
  },
  '/estimator/client/project/lead/20017': { refferedBy: ['#leadReference'] },
  '/estimator/client/project/estimate/20017': {
    changeServiceStatus: ['#serviceToogle1', '#serviceStatus1'],
    communicationNotes: ['#estimateMenu', entry('Communication notes')],
  },
  '/estimator/client/project/workorder/20017': {
    editNotes: ['#woMenu', entry('Edit notes')],
    createInvoice: ['#woMenu', entry('Create partial invoice')],
  },
  '/estimator/estimate/create?type=estimate&client_id=10045&lead_id=20045&estimate_id=30044': {
    discount: ['#estimateDiscountModal'],
    tax: ['#estimateTaxModal'],
    tagsSelect: ['[aria-label=Tags]'],
    servicesSelect: ['#estimateAdd_bundles'],
    gallery: [photo],
    imageEditor: [photo, '#galleryEdit'],
  },
  '/estimator/estimate/create?type=estimate&client_id=10036&lead_id=20068': {
    selectClass: ['role=button[name="Crown cleaning"]', 'select-class button'],
    serviceExpenses: ['role=switch[name="Calc."]', '#servExpenses'],
    areaMap: [
      'role=button[name=/^Area \\(/]',
      'role=button[name="Add area"]',
      'role=button[name=/^Area size/]',
    ],
  },
  '/estimator/estimate/sign/30044': { termsConditions: ['#estimateSignTerms'] },
  '/estimator/schedule': {
    teamEditor: ['#scheduleNewCrew'],
    routes: ['.team-cell', entry('Route optimization')],
  },
  [`/estimator/workorder/select/1/${today}/08:00`]: {
    workorderSelectFilters: [filters],
    workorderSelectDetails: ['.found-client'],
  },
  '/estimator/tree_inventory/10030': { treeProject: ['#treeInventoryAdd'] },
  '/estimator/tree_inventory_scheme/90002?clientId=10030': {
    treeMarker: ['#treeAdd'],
    treeFilter: [filters],
    treeEstimate: ['#treePolygon', '#treePolygonEstimate'],
    treeHistory: ['role=listitem >> role=button[name="Menu"]', entry('history')],
  },
};

const fieldworker = (job: string): Ways => ({
  '/profile': { waitingWork: ['#usWaiting'] },
  '/fieldworker/trees': { treesFilters: [filters] },
  '/fieldworker/tree': { treeWorkHistory: ['#treeDetailsHistory'] },
  [`${job}/summary`]: { changeJobStatus: ['#serviceItem0 button', '#serviceStatus0'] },
});

test.use({ actionTimeout: 20_000 });

const dialogs = (page: Page) => page.locator('lib-modal');

/** Opens one dialog after the other, and expects each to be whole. */
async function visit(page: Page, ways: Ways, errors: () => string[]): Promise<void> {
  const found: Record<string, string[]> = {};
  const names: Record<string, string> = {};
  for (const [address, keys] of Object.entries(ways)) {
    await open(page, address);
    for (const [key, taps] of Object.entries(keys)) {
      for (const tap of taps) {
        await (typeof tap === 'string' ? page.locator(tap).first().click() : tap(page));
      }
      await expect(dialogs(page).getByRole('dialog').last()).toBeVisible();
      await settled(page);
      const content = dialogs(page).last().locator('.modal-content > :first-child');
      names[key] = await content.evaluate(({ localName }) => localName);
      const faults = [...(await barriers(page)), ...errors()];
      if (faults.length) found[key] = faults;
      while (await dialogs(page).count()) {
        await page.keyboard.press('Escape');
        await page.waitForTimeout(100);
      }
    }
  }
  expect(found).toEqual({});
  expect(new Set(Object.values(names)).size, JSON.stringify(names)).toBe(Object.keys(names).length);
}

test('an estimator finds every dialog whole, with nothing left to fetch for it', async ({
  page,
  leaveWithFiles,
}) => {
  test.slow();
  const errors = errorsIn(page);
  await signIn(page, 'olivia.hart');
  await leaveWithFiles(page);
  await visit(page, estimator, errors);
});

test('a field worker finds every dialog whole, with nothing left to fetch for it', async ({
  page,
  company,
  leaveWithFiles,
}) => {
  test.slow();
  const job = (await todaysJobs(company)).find((one) => one.require_start_form)!;
  const ways = fieldworker(addressOf(job));
  const known = [estimator, ways].flatMap((all) => Object.values(all).flatMap(Object.keys));
  const registry = read('src/app/shell/dialog-registry.ts').matchAll(/^ {2}(\w+): async/gm);
  expect([...known, ...LEFT_OUT].sort()).toEqual(Array.from(registry, ([, key]) => key).sort());

  await signIn(page, 'diego.ramos');
  // refused with each try, of which some come later
  const refusal = { status: false, message: 'Nobody lives there' };
  await page.route('**/clients/nowhere', (route) => route.fulfill({ json: refusal }));
  const refused = [{ url: '/clients/nowhere', doc: {} }];
  await page.evaluate(
    (list) => localStorage.setItem('quorvin_post_requests', list),
    JSON.stringify(refused),
  );
  await page.goto('/profile');
  await expect(page.locator('#usWaiting')).toHaveText('Not saved 1');
  const errors = errorsIn(page);
  await leaveWithFiles(page);
  await visit(page, ways, errors);
});
