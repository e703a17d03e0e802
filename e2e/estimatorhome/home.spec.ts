/*
 * Drives the estimator's start page and the global search in a browser, signed in as one user. The
 * first two tests follow the sales figures: through a loss of network and after a colleague
 * deletes an estimate on the server. The others type into the search field and check which groups
 * of results appear, in which order, and what remains after navigation, a late answer or a time
 * offline.
 */
import { expect, offlineNote, signIn, test } from '../fixtures.ts';
import { Office } from '../office.ts';

test('an estimator starts on the sales figures, and has them without network too', async ({
  page,
  context,
}) => {
  await signIn(page, 'olivia.hart');
  await expect(page).toHaveURL(/estimator\/dashboard$/);
  const week = page.locator('#estDashboard_this_week');
  await expect(week).toContainText('895.00');

  // Leaving the dashboard and returning makes the page show the figures anew while no server can
  // be reached, so 895.00 has to come from what the browser holds.
  await context.setOffline(true);
  await page.locator('#usLeadMap').click();
  await page.locator('#usDashboard').click();
  await expect(week).toContainText('895.00');
  await context.setOffline(false);

  await page.locator('#estDashboardToday').click();
  await page.getByRole('link', { name: '20046-E' }).click();
  await expect(page).toHaveURL(/client\/project\/estimate\/20046$/);
});

test('the sales figures keep up with the estimates while they are on the screen', async ({
  page,
  companyPort,
}) => {
  // The clock is replaced before signing in so that timers the page starts run on it. The jump of
  // 60,000 ms further down then stands for a minute on screen, without a wait or a reload.
  await page.clock.install();
  await signIn(page, 'olivia.hart');
  const week = page.locator('#estDashboard_this_week');
  await expect(week).toContainText('895.00');
  const marcus = await new Office(companyPort, 'marcus.lind').signIn();
  await marcus.ask('/estimates/delete', { id: 30045 });
  await page.clock.fastForward(60_000);
  await expect(week).not.toContainText('895.00');
});

test('one text finds all that belongs to a client, and is there again on the way back', async ({
  page,
  context,
}) => {
  await signIn(page, 'olivia.hart');
  await page.locator('#usSearch').click();
  const field = page.locator('#globalSearchSearch input');
  const results = page.locator('#globalSearchResults');
  await expect(field).toBeFocused();

  // the answer to the first text comes after that to the second
  const held = Promise.withResolvers<void>();
  await page.route('**/app/search', async (route) => {
    if (route.request().postDataJSON()?.query === 'whitlock') await held.promise;
    await route.fallback();
  });
  // The first request has to be under way before the second text is typed. Otherwise the field
  // might send just the later text and there would be no late answer to test.
  const asked = page.waitForRequest('**/app/search');
  await field.fill('whitlock');
  await field.press('Enter');
  await asked;
  await field.fill('Marinescu');
  await field.press('Enter');
  await expect(results).toContainText('Sofia Marinescu');
  // Listening starts before the release, because an answer that arrived first would be missed and
  // the wait would run into its timeout.
  const late = page.waitForResponse('**/app/search');
  held.resolve();
  await late;

  await page.locator('#globalSearchShow_clients').click();
  await expect(results.getByRole('heading').first()).toContainText('Leads');
  // Had the late answer to "whitlock" replaced the newer results, that name would stand here.
  await expect(results).not.toContainText('Whitlock');
  await expect(results).toContainText(/\d\/20\d\d\b/);
  await results.getByRole('link', { name: 'Lead 20046-L' }).click();
  await expect(page).toHaveURL(/project\/lead\/20046$/);
  await page.goBack();
  await expect(field).toHaveValue('Marinescu');
  await expect(results).toContainText('Sofia Marinescu');

  // Markup has to be searched for as plain text, and nothing is found for it.
  await field.fill('<img src=x onerror=alert(1)>');
  await expect(results).toContainText('Nothing found');
  await page.locator('#globalSearchHistory').click();
  await page.getByRole('button', { name: 'Marinescu' }).click();
  await expect(field).toHaveValue('Marinescu');
  await expect(results).toContainText('Sofia Marinescu');

  // without network a search waits for it
  await context.setOffline(true);
  await expect(offlineNote(page)).toBeVisible();
  await field.fill('Nyberg');
  await expect(results).toContainText('No internet connection');
  await context.setOffline(false);
  await expect(results).toContainText('Astrid Nyberg');
});

test('whoever leaves out the clients that a text has found sees the leads from the first one on', async ({
  page,
}) => {
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/search');
  await expect(page.locator('#globalSearchSearch input')).toBeFocused();
  await page.locator('#globalSearchSearch input').fill('Fernhollow');
  const results = page.locator('#globalSearchResults');
  const heading = (kind: string) => results.getByRole('heading', { name: kind });
  await expect(heading('Clients')).toBeInViewport();
  // Scrolling 1500 pixels down moves the first heading out of view. When the clients are then left
  // out, the list has to return to its top, or the user would land amid the leads.
  await results.locator('.scroll-box').evaluate((box) => (box.scrollTop = 1500));
  await expect(heading('Clients')).not.toBeInViewport();
  await page.locator('#globalSearchShow_clients').click();
  await expect(heading('Leads')).toBeInViewport();
});
