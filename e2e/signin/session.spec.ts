/*
 * Follows a session from sign-in to its end, with the browser's storage, several tabs and a server
 * that can expire tokens, stop and restart. Some tests take control of the timing: they hold
 * requests in a route until a promise resolves, or begin to wait for a reply before the step that
 * causes it. Some also read the device's storage or the recorded requests, to see what the screen
 * alone wouldn't show.
 */
import type { BrowserContext, Route } from '@playwright/test';
import { keysWith } from '../device.ts';
import {
  expect,
  expectSignedIn,
  settled,
  signInByForm,
  signOut,
  submitSignIn,
  test,
} from '../fixtures.ts';

test('an expired token is renewed once for all requests that it stops', async ({
  page,
  company,
}) => {
  await signInByForm(page, 'olivia.hart');
  await page.goto('about:blank'); // an open app would renew the token
  await company.expireTokens();

  const replies: { path: string; status: number }[] = [];
  page.on('response', (reply) => {
    const { pathname } = new URL(reply.url());
    if (pathname.startsWith('/app/')) replies.push({ path: pathname, status: reply.status() });
  });
  // no reply before there are two requests with the token
  let count = 0;
  // Gate for the requests that carry a token: the first waits, the second opens it, and later ones
  // find it open. Thus at least two requests have been made with the expired token before any
  // reply to them can start a renewal. Those without a token pass at once.
  const second = Promise.withResolvers<void>();
  await page.route('**/app/**', async (route) => {
    if (route.request().headers()['authorization']) {
      if (++count === 2) second.resolve();
      await second.promise;
    }
    await route.continue();
  });
  await page.goto('/');

  const pathsOf = (wanted: number) =>
    replies.filter(({ status }) => status === wanted).map(({ path }) => path);
  await expect.poll(() => pathsOf(401).length).toBeGreaterThan(1);
  // Each path that was refused must also have been answered with 200, which shows that the stopped
  // requests were repeated after the single renewal.
  await expect.poll(() => pathsOf(401).filter((path) => !pathsOf(200).includes(path))).toEqual([]);
  expect(replies.filter(({ path }) => path === '/app/token/refresh')).toHaveLength(1);
  await expectSignedIn(page);
});

test('signing out leaves nothing of the user, whatever an earlier visit or another tab has stored', async ({
  page,
  context,
}) => {
  await signInByForm(page, 'olivia.hart');
  await page.goto('/estimator/lead/list');
  await expect.poll(() => keysWith(page, 'quorvin_formattedLeadDocuments')).not.toEqual([]);
  // The documents are on the device by now, so their absence here means that they are kept
  // somewhere other than localStorage.
  expect(await page.evaluate(() => Object.keys(localStorage).join())).not.toContain('Documents');
  // An earlier version kept its cache in the web view's storage.
  await page.evaluate(() => localStorage.setItem('quorvin_workorder_7', '{"name":"Old copy"}'));
  await page.goto('/profile');
  // The new visit must take the old entry out of localStorage, yet `keysWith` still finds it
  // afterwards: it was moved, not dropped, and signing out has to clear it from its new place.
  await expect.poll(() => page.evaluate(() => 'quorvin_workorder_7' in localStorage)).toBe(false);
  expect(await keysWith(page, 'quorvin_workorder_7')).not.toEqual([]);

  const other = await context.newPage();
  await other.goto('/estimator/lead/list');
  await signOut(page);
  await expect(other.getByLabel('Company ID')).toBeVisible();
  await settled(page);
  // the form remembers who signed in last
  await expect
    .poll(() => keysWith(page, /olivia|diego|eyJ|Old copy|Documents|docs_|latLong/i))
    .toEqual(['quorvin_local_form_formCompany']);
  await page.goto('/profile');
  await expect(page.getByLabel('Company ID')).toBeVisible();
});

