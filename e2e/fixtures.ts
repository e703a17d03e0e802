import { setTimeout } from 'node:timers/promises';
import {
  type BrowserContext,
  expect,
  type Locator,
  type Page,
  type Request,
  type Route,
  test as base,
} from '@playwright/test';
import { Company } from './company.ts';
import { type AppServer, serveApp } from './web-server.ts';

interface WorkerFixtures {
  server: Company;
  /** Port at which the browser finds the company's server. */
  companyPort: number;
  app: AppServer;
  appUrl: string;
}

/** Answer of a company's server that has a fault, for a route. */
export const FAULT = {
  status: 500,
  headers: { 'access-control-allow-origin': '*' },
  json: {},
};

/* eslint-disable no-empty-pattern -- Playwright reads from it what a fixture needs */

/** A test with a fresh company. Each worker has a web server for the build in dist/ and a company server. */
export const test = base.extend<{ company: Company }, WorkerFixtures>({
  server: [
    async ({}, use) => {
      const company = await Company.start();
      await use(company);
      await company.end();
    },
    { scope: 'worker' },
  ],
  companyPort: [({ server }, use) => use(server.port), { scope: 'worker' }],
  app: [
    async ({}, use) => {
      const app = await serveApp('dist');
      await use(app);
      app.close();
    },
    { scope: 'worker' },
  ],
  appUrl: [({ app }, use) => use(app.url), { scope: 'worker' }],
  // the build looks for companies at port 3000
  launchOptions: [
    async ({ launchOptions, companyPort }, use) => {
      const rules = ['localhost:3000', '*.localhost:3000'].map(
        (host) => `MAP ${host} 127.0.0.1:${companyPort}`,
      );
      const args = [...(launchOptions.args ?? []), `--host-resolver-rules=${rules}`];
      await use({ ...launchOptions, args });
    },
    { scope: 'worker' },
  ],
  baseURL: ({ appUrl }, use) => use(appUrl),
  // somebody who has seen the onboarding
  storageState: ({ appUrl }, use) => {
    const localStorage = [{ name: 'quorvin_onboarding_passed', value: 'true' }];
    return use({ cookies: [], origins: [{ origin: appUrl, localStorage }] });
  },
  context: async ({ context }, use, info) => {
    // An alert stays while the mouse rests on it, and a test leaves the mouse where it clicked last.
    context.on('page', (page) => {
      watchTraffic(page);
      const hovered = page.locator('.qix-alert-in:hover, .qix-alert-progress:hover').first();
      const takeOff = async () => {
        await page.mouse.move(0, 0);
        await setTimeout(300); // its time goes on until the test tries again
      };
      void page.addLocatorHandler(hovered, takeOff, { noWaitAfter: true });
    });
    // the app fetches more files in idle time than a page lists by default
    await context.addInitScript(() => performance.setResourceTimingBufferSize(2000));
    await context.addInitScript(rememberAlerts);
    await context.addInitScript(holdQuestions);
    await context.addInitScript(holdMinutes);
    // The app caches what it shows a moment later: on a busy machine a test would be faster.
    const setOffline = context.setOffline.bind(context);
    context.setOffline = async (isOffline) => {
      const isSettled = (page: Page) => settled(page, 3000).catch(() => undefined); // a test may hold a request
      if (isOffline) await Promise.all(context.pages().map(isSettled));
      await setOffline(isOffline);
    };
    await use(context);
    if (info.status !== info.expectedStatus)
      await info.attach('not saved', { body: await refusals(context), contentType: 'text/plain' });
    // a route that still fetches its answer when the test ends is no fault
    for (const routed of [context, ...context.pages()])
      await routed.unrouteAll({ behavior: 'ignoreErrors' });
    // other devices of this test would stay connected during the next ones, and could end their session
    for (const other of context.browser()!.contexts()) if (other !== context) await other.close();
  },
  company: [
    async ({ server }, use) => {
      await server.reset();
      await renewSessions(server);
      await use(server);
    },
    { auto: true },
  ],
});

/** What each page has asked for and not got yet, and when it last asked or was answered. */
const traffic = new WeakMap<Page, { open: Set<Request>; last: number }>();

/** What the map's workers ask for. If one ends before the answer, its request stays open for ever. */
const OF_WORKERS = /^blob:|\/maps\/shapes\//;

function watchTraffic(page: Page): void {
  const state = { open: new Set<Request>(), last: Date.now() };
  traffic.set(page, state);
  page.on('request', (request) => {
    state.last = Date.now();
    // the requests of the document before don't always end
    if (request.isNavigationRequest()) state.open.clear();
    if (!OF_WORKERS.test(request.url())) state.open.add(request);
  });
  const end = (request: Request) => {
    state.last = Date.now();
    state.open.delete(request);
  };
  // a request whose body the app doesn't read never finishes
  page.on('response', (response) => end(response.request()));
  page.on('requestfinished', end);
  page.on('requestfailed', end);
}

