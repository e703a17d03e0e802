/*
 * Takes payments for invoices in a browser and compares the dialog, the sums on screen and the
 * entries that Books reads from the company's server. The common course is to open the books, sign
 * in, fill the dialog and confirm it, while a test loses an answer, holds a request or lets a
 * colleague pay in between. The central rule is that one intended payment is booked once, however
 * often it is sent. The expected amounts build on fixed opening dues, such as $ 1,728.90 on
 * invoice 50024 and $ 203.40 on 50022, so a change to the sample data changes the sums here.
 */
import type { Locator, Page } from '@playwright/test';
import { answer, expect, expectTold, FAULT, holdNext, settled, signIn, test } from '../fixtures.ts';
import { add as addFile, photo, saveInEditor, tiles } from '../media/strip.ts';
import { Books, loseAnswer } from './books.ts';

/** Two invoices, as an address names them: the project, then the invoice. */
const PARTLY_BILLED = '20017/50024';
const SMALL_REST = '20014/50022';

/**
 * With several dialogs in the page this takes the last one, so the helpers built on it act on
 * whichever was put there last.
 */
const dialog = (page: Page) => page.getByRole('dialog').last();
const add = (page: Page) => dialog(page).getByRole('button', { name: 'Add payment' });
/**
 * Needs the exact label, since the dialog also has fields such as 'Amount #20017-I-1' for the
 * single invoices. A match by part would find several fields, and Playwright refuses to act on
 * more than one.
 */
const amount = (page: Page) => dialog(page).getByLabel('Amount', { exact: true });

/**
 * The option is looked up in the whole page rather than in the dialog, so the list may be drawn
 * outside it. A text matches part of the option, and a regular expression serves where only a
 * piece such as the card's digits is known.
 */
async function choose(page: Page, name: string, option: string | RegExp): Promise<void> {
  await dialog(page).getByRole('combobox', { name }).click();
  await page.getByRole('option', { name: option }).click();
}

/**
 * Filling leaves the cursor in the field. Leaving it as well lets the app take over the amount,
 * format it and spread it over the invoices before the next step reads them.
 */
async function fill(field: Locator, text: string): Promise<void> {
  await field.fill(text);
  await field.blur();
}

const sums = (page: Page) => page.locator('client-project-calculation');

/** The sum that was paid of the invoice on screen. */
const paidSum = (page: Page) => page.locator('.paid b');

/** Opens the payment of an invoice, by cheque unless the method says otherwise. */
async function openPayment(page: Page, invoice: string, method = 'Cheque'): Promise<void> {
  const address = `/estimator/client/project/invoice/${invoice}`;
  // Goes to the address only if the page isn't there yet. Several tests rely on this: a second
  // payment is then opened on the screen as the first one left it, without a fresh load hiding old
  // sums.
  if (!page.url().endsWith(address)) await page.goto(address);
  await page.locator('#invoiceAddPayment').click();
  await choose(page, 'Payment method', method);
  await choose(page, 'Payment account', 'Tree services');
}