test('all tabs belong to who has signed in or out last', async ({ page, context }) => {
  await signInByForm(page, 'olivia.hart');
  const other = await context.newPage();
  await other.goto('/');
  await expectSignedIn(other);
  await signOut(page);
  await submitSignIn(page, 'diego.ramos');
  await expect(other.getByRole('main').getByText('Diego Ramos')).toBeVisible();
});

/** Serves a second company that answers everything, and gives the addresses to which a token was sent there. */
async function otherCompany(context: BrowserContext): Promise<string[]> {
  // The array is returned while still empty and the route goes on filling it, so a caller must
  // read it at the end.
  const withToken: string[] = [];
  await context.route('http://elm.localhost:3000/**', (route) => {
    if (route.request().headers()['authorization']) withToken.push(route.request().url());
    return route.fulfill({
      json: { status: true },
      headers: { 'access-control-allow-origin': '*' },
    });
  });
  return withToken;
}

for (const [typed, where] of [
  ['elm', 'the same tab'],
  ['elm', 'a second tab'],
  ['typo', 'the same tab'],
  ['typo', 'a second tab'],
] as const) {
  test(`the company ID "${typed}", typed in ${where} during a slow sign-in, changes nothing`, async ({
    page,
    context,
  }) => {
    const leaked = await otherCompany(context);
    const other = where === 'a second tab' ? await context.newPage() : page;
    // In the one-tab case both names mean the same page, and the set keeps it from being loaded
    // twice.
    for (const tab of new Set([other, page])) await tab.goto('/');
    const held = Promise.withResolvers<Route>();
    // The handler only passes the route on, which leaves the sign-in request pending until
    // `auth.continue()` below. All that is typed in between falls into that gap.
    await page.route('**/app/auth', held.resolve);
    await submitSignIn(page, 'olivia.hart');
    const auth = await held.promise;

    const checked = other.waitForResponse(`http://${typed}.localhost:3000/app/settings/online?*`);
    await other.getByLabel('Company ID').fill(typed);
    await other.getByLabel('Company ID').blur();
    // the form that is being sent makes no check of its own accord
    if (other === page) await page.locator('#loginForgotPassword').click();
    await checked;
    await expect(
      other.locator(typed === 'elm' ? '._company._ok' : '._company._error'),
    ).toBeVisible();
    await auth.continue();
    await expectSignedIn(page);

    // After the reload the app must still ask the company it signed in to, with a token that is
    // accepted there.
    const answer = page.waitForResponse('http://fernhollow.localhost:3000/app/allUsers');
    await page.reload();
    expect((await answer).status()).toBe(200);
    expect(leaked).toEqual([]);
  });
}

test('a token that the server cannot read any more ends the session', async ({ page }) => {
  await signInByForm(page, 'olivia.hart');
  // to the server, that is the same as a token from before its data was deleted
  await page.evaluate(() => {
    const token = localStorage['quorvin_authorization'];
    // The token stands inside both entries, so both are changed alike. With one left intact, the
    // app might still send a token that the server can read.
    for (const key of ['quorvin_authorization', 'quorv_http_headers']) {
      localStorage[key] = localStorage[key].replace(token, `${token}AA`);
    }
  });
  await page.reload();
  await expect(page.getByLabel('Company ID')).toBeVisible();
});

test('a user without a role who opens a screen of the estimators is told why they have to sign in', async ({
  page,
}) => {
  await signInByForm(page, 'hugo.berg');
  await page.goto('/estimator/lead/list');
  await expect(page.getByText('Your session has ended')).toBeVisible();
  await expect(page.getByLabel('Company ID')).toBeVisible();
});

test('the app outlives its server', async ({ page, company }) => {
  await signInByForm(page, 'olivia.hart');
  await company.stop();
  await page.reload();
  await expect(page.getByRole('heading', { name: 'Dashboard' })).toBeVisible();
  await company.restart();
  const answer = page.waitForResponse((reply) => reply.url().includes('/app/') && reply.ok());
  await page.reload();
  await answer;
  await expect(page.getByRole('heading', { name: 'This week' })).toBeVisible();
});
