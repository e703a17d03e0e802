/*
 * These tests drive the chat from both ends and check what each user reads and what stays on the
 * device. In the first, two users in separate browser contexts write in turn, through lost network
 * and a server restart, and their lists of messages must come out equal. The other two share one
 * device between users: a sign-out must delete an unsent message, while a session that the server
 * ends must keep it for its writer alone.
 */
import type { Browser, Page } from '@playwright/test';
import { keysWith } from '../device.ts';
import {
  answer,
  endSession,
  expect,
  expectSignedIn,
  settled,
  signIn,
  signOut,
  submitSignIn,
  test,
} from '../fixtures.ts';
import { pdf, photo, saveInEditor } from '../media/strip.ts';

/**
 * User ids as the chat's address takes them, so /chat/4 is the talk with Diego.
 */
const [olivia, diego] = [1, 4];

/** Signs in another user, on a device of their own. */
async function signInElsewhere(browser: Browser, username: string): Promise<Page> {
  // A new context has its own storage and network state, so taking one user offline leaves the
  // other connected.
  const page = await (await browser.newContext()).newPage();
  await signIn(page, username);
  return page;
}

const box = (page: Page) => page.locator('#chatSendField');

/**
 * Waits for a message to show, so it suits only a talk that has some. The empty talks below are
 * opened with a plain goto.
 */
async function openChat(page: Page, partner: number): Promise<void> {
  await page.goto(`/chat/${partner}`);
  await expect(page.locator('.msg').last()).toBeVisible();
}

async function write(page: Page, words: string): Promise<void> {
  await box(page).click();
  await page.keyboard.type(words);
}

/**
 * Without words it sends what is already there: typed text, files or a recording. The wait for an
 * empty field keeps the next words from joining these.
 */
async function send(page: Page, words = ''): Promise<void> {
  if (words) await write(page, words);
  await page.locator('#chatSendBtn').click();
  await expect(box(page)).toBeEmpty();
}

/** Reads all messages on the screen, without their times. */
const talk = (page: Page): Promise<string[]> =>
  page
    .locator('.msg')
    .evaluateAll((messages) =>
      messages.map((message) =>
        message.querySelector('img') ? 'picture' : message.querySelector('span, bdi')!.innerHTML,
      ),
    );

/**
 * Retries until the message has arrived, so it also serves to keep the two users in step.
 */
const expectLast = (page: Page, words: string) =>
  expect(page.locator('.msg').last()).toContainText(words);

test('two people write, attach and lose the network in turn, and read the same talk', async ({
  page: hers,
  browser,
  company,
}) => {
  const his = await signInElsewhere(browser, 'diego.ramos');
  await signIn(hers, 'olivia.hart');
  await expect(hers.locator('#usChat')).toContainText('4');
  await openChat(hers, diego);
  await openChat(his, olivia);
  await expect(hers.locator('.chat-head ava ._ok')).toBeVisible();

  await write(hers, 'Please take the ');
  // Bold is switched on for the next keys and off again after them, so only "long" ends up in
  // strong in the talk read below.
  await hers.getByRole('button', { name: 'Bold' }).click();
  await hers.keyboard.type('long');
  await hers.getByRole('button', { name: 'Bold' }).click();
  await send(hers, ' ladder');
  await expectLast(his, 'Please take the long ladder');

  const chooser = his.waitForEvent('filechooser');
  await his.locator('#chatAddFile').click();
  // Two files and one text, sent at once, make three messages: the words, plan.pdf and the
  // picture.
  await (await chooser).setFiles([pdf('plan.pdf'), await photo(his, 'oak.jpg')]);
  await saveInEditor(his);
  await send(his, 'Here is the plan');
  await expect(hers.locator('.msg img')).toBeVisible();

  await hers.locator('#chatAddRecord').click();
  await hers.locator('#chatStopRecord').click();
  await send(hers);
  await expectLast(his, 'recording');

  await write(hers, 'Use the ');
  await hers.context().setOffline(true);
  await expect(hers.getByText('cannot be loaded when you are offline')).toBeVisible();
  // Typing goes on without network though sending can't. The field keeps its text until she is
  // back: "Use the ", "old " and "north gate" arrive as one message.
  await hers.keyboard.type('old ');
  await expect(hers.locator('#chatSendBtn')).toBeDisabled();
  await send(his, 'Which gate?');
  await send(his, 'The one behind the house?');
  await hers.context().setOffline(false);
  await expectLast(hers, 'The one behind the house?');
  await send(hers, 'north gate');
  await expectLast(his, 'Use the old north gate');

  await company.expireTokens();
  // Typed before the server stops and sent after it is back, with no new sign-in by the test in
  // between.
  await write(his, 'On our way');
  await company.stop();
  await company.restart();
  await send(his);
  await expectLast(hers, 'On our way');
  await send(hers, 'Thank you');
  await expectLast(his, 'Thank you');

  // The talk shows 30 older messages before the first one written here, so the slice must hold
  // exactly the ten new ones, in order.
  const page = 30;
  const read = await talk(hers);
  expect(read.slice(page)).toEqual([
    'Please take the <strong>long</strong> ladder',
    'Here is the plan',
    'plan.pdf',
    'picture',
    expect.stringContaining('recording'),
    'Which gate?',
    'The one behind the house?',
    'Use the old north gate',
    'On our way',
    'Thank you',
  ]);
  expect(await talk(his)).toEqual(read);

  await hers.goto('/messenger');
  // The sign showed 4 before she opened this talk. From 1, his two messages bring it to 3 while
  // she is on another page.
  await expect(hers.locator('#usChat')).toContainText('1');
  await send(his, 'One more thing');
  await send(his, 'Bring the key');
  await expect(hers.locator('#usChat')).toContainText('3');
  await expect(hers.locator('#messengerUser0')).toContainText('Bring the key');
  await his.context().close();
});

