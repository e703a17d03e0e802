/*
 * Drives the messenger in a real browser while other users act on the same company server through
 * `colleague`, so that messages and read marks reach the page from outside. The tests share one
 * starting state, four unread messages in two talks, and follow the badge and the rows as that
 * number changes. Several hold, fail or cut off requests to fix the order in which answers arrive.
 * The last two deal with a restarted server and with what the device keeps when there is no
 * network.
 */
import type { Page, Route } from '@playwright/test';
import { keptOnDevice, keysWith, removeCached } from '../device.ts';
import { expect, offlineNote, signIn, signOut, test } from '../fixtures.ts';
import { colleague, signInConnected } from './colleague.ts';

const olivia = 1;

/**
 * `hasText` matches any part of the row, the message preview included, so a name quoted in another
 * talk's last message would match too.
 */
const row = (page: Page, name: string) => page.locator('.messenger-row', { hasText: name });
const badge = (page: Page) => page.locator('#usChat .count');

/**
 * Ends only when the row shows its 3 unread messages, so a test that calls this starts with the
 * list already loaded.
 */
async function openMessenger(page: Page): Promise<void> {
  await signInConnected(page, 'olivia.hart');
  await page.locator('#usChat').click();
  await expect(row(page, 'Diego Ramos')).toContainText('3');
}

test('a message comes as it is written, and the question opens its chat', async ({
  page,
  company,
}) => {
  await openMessenger(page);
  await expect(badge(page)).toHaveText('4');
  const amir = await colleague(company, 'amir.saleh');
  await amir.write(olivia, 'The *big* one is down, see https://oak.example');
  // The message raises the count from 4 to 5 without a reload or a click. Its row then shows 1,
  // and the asterisks have become a `strong` element.
  await expect(badge(page)).toHaveText('5');
  await expect(row(page, 'Amir Saleh').locator('strong')).toHaveText('big');
  await expect(row(page, 'Amir Saleh')).toContainText('1');

  const question = page.getByRole('alertdialog', { name: 'Talk with Amir Saleh' });
  await question.getByRole('button', { name: 'Go' }).click();
  await expect(page.locator('.msg')).toContainText('The big one is down');
  await page.locator('#chatBack').click();
  // Opening the chat has read the one new message: 5 - 1 = 4.
  await expect(badge(page)).toHaveText('4');
});

test('opens with what is unread by now, and an older list takes no message back', async ({
  page,
  company,
}) => {
  await signIn(page, 'olivia.hart');
  await expect(badge(page)).toHaveText('4');
  // The same user reads talk 4 from elsewhere. It holds 3 of the 4 unread messages, which is why
  // the badge is expected to show 1 below.
  await (await colleague(company, 'olivia.hart')).read(4);
  let answer: () => void = () => undefined;
  const isTold = new Promise<void>((resolve) => (answer = resolve));
  const url = `http://127.0.0.1:${company.port}/app/users/chat`;
  // The real answer is fetched at once but handed over only after `answer()`. The list is
  // therefore older than the message written in between, and applying it blindly would wipe that
  // message from the row.
  const answerLate = async (route: Route) => {
    const response = await route.fetch({ url });
    await isTold;
    await route.fulfill({ response });
  };
  await page.route('**/users/chat', answerLate, { times: 1 });
  await page.locator('#usChat').click();
  // The list is still held back here, so this count can't have come from it.
  await expect(badge(page)).toHaveText('1');
  await (await colleague(company, 'marcus.lind')).write(olivia, 'They said yes!');
  await expect(badge(page)).toHaveText('2');
  answer();
  await expect(row(page, 'Marcus Lind')).toContainText('They said yes!');
});

test('finds by name and by message, and marks all as read, in another tab too', async ({
  page,
  context,
}) => {
  await openMessenger(page);
  // A page of the same context shares the signed-in session, so this is a second tab of the same
  // user.
  const other = await context.newPage();
  await other.goto('/profile');
  await expect(badge(other)).toHaveText('4');
  // The word stands in a message and not in a name, so this covers the search by text.
  await page.getByRole('searchbox').fill('gate');
  await expect(page.locator('.messenger-row')).toHaveCount(1);
  await page.getByRole('searchbox').fill('');
  await page.getByRole('button', { name: 'Unread (4)' }).click();
  await expect(page.locator('.messenger-row')).toHaveCount(2);

  // one of the two talks can't be marked now
  await page.route('**/chat/getHistoryRoom', (route) =>
    route.request().postDataJSON().to === 4 ? route.fulfill({ status: 500 }) : route.continue(),
  );
  await page.getByRole('button', { name: 'Mark all as read' }).click();
  // Talk 4 keeps its 3 messages because its request fails, while the other talk's single one is
  // marked: 4 - 1 = 3. One failure must not undo or stop the rest.
  await expect(badge(page)).toHaveText('3');
  await expect(page.locator('.qix-alert._error')).toBeVisible();
  await expect(page.locator('.messenger-row')).toHaveCount(1);
  await page.unroute('**/chat/getHistoryRoom');
  await page.getByRole('button', { name: 'Mark all as read' }).click();
  await expect(badge(page)).toBeHidden();
  await expect(badge(other)).toBeHidden();
  // With nothing unread left, the filter goes away and the whole list is back, read talks
  // included.
  await expect(page.getByRole('button', { name: 'Recent' })).toBeHidden();
  await expect(row(page, 'Hugo Berg')).toBeVisible();
});

test('goes on after a restart of the server, with a token that has expired meanwhile', async ({
  page,
  company,
}) => {
  await openMessenger(page);
  // Tokens expire before the stop, so the page must cope with an old token and a broken connection
  // at once.
  await company.expireTokens();
  await company.stop();
  await company.restart();
  // the first request may go over a connection that the old server has closed
  const diego = await colleague(company, 'diego.ramos').catch(() =>
    colleague(company, 'diego.ramos'),
  );
  await diego.write(olivia, 'While you were away');
  // The page has to find its own way back to the server, hence far more time than the default.
  await expect(row(page, 'Diego Ramos')).toContainText('While you were away', { timeout: 30_000 });
  // the connection is back, as nothing else tells of this one
  await diego.write(olivia, 'And now');
  await expect(row(page, 'Diego Ramos')).toContainText('And now');
});

test('shows the kept list without network, and leaves nothing behind', async ({ page }) => {
  await openMessenger(page);
  await page.context().setOffline(true);
  await page.locator('#usBack').click();
  await page.locator('#usChat').click();
  await expect(row(page, 'Diego Ramos')).toContainText('The gate code is 4471.');
  await page.context().setOffline(false);
  await expect(offlineNote(page)).toBeHidden();

  await signOut(page);
  // The message text was kept on the device for offline use, so signing out has to remove it
  // before the next user signs in.
  expect(await keysWith(page, 'gate code')).toEqual([]);
  await signIn(page, 'hugo.berg');
  await page.locator('#usChat').click();
  await expect(row(page, 'Olivia Hart')).toBeVisible();
  await expect(badge(page)).toBeHidden();

  const findCached = async () =>
    Object.keys(await keptOnDevice(page)).find((key) => key.includes('messenger_user'));
  // The list may be stored a little after it is drawn, so its key is polled for.
  await expect.poll(findCached).toBeTruthy();
  // The network goes first, otherwise the page could fetch and store the list again after its
  // removal.
  await page.context().setOffline(true);
  await removeCached(page, (await findCached())!);
  await page.locator('#usBack').click();
  await page.locator('#usChat').click();
  await expect(page.getByRole('main')).toContainText('No internet connection');
});