test('a client pays over two invoices, and a double tap pays once', async ({
  page,
  companyPort,
}) => {
  const books = await Books.open(companyPort, 20017);
  // The second invoice of the project is 50026, with $ 519.80 due, beside 50024 with $ 1,728.90.
  await books.addInvoice();
  await signIn(page, 'olivia.hart');
  await page.getByRole('button', { name: 'Create' }).click();
  await page.getByRole('button', { name: 'Payment' }).click();
  // The client is chosen first and replaced twice within the same dialog. A client without
  // anything to pay brings a message but doesn't block the next choice.
  await dialog(page).getByRole('combobox').click();
  await page.keyboard.type('Douglas');
  await page.getByRole('option', { name: 'Douglas Pruitt' }).click();
  await expect(page.getByText('The client has no payable projects.')).toBeVisible();
  await dialog(page).getByRole('combobox').click();
  await page.keyboard.type('Jamal');
  await page.getByRole('option', { name: 'Jamal Carter' }).click();
  await choose(page, 'Payment method', 'ACH');
  const account = dialog(page).getByLabel('Account number');
  await account.fill('000123456789');
  await dialog(page).getByRole('combobox').first().click();
  await page.keyboard.type('MacRae');
  await page.getByRole('option', { name: 'Colin MacRae' }).click();
  // nobody pays from another client's account
  await expect(account).toHaveValue('');

  await choose(page, 'Payment method', 'Cheque');
  await expect(add(page)).toBeDisabled();
  await choose(page, 'Payment account', 'Tree services');
  // The amount fills the first invoice and the rest goes to the second: 1,800.00 less 1,728.90
  // leaves 71.10. Changing the first part to 100.25 then works the other way and makes the total
  // 100.25 + 71.10 = 171.35.
  await fill(amount(page), '1800');
  const boxes = dialog(page).getByRole('checkbox');
  await expect(boxes).toHaveCount(2);
  await expect(dialog(page).getByLabel(/Amount #20017-I-2/)).toHaveValue('$ 71.10');
  await fill(dialog(page).getByLabel(/Amount #20017-I-1/), '100.25');
  await expect(amount(page)).toHaveValue('$ 171.35');
  // Both clicks land on the button, yet the books must have one entry per invoice and not four.
  await add(page).dblclick();
  await expectTold(page, 'Payment was successfully added');
  await expect(page.getByRole('dialog')).toHaveCount(0);
  // The order of the two entries is left open. The dues follow from the parts: 1,728.90 less
  // 100.25 is 1,628.65, and 519.80 less 71.10 is 448.70.
  expect(await books.read()).toEqual({
    paid: expect.arrayContaining([
      [50024, 100.25],
      [50026, 71.1],
    ]),
    due: { 50024: 1628.65, 50026: 448.7 },
  });
  // arrayContaining accepts further entries, so the length is checked separately, on books read
  // once more to notice a late second booking.
  expect((await books.read()).paid).toHaveLength(2);
});

test('money for an invoice goes to no quote that the client has not accepted', async ({
  page,
  companyPort,
}) => {
  // an earlier quote, 20036, was only sent
  const books = await Books.open(companyPort, 20073);
  await books.sell(10036);
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/client/profile/10036');
  await page.locator('#clientMenu').click();
  await page.getByRole('button', { name: 'Add payment' }).click();
  await choose(page, 'Payment method', 'Cash');
  await choose(page, 'Payment account', 'Tree services');
  // 113 is due on the accepted project, so 7 of the 120 are too much. While the sent quote is
  // unticked, the app has to ask about the 7 instead of moving them there.
  await fill(amount(page), '120');
  const quote = dialog(page).getByRole('checkbox', { name: /#20036-E Sent/ });
  await expect(quote).not.toBeChecked();
  await add(page).click();
  await expect(page.getByText('$ 7.00 more than is due')).toBeVisible();
  await answer(page, 'No');
  // it takes what is left
  await quote.check();
  await expect(dialog(page).getByLabel('Amount #20036-E')).toHaveValue('$ 7.00');
  await add(page).click();
  await expect(page.getByRole('dialog')).toHaveCount(0);
  const { paid, due } = await books.read();
  // These books are those of project 20073, so they show just the 113 that settle it. The 7 went
  // to the quote, which is another project. The invoice's number isn't known beforehand, hence any
  // number will do.
  expect([paid, Object.values(due)]).toEqual([[[expect.any(Number), 113]], [0]]);
});

test('a part that is paid is paid once, though its answer is lost, the page is reloaded and another tab is behind', async ({
  page,
  context,
  companyPort,
}) => {
  test.slow();
  const books = await Books.open(companyPort, 20017);
  const paid = async () => (await books.read()).paid.map(([, amount]) => amount);
  await signIn(page, 'olivia.hart');
  await openPayment(page, PARTLY_BILLED);
  await fill(amount(page), '100');
  // This second tab opens its dialog before anything is paid and is left standing with 250
  // entered. It is confirmed much later, when its dues are out of date.
  const behind = await context.newPage();
  await openPayment(behind, PARTLY_BILLED);
  await fill(amount(behind), '250');

  // The list that comes back goes on growing as payments are sent, so it is evaluated only after
  // the retry. It has to be in place before the first click, whose answer is the one that gets
  // lost.
  const marks = await loseAnswer(page, companyPort);
  await add(page).click();
  await expect(page.getByText(/payment may have been taken/)).toBeVisible();
  // the dues are those of now, and what was entered is still there
  await expect(dialog(page)).toContainText('Total due: $ 1,628.90');
  await expect(amount(page)).toHaveValue('$ 100.00');
  // in another way it would be paid twice
  await choose(page, 'Payment method', 'Cash');
  await add(page).click();
  await expect(page.getByText(/Take this one too/)).toBeVisible();
  // Declining keeps the cash payment from being sent, which is why it adds no mark to the list.
  await answer(page, 'No');
  await page.reload();
  await openPayment(page, PARTLY_BILLED);
  await fill(amount(page), '100');
  await add(page).click();
  await expect(page.getByText(/it counts only once. To pay/)).toBeVisible();
  // Two sendings, one before and one after the reload, bear the same mark, and the books have a
  // single entry of 100. The same payment is thus recognised even by a page that was loaded anew.
  expect([marks.length, new Set(marks).size, await paid()]).toEqual([2, 1, [100]]);

  // whoever sees that it was taken may pay as much again
  await openPayment(page, PARTLY_BILLED);
  // 250 is also what the waiting tab has entered. Here it is paid on top of the 100, which makes
  // 350.
  await fill(amount(page), '250');
  await add(page).click();
  await expect(paidSum(page)).toHaveText('$ 350.00');
  // The other tab now confirms the same amount from a dialog older than that payment. The sum must
  // stay at 350, as this counts as the payment already made.
  await add(behind).click();
  await expect(paidSum(behind)).toHaveText('$ 350.00');
  expect(await paid()).toEqual([100, 250]);
  // This dialog is opened after the 350 were on screen, so the same amount is meant as a further
  // payment: 350 + 250 = 600.
  await openPayment(page, PARTLY_BILLED);
  await fill(amount(page), '250');
  await add(page).click();
  await expect(paidSum(page)).toHaveText('$ 600.00');
  expect(await paid()).toEqual([100, 250, 250]);
});

test('whoever is shown old dues, as the server fails, pays no second time', async ({
  page,
  companyPort,
}) => {
  const books = await Books.open(companyPort, 20017);
  await signIn(page, 'olivia.hart');
  // Run twice with identical expectations: the dialog shows the full 1,728.90 in both runs, and
  // the paid sum is 250 after both. The second run therefore proves that nothing was added.
  const pay = async () => {
    await openPayment(page, PARTLY_BILLED);
    await expect(dialog(page)).toContainText('Total due: $ 1,728.90');
    await fill(amount(page), '250');
    await add(page).click();
    await expect(page.getByRole('dialog')).toHaveCount(0);
    await expect(paidSum(page)).toHaveText('$ 250.00');
  };
  await pay();
  // From here on the client's details can't be read, so the next dialog has nothing newer than the
  // dues from before the first payment.
  await page.route('**/clients/details/**', (route) => route.fulfill({ status: 502 }));
  await pay();
  await expect(page.getByText(/it counts only once. To pay/)).toBeVisible();
  expect((await books.read()).paid).toEqual([[50024, 250]]);
});

test('a payment over two invoices counts on each for its part, also while the project can’t be loaded anew', async ({
  page,
  companyPort,
}) => {
  const books = await Books.open(companyPort, 20017);
  await books.addInvoice();
  await signIn(page, 'olivia.hart');
  await openPayment(page, '20017/50026');
  // Opened from 50026, the payment fills that invoice first with 519.80. The remaining 80.20 go to
  // 50024 and leave 1,728.90 less 80.20, which is 1,648.70.
  await fill(amount(page), '600');
  // With the project's details failing, the sums on screen can't come from a fresh load and must
  // be worked out from the payment itself.
  await page.route('**/project/details/**', (route) => route.fulfill(FAULT));
  await add(page).click();
  await expectTold(page, 'Payment was successfully added');
  await expect(paidSum(page)).toHaveText('$ 519.80');
  await page.locator('#prTabInvoice').click();
  await expect(page.locator('.project-invoice-due bdi')).toHaveText(['$ 1,648.70', '$ 0.00']);
  expect((await books.read()).due).toEqual({ 50024: 1648.7, 50026: 0 });
});

test('a payment that the server took before it had a fault counts once', async ({
  page,
  companyPort,
}) => {
  const books = await Books.open(companyPort, 20017);
  await signIn(page, 'olivia.hart');
  await openPayment(page, PARTLY_BILLED);
  await fill(amount(page), '100');
  const path = '/projects/process-payment';
  await page.route(
    `**${path}`,
    async (route) => {
      // Passes the payment on to the server and waits for it to be booked. The browser is then
      // given a fault instead of the real answer, and because the route applies once, the retry
      // goes through untouched.
      await route.fetch({ url: `http://127.0.0.1:${companyPort}/app${path}` });
      await route.fulfill(FAULT);
    },
    { times: 1 },
  );
  await add(page).click();
  await expect(page.getByText(/payment may have been taken/)).toBeVisible();
  await expect(paidSum(page)).toHaveText('$ 100.00');
  // the screen has the payment already, and isn't loaded anew
  await page.route('**/project/details/**', (route) => route.fulfill(FAULT));
  // The retry has to close the dialog like a success while leaving the sum at 100, since the
  // server already has this payment.
  await add(page).click();
  await expect(page.getByRole('dialog')).toHaveCount(0);
  await expect(paidSum(page)).toHaveText('$ 100.00');
  expect((await books.read()).paid).toEqual([[50024, 100]]);
});

test('two people who take the same payment take it once, each by a dialog of their own', async ({
  page,
  companyPort,
}) => {
  const books = await Books.open(companyPort, 20014);
  // Counted beforehand, so that the comparison at the end doesn't depend on payments this project
  // may already have.
  const before = (await books.read()).paid.length;
  await signIn(page, 'olivia.hart');
  await openPayment(page, SMALL_REST);
  await fill(dialog(page).getByLabel('Note'), 'From the counter');
  // A colleague pays 100 while the dialog is open. The first confirmation must book nothing and
  // show the new rest instead, 203.40 less 100 = 103.40. The amount follows, as it wasn't entered
  // by hand.
  await books.pay(50022, 100);
  await add(page).click();
  await expect(page.getByText(/Nothing was paid/)).toBeVisible();
  await expect(dialog(page)).toContainText('Total due: $ 103.40');
  await expect(amount(page)).toHaveValue('$ 103.40');
  // With the rest paid as well, nothing is due and the button is disabled. The note must outlast
  // both corrections.
  await books.pay(50022, 103.4);
  await add(page).click();
  await expect(dialog(page)).toContainText('Total due: $ 0.00');
  await expect(add(page)).toBeDisabled();
  await expect(dialog(page).getByLabel('Note')).toHaveValue('From the counter');

  const others = await Books.open(companyPort, 20017);
  await page.goto(`/estimator/client/project/invoice/${PARTLY_BILLED}`);
  await page.locator('#invoiceStatus').click();
  // Setting the status to 'Paid' asks for a payment of the whole rest, so this second way into a
  // payment has to notice a colleague's money as well.
  await dialog(page).getByRole('radio', { name: 'Paid', exact: true }).check();
  await choose(page, 'Payment method', 'Cash');
  await choose(page, 'Payment account', 'Tree services');
  await expect(amount(page)).toHaveValue('$ 1,728.90');
  await others.pay(50024, 1000);
  const apply = page.getByRole('button', { name: 'Apply' });
  // The first click only corrects the amount, 1,728.90 less 1,000 = 728.90. The second one pays
  // it.
  await apply.click();
  await expect(amount(page)).toHaveValue('$ 728.90');
  await apply.click();
  await expect(page.locator('#invoiceStatus')).toHaveText('Paid');
  // The two new entries on 20014 are those the colleague made, so the dialog added none there. On
  // 20017 the 1,000 and the 728.90 together make up the 1,728.90.
  expect([(await books.read()).paid.length - before, (await others.read()).paid]).toEqual([
    2,
    [
      [50024, 1000],
      [50024, 728.9],
    ],
  ]);
});

test('whoever goes on with a payment after a restart reads that a colleague has taken money meanwhile', async ({
  page,
  companyPort,
}) => {
  const books = await Books.open(companyPort, 20017);
  await signIn(page, 'olivia.hart');
  await openPayment(page, PARTLY_BILLED);
  await fill(amount(page), '500');
  // The colleague pays exactly the amount entered here. The draft must nevertheless keep its 500
  // and not be taken as done.
  await books.pay(50024, 500);
  await page.reload();
  // Only the button is pressed, without openPayment, which would choose method and account again.
  // The amount has to come from what the app kept over the reload.
  await page.locator('#invoiceAddPayment').click();
  await expect(amount(page)).toHaveValue('$ 500.00');
  // The message names the due before and after, 1,728.90 less 500 = 1,228.90, with a no-break
  // space behind the currency sign.
  await expectTold(page, '#20017-I-1: $\u00a01,728.90 → $\u00a01,228.90');
});

test('whoever closes a payment while the app looks at what is due is told that nothing was paid', async ({
  page,
  companyPort,
}) => {
  const books = await Books.open(companyPort, 20014);
  const { paid } = await books.read();
  await signIn(page, 'olivia.hart');
  await openPayment(page, SMALL_REST);
  // Set up before the click and not awaited yet, because it is fulfilled only when the request is
  // made. Awaiting it here would block the test before the button is pressed.
  const held = holdNext(page, '**/clients/details/10014');
  await add(page).click();
  const look = await held;
  const sending = page.getByText('the payment is being sent');
  await expect(sending).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(page.getByRole('dialog')).toHaveCount(0);
  // Only now does the look at the dues go on, with the dialog already closed. The payment must be
  // dropped and not sent after all, so the books have to equal those read at the start.
  await look.continue();
  await expectTold(page, 'Payment was not added');
  await expect(sending).toBeHidden();
  expect((await books.read()).paid).toEqual(paid);
});

test('whoever closes a payment that is being sent again reads that it may have been taken before', async ({
  page,
  companyPort,
}) => {
  const books = await Books.open(companyPort, 20017);
  await signIn(page, 'olivia.hart');
  await openPayment(page, PARTLY_BILLED);
  await fill(amount(page), '100');
  // The first sending is booked but its answer lost, so from here on the payment may have been
  // taken.
  await loseAnswer(page, companyPort);
  await add(page).click();
  const message = page.getByText(/payment may have been taken/);
  await expect(message).toBeVisible();
  await expect(dialog(page)).toContainText('Total due: $ 1,628.90');
  const held = holdNext(page, '**/clients/details/10017');
  await add(page).click();
  const look = await held;
  // The warning gives way while the second attempt is running. It has to return once that attempt
  // is broken off, because closing the dialog says nothing about what became of the first.
  await expect(message).toBeHidden();
  await page.keyboard.press('Escape');
  await expect(page.getByRole('dialog')).toHaveCount(0);
  await look.continue();
  await expect(message).toBeVisible();
  // The one entry is that of the first sending; the attempt that was broken off has added none.
  expect((await books.read()).paid).toHaveLength(1);
});

test('whoever is back after the app has ended in the middle of a payment is told, until they send it again', async ({
  page,
  companyPort,
}) => {
  const books = await Books.open(companyPort, 20014);
  const before = (await books.read()).paid.length;
  await signIn(page, 'olivia.hart');
  await openPayment(page, SMALL_REST);
  const held = holdNext(page, '**/clients/details/10014');
  await add(page).click();
  await held;
  // The page ends while the request is still held, so the app can't know how the payment went and
  // has to remember that it was begun.
  await page.reload();
  // The pattern includes U+2069, the invisible character that ends an isolated piece of text, here
  // the sum. The message must outlast a second reload, too, and goes once the payment is sent
  // again.
  const message = page.getByText(/\$\s203.40\u2069\sNo answer came to this payment/);
  await expect(message).toBeVisible();
  await page.reload();
  await expect(message).toBeVisible();
  await openPayment(page, SMALL_REST);
  await add(page).click();
  await expect(page.getByRole('dialog')).toHaveCount(0);
  await expect(message).toBeHidden();
  expect((await books.read()).paid).toHaveLength(before + 1);
});

test('whoever closes a payment that is on its way after a save, and goes on elsewhere, stays there', async ({
  page,
}) => {
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/client/project/estimate/20043');
  await page.locator('#estimateMenu').click();
  await page.getByRole('button', { name: 'Edit', exact: true }).click();
  await page.locator('#estimateSubmit').click();
  await page.getByRole('button', { name: 'Add payment' }).click();
  await choose(page, 'Payment method', 'Cash');
  await choose(page, 'Payment account', 'Tree services');
  await fill(amount(page), '100');
  // Here it is the payment itself that is held, not the look at the dues before it. Cancelling
  // comes too late to stop it, so it succeeds after the user has moved on.
  const held = holdNext(page, '**/projects/process-payment');
  await add(page).click();
  const payment = await held;
  await dialog(page).getByRole('button', { name: 'Cancel' }).click();
  await page.getByRole('link', { name: 'Agenda' }).click();
  await expect(page).toHaveURL(/agenda/);
  await payment.continue();
  await expectTold(page, 'Payment was successfully added');
  // The address was right before the answer came, so it is checked again after the app has come to
  // rest. A late jump back to the project would show here.
  await settled(page);
  await expect(page).toHaveURL(/agenda/);
});

test('whoever closes a payment and then confirms it is told that nothing was paid', async ({
  page,
}) => {
  await signIn(page, 'olivia.hart');
  await openPayment(page, SMALL_REST);
  // 250 is 46.60 more than the 203.40 due, which brings up a question over the dialog. The dialog
  // is closed beneath it, and a 'Yes' given afterwards must not pay.
  await fill(amount(page), '250');
  await add(page).click();
  await expect(page.getByText('$ 46.60 more than is due')).toBeVisible();
  await dialog(page).getByRole('button', { name: 'Close' }).click();
  await expect(page.getByRole('dialog')).toHaveCount(0);
  await answer(page, 'Yes');
  await expectTold(page, 'Payment was not added');
});

test('a card that declines is replaced by another, and too much is paid', async ({
  page,
  companyPort,
}) => {
  const books = await Books.open(companyPort, 20014);
  await books.addCard(10014, 'credit');
  await books.addCard(10014, 'declining');
  await signIn(page, 'olivia.hart');
  await openPayment(page, SMALL_REST, 'Credit card');
  const card = dialog(page).getByRole('combobox', { name: 'Credit card' });
  // The card added last is the one preselected, and it is the one that declines.
  await expect(card).toContainText('0002');
  // Paying by card makes the total 5.09 higher than the 203.40 due.
  await expect(dialog(page)).toContainText(/Total payment\s*\$ 208.49/);
  await add(page).click();
  await expect(page.getByText('The card was declined')).toBeVisible();
  await choose(page, 'Credit card', /4242/);
  await fill(amount(page), '250');
  await add(page).click();
  await expect(page.getByText('$ 46.60 more than is due')).toBeVisible();
  await answer(page, 'Yes');
  await expect(sums(page)).toContainText('- $ 46.60');
  const { paid, due } = await books.read();
  // The invoice is credited with the 250 entered, without the extra for the card. 203.40 less 250
  // leaves -46.60, so a due may become negative when the user agrees to it.
  expect([paid.at(-1), due[50022]]).toEqual([[50022, 250], -46.6]);
});

test('a photo of the cheque goes along as it was turned after it had been added', async ({
  page,
  companyPort,
}) => {
  const books = await Books.open(companyPort, 20014);
  await signIn(page, 'olivia.hart');
  await openPayment(page, SMALL_REST);
  const strip = dialog(page).locator('photos');
  // The strip's own add goes by another name here, since add already stands for the dialog's
  // payment button.
  await addFile(strip, await photo(page, 'counterfoil.jpg'));
  await tiles(strip).click();
  await page.locator('#galleryEdit').click();
  await page.getByRole('button', { name: 'Rotate right' }).click();
  await saveInEditor(page);
  await add(page).click();
  await expect(page.getByRole('dialog')).toHaveCount(0);
  const [[name, address]] = await books.receipts();
  // Measured inside the page, where createImageBitmap is available. A quarter turn swaps the
  // sides, so a picture wider than it is high shows that the turned version of the upright photo
  // was sent.
  const [width, height] = await page.evaluate(async (address) => {
    const picture = await createImageBitmap(await (await fetch(address)).blob());
    return [picture.width, picture.height];
  }, address);
  expect([name, width > height]).toEqual(['counterfoil.jpg', true]);
});
