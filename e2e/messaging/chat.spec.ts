/*
 * Drives the chat in a browser against a server of its own, and checks that messages, files and
 * drafts are neither lost nor doubled. A test usually signs in as Olivia, opens a talk and lets a
 * colleague write from another device through the server's calls. Bad lines are made by routes
 * that hold, abort or answer a request, so the order in which a route is set and the request is
 * caused decides what a test proves. What counts is read from the talk, from the box and, for
 * unread messages and pushes, from the server.
 */
import type { Page, Route } from '@playwright/test';
import type { Company } from '../company.ts';
import { answer, expect, FAULT, holdNext, settled, signIn, test } from '../fixtures.ts';
import { stepTo } from '../media/documents.ts';
import { expectDrawn, file, pdf, photo, saveInEditor } from '../media/strip.ts';
import { colleague, show, signInConnected } from './colleague.ts';

const [olivia, marcus, diego, hugo] = [1, 2, 4, 9];

const box = (page: Page) => page.locator('#chatSendField');
const messages = (page: Page) => page.locator('.msg');
const alert = (page: Page) => page.locator('.qix-alert-in');

/**
 * Loads the chat afresh and returns once a message is on screen, so that a test doesn't act on an
 * empty talk.
 */
async function openChat(page: Page, partner: number): Promise<void> {
  await page.goto(`/chat/${partner}`);
  await expect(messages(page).last()).toBeVisible();
}

/**
 * Puts the words in at the cursor by one input event, without key presses. What stands in the box
 * already is not removed.
 */
async function write(page: Page, words: string): Promise<void> {
  await box(page).click();
  await page.keyboard.insertText(words);
}

/** Lets the server take the next message, but loses its answer. */
async function loseAnswer(page: Page, company: Company): Promise<void> {
  const answer = async (route: Route) => {
    const { pathname } = new URL(route.request().url());
    // The server has to take the message before the page sees a failure. With the abort alone the
    // message would be lost too, and a repeated one could not be told from a first one.
    await route.fetch({ url: `http://127.0.0.1:${company.port}${pathname}` });
    await route.abort();
  };
  // The route ends after one request, so that the next attempt gets through with its answer.
  await page.route('**/chat/sendMessage', answer, { times: 1 });
}

test('older messages come in above the one that is read, which stays in its place', async ({
  page,
  company,
}) => {
  await company.addMessages(diego, olivia, 100);
  await signIn(page, 'olivia.hart');
  await openChat(page, diego);
  await expect(messages(page)).toHaveCount(30);
  // The handle keeps to this very element. A locator would find another message as the first one
  // once the older ones are above it.
  const top = await messages(page).first().elementHandle();
  const place = () => top!.evaluate((message) => Math.round(message.getBoundingClientRect().top));

  // Waiting begins before the scrolling that causes the request, or a quick answer could be
  // missed.
  const arrived = page.waitForResponse('**/chat/getHistoryRoom');
  await page.locator('.chat').evaluate((talk) => (talk.scrollTop = 0));
  // Measured after the jump to the top and before the answer is awaited, since the scrolling
  // itself moves the message.
  const before = await place();
  await arrived;
  await expect(messages(page)).toHaveCount(60);
  expect(await place()).toBe(before);
});

test('the latest message stays in sight when the phone is turned', async ({ page }) => {
  await signIn(page, 'olivia.hart');
  await stepTo(page, `/chat/${diego}`);
  await expect(messages(page).last()).toBeVisible();
  // How many pixels of the talk lie below the visible part, 0 at its very end. The limit of 2
  // allows for fractions in scrollTop.
  const belowTheView = () =>
    page.locator('.chat').evaluate((box) => box.scrollHeight - box.clientHeight - box.scrollTop);
  await expect.poll(belowTheView).toBeLessThan(2);
  await page.setViewportSize({ width: 844, height: 390 });
  await expect.poll(belowTheView).toBeLessThan(2);
});

test('a message whose answer is lost reaches the talk once, and leaves the box', async ({
  page,
  company,
}) => {
  await signIn(page, 'olivia.hart');
  await openChat(page, diego);
  await loseAnswer(page, company);
  await write(page, 'On my way');
  await page.locator('#chatSendBtn').click();
  // The page gets no answer to the sending, yet the message has to show up, and a repeated attempt
  // must not add a second one.
  await expect(messages(page).filter({ hasText: 'On my way' })).toHaveCount(1);
  await expect(box(page)).toBeEmpty();
});

