/*
 * Checks the frame around the screens under trouble: a main script that doesn't load, a full
 * storage, no network, uploads that hang. The trouble is set up in the browser through routes,
 * init scripts and flight mode, and its place before or after the sign-in decides what the app
 * still had when it began. Other tests follow the focus through the side menu and measure that
 * notes in the frame don't move the content.
 */
import { expect, offlineNote, signIn, signInByForm, submitSignIn, test } from '../fixtures.ts';
import { add, open, pdf } from '../media/strip.ts';

test('a start that fails can be tried again', async ({ page }) => {
  await page.route('**/main-*.js', (route) => route.abort());
  await page.goto('/');
  // Lifted before the button is tapped, so that the second start gets its script. The button
  // itself has to work without that script.
  await page.unroute('**/main-*.js');
  await page.getByRole('button', { name: 'Reload' }).click();
  await page.getByLabel('Company ID').waitFor();
});

test('a device without room for anything new starts the app, and says that nobody can sign in', async ({
  page,
}) => {
  await page.addInitScript(() => {
    // Replaced on the prototype, so local and session storage both refuse to write, while reading
    // still works.
    Storage.prototype.setItem = () => {
      throw new DOMException('full', 'QuotaExceededError');
    };
  });
  await page.goto('/');
  await submitSignIn(page, 'olivia.hart');
  await expect(page.getByText('Something went wrong')).toBeVisible();
  await expect(page.getByRole('button', { name: 'Sign in' })).toBeEnabled();
});

test('a device that has just filled up still shows the app', async ({ page }) => {
  await signIn(page, 'olivia.hart');
  // An init script takes effect at the next load. The sign-in above is therefore stored normally,
  // and only the reload meets the full device.
  await page.addInitScript(() => {
    Storage.prototype.setItem = () => {
      throw new DOMException('full', 'QuotaExceededError');
    };
  });
  await page.reload();
  await expect(page.getByRole('heading', { name: 'Dashboard' })).toBeVisible();
  await expect(page.locator('#initialPageLoader')).toHaveCount(0);
});

test('the side menu keeps the focus until it closes', async ({ page }) => {
  await signInByForm(page, 'olivia.hart');
  const opener = page.getByRole('button', { name: 'Menu' });
  const menu = page.getByRole('dialog', { name: 'Menu' });
  for (const close of ['Escape', 'back']) {
    // Opened by key, so the focus starts on the opener and has a place to return to.
    await opener.press('Enter');
    await expect(menu).toBeFocused();
    // past the last entry, and round to the first one again
    await page.keyboard.press('Tab');
    // Each try presses Tab once more and fails until the focus is on `#usProfile`; the interval of
    // 0 starts the next try at once. The Tab before the loop keeps the first entry from being met
    // before the round is made.
    await expect(async () => {
      await page.keyboard.press('Tab');
      await expect(page.locator('main :focus, nav :focus')).toHaveCount(0);
      expect(await page.locator('#usProfile:focus').count()).toBe(1);
    }).toPass({ intervals: [0] });
    if (close === 'back') await page.evaluate(() => history.back());
    else await page.keyboard.press(close);
    await expect(menu).toBeHidden();
    await expect(opener).toBeFocused();
  }
});

test('the dark colours last, and are there before the app @wide', async ({ page, isMobile }) => {
  await signIn(page, 'olivia.hart');
  // On a phone the switch is inside the menu, which has to be opened first.
  if (isMobile) await page.getByRole('button', { name: 'Menu' }).click();
  await page.getByRole('switch', { name: 'Dark mode' }).click();
  // With the main script blocked, the class on `html` can't come from it after the reload.
  await page.route('**/main-*.js', (route) => route.abort());
  await page.reload();
  await expect(page.locator('html')).toHaveClass('dark');
});

test('without network the frame says so, icon and all @wide', async ({ page, context }) => {
  await signIn(page, 'olivia.hart');
  await context.setOffline(true);
  const note = offlineNote(page);
  await expect(note).toBeVisible();
  // A `use` whose symbol hasn't arrived draws nothing and has a width of 0, though the element is
  // there.
  const drawn = await note.locator('use').evaluate((use: SVGUseElement) => use.getBBox().width);
  expect(drawn).toBeGreaterThan(0);
  await context.setOffline(false);
  await expect(note).toBeHidden();
});

test('the screen stays where it is while files are uploaded, without network, and while work waits @wide', async ({
  context,
  isMobile,
  page,
}) => {
  await signIn(page, 'olivia.hart');
  // on a small phone in the large interface the bar has the least room
  if (isMobile) await page.setViewportSize({ width: 320, height: 640 });
  await page.evaluate(() => localStorage.setItem('quorvin_bigMode', 'true'));
  const files = await open(page);
  const button = files.getByRole('button', { name: 'Add file' });
  await button.scrollIntoViewIfNeeded();
  // Gives the button's distance from the top of the viewport, not its size.
  const height = async () => (await button.boundingBox())!.y;
  const before = await height();

  // The handler neither answers nor aborts, so the upload stays under way and the count stays at
  // 0/1.
  await page.route('**/leads/upload', () => undefined);
  await add(files, pdf('plan.pdf'));
  await expect(page.getByText('Uploading files: 0/1')).toBeVisible();
  // With 0 digits the difference must be below half a pixel: 412.3 and 412.6 agree, 412.3 and 413
  // don't.
  expect(await height()).toBeCloseTo(before, 0);
  await context.setOffline(true);
  await expect(offlineNote(page)).toBeVisible();
  expect(await height()).toBeCloseTo(before, 0);
  // Added without network, so this file becomes waiting work. Each state is measured against the
  // same `before`, so small shifts can't add up unnoticed.
  await add(files, pdf('permit.pdf'));
  await expect(page.locator('#usWaiting')).toBeVisible();
  expect(await height()).toBeCloseTo(before, 0);
});
