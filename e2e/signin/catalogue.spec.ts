/*
 * Checks the offline copy of the catalogue against a server that is stopped and started within the
 * test. `kept` turns the device's stored JSON into one object, which serves first as the sign that
 * sign-in has filled the device, then as the snapshot to compare after an offline reload, and
 * last, when empty, as proof that signing out has removed the parts.
 */
import type { Page } from '@playwright/test';
import { keptOnDevice } from '../device.ts';
import { expect, offlineNote, signInByForm, signOut, test } from '../fixtures.ts';

const parts = ['servicesMap', 'services', 'products', 'bundles', 'crew', 'tools', 'transport'];

/** Reads what the device keeps of the catalogue. */
async function kept(page: Page) {
  const all = await keptOnDevice(page);
  // Parts with no stored value drop out and the rest follow the order of `parts`, so the keys
  // equal `parts` only once all seven are there.
  const found = parts.flatMap((part) => {
    const json = all[`quorvin_offline_${part}`];
    return json ? [[part, JSON.parse(String(json))]] : [];
  });
  return Object.fromEntries(found);
}

test('the catalogue stays on the device while the server is away, until the user signs out', async ({
  page,
  company,
}) => {
  await signInByForm(page, 'olivia.hart');
  await expect.poll(async () => Object.keys(await kept(page))).toEqual(parts);
  const catalogue = await kept(page);
  const cleaning = {
    name: 'Crown cleaning',
    crews: [{ name: 'CL1', rate: 48 }, { name: 'GM' }],
    equipments: [
      { vehicle: { name: 'Chip truck', options: ['With winch'] }, trailer: { name: 'Chipper' } },
    ],
  };
  expect(catalogue.servicesMap[101]).toMatchObject(cleaning);
  expect(catalogue.services[0].children[0]).toMatchObject(cleaning);
  expect(catalogue.bundles.at(-1)).toMatchObject({
    type: 'bundle',
    price: 294,
    items: [{ name: 'Brush hauling' }, { type: 'product', quantity: 12, cost: 9.5, price: 114 }],
  });

  await company.stop();
  try {
    await page.reload();
    await expect(offlineNote(page)).toBeVisible();
    expect(await kept(page)).toEqual(catalogue);
  } finally {
    await company.restart();
  }

  await signOut(page);
  await expect.poll(() => kept(page)).toEqual({});
});
