/*
 * Follows work that is done without network, from the moment it waits in the browser until the
 * server has it or refuses it. One test writes the queue straight into `localStorage`, while the
 * others fill it through the app's own forms. `#usWaiting` is the common sign of its state: it
 * counts what waits, turns to "Not saved" after a refusal, and has to disappear once everything is
 * through. Tests that fake a refusal must lift the route again before the corrected work is sent.
 */
import type { Page } from '@playwright/test';
import { create, fillClient, fillLead, next } from '../clients/client-form.ts';
import { keysWith } from '../device.ts';
import { drawOn } from '../estimates/signature.ts';
import { addressOf, todaysJobs } from '../fieldwork/jobs.ts';
import { expect, expectTold, offlineNote, settled, signIn, test } from '../fixtures.ts';
import { goOffline, goOnline } from '../media/strip.ts';

const path = '/clients/get_us_autotax';

/**
 * Returns right after the click on the last button, without waiting for a result. The callers
 * check that themselves, because the outcome differs: a waiting request, or a message that the
 * device is full.
 */
async function takeOn(page: Page, client: string): Promise<void> {
  await page.goto('/estimator/client/create');
  await fillClient(page, client);
  await next(page).click();
  await fillLead(page, 'Fell the ash');
  await create(page).click();
}

test('work that waited is sent once and in order, however many tabs are open', async ({
  page,
  context,
}) => {
  await signIn(page, 'olivia.hart');
  // The tabs belong to one context and so share one `localStorage`. All three find the same queue,
  // and each could try to send it.
  const tabs = [page, await context.newPage(), await context.newPage()];
  const sent: number[] = [];
  // Listening on the context catches the requests of all tabs. A call sent twice would show as a
  // repeated place, and one sent out of turn as a swapped place.
  context.on('request', (request) => {
    if (request.method() === 'POST' && request.url().endsWith(path)) {
      sent.push(request.postDataJSON().place);
    }
  });

  const calls = Array.from({ length: 20 }, (_, place) => ({ url: path, doc: { place } }));
  await page.evaluate(
    (list) => localStorage.setItem('quorvin_post_requests', list),
    JSON.stringify(calls),
  );
  // The queue is complete before the tabs load the app, so they start on it at nearly the same
  // time.
  await Promise.all(tabs.map((tab) => tab.goto('/profile')));
  const left = () => page.evaluate(() => localStorage.getItem('quorvin_post_requests'));
  // a busy machine takes a second or more for each
  await expect.poll(left, { timeout: 120_000 }).toBeNull();
  // An empty queue doesn't prove that the other tabs are done. Letting them settle first means
  // that a late second sending would still be counted.
  await Promise.all(tabs.map((tab) => settled(tab)));
  expect(sent).toEqual(Array.from({ length: 20 }, (_, place) => place));
});

test('a client made in flight mode outlasts its tab, and a refusal is shown until it is mended @wide', async ({
  page,
  context,
  appUrl,
}) => {
  await signIn(page, 'olivia.hart');
  await goOffline(context, appUrl);
  await expect(offlineNote(page)).toBeVisible();
  await takeOn(page, 'Priya Raman');
  await expect(page.locator('#usWaiting')).toHaveText('Waiting to be sent 1');
  // With its only tab gone, the waiting client exists just in what the browser has stored, and the
  // new tab has to pick it up from there.
  await page.close();

  const refusal = { status: 409, json: { status: false, message: 'The office is closed' } };
  await goOnline(context);
  // No page is open between the return of the network and this route, so the client can't slip
  // through before the refusal is in place.
  await context.route('**/clients/create', (route) => route.fulfill(refusal));
  const tab = await context.newPage();
  await tab.goto('/profile');
  await tab.getByRole('button', { name: 'Not saved 1' }).click();
  const sheet = tab.getByRole('dialog');
  await expect(sheet.getByRole('listitem')).toHaveText(/Priya Raman.*The office is closed/);
  await sheet.getByRole('button', { name: 'Edit Priya Raman' }).click();
  await expect(tab.getByRole('main')).toContainText('Priya Raman');
  await tab.getByRole('button', { name: 'Not saved 1' }).click();

  await settled(tab); // the app may try more than once as it starts
  // Had the route been lifted while a try from the start of the app was still to come, that try
  // could have succeeded and left nothing for "Try again".
  await context.unrouteAll();
  // The wait begins before the click, as a quick answer would otherwise be missed.
  const made = tab.waitForResponse('**/clients/create');
  await sheet.getByRole('button', { name: 'Try again' }).click();
  expect(await (await made).json()).toMatchObject({ data: { lead_id: expect.any(Number) } });
  await expectTold(tab, 'All delayed requests have been saved.');
  await expect(sheet).toBeHidden();
  await expect(tab.locator('#usWaiting')).toBeHidden();
});

