/*
 * Plays two colleagues at the same record: the user works in the browser page, while the colleague
 * writes to the server through an Office session of his own. In the second test the page has
 * loaded one value, the colleague saves another, and the user's choice then brings up a question
 * that offers both sides. The outcome is checked on the server, in the request that the page
 * sends, or on the screen. The first test is the opposite case: nothing stands in the way of the
 * choice, so it is saved straight away.
 */
import type { ClientAddress } from '../../server/clients/records.ts';
import type { Estimate } from '../../server/estimates/records.ts';
import type { Lead } from '../../server/leads/records.ts';
import { expect, settled, signIn, test } from '../fixtures.ts';
import { Office } from '../office.ts';

const SANA = 3;
const whitlock = 10002;

test('a lead that nobody has is given to somebody without a question', async ({
  page,
  company,
}) => {
  const marcus = await new Office(company.port, 'marcus.lind').signIn();
  // Takes the estimator away first, so that the page loads the lead as unassigned whatever it held
  // before.
  await marcus.ask('/leads/assign_lead', { lead_id: 20071, lead_estimator: null });
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/client/project/lead/20071');
  await page.getByText('Unassigned').click();
  await page.getByRole('option', { name: 'Sana Okafor' }).click();
  const estimator = async () =>
    (await marcus.get<{ data: { lead: Lead } }>('/leads/fetch/20071')).data.lead.lead_estimator;
  await expect.poll(estimator).toBe(SANA);
});

test('who gives a lead to somebody, names an address or classifies work after a colleague has done so is asked', async ({
  page,
  company,
}) => {
  const marcus = await new Office(company.port, 'marcus.lind').signIn();
  await signIn(page, 'olivia.hart');
  // A dialog counts as the question when it holds a radio group, so the locator does not match
  // other dialogs.
  const question = page.getByRole('dialog').filter({ has: page.getByRole('radiogroup') });
  const take = async (side: RegExp) => {
    await question.getByRole('radio', { name: side }).check();
    await question.getByRole('button', { name: 'Save' }).click();
    await expect(question).toHaveCount(0);
  };

  await page.goto('/estimator/lead/list');
  const lead = page.locator('#leadList .lead').filter({ hasText: 'Piotr Zielinski' });
  await lead.getByRole('button', { name: 'Menu' }).click();
  await page.getByRole('button', { name: 'Change assignee' }).click();
  // Has to come after the page has loaded the lead and opened the choice. If it came sooner, the
  // page could already know the new estimator and there would be no conflict to ask about.
  await marcus.ask('/leads/assign_lead', { lead_id: 20066, lead_estimator: SANA });
  await page.getByRole('option', { name: 'Marcus Lind' }).click();
  await expect(question).toContainText('Piotr Zielinski');
  await take(/^saved meanwhile Sana/);
  await expect(lead).toHaveCount(0); // it is Sana's
  const { data } = await marcus.get<{ data: { lead: Lead } }>('/leads/fetch/20066');
  expect(data.lead.lead_estimator).toBe(SANA);

  // The wait begins before the navigation, as an answer that came in between would be missed.
  const loaded = page.waitForResponse('**/leads/addresses');
  await page.goto(`/estimator/client/profile/${whitlock}`);
  await page.getByRole('button', { name: /^Project addresses/ }).click();
  const { addresses } = (await (await loaded).json()) as { addresses: ClientAddress[] };
  await settled(page); // each screen reads its record again while it shows the cached one
  await marcus.ask('/leads/addresses/update', { id: addresses[0]!.id, name: 'Cottage' });
  await page.getByLabel('Address name').first().fill('Lake house');
  // Filling the field is enough to bring up the question; no button is pressed before it.
  await expect(question).toContainText(addresses[0]!.full_address);
  const renamed = page.waitForRequest('**/leads/addresses/update');
  await take(/^yours Lake house/);
  expect((await renamed).postDataJSON()).toMatchObject({ name: 'Lake house' });

  const read = page.waitForResponse('**/project/details/20041');
  await page.goto('/estimator/client/project/workorder/20041');
  const chosen = page.getByRole('combobox', { name: 'Work classification' });
  await expect(chosen).toBeVisible();
  const classify = { workorder_id: 0, pw_certified_job_id: 2 };
  const project = async () =>
    (await marcus.ask<{ estimate: Estimate }>('/project/details/20041')).estimate;
  // The request names the work order by its own id, not by the project number 20041, so the id is
  // read from the server first.
  classify.workorder_id = (await project()).workorder!.id;
  await read;
  await settled(page);
  await marcus.ask('/workorders/change_pw_certified_job', classify);
  await chosen.click();
  await page.getByRole('option', { name: /street trees/ }).click();
  await take(/^saved meanwhile Province/);
  await expect(chosen).toContainText('Province');
  expect((await project()).pw_certified_job_id).toBe(2);
});
