/*
 * Tests the seeded catalogue and settings, mostly through the calls that serve them. The tests
 * that need a server start one, sign in with `tokenOf` and read the answers; the last one calls
 * `moneyText` directly. The first test compares the answers with each other, since an item refers
 * by id to crews, machines, accounts and classes that come from elsewhere. Expected counts and
 * prices are those of the seed data, so a change there has to be repeated here.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { start } from '../testing.ts';
import { moneyText } from './company.ts';
import type { CatalogueItem, CategoryNode, Configuration, Crew, TransportRow } from './records.ts';

type Named = CatalogueItem | CategoryNode;
/**
 * Categories carry `text`, while items have `service_name` instead, so this one key tells them
 * apart.
 */
const isCategory = (entry: Named): entry is CategoryNode => 'text' in entry;
/**
 * Flattens categories of any depth. A bundle stays one entry, because its contents lie in
 * `bundle_records` and not in `children`.
 */
const itemsIn = (entries: Named[]): CatalogueItem[] =>
  entries.flatMap((entry) => (isCategory(entry) ? itemsIn(entry.children) : entry));

test('what is offered for sale fits together', async () => {
  const { get, tokenOf } = await start();
  const token = await tokenOf('diego.ramos');
  const configuration: Configuration = (await get('app/configurations?app=plus', token)).body;
  const sold = (await get('app/estimates/items', token)).body.data;
  const tree = (await get('app/estimates/allCategoriesWithItems', token)).body.data;

  const services = itemsIn(tree.categoriesWithServices);
  const products = itemsIn(tree.categoriesWithProducts);
  const all: CatalogueItem[] = [...services, ...products, ...tree.bundles];
  // The tree includes items that are switched off and the list for sale leaves them out, so adding
  // these to the latter must give the former.
  const off = all.filter((item) => item._disabled);
  // `sort` compares the ids as text, which will do because both sides are sorted alike. Duplicates
  // are kept, so an item that is listed twice shows up.
  const ids = (items: CatalogueItem[]) => items.map((item) => item.service_id).sort();
  assert.deepEqual([services.length, products.length, tree.bundles.length], [24, 9, 4]);
  assert.deepEqual(
    ids([...sold.services, ...sold.products, ...sold.bundles, ...off]),
    ids(all),
    'everything is for sale but what is switched off',
  );
  assert.equal(off.length, 2);
  // of two items with one name, pickers show one
  assert.equal(new Set(all.map((item) => item.service_name)).size, all.length);

  const crews = new Set(sold.crew.map((crew: Crew) => crew.crew_id));
  const machines = new Map(
    [...sold.transport.vehicles, ...sold.transport.trailers, ...sold.tools].map(
      (machine: TransportRow) => [machine.vehicle_id, machine.vehicle_options],
    ),
  );
  const accounts = configuration.accounts.map(({ id }) => String(id));
  // Only one level of children is unfolded, which is as deep as the seeded classes go.
  const classes = configuration.classes.flatMap((one) => [one, ...one.children]);
  for (const item of all) {
    const name = item.service_name;
    assert.ok(accounts.includes(item.accounting_code), name);
    assert.ok(
      classes.some(({ id }) => id === item.service_class_id),
      name,
    );
    assert.ok(
      item.service_default_crews.every((id) => crews.has(id)),
      name,
    );
    for (const { tool, transport } of JSON.parse(item.service_attachments)) {
      // A `tool_id` of 0 stands for no machine and is skipped. The single option is wrapped in a
      // list to match the shape of the tools.
      const chosen = [transport.vehicles, transport.trailers]
        .filter(({ tool_id }) => tool_id)
        .map(({ tool_id, option }) => [tool_id, [option]]);
      for (const [id, options] of [...chosen, ...Object.entries(tool)]) {
        for (const option of options) assert.ok(machines.get(Number(id))?.includes(option), name);
      }
    }
  }

  // Both flags are text, so `+` joins them: "00" is a service, "10" a product and "01" a bundle.
  const kinds = configuration.favourites.map((one) => one.is_product + one.is_bundle).sort();
  assert.deepEqual(kinds, ['00', '00', '00', '00', '01', '10']);
  const bundle = configuration.favourites.find((one) => one.is_bundle === '1');
  assert.equal(JSON.parse(String(bundle?.bundle_records)).length, 2, 'as text');
});

test('a bundle costs what its contents do', async () => {
  const { get, tokenOf } = await start();
  const { data } = (await get('app/estimates/items', await tokenOf('olivia.hart'))).body;
  const bundle = data.bundles.find((one: CatalogueItem) => one.service_name === 'Bed clean-up');
  const prices = bundle.bundle_records.map((one: CatalogueItem) => [
    one.quantity,
    one.service_price,
  ]);
  // Twelve pieces at 9.50 make 114, and 180 + 114 = 294 is the price of the bundle.
  assert.deepEqual(prices, [
    [1, 180],
    [12, 114],
  ]);
  assert.equal(bundle.service_price, 294);
});

test('addresses that are given out repeat the host that was asked', async () => {
  const { get, tokenOf } = await start();
  const token = await tokenOf('olivia.hart');
  const { body } = await get('app/configurations', token, { host: '10.0.2.2:3000' });
  assert.deepEqual(
    [body.base_url, body.ws_server_url],
    ['http://10.0.2.2:3000/', 'http://10.0.2.2:3000/'],
  );
});

test('the tax of a place is told by its province or state', async () => {
  const { post, tokenOf } = await start();
  const token = await tokenOf('olivia.hart');
  const hst = { name: 'HST', value: 13, rate: 1.13, text: 'HST (13%)' };
  // Case, a leading space and an accent must not matter; an unknown or absent place gets no tax.
  for (const [state, expected] of [
    ['ON', hst],
    [' ontario', hst],
    ['Québec', { name: 'GST + QST', value: 14.975, rate: 1.14975, text: 'GST + QST (14.975%)' }],
    ['NH', undefined],
    ['', undefined],
    [null, undefined],
  ] as const) {
    const { body } = await post('app/clients/get_us_autotax', { city: 'Fernhollow', state }, token);
    assert.deepEqual(body.data.estimatedTax, expected, String(state));
  }
});

test('an amount is written as the company writes it', () => {
  const written = (currency_template: string, currency_digit_separator: string) =>
    moneyText({ currency_symbol: '€', currency_template, currency_digit_separator }, 1234567.5);
  assert.equal(written('{currency} {amount}', ','), '€ 1,234,567.50');
  assert.equal(written('{amount} {currency}', ' '), '1 234 567.50 €');
});