test('a full browser says so, and still sends the client who waits', async ({
  page,
  context,
  appUrl,
}) => {
  await signIn(page, 'olivia.hart');
  await goOffline(context, appUrl);
  await expect(offlineNote(page)).toBeVisible();
  await takeOn(page, 'Priya Raman');
  await expect(page.locator('#usWaiting')).toHaveText('Waiting to be sent 1');

  // What a form keeps doesn't give way.
  await page.evaluate(() => {
    // Fills the storage to the last character. The pieces halve from 8,388,608 characters down to
    // 1, and each one that fits is kept. With room for 5,000,000, the first fails, 4,194,304 fits,
    // the next two fail, 524,288 brings it to 4,718,592, and so on. A failed `setItem` leaves the
    // former value in place, so `text` stays equal to what is stored.
    for (let size = 2 ** 23, text = ''; size >= 1; size /= 2) {
      try {
        localStorage.setItem('quorvin_local_form_long', text + 'x'.repeat(size));
        text += 'x'.repeat(size);
      } catch {
        // A smaller piece may fit.
      }
    }
  });
  // The second client finds no room, and the page has to say so instead of seeming to have kept
  // it.
  await takeOn(page, 'Sam Okafor');
  await expect(page.getByText('This device is full.')).toBeVisible();

  const made = page.waitForRequest('**/clients/create');
  await goOnline(context);
  // The first client was stored before the space ran out. Sending must work without room to write
  // anything more.
  expect((await made).postDataJSON()).toMatchObject({ new_client_name: 'Priya Raman' });
  await expectTold(page, 'All delayed requests have been saved.');
  await expect(page.locator('#usWaiting')).toBeHidden();
});

test('a job form that is refused after it has waited is corrected, and goes before what waits behind it', async ({
  page,
  context,
  company,
  appUrl,
}) => {
  // The job must ask for a form at its start and not have one yet, otherwise "Start work" would
  // not lead to the form.
  const job = (await todaysJobs(company)).find(
    (one) => one.require_start_form && !one.forms.safety,
  )!;
  const send = page.getByRole('button', { name: 'Send', exact: true });
  await signIn(page, 'diego.ramos');
  await page.goto(addressOf(job));
  await expect(page.locator('#jobStartWork')).toBeVisible();
  // The form has to be on the device before the network goes, since it is opened and filled in
  // offline.
  await expect.poll(() => keysWith(page, 'Job site safety'), { timeout: 60_000 }).not.toEqual([]);
  await settled(page);
  await goOffline(context, appUrl);
  await expect(offlineNote(page)).toBeVisible();
  await page.locator('#jobStartWork').click();
  await page.getByLabel('Likelihood').selectOption('1 Rare');
  await page.getByLabel('Severity').selectOption('5 Fatal');
  await drawOn(page.locator('.formio-component-signature canvas'));
  await send.click();
  // The job counts as started on the device although neither the form nor the start has reached
  // the server.
  await expect(page.locator('#jobStatus')).toHaveText('In progress');

  const refusal = { status: 400, json: { message: 'Nobody works in this storm' } };
  await goOnline(context);
  await context.route('**/submission', (route) => route.fulfill(refusal));
  await page.getByRole('button', { name: 'Not saved 1' }).click();
  const row = page.getByRole('dialog').getByRole('listitem');
  await expect(row).toContainText('Nobody works in this storm');
  await row.getByRole('button', { name: 'Edit' }).click();
  // The form opens with what was entered before: the option "1 Rare" has the value 1. Only the
  // severity is changed, from 5 to 2, so the request below must carry a likelihood of 1 and a
  // severity of 2.
  await expect(page.getByLabel('Likelihood')).toHaveValue('1');
  await page.getByLabel('Severity').selectOption('2 First aid');
  // The refusal is lifted before the corrected form is sent, and the wait for the request is set
  // up before the click that causes it.
  await context.unroute('**/submission');
  const sent = page.waitForRequest('**/submission');
  await send.click();
  expect((await sent).postDataJSON().data).toMatchObject({ likelihood: 1, severity: 2 });
  // the form's page doesn't show what waits
  const now = async () => (await todaysJobs(company)).find(({ id }) => id === job.id);
  // The server is asked, not the page, because the start that waited behind the form has to arrive
  // as well as the form itself.
  await expect.poll(now).toMatchObject({
    event_state: 2,
    forms: { safety: { submission_id: expect.any(String) } },
  });
  await expect(page.locator('#usWaiting')).toBeHidden();
});
