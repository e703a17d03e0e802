/*
 * Visits the screens that the route files name and gathers the faults of each by address, so that
 * one comparison with an empty object reports them together. `waysInto` turns the paths of a route
 * file into ways, `visit` follows them online, and `visitOffline` repeats those that are addresses
 * in flight mode, after the online round. The ways share one page, and a way that is a function
 * acts on the screen that the way before it has left open. The last test measures the rows of the
 * lists instead.
 */
import type { Page } from '@playwright/test';
import type { AgendaEntry, FormServiceConfig } from '../../server/fieldwork/records.ts';
import { addressOf, todaysJobs } from '../fieldwork/jobs.ts';
import { expect, settled, signIn, signInByForm, signOut } from '../fixtures.ts';
import { barriers, errorsIn, go, open, read, test } from './whole.ts';

/**
 * Ends with `&`, ready for more parameters. `NEW` names no estimate, while `SAVED` opens an
 * existing one.
 */
const EDITOR = '/estimator/estimate/create?type=estimate&';
const NEW = `${EDITOR}client_id=10036&lead_id=20068`;
const SAVED = `${EDITOR}client_id=10045&lead_id=20045&estimate_id=30044`;
/** Start of the addresses of each area, by its route file. */
const ROOTS = { estimator: '/estimator/', fieldworker: '/fieldworker/', form: '/form/', app: '/' };
/**
 * Paths of the `app` area that are visited signed out. The empty one stands for '/'.
 */
const GUESTS = ['', 'request-id', 'complete'];
const guestWays = GUESTS.map((path) => `/${path}`);

/** The way to a screen: its address, or what a user does to get there. */
type Way = string | ((page: Page) => Promise<unknown>);

