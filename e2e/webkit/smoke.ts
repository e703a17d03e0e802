/** `npm run test:webkit`: the built app in WebKit, the engine of Safari and of every iPhone. The tests share one window. */
import assert from 'node:assert/strict';
import { rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { after, test, type TestContext } from 'node:test';
import { CONTROL, ENTER, startWebKit, until } from './driver.ts';

/**
 * The window and its session are shared, so the order of the tests matters: the first one signs in
 * for those that follow, and the invoice test goes on from the page on which the estimate test
 * ended.
 */
const browser = await startWebKit();
/**
 * These functions can be taken out of the object because they refer to `browser` or to local
 * variables and never to `this`.
 */
const {
  click,
  focus,
  expectGone,
  expectText,
  expectValue,
  open,
  press,
  reveal,
  run,
  setOnline,
  type,
} = browser;
after(() => browser.close());

async function takePhoto(t: TestContext): Promise<string> {
  // Both tests that take a photo get the same path, which works because they run one after the
  // other and each removes its file at the end.
  const photo = join(tmpdir(), `oak-${process.pid}.png`);
  t.after(() => rmSync(photo, { force: true }));
  writeFileSync(photo, await browser.screenshot());
  return photo;
}

/** Signs in. The old values are replaced, as the form of a used device holds the last user's. */
async function signIn(username: string): Promise<void> {
  for (const [field, text] of [
    ['#formTextInput_company', 'fernhollow'],
    ['#formTextInput_username', `${username}@example.com`],
    ['input[type=password]', 'fernhollow'],
  ]) {
    // press sends keys to whatever has the focus, so the field is focused first; Control+A then
    // selects the old value and the new text replaces it.
    await focus(field);
    await press('a', CONTROL);
    await press(text);
  }
  await click('.sign-form .btn');
  // Without a pattern, expectText accepts any text, even none: it only waits until the element is
  // there and has a box on the page.
  await expectText('#usMenu');
}

/** Whether anything is painted on the canvas. */
const isDrawnOn = (canvas: string) =>
  run<boolean>(
    `const it = document.querySelector(arguments[0]);
    const { data } = it.getContext('2d').getImageData(0, 0, it.width, it.height);
    return new Set(new Uint32Array(data.buffer)).size > 1`,
    canvas,
  );

test('the app starts, signs in and shows its frame', async () => {
  await open('/');
  await until(async () =>
    assert.ok(await run('return document.hasFocus()'), 'The window has no focus.'),
  );
  await expectText('#loginIHaveAnAccount');
  await expectGone('#initialPageLoader');
  await click('#loginIHaveAnAccount');
  await signIn('olivia.hart');
  await open('/profile');
  await expectText('main h2', /Olivia Hart/);
  await expectText('#trackerPlayStop');
  await click('#usMenu');
  await click('#usSettings');
  await expectText('h1', /App settings/);
});

test('a task takes a category, a day and a text whose box grows with its lines', async () => {
  await open('/estimator/task/create');
  await click('[role=combobox][aria-label="Task category"]');
  await click('//*[@role="option"][contains(., "Busy")]');
  await expectText('[role=combobox][aria-label="Task category"]', /Busy/);
  await expectGone('[role=option]');
  await click('[aria-label^="Date:"]');
  await click('[aria-label="Next month"]');
  const today = new Date();
  // Month 12 rolls over to January: on December 20, 2025 this gives January 15, 2026, whose label
  // is "Thursday, January 15, 2026". The 15th exists in every month, while a day such as the 31st
  // could slip into the month after.
  const day = new Date(today.getFullYear(), today.getMonth() + 1, 15);
  await click(`[aria-label="${day.toLocaleDateString('en-US', { dateStyle: 'full' })}"]`);
  await expectText('[aria-label^="Date:"]', /\/15\//);

  await focus('.growing textarea');
  // as a lazy screen does
  await run(
    `document.head.append(Object.assign(document.createElement('style'), { textContent: '.other { top: 0 }' }))`,
  );
  // Three line breaks and a word make four lines. The box is high enough when its content,
  // scrollHeight, is no taller than its visible part, clientHeight.
  await press(`${ENTER.repeat(3)}elm`);
  await until(async () =>
    assert.ok(
      await run(`const box = document.querySelector('.growing textarea');
        return box.value.endsWith('elm') && box.scrollHeight <= box.clientHeight`),
      'The text area hides lines.',
    ),
  );
});

test('an e-mail is typed in a frame whose events WebKit keeps to itself', async () => {
  await open('/estimator/client/profile/10001');
  await click('#clientMenu');
  await click('//*[contains(@class, "popmenu_item")][contains(., "Send email")]');
  await expectValue('#wInput_from', 'olivia.hart@example.com');
  await type('#wInput_subject', 'Your trees');
  await reveal('#emailText');
  await click('#emailText');
  // Bold is switched on before anything is typed, so the caret must still be in the frame after
  // this click for Elm to arrive there in bold.
  await click('.html-tools [aria-label=Bold]');
  await press('Elm');
  await until(async () =>
    assert.equal(
      await run(`return document.querySelector('#emailText').contentDocument.body.innerText`),
      'Elm',
    ),
  );
  await click('//*[@role="dialog"]//button[normalize-space()="Send"]');
  await expectGone('[role=dialog]');
  // The mail is read only once the dialog has gone. The tag in its body proves that the formatting
  // was sent along, which innerText above can't show.
  assert.match((await browser.company.lastMail())!.mail!.body, /<b>Elm/);
});

test('the lines of a pasted message stay lines', async () => {
  await open('/chat/4');
  await expectText('.msg');
  // The added paragraphs give the clipboard two blocks of real HTML. The copy listener notes what
  // was selected, which tells the loop below that the key press has arrived; until then
  // window.copied comes back as null and the match fails.
  await run(`const page = document.createElement('div');
    page.id = 'copied';
    page.innerHTML = '<p>Oak</p><p>Elm</p>';
    document.body.prepend(page);
    addEventListener('copy', () => (window.copied = String(getSelection())));`);
  // a busy browser drops keys, and a page that still draws itself may take the selection away
  await until(async () => {
    await run(`getSelection().selectAllChildren(document.querySelector('#copied'))`);
    await press('c', CONTROL);
    assert.match(await run<string>('return window.copied'), /Elm/);
  });
  await focus('#chatSendField');
  await press('v', CONTROL);
  await expectText('#chatSendField', /^Oak\nElm$/);
  await click('#chatSendBtn');
  await expectText('talk-page:last-of-type .msg:last-of-type', /^Oak\nElm/);
});

test('a masked text that is selected and typed over is replaced', async () => {
  await open('/estimator/client/profile/10003?tab=1');
  await click('[aria-label="Edit contact"]');
  const phone = '[role=dialog] input[type=tel]';
  await expectValue(phone, '(705) 555-0132');
  await focus(phone);
  await press('a', CONTROL);
  await press('4165550142');
  await expectValue(phone, '(416) 555-0142');
});

test('a comma in a number is its decimal mark', async () => {
  await open('/estimator/schedule');
  await click('#scheduleStats');
  await focus('crew-figures input[type=number]');
  await press('1,5');
  // The value of a number field is written with a dot, or is empty when the input is no number, so
  // 1.5 shows that the comma was understood.
  await expectValue('crew-figures input[type=number]', '1.5');
});

test('a map is drawn with its pins', async () => {
  await open('/estimator/lead/map');
  await expectText('.map-note', /Leads: \d+/);
  // isBlank works on a screenshot, so unlike isDrawnOn it doesn't depend on the canvas having a 2D
  // context.
  await until(async () => assert.equal(await browser.isBlank('wmap canvas'), false));
});

test('a page that is left while it writes its cache does not block the next one', async () => {
  await open('/estimator/client/list');
  await expectText('.client-row');
  // Keeps the transaction running that writes the cached list anew, as on a slow device.
  await run(`const put = IDBObjectStore.prototype.put;
    IDBObjectStore.prototype.put = function (value, key) {
      const former = this.getKey(key);
      const goOn = () => (this.getKey(key).onsuccess = goOn);
      former.onsuccess = () => {
        if (key !== 'quorvin_clientDocuments' || !former.result) return;
        window.isBusy = true;
        goOn();
      };
      return put.call(this, value, key);
    };`);
  await type('[type=search]', 'elm');
  await until(async () => assert.ok(await run('return window.isBusy')));
  // The proxy now cuts requests to the company, while the app's own files still arrive. So the
  // rows on the next page have to come from the cache.
  await setOnline(false);
  // WebKit freezes a page only when another address follows
  await open('/estimator/client/list?next');
  await expectText('.client-row');
  await setOnline(true);
});

test('an edit without network outlasts a reload, and is sent once', async () => {
  await open('/estimator/task/70014');
  await expectText('#taskComplete');
  await setOnline(false);
  await expectText('.top-note', /No internet/);
  await click('#taskComplete');
  await expectText('#usWaiting', /1/);
  await open('/profile');
  await expectText('#usWaiting', /1/);
  // The page loaded by open has a fresh navigator.onLine, though the proxy still cuts the
  // connections, so this page has to be told as well.
  await setOnline(false);
  await expectText('.top-note', /No internet/);
  await setOnline(true);
  await expectGone('#usWaiting');
  // The list goes back to the start of the window, so no earlier test may change a task's status.
  // Requests that were cut are not in it, as they got no reply.
  const changes = browser.reached.filter((line) => /^POST .*change_status/.test(line));
  assert.deepEqual(changes, ['POST /app/tasks/change_status 200']);
});

test('a client is taken on with a photo of the first job, and gets a contact, an address name and a note', async (t) => {
  const photo = await takePhoto(t);
  await open('/estimator/client/create');
  // The tag is part of the name and has to appear as text: were it read as markup, innerText would
  // lack it and the pattern further down would not match.
  await type('#formTextInput_name', 'Mill <b>Lofts');
  await click('[aria-label="Address in separate fields"]');
  for (const [label, text] of [
    ['Street', '9 Elm Street'],
    ['State', 'ON'],
    ['City', 'Fernhollow'],
  ]) {
    await type(`//label[contains(., "${label}")]//input`, text);
  }
  await type('input[name=contactEmail]', 'ann@example.com');
  await click('#formButton_createClientNext');
  await click('[role=combobox][aria-label="Referred by"]');
  await click('//*[@role="option"][contains(., "Website")]');
  // WebDriver chooses a file by typing its path into the input, which opens no file dialog.
  await type('photos input[type=file]', photo);
  await click('#ieCloseBtn');
  await expectText('.photo');
  await run('history.back()');
  await expectValue('input[name=contactEmail]', 'ann@example.com');
  await click('#formButton_createClientNext');
  await click('#formButton_createLeadCreate');

  await expectText('.client-profile', /Mill <b>Lofts/);
  await click('#addContact');
  await type('[role=dialog] input[name=name]', 'Bob');
  await type('[role=dialog] input[name=email]', 'bob@example.com');
  // Typing through WebDriver leaves the focus in the field, so Enter goes to it.
  await press(ENTER);
  await expectGone('[role=dialog]');
  await expectText('.client-profile', /Bob/);
  await reveal('#clientAddresses');
  await click('#clientAddresses');
  await type('[aria-label="Address name"]', 'Main gate');
  await press(ENTER);
  await click('#clientTabProjects');
  await expectText('.project-card', /Main gate/);

  await click('#clientTabNotes');
  await focus('#clientNoteText');
  await press('The gate is <b>green');
  await type('#clientNoteFile input', photo);
  await click('#ieCloseBtn');
  await expectText('.composer .photo');
  await click('#clientNoteSend');
  await expectText('note-entry', /The gate is <b>green/);
  await open('/estimator/client/list');
  // Bob is the contact added later, so this also shows that the list finds a client by a contact
  // other than the first.
  await type('[type=search]', 'bob@example.com');
  await expectText('.client-row', /Mill <b>Lofts/);
});

test('an estimate is priced, gets a photo and a drawing on the map, is saved and signed', async (t) => {
  const [note, photo] = ['#estimateOfficeNotes', await takePhoto(t)];
  const editor = '/estimator/estimate/create?client_id=10011&lead_id=20050';
  await open(editor);
  await expectText('.favs'); // the page has all that comes later
  await focus(note);
  await press('Gate code 4711');
  // The page is loaded again without saving, so the note has to come from a kept draft.
  await open(editor);
  await expectValue(note, 'Gate code 4711');

  await click('//button[normalize-space()="Stump grinding"]');
  await expectValue('#servTotal', '$ 220.00');
  await focus('#servTotal');
  await press('1250');
  // While the field is being edited the price shows no cents, and the typed digits have replaced
  // the 220.00 instead of joining it.
  await expectValue('#servTotal', '$ 1,250');
  await click('#servSave');
  await expectText('#estimateTotal', /1,250\.00/);
  await type('#fileSelect', photo);
  await click('#ieCloseBtn');
  await expectText('photo-tile');

  await click('#estimateScheme');
  await click('#schemeGetMapScreenshot');
  await click('[aria-label=Stickers]');
  await click('#ieAddNewNumberPicker');
  await click('#ieCloseBtn');
  await click('#estimateSubmit');
  await click('#openSign');
  await expectText('#estimateSignSums', /1,250\.00/);
  await click('#estimateSignScheme');
  // naturalWidth is 0 until the picture has loaded, and stays 0 if it can't be.
  await until(async () =>
    assert.ok(await run(`return document.querySelector('.sign-scheme').naturalWidth`)),
  );
  await click('//button[normalize-space()="Sign here"]');
  await browser.stroke('signature canvas');
  await click('#estimateSignConfirm');
  // The next test needs the signed estimate, so this one waits for the server's reply and not just
  // for the click.
  await until(async () => assert.ok(browser.reached.includes('POST /app/estimates/confirm 200')));
});

test('what was signed is invoiced and paid', async () => {
  const menu = (entry: string) => `//*[contains(@class, "popmenu_item")][contains(., "${entry}")]`;
  await click('#prTabWorkorder');
  await click('#woMenu');
  await click(menu('Create partial invoice'));
  await click('#addInvItem0');
  await click('#createBtn');
  await click('#invoiceMenu');
  await click(menu('Invoice PDF'));
  // The canvas can be there before the page of the PDF is drawn, so its pixels are read again
  // until they differ.
  await until(async () => assert.ok(await isDrawnOn('[data-page="1"] canvas')));
  await click('#pdfBack');
  await click('//button[normalize-space()="Add payment"]');
  for (const [name, option] of [
    ['Payment method', 'Cheque'],
    ['Payment account', 'Tree services'],
  ]) {
    await click(`[role=dialog] [role=combobox][aria-label="${name}"]`);
    await click(`//*[@role="option"][contains(., "${option}")]`);
    await expectText(`[role=dialog] [role=combobox][aria-label="${name}"]`, RegExp(option));
  }
  await click('//*[@role="dialog"]//button[normalize-space()="Add payment"]');
  await expectText('#invoiceStatus', /Paid/);
});

test('a crew leader starts a job with its form, whose scripts run and whose signature is drawn', async () => {
  await open('/profile');
  await click('#usMenu');
  await click('#usLogout');
  await click('//button[normalize-space()="Yes"]');
  await expectValue('#formTextInput_company', 'fernhollow');
  await signIn('diego.ramos');
  await click('//button[normalize-space()="Work time"]');
  await expectText('[id^=dashTimes]');
  // an empty time field shows no time
  assert.equal(await browser.isBlank('[id^=dashLogin]'), false);
  assert.equal(await browser.isBlank('[id^=dashLogout]'), true);

  await click('#usAgenda');
  await click('.agenda-open[data-event-index="2"]');
  await click('#jobStartWork');
  await click('select[name="data[likelihood]"] option[value="4"]');
  await click('select[name="data[severity]"] option[value="3"]');
  // 4 for likelihood times 3 for severity gives 12. Nothing here types it, so the form's own
  // script must have filled it in.
  await expectValue('[name="data[risk]"]', '12');
  await type('.form-host textarea', 'Close the road');
  const pad = '.form-host .signature-pad-canvas';
  await reveal(pad);
  await browser.stroke(pad);
  assert.ok(await isDrawnOn(pad));
  await click('//button[normalize-space()="Send"]');
  await expectText('#jobFinishWork');
});

test('a page that comes back after another user has signed in starts anew', async () => {
  await open('/profile');
  await expectText('main h2');
  // The mark lives as long as this document. If the page is brought back as it was, isOld is still
  // true; a new load clears it, and undefined arrives through WebDriver as null.
  await run('window.isOld = true');
  await open('/settings');
  await expectText('main h2');
  await run(`localStorage.setItem('quorv_user_id', '2'); history.back()`);
  await expectText('#trackerPlayStop');
  await until(async () => assert.equal(await run('return window.isOld'), null));
});
