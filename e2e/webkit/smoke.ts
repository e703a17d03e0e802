/** `npm run test:webkit`: the built app in WebKit, the engine of Safari and of every iPhone. The tests share one window. */
import assert from 'node:assert/strict';
import { rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { after, test, type TestContext } from 'node:test';
import { CONTROL, ENTER, startWebKit, until } from './driver.ts';

const browser = await startWebKit();
const { click, expectGone, expectText, expectValue, open, press, run, setOnline, type } = browser;
after(() => browser.close());

async function takePhoto(t: TestContext): Promise<string> {
  const photo = join(tmpdir(), `oak-${process.pid}.png`);
  t.after(() => rmSync(photo, { force: true }));
  writeFileSync(photo, await browser.screenshot());
  return photo;
}

test('the app starts, signs in and shows its frame', async () => {
  await open('/');
  await expectText('#loginIHaveAnAccount');
  await expectGone('#initialPageLoader');
  await until(async () =>
    assert.ok(await run('return document.hasFocus()'), 'The window has no focus.'),
  );
  await click('#loginIHaveAnAccount');
  await type('#formTextInput_company', 'fernhollow');
  await type('#formTextInput_username', 'olivia.hart@example.com');
  await type('input[type=password]', 'fernhollow');
  await click('.sign-form .btn');
  await expectText('#usMenu');
  await open('/profile');
  await expectText('main h2', /Olivia Hart/);
  await expectText('#trackerPlayStop');
  await click('#usMenu');
  await click('#usSettings');
  await expectText('h1', /App settings/);
});

test('a select takes a choice, also inside a dialog', async () => {
  await open('/bench/select');
  await click('[role=combobox][aria-label=Crew]');
  await click('//*[@role="option"][contains(., "Stump grinder")]');
  await expectText('#reports', /crew .*4/);
  await expectGone('[role=option]');
  await click('//button[.="In a dialog"]');
  await click('[role=dialog] [role=combobox]');
  await click('//*[@role="option"][contains(., "Climbers")]');
  await expectText('lib-modal [role=combobox]', /Climbers/);
});

test('a day is picked', async () => {
  await open('/bench/dates');
  await click('[aria-label^="Due:"]');
  await click('[aria-label="Thursday, March 20, 2025"]');
  await expectText('#reports', /due "2025-03-20"/);
});

test('an amount that is clicked and typed over is replaced', async () => {
  await open('/bench/money');
  await click('select-money input');
  await press('1250');
  await expectValue('select-money input', '$ 1,250');
});

test('an e-mail is typed in a frame whose events WebKit keeps to itself', async () => {
  await open('/bench/richtext');
  await click('#mail');
  await click('.html-tools [aria-label=Bold]');
  await press('Elm');
  await expectText('#reports', /mail .*<b>Elm/);
});

test('the lines of a pasted message stay lines', async () => {
  await open('/bench/richtext');
  await expectText('#chat');
  await run(`const page = document.createElement('div');
    page.innerHTML = '<p>Oak</p><p>Elm</p>';
    document.body.prepend(page);
    getSelection().selectAllChildren(page);`);
  await press('c', CONTROL);
  await click('#chat');
  await press('v', CONTROL);
  await expectText('#reports', /chat "Oak<br>Elm"/);
});

test('a masked text that is selected and typed over is replaced', async () => {
  await open('/bench/inputs');
  await expectValue('input[type=tel]', '(705) 555-0100');
  await click('input[type=tel]');
  await press('a', CONTROL);
  await press('4165550142');
  await expectValue('input[type=tel]', '(416) 555-0142');
});

test('a comma in a number is its decimal mark', async () => {
  await open('/bench/inputs');
  await click('input[type=number]');
  await press('1,5');
  await expectText('#reports li:last-child', /trees "1\.5"/);
});

test('a text area grows, also once the page has got another style sheet', async () => {
  await open('/bench/inputs');
  await click('.growing textarea');
  await run(
    `document.head.append(Object.assign(document.createElement('style'), { textContent: '.other { top: 0 }' }))`,
  );
  await press(`oak${ENTER.repeat(2)}elm`);
  await until(async () =>
    assert.ok(
      await run(`const box = document.querySelector('.growing textarea');
        return box.scrollHeight <= box.clientHeight`),
      'The text area hides lines.',
    ),
  );
});

test('an empty time field shows no time', async () => {
  await open('/bench/forms');
  await expectValue('#formTimeInput_end', '');
  await expectGone('#initialPageLoader');
  assert.equal(await browser.isBlank('#formTimeInput_start'), false);
  assert.equal(await browser.isBlank('#formTimeInput_end'), true);
});

test('a page that is left while it uses its databases does not block the next one', async () => {
  await open('/bench/offline');
  await expectText('form .btn');
  // Keeps each transaction of the app running, as on a slow device.
  await run(`const begin = IDBDatabase.prototype.transaction;
    IDBDatabase.prototype.transaction = function (...given) {
      const transaction = begin.apply(this, given);
      const store = transaction.objectStore(transaction.objectStoreNames[0]);
      const goOn = () => (store.get('none').onsuccess = goOn);
      goOn();
      window.isBusy = true;
      return transaction;
    };
    void bench.tryAgain();`);
  await until(async () => assert.ok(await run('return window.isBusy')));
  await open('/bench/offline?next');
  await expectText('form .btn');
  await run('bench.tryAgain().then(() => (window.isDone = true))');
  await until(async () => assert.ok(await run('return window.isDone'), 'The queue is stuck.'));
});

test('an edit without network outlasts a reload, and is sent once', async () => {
  await open('/bench/offline');
  await expectText('form .btn');
  await setOnline(false);
  await expectText('.top-note', /No internet/);
  await type('form label:nth-of-type(1) input', 'Priya Raman');
  await type('form label:nth-of-type(2) input', 'Fell the ash');
  await click('form .btn');
  await click('#usWaiting');
  await expectText('.waiting', /Priya Raman/);
  await open('/profile');
  await expectText('#usWaiting', /1/);
  await setOnline(false);
  await expectText('.top-note', /No internet/);
  await setOnline(true);
  await expectGone('#usWaiting');
  const creations = browser.reached.filter((line) => /^POST .*clients\/create/.test(line));
  assert.deepEqual(creations, ['POST /app/clients/create 200']);
});

test('a client is taken on with a photo of the first job, and gets a contact, an address name and a note', async (t) => {
  const photo = await takePhoto(t);
  await open('/estimator/client/create');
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
  await press(ENTER);
  await expectGone('[role=dialog]');
  await expectText('.client-profile', /Bob/);
  await click('#clientAddresses');
  await type('[aria-label="Address name"]', 'Main gate');
  await press(ENTER);
  await click('#clientTabProjects');
  await expectText('.project-card', /Main gate/);

  await click('#clientTabNotes');
  await click('#clientNoteText');
  await press('The gate is <b>green');
  await type('#clientNoteFile input', photo);
  await click('#ieCloseBtn');
  await expectText('.composer .photo');
  await click('#clientNoteSend');
  await expectText('note-entry', /The gate is <b>green/);
  await open('/estimator/client/list');
  await type('[type=search]', 'bob@example.com');
  await expectText('.client-row', /Mill <b>Lofts/);
});

test('an estimate is priced, gets a photo and a drawing on the map, is saved and signed', async (t) => {
  const [note, photo] = ['#estimateOfficeNotes', await takePhoto(t)];
  const editor = '/estimator/estimate/create?client_id=10011&lead_id=20050';
  await open(editor);
  await expectText('.favs'); // the page has all that comes later
  await click(note);
  await press('Gate code 4711');
  await open(editor);
  await expectValue(note, 'Gate code 4711');

  await click('//button[normalize-space()="Stump grinding"]');
  await click('#servTotal');
  await press('1250');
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
  await until(async () =>
    assert.ok(await run(`return document.querySelector('.sign-scheme').naturalWidth`)),
  );
  await click('//button[normalize-space()="Sign here"]');
  await browser.stroke('signature canvas');
  await click('#estimateSignConfirm');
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
  await click('#pdfBack');
  await click('//button[normalize-space()="Add payment"]');
  for (const [name, option] of [
    ['Payment method', 'Cheque'],
    ['Payment account', 'Tree services'],
  ]) {
    await click(`[role=dialog] [role=combobox][aria-label="${name}"]`);
    await click(`//*[@role="option"][contains(., "${option}")]`);
  }
  await click('//*[@role="dialog"]//button[normalize-space()="Add payment"]');
  await expectText('#invoiceStatus', /Paid/);
});

test('a page that comes back after another user has signed in starts anew', async () => {
  await open('/profile');
  await expectText('main h2');
  await run('window.isOld = true');
  await open('/bench/inputs');
  await expectText('#reports');
  await run(`localStorage.setItem('quorv_user_id', '2'); history.back()`);
  await expectText('main h2');
  await until(async () => assert.equal(await run('return window.isOld'), null));
});