test('after a lost answer, a message that is sent again is the same one, and one that is written anew another', async ({
  page,
  company,
}) => {
  await signIn(page, 'olivia.hart');
  await openChat(page, diego);
  // the talk doesn't hear of the messages either
  await page.route('**/chat/getHistoryRoom', (route) => route.abort());
  // Both words are sent twice. The first stay untouched in the box, so the second attempt is the
  // same message and the talk ends with one of them. The others are deleted and typed anew, which
  // makes a new message though the words are equal, so the talk ends with two.
  for (const words of ['On my way', 'Done']) {
    await loseAnswer(page, company);
    await write(page, words);
    await page.locator('#chatSendBtn').click();
    await expect(alert(page)).toBeVisible();
    await expect(box(page)).toHaveText(words);
    if (words === 'Done') {
      await box(page).press('ControlOrMeta+a');
      await box(page).press('Delete');
      await write(page, words);
    }
    await page.locator('#chatSendBtn').click();
    await expect(box(page)).toBeEmpty();
  }
  // With the history blocked until here, the box was emptied by the answer to the second sending.
  // The reload then shows what the server has really stored.
  await page.unrouteAll({ behavior: 'ignoreErrors' });
  await page.reload();
  await expect(messages(page).last()).toContainText('Done');
  await expect(messages(page).filter({ hasText: 'On my way' })).toHaveCount(1);
  await expect(messages(page).filter({ hasText: 'Done' })).toHaveCount(2);
});

test('a message that was lost on a bad line stays, though an older one has the same words', async ({
  page,
  company,
}) => {
  // Olivia herself on a second device, so that an own message with the same words gets into the
  // talk without this page having sent it.
  const elsewhere = await colleague(company, 'olivia.hart');
  await signIn(page, 'olivia.hart');
  await openChat(page, diego);
  // The talk is left before the other device writes, so that the part of it kept here lacks the
  // first "Yes".
  await page.goto('/messenger');
  await elsewhere.write(diego, 'Yes');

  // the cached part of the talk is there, and the rest still on its way
  const asked = holdNext(page, '**/chat/getHistoryRoom');
  await page.goto(`/chat/${diego}`);
  const history = await asked;
  await write(page, 'Yes');
  // Unlike in loseAnswer, the request is dropped before the server hears of it, so this "Yes"
  // exists nowhere but in the box.
  await page.route('**/chat/sendMessage', (route) => route.abort(), { times: 1 });
  await page.locator('#chatSendBtn').click();
  await expect(alert(page)).toBeVisible();
  await history.continue().catch(() => undefined); // the app may have given it up, and asked again
  await expect(messages(page).last()).toContainText('Yes');
  // The history has now brought the "Yes" of the other device. If it were taken for the lost one,
  // the box would be emptied and the message gone.
  await expect(box(page)).toHaveText('Yes');
  await page.locator('#chatSendBtn').click();
  // One was written on the other device, and one comes from the second attempt here.
  await expect(messages(page).filter({ hasText: /^\s*Yes/ })).toHaveCount(2);
  await expect(box(page)).toBeEmpty();
});

test('the user types on while a message is on its way, and only that leaves the box', async ({
  page,
}) => {
  await signIn(page, 'olivia.hart');
  await openChat(page, diego);
  // Sends what is in the box and returns the held request. The server hears nothing of the message
  // until the test continues that request.
  const sending = async (words: string) => {
    const requested = holdNext(page, '**/chat/sendMessage');
    await box(page).pressSequentially(words);
    await page.locator('#chatSendBtn').click();
    return requested;
  };
  const first = await sending('On my way ');
  // Not awaited yet: 20 characters at 20 ms each take about 400 ms, so the answer can arrive in
  // the middle of the typing.
  const typed = box(page).pressSequentially('Do not cut the birch', { delay: 20 });
  await first.continue();
  await typed;
  await expect(messages(page).last()).toContainText('On my way');
  await expect(box(page)).toHaveText('Do not cut the birch');

  // a phone's keyboard holds the word that is being written
  const second = await sending('');
  const keyboard = await page.context().newCDPSession(page);
  // The text has six characters, so 6 puts the cursor behind the last one. The word is never
  // committed, and the box must keep it when the sent part is taken out.
  const word = { text: '! Soon', selectionStart: 6, selectionEnd: 6 };
  await keyboard.send('Input.imeSetComposition', word);
  await second.continue();
  await expect(messages(page).last()).toContainText('Do not cut the birch');
  await expect(box(page)).toHaveText('! Soon');
});

