/*
 * Describes as data how to reach dialogs: a screen's address, the keys of dialogs it opens, and
 * the steps to each. A test opens the address and hands the steps to `tapAll`, which does them in
 * order. `registered` reads the keys out of the registry's source, so that a test can compare them
 * with the keys it knows.
 */
import type { Page } from '@playwright/test';
import { read } from './whole.ts';

/** A step on the way to a dialog: what to tap, or what else to do. */
export type Tap = string | ((page: Page) => Promise<unknown>);

/** The dialogs that each screen opens, by the screen's address and the dialogs' keys, with the steps to them. */
export type Ways = Record<string, Record<string, Tap[]>>;

/**
 * Keys of dialogs without a way: the first is a screen too, the next ones need a colleague, an earlier estimate or a change
 * without network, nothing opens the others.
 */
export const LEFT_OUT = [
  ...['pdf', 'clashes', 'changedTrees', 'missingTrees', 'waitingTree'],
  ...['changeProjectContact', 'coreClientCreate', 'wform'],
];

/**
 * Year-month-day in a fixed time zone, as it becomes part of an address below.
 */
const today = new Intl.DateTimeFormat('en-CA', { timeZone: 'America/Toronto' }).format();
/**
 * `:has-text` looks for a part of the text and ignores case, so a short word is enough if no
 * earlier entry contains it.
 */
const entry = (text: string) => `.popmenu_item:has-text("${text}")`;
/**
 * Bound to the start of the name only, so the button is still found when something follows the
 * word 'Filters'.
 */
const filters = 'role=button[name=/^Filters/]';
/**
 * Leaves out the tile with the class `_add`, which is no photo to open.
 */
const photo = '.photo:not(._add)';
const row = '.list-row .row-menu';

/**
 * The steps of each dialog start from its freshly opened screen and don't build on those of its
 * neighbours. That is why `imageEditor` taps the photo again, which `gallery` does too, and why
 * entries of a menu come after the tap that opens it. The inner keys must be spelled as in the
 * registry, since tests look dialogs up by them.
 */
export const estimator: Ways = {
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

/**
 * A function, because the job's address is known only when a test runs. `job` is the part before
 * '/summary', so it must not end with a slash.
 */
export const fieldworker = (job: string): Ways => ({
  '/profile': { waitingWork: ['#usWaiting'] },
  '/fieldworker/trees': { treesFilters: [filters] },
  '/fieldworker/tree': { treeWorkHistory: ['#treeDetailsHistory'] },
  [`${job}/summary`]: { changeJobStatus: ['#serviceItem0 button', '#serviceStatus0'] },
});

/**
 * The steps run strictly one after the other, since a later one may need what an earlier one has
 * opened. An empty list does nothing.
 */
export async function tapAll(page: Page, taps: Tap[]): Promise<void> {
  // `first()` lets a selector such as `row` match many elements, which `click` alone would refuse.
  // The click waits for its element to appear, so the lists need no waits between steps.
  for (const tap of taps)
    await (typeof tap === 'string' ? page.locator(tap).first().click() : tap(page));
}

/** Reads the keys of all dialogs from their registry. */
export const registered = () =>
  Array.from(
    read('src/app/shell/dialog-registry.ts').matchAll(/^ {2}(\w+): async/gm),
    ([, key]) => key,
  );
