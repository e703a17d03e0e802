/*
 * Makes a client, a lead and an estimate while the network is off, then goes online and checks
 * that nothing added on the way is lost or doubled. The records first carry ids made on the device
 * and get the server's ids once the queue has sent them. Both tests therefore load the client form
 * before they go offline, and look at the results again after the sending.
 */
import type { Lead } from '../../server/leads/records.ts';
import { create, fillClient, fillLead, next } from '../clients/client-form.ts';
import { expect, offlineNote, settled, signIn, test } from '../fixtures.ts';
import { add, expectNames, goOffline, goOnline, pdf } from '../media/strip.ts';
import { Office } from '../office.ts';

test('what a new client’s lead has got on site stands in its form and once in its estimate, before and after it was sent', async ({
  page,
  context,
  appUrl,
}) => {
  test.slow();
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/client/create');
  await expect(next(page)).toBeVisible();
  await settled(page);
  await goOffline(context, appUrl);
  await expect(offlineNote(page)).toBeVisible();
  await fillClient(page, 'Mill Lofts');
  await page.getByLabel('Add. info').fill('Gate at the back');
  await next(page).click();
  await fillLead(page, 'Two ash trees');
  await add(page.locator('photos'), pdf('permit.pdf'));
  await create(page).click();
  // Without network the server can't have given this id, so the thirteen digits are one made on
  // the device.
  await expect(page).toHaveURL(/client\/profile\/\d{13}/);

  // Takes the first lead in the list, so it relies on the new one standing on top.
  const menu = async (entry: string) => {
    await page.locator('#leadList .lead').first().getByRole('button', { name: 'Menu' }).click();
    await page.getByRole('button', { name: entry, exact: true }).click();
  };
  await page.goto('/estimator/lead/list');
  await menu('Edit');
  const info = page.getByLabel('Add. info');
  await expect(info).toHaveValue('Gate at the back');
  await info.fill('Gate at the back, code 77');
  await page.getByRole('button', { name: 'Apply' }).click();
  await menu('Add estimate');
  await page.getByRole('button', { name: 'Crown cleaning', exact: true }).click();
  await page.locator('#servTotal').fill('250');
  await page.goBack();
  const files = page.locator('estimate-files');
  await expectNames(files, [/permit.pdf, Lead/]);

  // nobody waits for a photo that the queue sends
  const line = Promise.withResolvers<void>();
  // Holds uploads until the promise is resolved. The submit button must be enabled while the photo
  // still hangs, which is why it is checked between the request and the release.
  await page.route(/upload$/, (route) => line.promise.then(() => route.continue()));
  const sent = page.waitForRequest(/upload$/);
  await goOnline(context);
  await sent;
  await expect(page.locator('#estimateSubmit')).toBeEnabled();
  line.resolve();
  await expect(page.locator('#usWaiting')).toBeHidden({ timeout: 60_000 });
  await page.reload();
  // The word boundary matters: five digits with more behind them don't match, so an address that
  // still has the thirteen-digit id fails here.
  await expect(page).toHaveURL(/lead_id=\d{5}\b/);
  await expectNames(files, [/permit.pdf, Lead/]);
});

test('a tag that a new client’s estimate has got stays, though the estimate is changed before it is sent', async ({
  page,
  context,
  appUrl,
  company,
}) => {
  test.slow();
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/client/create');
  await expect(next(page)).toBeVisible();
  await settled(page);
  await goOffline(context, appUrl);
  await expect(offlineNote(page)).toBeVisible();
  // Works in the lead's form as well as in the estimate's editor, as both have the same Tags box.
  const tag = async (name: string) => {
    await page.getByRole('combobox', { name: 'Tags' }).click();
    await page.getByRole('option', { name, exact: true }).click();
    await page.getByRole('button', { name: 'Done' }).click();
  };
  await fillClient(page, 'Mill Lofts');
  await next(page).click();
  await fillLead(page, 'Two ash trees');
  await tag('Permit');
  await create(page).click();
  await expect(page).toHaveURL(/client\/profile\/\d{13}/);

  await page.goto('/estimator/lead/list');
  await page.locator('#leadList .lead').first().getByRole('button', { name: 'Menu' }).click();
  await page.getByRole('button', { name: 'Add estimate', exact: true }).click();
  await page.getByRole('button', { name: 'Crown cleaning', exact: true }).click();
  await page.locator('#servTotal').fill('250');
  await page.goBack();
  await tag('Storm');
  await page.locator('#estimateSubmit').click();
  await page.getByRole('button', { name: 'Edit', exact: true }).click();
  await page.getByLabel('Office notes').fill('Call first');
  // The id was made on the device, so it can only be read from the address, and before the save
  // leaves the editor.
  const lead = new URL(page.url()).searchParams.get('lead_id');
  await page.locator('#estimateSubmit').click();
  await expect(page.locator('estimate-navigate strong')).toContainText('Mill Lofts');
  await page.goto(`/estimator/client/project/lead/${lead}`);
  await expect(page.getByText('Two ash trees')).toBeVisible();
  // The lead's text is awaited first, since a missing button proves nothing on an undrawn page. A
  // lead whose estimate still waits must not offer another.
  await expect(page.locator('#leadCreateEstimate')).toHaveCount(0);

  const saved = page.waitForResponse(/estimates\/save$/, { timeout: 60_000 });
  await goOnline(context);
  // The reply names the lead by the server's id; the one read from the address earlier is of no
  // use to the server.
  const reply = (await (await saved).json()) as { data: { lead_id: number } };
  const office = await new Office(company.port, 'olivia.hart').signIn();
  const { data } = await office.get<{ data: { lead: Lead } }>(`/leads/fetch/${reply.data.lead_id}`);
  // Permit came with the lead and Storm with the estimate. Sorting takes the order out of the
  // comparison, while a lost or doubled tag still fails it.
  expect(data.lead.tags.map(({ name }) => name).sort()).toEqual(['Permit', 'Storm']);
});