test('a file that the page lost before it was uploaded is told, and leaves the message', async ({
  page,
}) => {
  await signIn(page, 'olivia.hart');
  await openChat(page, diego);
  // The handler neither continues nor answers, so the upload hangs until the reload ends it.
  await page.route('**/chat/attachment', () => undefined);
  const upload = page.waitForRequest('**/chat/attachment');
  await page.locator('#chatAddFile input').setInputFiles(pdf('plan.pdf'));
  await upload;
  await page.reload();
  await expect(alert(page)).toContainText('no longer on this device');
  await write(page, 'Later');
  // The lost file must not keep the user from sending the words that are written after it.
  await expect(page.locator('#chatSendBtn')).toBeEnabled();
});

test('a file that was sent before stays in the box until it is sent again', async ({
  page,
  company,
}) => {
  const writer = await colleague(company, 'diego.ramos');
  await signInConnected(page, 'olivia.hart');
  await stepTo(page, `/chat/${diego}`);
  const sent = messages(page).filter({ hasText: 'plan.pdf' });
  // Returns when "Send" is enabled, so that a click on it can't come too early.
  const attach = async () => {
    await page.locator('#chatAddFile input').setInputFiles(pdf('plan.pdf'));
    await expect(page.locator('#chatSendBtn')).toBeEnabled();
  };
  await attach();
  await page.locator('#chatSendBtn').click();
  await expect(sent).toHaveCount(1);
  await attach();
  // A new message from the partner refreshes the talk, in which a file of the same name was sent
  // already. The one that is waiting in the box must not be taken for it.
  await writer.write(olivia, 'Which plan?');
  await expect(messages(page).last()).toContainText('Which plan?');
  await page.locator('#chatSendBtn').click();
  await expect(sent).toHaveCount(2);
  // After the second sending no tile may be left, or the file could go out a third time.
  await expect(page.locator('photo-tile')).toHaveCount(0);
});

test('a HEIC photo, which few browsers can show, is sent as a file', async ({ page }) => {
  await signIn(page, 'olivia.hart');
  await openChat(page, diego);
  const photo = file('IMG_1.heic', 'image/heic', '\0\0\0\x18ftypheic');
  await page.locator('#chatAddFile input').setInputFiles(photo);
  await page.locator('#chatSendBtn').click();
  await expect(messages(page).last().getByRole('button', { name: 'IMG_1.heic' })).toBeVisible();
});

test('what the partner writes just before an own message is in the talk', async ({
  page,
  company,
}) => {
  const writer = await colleague(company, 'diego.ramos');
  await signIn(page, 'olivia.hart');
  await openChat(page, diego);
  // Earlier requests have to be through first, or holdNext would catch one that has nothing to do
  // with "Stop!".
  await settled(page);
  const heard = holdNext(page, '**/chat/getListUnreadMessages');
  await writer.write(olivia, 'Stop!');
  const request = await heard;
  await write(page, 'Go on');
  await page.locator('#chatSendBtn').click();
  await expect(messages(page).last()).toContainText('Go on');
  // The partner's message is let in after the own one is on screen. It was written earlier, so it
  // belongs second from the end and not last.
  await request.continue();
  await expect(messages(page).nth(-2)).toContainText('Stop!');
});

