/*
 * Tests the incident form and the repair request as a user fills them in from the list of forms: a
 * refused and repeated sending, a draft that outlives a day and a reload, and a request made
 * without network. The helpers open a form and pick items from its dialogs; the mails in the
 * company's outbox then show what really reached the server and how often.
 */
import type { Page } from '@playwright/test';
import { keysWith } from '../device.ts';
import { sign } from '../estimates/signature.ts';
import { expect, expectTold, signIn, test } from '../fixtures.ts';
import { add, goOffline, goOnline, photo } from '../media/strip.ts';

const send = (page: Page) => page.getByRole('button', { name: 'Send', exact: true });

/** Opens a report from the list of forms, to which the user returns. */
async function open(page: Page, name: 'Incident form' | 'Repair request'): Promise<void> {
  await page.goto('/forms');
  await page.getByText(name).click();
  // The button appears with the form, so this also waits for the form to load, and it shows that
  // an empty form can't be sent.
  await expect(send(page)).toBeDisabled();
}

async function choose(page: Page, field: string, item: string): Promise<void> {
  await page.getByRole('combobox', { name: field }).click();
  await page.getByRole('dialog').getByText(item, { exact: true }).click();
  // An open dialog could take the next click, so the choice ends only when it has gone.
  await expect(page.getByRole('dialog')).toHaveCount(0);
}

test('an incident is reported with its photos, on the job that the user chooses', async ({
  page,
  company,
}) => {
  await signIn(page, 'nia.brooks');
  await open(page, 'Incident form');
  const place = page.locator('selector-address input').first();
  await expect(place).toHaveValue('93 Orchard Street');
  await choose(page, 'Workorder', '20018-W');
  // The chosen work order replaces the address that the form began with, and locks the field.
  await expect(place).toHaveValue('351 School Street');
  await expect(place).toBeDisabled();

  await page.getByLabel('Describe injury').fill('A branch fell beside the truck');
  await add(page.locator('photos'), await photo(page, 'branch.jpg'));
  await sign(page);

  // a refused report stays, and goes at the next try
  await page.route('**/safety/incident', (route) => route.fulfill({ status: 400, json: {} }), {
    times: 1,
  });
  await send(page).click();
  await expect(page.getByRole('alert')).toContainText("We can't process your request");
  await expect(page.getByLabel('Describe injury')).toHaveValue('A branch fell beside the truck');
  // Two quick clicks must still make one report: the outbox below has to hold exactly one mail,
  // and the refused try must not add another.
  await send(page).dblclick();
  await expectTold(page, 'Your report has been sent');
  await expect(page).toHaveURL(/forms/);

  const reports = (await company.outbox()).filter(({ subject }) => subject.startsWith('Near Miss'));
  expect(reports.map(({ text }) => text)).toEqual([
    '351 School Street\nA branch fell beside the truck\nPhotos: 1\nReported by Nia Brooks',
  ]);
});

test('an incident that was begun yesterday keeps its day, its time and its job', async ({
  page,
}) => {
  await signIn(page, 'nia.brooks');
  await open(page, 'Incident form');
  await choose(page, 'Workorder', '20018-W');
  const time = await page.getByLabel('Time').inputValue();
  const injury = page.getByLabel('Describe injury');
  await injury.fill('A branch fell beside the truck');
  // The reload below would lose the draft if the device hadn't stored it yet.
  await expect.poll(() => keysWith(page, 'A branch fell')).not.toEqual([]);

  // After 25 hours both the date and the time of day differ. With 24 hours the clock would show
  // the same time, and a form that wrongly took the current time could pass.
  await page.clock.setSystemTime(Date.now() + 25 * 3600_000);
  await page.reload();
  await expect(injury).toHaveValue('A branch fell beside the truck');
  await expect(page.getByLabel('Time')).toHaveValue(time);
  await expect(page.getByRole('button', { name: 'Date' })).not.toContainText('Today');
  await expect(page.getByRole('combobox', { name: 'Workorder' })).toContainText('20018-W');
});

test('without network a repair is asked for with what the device has seen, and waits', async ({
  page,
  context,
  company,
  appUrl,
}) => {
  await signIn(page, 'nia.brooks');
  await open(page, 'Repair request');
  // Waiting for the type shows that its choices have loaded, so that the form can be opened again
  // without network.
  await expect(page.getByRole('combobox', { name: 'Type' })).toHaveText('Engine');
  await goOffline(context, appUrl);
  await open(page, 'Repair request');
  await choose(page, 'Equipment', 'Pickup 2');
  await page.getByText('Equipment can’t be used').click();
  await add(page.locator('photos'), await photo(page, 'tire.jpg'));
  await send(page).click();
  await expect(page).toHaveURL(/forms/);
  await expect(page.getByText('Repair request sent')).toHaveCount(0);

  await goOnline(context);
  const repairs = async () =>
    (await company.outbox()).filter(({ subject }) => subject === 'Repair: Pickup 2');
  // The mail comes some time after the network is back, hence the polling.
  await expect.poll(async () => (await repairs()).length, { timeout: 30_000 }).toBe(1);
  expect((await repairs())[0]!.text).toContain('Photos: 1');
});
