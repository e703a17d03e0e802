/*
 * Exercises the settings screen as a user does: the calendar's pop-up, the languages, the
 * switches, the guide and the clearing of the cache. Most tests put their obstacles in place
 * first, such as a blocked pop-up or a script that never arrives, and then call `openSettings`,
 * which signs in and walks there through the menu. Texts in the built scripts tell which file
 * holds a language, so `dist` must contain a build.
 */
import type { Page } from '@playwright/test';
import { readdirSync, readFileSync } from 'node:fs';
import { basename } from 'node:path';
import { answer, expect, signIn, test } from '../fixtures.ts';

/**
 * Going through the menu leaves the screen before the settings in the history, which the guide's
 * test needs for its step back. The heading is awaited so that callers can go on at once.
 */
async function openSettings(page: Page, username = 'olivia.hart'): Promise<void> {
  await signIn(page, username);
  await page.getByRole('button', { name: 'Menu' }).click();
  await page.getByRole('link', { name: 'Settings' }).click();
  await expect(title(page)).toHaveText('App settings');
}

/** Name of the build's script that holds a text. */
const scriptWith = (text: string) =>
  readdirSync('dist').find(
    (name) => name.endsWith('.js') && readFileSync(`dist/${name}`, 'utf8').includes(text),
  )!;

const title = (page: Page) => page.getByRole('heading', { level: 1 });
const calendarSwitch = (page: Page) => page.getByRole('switch', { name: 'Google Calendar' });

test('the calendar is connected and disconnected on its own page', async ({ page }) => {
  await openSettings(page);
  const sync = calendarSwitch(page);
  // The second round starts from the connection that the first one has made, so the order of the
  // two can't be changed.
  for (const action of ['Connect', 'Disconnect']) {
    // The switch is busy until its state is known; a tap before that would not start from a
    // settled state.
    await expect(sync).toHaveAttribute('aria-busy', 'false');
    // The wait for the pop-up has to begin before the click, or the event could pass unseen.
    const [popUp] = await Promise.all([page.waitForEvent('popup'), sync.click()]);
    await popUp.getByRole('button', { name: action }).waitFor();
    // The pop-up must have no handle on the app's window.
    expect(await popUp.evaluate(() => !!window.opener)).toBe(false);
    await popUp.getByRole('button', { name: action }).click();
    await popUp.getByText('You may close this window').waitFor();
    // the second time the user comes back and leaves the page open
    if (action === 'Connect') await popUp.close();
    else await page.evaluate(() => dispatchEvent(new Event('focus')));
    await expect(sync).toHaveAttribute('aria-busy', 'false');
    // Checked after 'Connect', unchecked after 'Disconnect'.
    await expect(sync).toBeChecked({ checked: action === 'Connect' });
  }
});

test('a blocked pop-up is explained, and the switch can be tried again', async ({ page }) => {
  // Runs before the page's own scripts at each load, and returns `null` as a browser does that
  // blocks the pop-up.
  await page.addInitScript(() => (window.open = () => null));
  await openSettings(page);
  await expect(calendarSwitch(page)).toHaveAttribute('aria-busy', 'false');
  await calendarSwitch(page).click();
  await expect(page.getByText('Allow pop-up windows')).toBeVisible();
  // The failed try must leave the switch neither busy nor on, or it couldn't be used again.
  await expect(calendarSwitch(page)).toHaveAttribute('aria-busy', 'false');
  await expect(calendarSwitch(page)).not.toBeChecked();
});

test('a language is chosen without network; one that never came is refused', async ({
  page,
  context,
}) => {
  // Holds names of files that have arrived completely. An aborted request fires `requestfailed`
  // instead and never gets in.
  const fetched = new Set<string>();
  page.on('requestfinished', (request) => fetched.add(basename(request.url())));
  // The French script is kept from loading before the app starts, so the device can't have it
  // later.
  await page.route(`**/${scriptWith('Interface agrandie')}`, (route) => route.abort());
  await openSettings(page);
  const spanish = scriptWith('Interfaz grande');
  // Only once the Spanish script is there may the network go, or the choice below could fail for
  // want of the file.
  await expect.poll(() => fetched.has(spanish)).toBe(true);
  await context.setOffline(true);

  const language = page.locator('#settingsLanguage');
  await language.click();
  await page.getByRole('button', { name: 'Español' }).click();
  await expect(title(page)).toHaveText('Configuración');
  await language.click();
  await page.getByRole('button', { name: 'Français' }).click();
  // The refused choice changes nothing: the list and the page's `lang` both stay Spanish.
  await expect(language).toContainText('Español');
  await expect(page.locator('html')).toHaveAttribute('lang', 'es');
});

test("a field worker's switches last", async ({ page }) => {
  await openSettings(page, 'diego.ramos');
  await expect(calendarSwitch(page)).toHaveCount(0);
  const switches = ['Big interface mode', 'Add tracker on dashboard'].map((name) =>
    page.getByRole('switch', { name }),
  );
  // The second round begins with both switches on, so it shows that switching off outlasts a
  // reload too.
  for (const checked of [true, false]) {
    for (const one of switches) await one.setChecked(checked);
    await page.reload();
    for (const one of switches) await expect(one).toBeChecked({ checked });
    // A string is compared with the whole `class` attribute, so '' means that no class is left.
    await expect(page.locator('html')).toHaveClass(checked ? 'bigMode' : '');
  }
});

test('every way back from a guide leads to the list', async ({ page }) => {
  await openSettings(page);
  const opener = page.getByRole('button', { name: 'Automatic upgrading guide' });
  // The guide has a button 'Back' in the header and another in the content; both must return the
  // focus to the link's opener.
  for (const place of ['header', 'main']) {
    await opener.click();
    await expect(page.getByRole('heading', { name: 'Automatic upgrading' })).toBeFocused();
    await page.locator(place).getByRole('button', { name: 'Back' }).click();
    await expect(opener).toBeFocused();
  }
  // A single step leaves the settings, which would fail if the two visits to the guide had left
  // entries in the history.
  await page.goBack();
  await expect(page).not.toHaveURL(/settings/);
  // Opened by address, the guide gives way to the list and the query disappears.
  await page.goto('/settings?view=upgrade');
  await expect(page).toHaveURL('/settings');
  await expect(opener).toBeVisible();
});

test('clearing the cache signs out, on the server too, and keeps the answer about the position', async ({
  page,
}) => {
  await openSettings(page);
  await page.getByRole('switch', { name: 'Big interface mode' }).check();
  await page.evaluate(() => localStorage.setItem('quorvin_allow_getting_my_location', 'true'));
  // Holds the request back for half a second. An app that reloaded without waiting for it would
  // cut it off, and the response awaited below wouldn't come.
  await page.route('**/auth/logout', (route) => setTimeout(() => route.continue(), 500));
  await page.getByRole('button', { name: 'Clear app cache' }).click();
  // Both waits are set up before the answer that causes the request and the reload.
  await Promise.all([
    page.waitForResponse('**/auth/logout'),
    page.waitForEvent('load'),
    answer(page, 'Yes'),
  ]);
  await page.getByRole('button', { name: 'I have an account' }).click();
  await expect(page.getByLabel('Company ID')).toBeVisible();
  await expect(page.locator('html')).not.toHaveClass('bigMode');
  expect(await page.evaluate(() => localStorage['quorvin_allow_getting_my_location'])).toBe('true');
});