test('a talk that did not come is asked for again, and what the server refuses stays in the box', async ({
  page,
}) => {
  await signIn(page, 'olivia.hart');
  await page.route('**/chat/getHistoryRoom', (route) => route.fulfill(FAULT));
  await page.goto(`/chat/${diego}`);
  // A trial click waits until the button could be clicked, but leaves it alone. It proves that the
  // failure is shown while the fault still stands.
  await page.getByRole('button', { name: 'Try again' }).click({ trial: true });
  await page.unrouteAll();
  await page.getByRole('button', { name: 'Try again' }).click();
  // One character more than the 20,000 that the server takes in the test with messages of any
  // kind.
  await write(page, 'x'.repeat(20_001));
  await page.locator('#chatSendBtn').click();
  await expect(alert(page)).toBeVisible();
  expect((await box(page).textContent())?.length).toBe(20_001);
  // The 30 messages of the history alone: the refused one must not stand in the talk as if it had
  // been sent.
  await expect(messages(page)).toHaveCount(30);
});

test('messages of any kind run nothing and keep within the screen', async ({ page, company }) => {
  const writer = await colleague(company, 'hugo.berg');
  await signIn(page, 'olivia.hart');
  const run: string[] = [];
  // Any of the scripts in the messages that did run would call this function and leave its mark in
  // the list.
  await page.exposeFunction('run', (what: string) => run.push(what));
  // The messages try a script, an image's error handler, a link and a frame, then an element fixed
  // over the screen, a word without a break, and a long address whose underscores must not be read
  // as markup.
  for (const message of [
    '<script>run("script")</script><img src=x onerror="run(1)"><a href="javascript:run(2)">here</a>',
    '<div style="position:fixed;inset:0">a</div><iframe srcdoc="<script>parent.run(3)</script>">',
    'W'.repeat(20_000),
    'The *last* word\nhttps://example.com/a_b_c?d=' + 'e'.repeat(300),
  ])
    await writer.write(olivia, message);
  await openChat(page, hugo);
  await expect(messages(page)).toHaveCount(4);
  // The link has to be clicked, as its script would not run by itself.
  await messages(page).first().getByText('here').click();
  await expect(messages(page).last().locator('strong')).toHaveText('last');
  const isTooWide = () =>
    page.locator('.chat').evaluate((talk) => talk.scrollWidth > talk.clientWidth);
  expect([await isTooWide(), run]).toEqual([false, []]);

  // a long text on a phone that is held sideways
  await page.setViewportSize({ width: 740, height: 360 });
  await write(page, 'Oak\n'.repeat(12));
  await expect(page.locator('#chatSendBtn')).toBeInViewport({ ratio: 1 });
});

test('a talk is read without network, with its pictures', async ({ page, company }) => {
  await signIn(page, 'olivia.hart');
  await openChat(page, marcus);
  // The pictures must have been loaded while the server was there, or nothing could be shown after
  // it has stopped.
  await expectDrawn(page.locator('.msg img'));
  await settled(page); // the talk is kept once it is shown
  await company.stop();
  await page.reload();
  await expect(messages(page)).toHaveCount(5);
  await expectDrawn(page.locator('.msg img'));
  await expect(page.getByText('cannot be loaded when you are offline')).toBeVisible();
  await company.restart();
});

test('a phone in the pocket gets a push, and a message is read only once it is seen', async ({
  page,
  company,
}) => {
  // Olivia's second device asks the server for the unread count and the pushes. It doesn't open
  // the talk, so it doesn't mark anything as read.
  const [writer, herself] = [
    await colleague(company, 'diego.ramos'),
    await colleague(company, 'olivia.hart'),
  ];
  await signIn(page, 'olivia.hart');
  await openChat(page, diego);
  await writer.write(olivia, 'Are you there?');
  await expect(messages(page).last()).toContainText('Are you there?');
  await expect.poll(() => herself.unread()).toBe(1); // of others
  const before = await herself.pushes();

  await show(page, 'hidden');
  // The server must have noticed that she is gone before the next message is written, or it might
  // send no push.
  await expect.poll(() => company.isOnline(olivia)).toBe(false);
  await writer.write(olivia, 'STOP, wrong tree!');
  // One new push stands before the earlier ones, which are unchanged.
  expect(await herself.pushes()).toEqual([expect.stringContaining('wrong tree'), ...before]);
  await settled(page);
  // The one from others and the one that came while the page was hidden. The page has settled
  // first, so that a message wrongly marked as read would show here.
  expect(await herself.unread()).toBe(2);

  await show(page, 'visible');
  await expect(messages(page).last()).toContainText('STOP, wrong tree!');
  await expect.poll(() => herself.unread()).toBe(1);
});

