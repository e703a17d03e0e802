/*
 * Two browser tests of the Send Email/SMS dialog that a crew member opens from a job. The first
 * fails an SMS offline, then loses the reply to a second try, and reads the company's outbox to
 * see what really went out. The second changes a contact through the office's own requests while
 * the job page is already open, and looks for the new address in the dialog.
 */
import { addressOf, todaysJobs } from '../fieldwork/jobs.ts';
import { answer, expect, expectTold, offlineNote, settled, signIn, test } from '../fixtures.ts';
import { Office } from '../office.ts';

test('that the crew is on its way is told at once or not at all, and the crew hears which', async ({
  page,
  context,
  company,
}) => {
  const [, , job] = await todaysJobs(company);
  await signIn(page, 'diego.ramos');
  await page.goto(addressOf(job));
  await page.locator('#jobRide').click();
  await answer(page, 'Yes');
  const dialog = page.getByRole('dialog', { name: 'Send Email/SMS' });
  await dialog.getByLabel('Send email').uncheck();
  await dialog.getByLabel('Send SMS').check();
  await expect(dialog.getByLabel('SMS text')).toHaveValue(/on its way/);
  await settled(page);

  await context.setOffline(true);
  await expect(offlineNote(page)).toBeVisible();
  // The click opens a second page, so the wait for it starts first, or the event could be missed.
  const map = context.waitForEvent('page');
  await dialog.getByRole('button', { name: 'Send', exact: true }).click();
  await (await map).close();
  await expectTold(page, "wasn't sent. Please call the client");
  await context.setOffline(false);
  await expect(offlineNote(page)).toBeHidden();
  // the ride has waited, the message hasn't
  await expect(page.locator('#usWaiting')).toBeHidden();
  await settled(page);
  // Being online again must not send the message by itself, as the crew has been told to call the
  // client.
  expect(await company.outbox()).toEqual([]);

  // the server has it, and its answer is lost
  await page.route(
    '**/templates/sendSms',
    async (route) => {
      const { pathname } = new URL(route.request().url());
      // The request goes to the company's port, so the SMS is taken there, and only then does the
      // abort hide the reply from the page.
      await route.fetch({ url: `http://127.0.0.1:${company.port}${pathname}` });
      await route.abort();
    },
    { times: 1 },
  );
  const send = dialog.getByRole('button', { name: 'Send', exact: true });
  await send.click();
  await expectTold(page, 'may not have been sent');
  // The route served one request only, so this click meets a working network. The outbox must
  // still hold 1 message after both.
  await send.click();
  await expect(dialog).toBeHidden();
  expect(await company.outbox()).toHaveLength(1);
});

test("the crew writes to the project's contact, whose address the office has corrected meanwhile", async ({
  page,
  company,
}) => {
  const olivia = await new Office(company.port, 'olivia.hart').signIn();
  const { lead_id, client_id } = (await todaysJobs(company))[2]!;
  const gordon = { cc_client_id: client_id, cc_name: 'Gordon Teale', cc_email: 'old@example.com' };
  const { contact_id } = await olivia.ask<{ contact_id: number }>('/contacts/create', gordon);
  await olivia.ask('/leads/update_lead', { lead_id, lead_contact_id: contact_id });
  await signIn(page, 'diego.ramos');
  await page.goto(addressOf((await todaysJobs(company))[2]!));
  await expect(page.locator('#jobMenu')).toBeVisible();
  await settled(page);
  await olivia.ask(`/contacts/update/${contact_id}`, { ...gordon, cc_email: 'gordon@example.com' });
  await page.locator('#jobMenu').click();
  await page.locator('.popmenu').getByText('Send Email/SMS').click();
  const dialog = page.getByRole('dialog', { name: 'Send Email/SMS' });
  await expect(dialog).toContainText('gordon@example.com');
});
