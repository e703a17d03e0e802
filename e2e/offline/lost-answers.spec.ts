import type { Lead } from '../../server/leads/records.ts';
import { keysWith } from '../device.ts';
import { expect, signIn, test } from '../fixtures.ts';
import { goOffline, goOnline, openNewLead } from '../media/strip.ts';
import { Office } from '../office.ts';

test('what is changed in a new lead whose answer was lost follows, and undoes nothing of a colleague', async ({
  page,
  context,
  company,
  appUrl,
}) => {
  const marcus = await new Office(company.port, 'marcus.lind').signIn();
  const made = Promise.withResolvers<number>();
  await context.route('**/leads/create_lead', async (route) => {
    const { pathname } = new URL(route.request().url());
    const answer = await route.fetch({ url: `http://127.0.0.1:${company.port}${pathname}` });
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
  await expect.poll(() => keysWith(page, 'Split oak, leaning')).not.toEqual([]);
  await goOnline(context);

  const saved = async () =>
    (await marcus.get<{ data: { lead: Lead } }>(`/leads/fetch/${lead_id}`)).data.lead;
  await expect.poll(saved).toMatchObject({
    ...{ lead_priority: 'Emergency', lead_body: 'Split oak, leaning<br />The gate is locked' },
    ...{ lead_reffered_by: 4, lead_reffered_other: 'The radio' },
  });
  await expect(page.locator('#usWaiting')).toBeHidden();
});