test('the question about a new message covers nothing that the user needs, and drops nothing', async ({
  page,
  company,
}) => {
  const writer = await colleague(company, 'marcus.lind');
  // Without the live connection the app would not ask for Marcus's messages, and the question
  // would not come.
  await signInConnected(page, 'olivia.hart');
  await stepTo(page, `/chat/${diego}`);
  const question = page.getByRole('alertdialog');
  const go = question.getByRole('button', { name: 'Go' });
  const stay = page.getByRole('button', { name: 'No', exact: true });

  await write(page, 'For Diego');
  await writer.write(olivia, 'Are you there?');
  await expect(go).toBeVisible();
  // The click fails if the question lies over the button. Sending also puts the question away.
  await page.locator('#chatSendBtn').click();
  await expect(messages(page).last()).toContainText('For Diego');
  await expect(question).toHaveCount(0);

  await page.locator('#chatAddRecord').click();
  await expect(page.locator('#chatStopRecord')).toBeVisible();
  await writer.write(olivia, 'Olivia?');
  // During a recording both "Go" and the way back ask first. After "No" the recording has to go
  // on, which the tile after the stop proves.
  await go.click();
  await stay.click();
  await page.locator('#chatBack').click();
  await stay.click();
  await page.locator('#chatStopRecord').click();
  await expect(page.locator('photo-tile')).toHaveCount(1);
  await expect(question).toHaveCount(0);

  await page.locator('#chatAddFile input').setInputFiles(await photo(page, 'oak.jpg'));
  await expect(page.locator('#ieCloseBtn')).toBeVisible();
  await writer.write(olivia, 'Hello?');
  // The same with the photo editor open: after "No" it is still there to save from, and its photo
  // joins the recording, which makes two tiles.
  await go.click();
  await stay.click();
  await saveInEditor(page);
  await expect(page.locator('photo-tile')).toHaveCount(2);
  await expect(page.locator('.chat-head')).toContainText('Diego Ramos');

  await page.locator('#chatAddRecord').click();
  await expect(page.locator('#chatStopRecord')).toBeVisible();
  await writer.write(olivia, 'Bye');
  await go.click();
  // "Yes" is the one answer here that gives up the recording and leads to the other chat.
  await answer(page, 'Yes');
  await expect(page.locator('.chat-head')).toContainText('Marcus Lind');
});

test('a photo that is still being read when the user leaves the chat waits there', async ({
  page,
}) => {
  await signIn(page, 'olivia.hart');
  await stepTo(page, `/chat/${diego}`);
  const picker = page.locator('#chatAddFile input');
  // Leaves the chat within the very event that hands over the file, sooner than a click from the
  // test could.
  await picker.evaluate((input) =>
    input.addEventListener('change', () => document.getElementById('chatBack')!.click()),
  );
  await picker.setInputFiles(await photo(page, 'oak.jpg'));
  await expect(page.locator('.chat-head')).toHaveCount(0);
  await stepTo(page, `/chat/${diego}`);
  await expectDrawn(page.locator('photo-tile img'));
});

test('the question about a new message leads from chat to chat, and each keeps its draft', async ({
  page,
  company,
}) => {
  const writer = await colleague(company, 'marcus.lind');
  await signInConnected(page, 'olivia.hart');
  await stepTo(page, `/chat/${diego}`);
  await expect(messages(page).last()).toBeVisible();
  await write(page, 'For Diego');
  await writer.write(olivia, 'Are you there?');
  await page.getByRole('alertdialog').getByRole('button', { name: 'Go' }).click();
  await expect(page.locator('.chat-head')).toContainText('Marcus Lind');
  await expect(messages(page).last()).toContainText('Are you there?');
  await expect(page.getByText('The gate code')).toHaveCount(0);
  // Diego's draft must not come along into the chat with Marcus.
  await expect(box(page)).toBeEmpty();
  await page.locator('#chatBack').click();
  await expect(page.locator('.chat-head')).toContainText('Diego Ramos');
  // The draft was kept with its own chat, and returns with it.
  await expect(box(page)).toHaveText('For Diego');
});