/**
 * Waits until a page has asked for nothing for half a second. Playwright's own "networkidle" tells only whether that was ever so
 * since the document was loaded, and the app goes from screen to screen in one document.
 */
export async function settled(page: Page, timeout = 30_000): Promise<void> {
  const state = traffic.get(page)!;
  // what the test has just done may have no request yet
  state.last = Date.now();
  const isQuiet = () => !state.open.size && Date.now() - state.last > 500;
  await expect.poll(isQuiet, { timeout, intervals: [100] }).toBe(true);
}

/**
 * Taps "Try again" on a screen whose request `failing` is answered with a fault. The app may ask again by itself, too: the
 * fault stays until nothing is under way.
 */
export async function tryAgain(page: Page, failing: string | RegExp): Promise<void> {
  const again = page.getByRole('button', { name: 'Try again' });
  await expect(again).toBeVisible();
  await settled(page);
  await page.unroute(failing);
  await again.click();
}

/** Reads why work on the device wasn't saved, for the report of a failed test. */
async function refusals(context: BrowserContext): Promise<string> {
  const { origins } = await context.storageState().catch(() => ({ origins: [] }));
  const notes = origins
    .flatMap(({ localStorage }) => localStorage)
    .filter(({ name }) => name.endsWith('_owners'));
  const texts = notes.flatMap(({ name, value }) =>
    [...value.matchAll(/"refusal":("(?:[^"\\]|\\.)*")/g)].map(([, text]) => `${name}: ${text}`),
  );
  return texts.join('\n') || 'nothing was refused';
}

/**
 * Keeps what the app does each minute from coming in the middle of a test that is slow, on a screen that is to be old. A test with
 * Playwright's clock has its minutes.
 */
function holdMinutes(): void {
  const start = window.setInterval;
  const hour = 60 * 60_000;
  window.setInterval = ((handler: TimerHandler, time?: number, ...args: unknown[]) =>
    start(handler, time === 60_000 ? hour : time, ...args)) as typeof setInterval;
}

/** Has the page remember the texts of its alerts: on a busy machine one may leave before a test has looked. */
function rememberAlerts(): void {
  // a frame without scripts reports the observer as an error
  if (window !== top) return;
  const told = new Set<string>();
  Object.assign(window, { told });
  const look = () => {
    for (const text of document.querySelectorAll('.qix-alert p')) told.add(text.textContent);
  };
  const changes = { childList: true, subtree: true, characterData: true };
  new MutationObserver(look).observe(document, changes);
}

/**
 * Keeps a question from leaving while a test that stands still is about to answer it, as the keyboard does that is in it. Its time
 * counts once the test taps something, and after twenty seconds for a test that leaves it unanswered.
 */
function holdQuestions(): void {
  if (window !== top) return;
  const holds = new WeakMap<Element, number>();
  const questions = () => document.querySelectorAll('[role=alertdialog]');
  const release = (question: Element) => {
    holds.set(question, 0);
    question.dispatchEvent(new Event('focusout'));
  };
  // again and again: the real focus comes and goes
  setInterval(() => {
    for (const question of questions()) {
      const left = holds.get(question) ?? 40;
      if (!left) continue;
      holds.set(question, left - 1);
      question.firstElementChild?.dispatchEvent(new Event('focusin', { bubbles: true }));
      if (left === 1) release(question);
    }
  }, 500);
  addEventListener('pointerdown', () => questions().forEach(release), { capture: true });
}

/** The messages and questions that have been shown since the page was loaded. */
export const toldOn = (page: Page): Promise<string[]> =>
  page.evaluate(() => [...(window as never as { told: Set<string> }).told]);

/** Expects that a message has been shown since the page was loaded. */
export const expectTold = (page: Page, text: string): Promise<void> =>
  expect.poll(() => toldOn(page)).toContainEqual(expect.stringContaining(text));

/** Says yes when the app asks about a visit before it saves it: by the hour of the test, its time may be past. */
export const saveAllTheSame = (page: Page): Promise<void> =>
  page.addLocatorHandler(page.getByText('Save it all the same?'), () =>
    page.getByRole('button', { name: 'Yes', exact: true }).click(),
  );

/** The frame's note that there is no network. A screen that couldn't be loaded says the same in its own place. */
export const offlineNote = (page: Page): Locator =>
  page.locator('.top-note').filter({ hasText: 'No internet connection' });

/** Holds back the next request to an address, and gives it once the app has sent it: `continue()` lets it go on. */
export const holdNext = (page: Page, address: string): Promise<Route> =>
  new Promise((resolve) => void page.route(address, resolve, { times: 1 }));

/** Answers the latest question. It leaves by itself, but not while the keyboard is in it. */
export async function answer(page: Page, name: 'Yes' | 'No', timeout?: number): Promise<void> {
  const button = page.getByRole('button', { name, exact: true }).last();
  await button.focus({ timeout });
  await button.click({ timeout });
}

/** Saves the estimate that is open in the editor, although some of its work has no price. */
export async function saveUnpriced(page: Page): Promise<void> {
  await page.locator('#estimateSubmit').click();
  await expect(page.getByText('No price\nAre you sure?')).toBeVisible();
  await answer(page, 'Yes');
}

/** Fills the sign-in form and sends it. */
export async function submitSignIn(
  page: Page,
  username: string,
  password = 'fernhollow',
): Promise<void> {
  // The form restores the last user's values. If that happens in the middle of `fill`, both texts are joined.
  for (const [label, text] of [
    ['Company ID', 'fernhollow'],
    ['Username', `${username}@example.com`],
  ]) {
    const field = page.getByLabel(label);
    await field.fill(text);
    if ((await field.inputValue()) !== text) await field.fill(text);
  }
  await page.getByLabel('Password', { exact: true }).fill(password);
  await page.getByRole('button', { name: 'Sign in' }).click();
}

/** Signs in with the form, and waits until the app shows the user's first screen. */
export async function signInByForm(page: Page, username: string): Promise<void> {
  await page.goto('/');
  await submitSignIn(page, username);
  await expectSignedIn(page);
}

/**
 * What the app stores when a session starts. The rest of what a device holds comes from the company, which each test has
 * anew.
 */
const SESSION_KEYS = [
  ...['deviceID', 'quorv_user_id', 'quorv_http_url', 'quorv_http_headers'],
  ...['quorvin_authorization', 'quorvin_token_expire', 'quorvin_user', 'quorvin_permissions'],
  'quorvin_local_form_formCompany', // who signed in last
];

/**
 * The sessions that this worker's tests have started, by username, and whether the present test uses them. A second device
 * of the same user needs its own.
 */
const sessions = new Map<string, { stored: Record<string, unknown>; isInUse: boolean }>();

/** Makes the sessions of earlier tests ready for the next one, except those whose token isn't valid any more. */
async function renewSessions(server: Company): Promise<void> {
  for (const [username, session] of sessions) {
    session.isInUse = false;
    const isValid = await server.accepts(String(session.stored['quorvin_authorization']));
    if (!isValid) sessions.delete(username);
  }
}

/**
 * Opens the app for a signed-in user, and waits until it shows their first screen. Only a worker's first test fills in the
 * form; in later ones the app starts with that session. Use `signInByForm` where the sign-in itself matters, and where the
 * test steps back from the first screen: without the form's entry in the history, that would lead out of the app.
 */
export async function signIn(page: Page, username: string): Promise<void> {
  const session = sessions.get(username);
  if (session && !session.isInUse && page.url() === 'about:blank') {
    session.isInUse = true;
    const restore = (stored: object) => void Object.assign(localStorage, stored);
    const script = await page.addInitScript(restore, session.stored);
    await page.goto('/');
    await script.dispose();
    return expectSignedIn(page);
  }
  await signInByForm(page, username);
  const all = Object.entries(await page.evaluate(() => ({ ...localStorage })));
  const stored = Object.fromEntries(all.filter(([key]) => SESSION_KEYS.includes(key)));
  sessions.set(username, { stored, isInUse: true });
}

export async function signOut(page: Page): Promise<void> {
  const logout = page.locator('#usLogout');
  const question = page.getByRole('alertdialog');
  const signInForm = page.getByLabel('Company ID');
  // An alert may cover a button, and it stays as long as the pointer is on it. A click that took too long has still worked, and
  // a second one replaces its question.
  await expect(async () => {
    if (await signInForm.isVisible()) return;
    if (!(await question.isVisible())) {
      await page.mouse.move(0, 0);
      if (!(await logout.isVisible())) await page.locator('#usMenu').click({ timeout: 8000 });
      await logout.click({ timeout: 8000 });
    }
    await answer(page, 'Yes', 8000);
    await expect(signInForm).toBeVisible({ timeout: 8000 });
  }).toPass({ timeout: 60_000 });
}

/** Starts the app anew, and has the company's server end the session, as after a deactivation of its user. */
export async function endSession(page: Page): Promise<void> {
  const answer = { ...FAULT, status: 401, json: { message: 'Unregistered Token' } };
  await page.route('**/allUsers', (route) => route.fulfill(answer), { times: 1 });
  await page.reload();
}

export async function expectSignedIn(page: Page): Promise<void> {
  await expect(page.locator('#usLogout')).toBeAttached({ timeout: 40_000 });
}

export { expect };
