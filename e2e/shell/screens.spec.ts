import { readFileSync } from 'node:fs';
import type { Page } from '@playwright/test';
import type { AxeResults } from 'axe-core';
import type { FormServiceConfig } from '../../server/fieldwork/records.ts';
import { addressOf, todaysJobs } from '../fieldwork/jobs.ts';
import { expect, signIn, test } from '../fixtures.ts';
import { otherScreensLoaded } from '../speed/benchmark.ts';

const read = (path: string) => readFileSync(new URL(`../../${path}`, import.meta.url), 'utf8');

const AXE = read('node_modules/axe-core/axe.min.js');
const groups = Object.keys(JSON.parse(read('src/app/shell/i18n/languages/en.json')) as object);
/** The key of a text, shown in the place of the text. */
const KEY = new RegExp(`(?<![\\w.@/])(${groups.join('|')})\\.[a-z]\\w+(?![\\w./])`, 'g');

const EDITOR = '/estimator/estimate/create?type=estimate&';
const NEW = `${EDITOR}client_id=10036&lead_id=20068`;
const SAVED = `${EDITOR}client_id=10045&lead_id=20045&estimate_id=30044`;
const GUESTS = ['', 'request-id', 'complete'];

/** An address, or what else leads to a screen. */
type Way = string | ((page: Page) => Promise<unknown>);

