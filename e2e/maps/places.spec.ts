/*
 * Fills in the lead, client and task forms in a browser and checks which coordinates the address
 * ends up with. Leads and clients are read back through a separately signed-in `Office`, while the
 * task is judged by the request that the page sends. Corrections to an existing address must leave
 * its place unchanged; a newly typed address must land on the place that `house` gives. The last
 * step creates a lead offline and checks it once the network is back.
 */
import type { Page } from '@playwright/test';
import type { Client } from '../../server/clients/records.ts';
import type { Lead } from '../../server/leads/records.ts';
import { house } from '../../server/maps/town.ts';
import { expect, signIn, test } from '../fixtures.ts';
import { goOffline, goOnline } from '../media/strip.ts';
import { Office } from '../office.ts';

const LARKSPUR = house(61, 'Larkspur Crescent');

/**
 * Makes both sides comparable as text, whether a coordinate comes as a string or a number:
 * '43.12345' and 43.1231 both give 43.123. Three decimals allow a difference of roughly a hundred
 * metres in latitude.
 */
const near = ({ lat, lng }: { lat: unknown; lng: unknown }) =>
  `${Number(lat).toFixed(3)} ${Number(lng).toFixed(3)}`;
const unfold = (page: Page) =>
  page.getByRole('button', { name: 'Address in separate fields' }).last().click();
const apply = (page: Page) => page.getByRole('button', { name: 'Apply', exact: true }).click();

/**
 * The typed text goes to whatever has the focus, so the click on the combobox must come first. The
 * option's name is matched as a substring, hence `first()`.
 */
async function choose(page: Page, name: string, option: string): Promise<void> {
  await page.getByRole('combobox', { name, exact: true }).click();
  await page.keyboard.type(option);
  await page.getByRole('option', { name: option }).first().click();
}

async function newLead(page: Page, address: string): Promise<void> {
  await page.locator('#usPlus').click();
  await page.locator('#usCreateLead').click();
  await choose(page, 'Client', 'Jamal Carter');
  await choose(page, 'Referred by', 'Website');
  await page.getByLabel("Lead address (if different from client's address)").check();
  const fields = page.getByLabel('Street');
  const line = page.getByRole('combobox', { name: 'Address', exact: true });
  // The form shows either separate fields or a single line. `isVisible()` doesn't wait, so without
  // this the check below could run before either is there and take the wrong branch.
  await fields.or(line).waitFor();
  if (await fields.isVisible()) {
    const [street, city] = address.split(', ');
    await fields.fill(street);
    await page.getByLabel('City').fill(city);
    await page.getByLabel('State').fill('ON');
  } else await line.fill(address);
  await page.locator('#formButton_createLeadCreate').click();
}

test('an address that is typed or corrected has its place on the maps', async ({
  page,
  context,
  company,
  appUrl,
}) => {
  const office = await new Office(company.port, 'olivia.hart').signIn();
  // Renames the coordinates, as leads and clients store them under different names and `near`
  // takes `lat` and `lng`.
  const lead = async (id: number) => {
    const { lead } = (await office.get<{ data: { lead: Lead } }>(`/leads/fetch/${id}`)).data;
    return { ...lead, lat: lead.latitude, lng: lead.longitude };
  };
  const client = async (id: number) => {
    const { data } = await office.get<{ data: Client }>(`/clients/details/${id}`);
    return { ...data, lat: data.client_lat, lng: data.client_lng };
  };
  await signIn(page, 'olivia.hart');

  await test.step('a post code is corrected in a lead, and in a client', async () => {
    const before = await lead(20041);
    await page.goto('/estimator/client/project/lead/20041');
    await page.locator('#leadMenu').click();
    await page.getByRole('button', { name: 'Edit', exact: true }).click();
    await choose(page, 'Referred by', 'Website');
    await unfold(page);
    await page.getByLabel('Zip code').fill('L9F 1B9');
    await apply(page);
    // Waits until the server has the new code. Comparing the places earlier could pass on the
    // record as it was before the edit.
    await expect.poll(async () => (await lead(20041)).lead_zip).toBe('L9F 1B9');
    expect(near(await lead(20041))).toBe(near(before));

    const home = await client(10041);
    await page.goto('/estimator/client/create?client_id=10041');
    await unfold(page);
    await page.getByLabel('Street').fill(`Unit 7, ${home.client_address}`);
    await page.locator('#formButton_createClientNext').click();
    await expect.poll(async () => (await client(10041)).client_address).toContain('Unit 7');
    expect(near(await client(10041))).toBe(near(home));
  });

  await test.step('the address of a task is typed', async () => {
    await page.goto('/estimator/task/create');
    await page.getByLabel('Start time').fill('10:00');
    await page.getByLabel('Finish time').fill('11:00');
    const line = page.getByRole('combobox', { name: 'Address', exact: true });
    await line.fill('61 Larkspur Crescent, Fernhollow, ON');
    // Starts listening before the click, or the request could be gone before anyone waits for it.
    const sent = page.waitForRequest('**/tasks/create_task');
    await page.locator('#formButton_submit').click();
    expect(near((await sent).postDataJSON())).toBe(near(LARKSPUR));
    await expect(page).toHaveURL(/task\/\d+$/);
  });

  const created = page.waitForResponse((it) => it.url().endsWith('/leads/create_lead') && it.ok());
  await newLead(page, 'Unit 7, 61 Larkspur Crescent, Fernhollow, ON');
  const { data } = await (await created).json();
  expect(near(await lead(data.lead_id))).toBe(near(LARKSPUR));
  await expect(page).toHaveURL(/project\/lead\/\d+$/);

  await test.step('without network', async () => {
    await goOffline(context, appUrl);
    await newLead(page, '61 Larkspur Crescent, Fernhollow');
    await expect(page.locator('#usWaiting')).toContainText('1');
    // Listens before the network returns, as the waiting lead may be sent at once.
    const sent = page.waitForResponse((it) => it.url().endsWith('/leads/create_lead') && it.ok());
    await goOnline(context);
    const { data } = await (await sent).json();
    expect(near(await lead(data.lead_id))).toBe(near(LARKSPUR));
  });
});