/** Reads the paths that a route file gives to its screens. */
const pathsIn = (area: keyof typeof ROOTS): string[] =>
  Array.from(
    read(`src/app/shell/routes/${area}.routes.ts`).matchAll(
      /^ +(?:screen|form|profile)\('(.*?)'/gm,
    ),
    ([, path]) => path,
  );

/**
 * Keys are paths exactly as the route file writes them. An empty list leaves a path out, while a
 * missing key means that the path itself is the address.
 */
type Ways = Record<string, Way[]>;

/** Lists all ways into an area. A path with parameters needs one to a record that fills the screen. */
function waysInto(area: keyof typeof ROOTS, ways: Ways): Way[] {
  // Guests' screens are taken out here because the tests visit them through `guestWays`, without a
  // user.
  const paths = pathsIn(area).filter((path) => area !== 'app' || !GUESTS.includes(path));
  // A key with an empty list counts as known, so leaving out a path with parameters has to be
  // stated. A new one without a key fails the test before any screen is opened.
  const forgotten = paths.filter((path) => path.includes(':') && !(path in ways));
  expect(forgotten, 'have no record to show').toEqual([]);
  // 'client/project' becomes six addresses, a path 'agenda' without a key becomes
  // '/estimator/agenda', and an empty list adds nothing, since `??` replaces only a missing one.
  return paths.flatMap((path) => ways[path] ?? [ROOTS[area] + path]);
}

// Limits a single action to 20 seconds, so a tap on something that never appears fails by itself
// before it uses up the time of a long test.
test.use({ actionTimeout: 20_000 });

/** Opens one screen after the other, and expects each to be without faults. */
async function visit(page: Page, ways: Way[], errors: () => string[]): Promise<void> {
  const found: Record<string, string[]> = {};
  for (const way of ways) {
    if (typeof way === 'string') await open(page, way);
    else {
      // Such a way only does the user's steps, so the wait for the screen to settle has to follow
      // here.
      await way(page);
      await settled(page);
    }
    // A way that is a function has no address to compare with. For the others, being led elsewhere
    // is a fault like any other.
    const isThere = typeof way !== 'string' || addressOfPage(page) === way;
    // The console's errors are read last, after the wait for `barriers`, so that those which come
    // up in the meantime still count for this screen.
    const faults = [...(isThere ? [] : [`is not ${way}`]), ...(await barriers(page)), ...errors()];
    if (faults.length) found[addressOfPage(page)] = faults;
  }
  expect(found).toEqual({});
}

/** Matches what the app and the browser write into the console when the company's server can't be reached. */
const UNREACHED =
  /^(Failed to load resource|Backend returned code 0|WebSocket|Error while loading a PDF)/;

/** Opens the screens once more in flight mode, and expects each to show cached records, or to say that it can't load. */
async function visitOffline(page: Page, ways: Way[], errors: () => string[]): Promise<void> {
  // The network stays off when this returns. The field worker's test builds on that: it signs out
  // and visits the guests' screens in the same state.
  await page.context().setOffline(true);
  const found: Record<string, string[]> = {};
  for (const way of ways) {
    // Steps of a user are left out, only addresses are opened again.
    if (typeof way !== 'string') continue;
    await go(page, way);
    // The next expectation is met at once if no loader is there yet, so the screen first gets a
    // moment to show one.
    await page.waitForTimeout(200);
    await expect(page.locator('main .loading'), `${way} goes on loading`).toHaveCount(0);
    await expect(page.locator('main'), `${way} is empty`).toHaveText(/\w/);
    const isThere = addressOfPage(page) === way;
    const faults = [...(isThere ? [] : [`is not ${way}`]), ...errors()];
    // 'Failed to load resource: …' is dropped, as it is bound to happen without network, but 'is
    // not /estimator/agenda' stays a fault.
    const own = faults.filter((fault) => !UNREACHED.test(fault));
    if (own.length) found[way] = own;
  }
  expect(found).toEqual({});
}

/**
 * Decodes the address so that ways can be written plainly: a '%2F' in the query of the `pdf` way
 * compares as '/'.
 */
const addressOfPage = (page: Page) => {
  const { pathname, search } = new URL(page.url());
  return decodeURIComponent(pathname + search);
};

/**
 * This locale writes year-month-day, the form that the addresses use. The fixed time zone keeps
 * the day independent of the machine that runs the tests.
 */
const today = new Intl.DateTimeFormat('en-CA', { timeZone: 'America/Toronto' }).format();
const project = (tab: string) => `/estimator/client/project/${tab}`;
/**
 * The route file sets the order of the visits, not this record; only the order within one list is
 * kept. Short keys such as `scheme` or `lead` need an entry too, because without one they would
 * become '/estimator/scheme' and '/estimator/lead'.
 */
const estimator: Record<string, Way[]> = {
  'tree_inventory/:id': ['/estimator/tree_inventory/10030'],
  'tree_inventory_scheme/:id': ['/estimator/tree_inventory_scheme/90002?clientId=10030'],
  'estimate/create': [SAVED],
  scheme: ['/estimator/estimate/create/scheme'],
  'service/:type/:position': [NEW, SAVED, '/estimator/service/service/0?estimateId=30044'],
  'navigation/:entity/:type': [
    SAVED,
    async (page) => {
      // `SAVED` stands before this way in the list, so its editor is open when the button is
      // tapped.
      await page.locator('#estimateSubmit').click();
      await page.waitForURL('**/estimator/navigation/**');
    },
  ],
  'estimate/sign/:id': ['/estimator/estimate/sign/30044'],
  'fill/:type': ['/estimator/fill/invoice?client_id=10017'],
  'fill/:type/:client_id': [],
  'lead/create/:leadId': [],
  'workorder/select/:team_id/:date/:start_time': [`/estimator/workorder/select/1/${today}/08:00`],
  // from the schedule, which comes before
  'workorder/appointment': [(page) => page.locator('.event-time').first().click()],
  'client/profile/:id': [1, 2, 3, 4].map((tab) => `/estimator/client/profile/10017?tab=${tab}`),
  'client/project': [
    ...['lead/20017', 'estimate/20017', 'workorder/20017'].map(project),
    ...['invoices/20017', 'invoice/20017/50024', 'notes/20017'].map(project),
  ],
  'task/edit/:task_id': ['/estimator/task/edit/70008'],
  'task/:id': ['/estimator/task/70008'],
  lead: ['/estimator/lead/profile/20017'],
  estimate: ['/estimator/estimate/profile/30044'],
  workorder: ['/estimator/workorder/profile/60013'],
  invoice: ['/estimator/invoice/profile/50024'],
};

/** The ways to a field worker's screens, for a crew leader with a job that needs both forms. */
function fieldworker(jobs: AgendaEntry[]): Record<string, Way[]> {
  const job = jobs.find(({ require_start_form }) => require_start_form)!;
  const place = addressOf(job).replace('/fieldworker/job/', '');
  const { client_id, lead_id, estimate_id } = job;
  const ids = `client_id=${client_id}&lead_id=${lead_id}&estimate_id=${estimate_id}`;
  const addition = `/fieldworker/estimate/create/job/${place}?type=estimate&${ids}`;
  // A service of the field worker has no address of its own here: `addition` opens the editor, and
  // the tap on 'Tree removal' goes on from there.
  return {
    'estimate/create/job/:job_id/:job_date': [addition],
    'job/:id/:date': jobs.map(addressOf),
    'job/:id/:date/summary': [`${addressOf(job)}/summary`],
    'service/:type/:position': [
      addition,
      (page) => page.getByRole('button', { name: 'Tree removal' }).click(),
    ],
    'estimate/sign/:id/:job_id/:job_date': [`/fieldworker/estimate/sign/${estimate_id}/${place}`],
  };
}

test('an estimator finds every screen whole, with nothing left to fetch for it', async ({
  page,
  leaveWithFiles,
}) => {
  test.slow();
  // Listening starts before the sign-in, so errors of the first load are caught as well.
  const errors = errorsIn(page);
  await signIn(page, 'olivia.hart');
  await leaveWithFiles(page);
  const ways = waysInto('estimator', estimator);
  await visit(page, ways, errors);
  await visitOffline(page, ways, errors);
});

test('a field worker finds every screen whole, with nothing left to fetch for it', async ({
  page,
  company,
  leaveWithFiles,
}) => {
  test.slow();
  const errors = errorsIn(page);
  const jobs = await todaysJobs(company);
  const { id, client_id, event_wo_id } = jobs.at(-1)!;
  // The wait begins before the sign-in and is awaited after it. Begun later, it could miss the
  // response.
  const config = page.waitForResponse(/formio_config$/);
  await company.setRights(4, { fwAdditionalWork: 1 }); // signs with prices
  await signInByForm(page, 'diego.ramos');
  const { forms } = (await (await config).json()) as FormServiceConfig;
  // The ways to general forms come from the fetched configuration. The paths with empty lists are
  // named only so that `waysInto` doesn't count them as forgotten.
  const form: Ways = {
    'job/:id/:client_id': [`/form/job/${id}/${client_id}`],
    'finish/:id/:client_id': [`/form/finish/${id}/${client_id}`],
    'general/:id': forms.general!.map(({ form_id }) => `/form/general/${form_id}`),
    ...{ 'tracker/:used_as/:id': [], 'app/:used_as/:id': [], 'estimate/:used_as/:id': [] },
    ...{ 'event/:used_as/:id': [], ':id': [] },
  };
  const pdf = [`/pdf?url=http://fernhollow.localhost:3000/app/workorders/showpdf/${event_wo_id}`];
  await leaveWithFiles(page);
  const ways = [
    ...waysInto('fieldworker', fieldworker(jobs)),
    ...waysInto('form', form),
    ...waysInto('app', { 'chat/:user_id': ['/chat/1'], pdf }),
  ];
  await visit(page, ways, errors);
  await visitOffline(page, ways, errors);
  // Happens without network, after which the guests' screens have to show from what the device
  // holds.
  await signOut(page);
  await visitOffline(page, guestWays, errors);
});

test('a guest finds every screen whole', async ({ page }) => {
  const errors = errorsIn(page);
  await page.goto('/');
  await visit(page, guestWays, errors);
});

test('the rows of each list fit phones in the large interface, with their states in words', async ({
  page,
}) => {
  await signIn(page, 'olivia.hart');
  // Both settings are written straight into the storage, and the reload lets the app start with
  // them.
  await page.evaluate(() =>
    Object.assign(localStorage, { quorvin_bigMode: 'true', quorvin_lang: 'ar' }),
  );
  await page.reload();
  for (const list of ['client', 'lead', 'estimate', 'workorder', 'invoice']) {
    await open(page, `/estimator/${list}/list`);
    // Pairs each width with the cells to measure there, besides the row itself: the number at 320
    // pixels, the state at 390.
    for (const [width, cells] of [[320, '.row-no'] as const, [390, '.row-state .cut'] as const]) {
      await page.setViewportSize({ width, height: 640 });
      // Content wider than its box makes `scrollWidth` exceed `clientWidth`: a cell with 140
      // against 120 is reported by its text, one with 120 against 120 is not.
      const wide = await page
        .locator(`.list-row, ${cells}`)
        .evaluateAll((cells) =>
          cells
            .filter(({ scrollWidth, clientWidth }) => scrollWidth > clientWidth)
            .map(({ textContent }) => textContent.trim()),
        );
      expect(wide, `${list} at ${width}`).toEqual([]);
    }
  }
});