/** The paths that a route file gives to its screens. */
const pathsIn = (area: string): string[] =>
  Array.from(
    read(`src/app/shell/routes/${area}.routes.ts`).matchAll(
      /^ +(?:screen|form|profile)\('(.*?)'/gm,
    ),
    ([, path]) => path,
  );

/** Goes to an address of the running app, and ends when the screen has all it asks for. */
async function open(page: Page, way: Way): Promise<void> {
  if (typeof way !== 'string') await way(page);
  else {
    await page.evaluate((address) => {
      history.pushState({}, '', address);
      dispatchEvent(new PopStateEvent('popstate', { state: {} }));
    }, way);
  }
  await page.evaluate(async () => {
    const count = () => performance.getEntriesByType('resource').length;
    for (let before = -1; before !== count();) {
      before = count();
      await new Promise((resolve) => setTimeout(resolve, 400));
    }
  });
}

/** What a user would stumble over on the screen that is open. */
async function barriers(page: Page): Promise<string[]> {
  const text = await page.locator('body').innerText();
  const wide = await page.evaluate(() => {
    const scrolls = (element: Element) =>
      element.scrollHeight > element.clientHeight &&
      /auto|scroll/.test(getComputedStyle(element).overflowY);
    return [...document.querySelectorAll('html, main, main :not(.plan)')]
      .filter((element) => element.matches('html, main') || scrolls(element))
      .filter(({ scrollWidth, clientWidth }) => scrollWidth > clientWidth + 1)
      .map(({ tagName, className }) => `wider than the screen: ${tagName} ${className}`);
  });
  const { violations } = await page.evaluate(async (source) => {
    if (!('axe' in window))
      document.head.append(Object.assign(document.createElement('script'), { text: source }));
    const { axe } = window as unknown as { axe: typeof import('axe-core') };
    return (await axe.run({ resultTypes: ['violations'] })) as AxeResults;
  }, AXE);
  const serious = violations.filter(({ impact }) => /serious|critical/.test(impact ?? ''));
  return [
    ...(text.match(KEY) ?? []),
    ...wide,
    ...serious.map(({ id, nodes }) => `${id}: ${nodes.map(({ target }) => target).join(', ')}`),
  ];
}

/** Opens every screen of an area. A path with parameters needs a way to a record that fills the screen. */
async function checkScreens(
  page: Page,
  root: string,
  paths: string[],
  ways: Record<string, Way[]> = {},
): Promise<void> {
  const found: Record<string, string[]> = {};
  let faults: string[] = [];
  page.on('pageerror', ({ message }) => faults.push(message));
  page.on('console', (message) => message.type() === 'error' && faults.push(message.text()));
  await otherScreensLoaded(page);
  for (const path of paths) {
    expect(path in ways || !path.includes(':'), `a record for ${path}`).toBe(true);
    for (const way of ways[path] ?? [root + path]) {
      await open(page, way);
      const { pathname, search } = new URL(page.url());
      if (
        typeof way === 'string' &&
        decodeURIComponent(pathname + search) !== decodeURIComponent(way)
      )
        faults.push(`is not ${way}`);
      faults.push(...(await barriers(page)));
      if (faults.length) found[pathname + search] = faults;
      faults = [];
    }
  }
  expect(found).toEqual({});
}

test('an estimator finds every screen whole', async ({ page }) => {
  test.slow();
  const today = new Intl.DateTimeFormat('en-CA', { timeZone: 'America/Toronto' }).format();
  const save = async (page: Page) => {
    await page.locator('#estimateSubmit').click();
    await page.waitForURL('**/estimator/navigation/**');
  };
  const project = (tab: string) => `/estimator/client/project/${tab}`;
  await signIn(page, 'olivia.hart');
  await checkScreens(page, '/estimator/', pathsIn('estimator'), {
    'tree_inventory/:id': ['/estimator/tree_inventory/10030'],
    'tree_inventory_scheme/:id': ['/estimator/tree_inventory_scheme/90002?clientId=10030'],
    'estimate/create': [SAVED],
    scheme: ['/estimator/estimate/create/scheme'],
    'service/:type/:position': [NEW, SAVED, '/estimator/service/service/0?estimateId=30044'],
    'navigation/:entity/:type': [SAVED, save],
    'estimate/sign/:id': ['/estimator/estimate/sign/30044'],
    'fill/:type': ['/estimator/fill/invoice?client_id=10017'],
    'fill/:type/:client_id': [],
    'lead/create/:leadId': [],
    'workorder/select/:team_id/:date/:start_time': [`/estimator/workorder/select/1/${today}/08:00`],
    'workorder/appointment': [
      `/estimator/workorder/appointment?team_id=1&date=${today}&workorder_id=60013&start_time=15:00`,
    ],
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
  });
});

test('a field worker finds every screen whole', async ({ page, company }) => {
  test.slow();
  const jobs = await todaysJobs(company);
  const job = jobs.find(({ require_start_form }) => require_start_form)!;
  const [, date] = addressOf(job).match(/([\d-]+)$/)!;
  const { id, client_id, lead_id, estimate_id } = job;
  const config = page.waitForResponse(/formio_config$/);
  await signIn(page, 'diego.ramos');
  const { forms } = (await (await config).json()) as FormServiceConfig;
  const general = forms.general!.map(({ form_id }) => form_id);
  const line = `type=estimate&client_id=${client_id}&lead_id=${lead_id}&estimate_id=${estimate_id}`;
  const addition = `/fieldworker/estimate/create/job/${id}/${date}?${line}`;
  await checkScreens(page, '/fieldworker/', pathsIn('fieldworker'), {
    'estimate/create/job/:job_id/:job_date': [addition],
    'job/:id/:date': jobs.map(addressOf),
    'job/:id/:date/summary': [`${addressOf(job)}/summary`],
    'service/:type/:position': [
      addition,
      (page) => page.getByRole('button', { name: 'Tree removal' }).click(),
    ],
    'estimate/sign/:id/:job_id/:job_date': [
      `/fieldworker/estimate/sign/${estimate_id}/${id}/${date}`,
    ],
  });
  await checkScreens(page, '/form/', pathsIn('form'), {
    'job/:id/:client_id': [`/form/job/${id}/${client_id}`],
    'finish/:id/:client_id': [`/form/finish/${id}/${client_id}`],
    'general/:id': general.map((form) => `/form/general/${form}`),
    'tracker/:used_as/:id': [],
    'app/:used_as/:id': [],
    'estimate/:used_as/:id': [],
    'event/:used_as/:id': [],
    ':id': [`/form/${general[0]}`],
  });
  const common = pathsIn('app').filter((path) => !GUESTS.includes(path));
  await checkScreens(page, '/', common, {
    'chat/:user_id': ['/chat/1'],
    pdf: [
      `/pdf?url=${encodeURIComponent(`http://fernhollow.localhost:3000/app/workorders/showpdf/${job.event_wo_id}`)}`,
    ],
  });
});

test('a guest finds every screen whole', async ({ page }) => {
  await page.goto('/');
  await checkScreens(page, '/', GUESTS);
});
