/*
 * Covers the step before an estimate, where a client and a lead are chosen and confirming may
 * create a new lead. The tests watch the lead creation request, counting it in one and cutting the
 * network right behind it in the other, and then carry on into the estimate to see that it belongs
 * to that lead. `chooseClient` returns once the confirm button is enabled, so callers may adjust
 * the lead or click straight away.
 */
import type { Page } from '@playwright/test';
import type { Estimate } from '../../server/estimates/records.ts';
import { expect, saveUnpriced, signIn, test } from '../fixtures.ts';
import { goOffline, goOnline } from '../media/strip.ts';
import { Office } from '../office.ts';

async function chooseClient(page: Page, name: string): Promise<void> {
  await page.getByRole('combobox', { name: 'Client' }).click();
  await page.keyboard.type(name);
  await page.getByRole('option', { name }).click();
  await expect(page.locator('#fillConfirm')).toBeEnabled();
}

test('a new lead is made once, also when the user comes back to choose again, and its estimate can be signed without network', async ({
  page,
  context,
  appUrl,
}) => {
  let made = 0;
  // Counts the request and lets it through, so the lead is really made and can be offered on the
  // second round.
  await page.route('**/leads/create_lead', (route) => (made++, route.continue()));
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/fill/estimate');
  const lead = page.getByRole('combobox', { name: 'Lead' });
  // The first round expects the text for a new lead, confirms and goes back; the second expects a
  // number such as 123-L, the lead made before. The string marks the first round, so the second
  // one stays in the estimate for the steps below.
  for (const chosen of ['New lead will be generated', /^\d+-L$/]) {
    await chooseClient(page, 'Jamal Carter');
    await expect(lead).toHaveText(chosen);
    await page.locator('#fillConfirm').click();
    await expect(page.locator('#estimateSubmit')).toBeVisible();
    if (typeof chosen === 'string') await page.goBack();
  }
  // Confirming twice must have sent one creation request; the second round reuses the lead.
  expect(made).toBe(1);

  await page.getByRole('button', { name: 'Storm set' }).click();
  await saveUnpriced(page);
  await expect(page.locator('#openSign')).toBeVisible();
  await goOffline(context, appUrl);
  await expect(page.locator('#openSendEmail')).toBeHidden();
  await page.locator('#openSign').click();
  await expect(page.locator('estimate-sign-items')).toContainText('Storm set');

  // another job for the same client doesn't go into that estimate, also after a restart
  await page.goto('/estimator/fill/invoice');
  await chooseClient(page, 'Jamal Carter');
  await expect(lead).toHaveText('New lead will be generated');
  await goOnline(context);
});

test('the estimate for a new lead at another address is saved for that lead, also when the network goes as the lead is made', async ({
  page,
  companyPort,
}) => {
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/fill/estimate');
  await chooseClient(page, 'Jamal Carter');
  await page.getByLabel("Lead Address (if different from client's address)").check();
  await page.getByRole('button', { name: 'Address in separate fields' }).click();
  await page.getByLabel('Street').fill('9 Weir Lane');
  const rest = '**/app/**';
  // The block is put up inside the handler so that it starts exactly here: `continue` sends this
  // request on without consulting other routes, while later calls that match `rest` fail.
  await page.route('**/leads/create_lead', async (route) => {
    await page.route(rest, (later) => later.abort());
    await route.continue();
  });
  const isMade = page.waitForResponse('**/leads/create_lead');
  await page.locator('#fillConfirm').click();
  // The id comes from the server's own answer, to be compared with the lead of the saved estimate
  // at the end.
  const { data } = (await (await isMade).json()) as { data: { lead_id: number } };
  await page.getByRole('button', { name: 'Storm set' }).click();
  await saveUnpriced(page);
  await expect(page.locator('#openSign')).toBeVisible();

  await page.unroute(rest);
  // The estimate was saved while its calls failed, so the server may be asked only when nothing is
  // waiting any more; the long timeout leaves room for retries.
  await expect(page.locator('#usWaiting')).toBeHidden({ timeout: 60_000 });
  const office = await new Office(companyPort, 'olivia.hart').signIn();
  // Takes the first estimate of the first page, unfiltered, and compares just the lead's id and
  // address.
  const [made] = await office.ask<Estimate[]>('/estimates/get_with_filters/1', { filters: {} });
  expect(made).toMatchObject({
    lead: { lead_id: data.lead_id, lead_address: '9 Weir Lane' },
  });
});
