/*
 * Covers saves that reach the server while the browser never gets the answer. The tests route the
 * save so that `route.fetch` carries it out on the company's server and `route.abort` then fails
 * it in the page. The record is changed further without network, the network returns, and the
 * server is asked through `Office` what it now holds. Later edits have to land on the one record
 * that was made, and nothing may stay behind in `#usWaiting`.
 */
import type { Estimate } from '../../server/estimates/records.ts';
import type { Lead } from '../../server/leads/records.ts';
import { keysWith } from '../device.ts';
import { expect, offlineNote, signIn, test } from '../fixtures.ts';
import { goOffline, goOnline, openNewLead } from '../media/strip.ts';
import { Office } from '../office.ts';

test('what is changed in a new lead whose answer was lost follows, and undoes nothing of a colleague', async ({
  page,
  context,
  company,
  appUrl,
}) => {
  // Marcus works through his own session outside the browser, so he can still reach the server
  // while the page is offline.
  const marcus = await new Office(company.port, 'marcus.lind').signIn();
  // The page never sees the new lead's number, so the route handler passes it to the test through
  // this promise.
  const made = Promise.withResolvers<number>();
  await context.route('**/leads/create_lead', async (route) => {
    const { pathname } = new URL(route.request().url());
    const answer = await route.fetch({ url: `http://127.0.0.1:${company.port}${pathname}` });
    // The network goes before the request is failed. By the time the page learns of the failure,
    // another try can't get through and fetch the lost answer.
    await goOffline(context, appUrl);
    await route.abort();
    made.resolve((await answer.json()).data.lead_id);
  });
  await signIn(page, 'olivia.hart');
  await openNewLead(page);
  await page.getByLabel('Lead description').fill('Split oak');
  await page.locator('#formButton_createLeadCreate').click();
  const lead_id = await made.promise;
  const taken = { lead_priority: 'Emergency', lead_body: 'Split oak\nThe gate is locked' };
  // Marcus changes the priority and adds a second line, while the device knows only its own "Split
  // oak". The edit below therefore starts from a text that is already out of date on the server.
  await marcus.ask('/leads/update_lead', { lead_id, ...taken });

  const row = page.locator('#leadList .lead').filter({ hasText: 'Astrid Nyberg' }).first();
  await row.getByRole('button', { name: 'Menu' }).click();
  await page.getByRole('button', { name: 'Edit', exact: true }).click();
  await page.getByLabel('Lead description').fill('Split oak, leaning');
  await page.getByRole('combobox', { name: 'Referred by' }).click();
  await page.getByRole('option', { name: 'Other' }).click();
  await page.getByLabel('Reference comment').fill('The radio');
  await page.getByRole('button', { name: 'Apply', exact: true }).click();
  await expect(page.getByRole('dialog')).toHaveCount(0);
  // The edit must be kept on the device before the network returns, or the test could go on with
  // nothing to send.
  await expect.poll(() => keysWith(page, 'Split oak, leaning')).not.toEqual([]);
  await goOnline(context);

  const saved = async () =>
    (await marcus.get<{ data: { lead: Lead } }>(`/leads/fetch/${lead_id}`)).data.lead;
  // Both changes to the description survive. The device turned "Split oak" into "Split oak,
  // leaning", Marcus added "The gate is locked", and the stored text has both, with the line break
  // as `<br />`. The priority, which the device never touched, stays as Marcus set it.
  await expect.poll(saved).toMatchObject({
    ...{ lead_priority: 'Emergency', lead_body: 'Split oak, leaning<br />The gate is locked' },
    ...{ lead_reffered_by: 4, lead_reffered_other: 'The radio' },
  });
  await expect(page.locator('#usWaiting')).toBeHidden();
});

// The same steps run from two screens that list the new estimate. They differ only in the address
// and in the element that opens it.
for (const [place, address, entry] of [
  ['its client', '/estimator/client/profile/10036?tab=2', '#clientProject20068 ._begun button'],
  [
    'the list of estimates',
    '/estimator/estimate/list',
    '.est:has-text("Orchard Street") .row-open',
  ],
])
  test(`a new estimate whose answer was lost can be signed and corrected without network from ${place}`, async ({
    page,
    context,
    company,
    appUrl,
  }) => {
    await context.route('**/estimates/save', async (route) => {
      const { pathname } = new URL(route.request().url());
      // The network stays up here, so any save sent while this route is in place is carried out by
      // the server and still looks failed to the page.
      await route.fetch({ url: `http://127.0.0.1:${company.port}${pathname}` });
      await route.abort();
    });
    await signIn(page, 'olivia.hart');
    await page.goto('/estimator/estimate/create?type=estimate&client_id=10036&lead_id=20068');
    await page.getByRole('button', { name: 'Crown cleaning', exact: true }).click();
    await page.locator('#servTotal').fill('300');
    await page.locator('#servSave').click();
    await page.locator('#estimateSubmit').click();
    await expect(page.locator('estimate-navigate strong')).toContainText('is created');

    // what is shown comes from the server, and the device still waits for an answer to its save
    await page.goto(address);
    const estimate = page.locator(entry);
    await expect(estimate.first()).toBeVisible();
    await goOffline(context, appUrl);
    await expect(offlineNote(page)).toBeVisible();
    await estimate.first().click();
    await page.getByText('Open sign page').click();
    await expect(page.getByRole('button', { name: 'Sign here' })).toBeVisible();
    await page.goBack();
    await page.locator('#estimateMenu').click();
    await page.getByRole('button', { name: 'Edit', exact: true }).click();
    await page.getByLabel('Office notes').fill('Gate code 12');
    await page.locator('#estimateSubmit').click();
    await expect(page.locator('estimate-navigate strong')).toContainText('is updated');
    await page.goto('/estimator/estimate/list');
    // The estimate is known twice, from the server and from the save that still waits on the
    // device. Exactly one row of $ 300.00 shows that the two are taken for the same estimate.
    await expect(page.locator('.est').filter({ hasText: '$ 300.00' })).toHaveCount(1);

    await goOnline(context);
    await expect(page.locator('#usWaiting')).toBeHidden();
    const office = await new Office(company.port, 'olivia.hart').signIn();
    const all = await office.ask<Estimate[]>('/estimates/get_with_filters/1', { filters: {} });
    const made = all.filter(({ lead_id }) => lead_id === 20068);
    // Comparing the whole list checks two things: a second estimate for lead 20068 would add an
    // entry, and a lost correction would leave another note.
    expect(made.map((one) => one.estimate_office_notes)).toEqual(['Gate code 12']);
  });