test('signing out in the middle of a message leaves nothing of the talk to the next user', async ({
  page,
  context,
}) => {
  await signIn(page, 'olivia.hart');
  await openChat(page, diego);
  await write(page, 'Only for Diego');
  // The draft reaches the device's storage some time after the typing, so a reload before that
  // could lose it.
  await expect.poll(() => keysWith(page, 'Only for Diego')).not.toEqual([]);
  await page.reload();
  await expect(box(page)).toHaveText('Only for Diego');
  await write(page, ', please');

  // A page of the same context shares its storage and session. Signing out here has to bring the
  // first page, with its half-written message, back to the sign-in form too.
  const other = await context.newPage();
  await other.goto('/profile');
  await signOut(other);
  await expect(page.getByLabel('Company ID')).toBeVisible();
  await settled(page);
  // Looked up after the page has settled, because a late save of the last words could put the
  // draft back after the sign-out had deleted it.
  expect(await keysWith(page, /Only for Diego|gate code|Ramos/)).toEqual([]);

  await submitSignIn(page, 'marcus.lind');
  await expectSignedIn(page);
  await page.goto(`/chat/${diego}`);
  await expect(page.getByText('No messages yet')).toBeVisible();
  await expect(box(page)).toBeEmpty();
});

test('an unsent message outlasts a session that the server ends, for its user alone, and a sign-out deletes it', async ({
  page,
}) => {
  const tile = page.locator('photo-tile');
  await signIn(page, 'olivia.hart');
  await openChat(page, diego);
  await write(page, 'Half a sentence');
  await expect(box(page)).toHaveText('Half a sentence');
  await page.locator('#chatAddFile input').setInputFiles(pdf('plan.pdf'));
  // The file has to be attached before the session ends, as its tile is expected back later.
  await expect(page.locator('#chatSendBtn')).toBeEnabled();
  await endSession(page);

  await submitSignIn(page, 'marcus.lind');
  await expectSignedIn(page);
  await page.goto(`/chat/${diego}`);
  await expect(page.getByText('No messages yet')).toBeVisible();
  await expect(box(page)).toBeEmpty();
  await expect(tile).toHaveCount(0);
  await page.locator('#chatBack').click();
  await signOut(page);

  await submitSignIn(page, 'olivia.hart');
  await expectSignedIn(page);
  await openChat(page, diego);
  // Text and file have both outlasted Marcus's session and his sign-out on the same device.
  await expect(box(page)).toHaveText('Half a sentence');
  await expect(tile).toHaveCount(1);
  await page.locator('#chatBack').click();
  // Signs out step by step, since the question has to be read before it is answered.
  await page.locator('#usMenu').click();
  await page.locator('#usLogout').click();
  await expect(page.getByRole('alertdialog')).toContainText('not sent yet will be deleted');
  await answer(page, 'Yes');
  // The same user returns, so an empty field means that the draft is deleted and not just hidden
  // from someone else.
  await submitSignIn(page, 'olivia.hart');
  await expectSignedIn(page);
  await openChat(page, diego);
  await expect(box(page)).toBeEmpty();
});
