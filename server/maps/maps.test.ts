/*
 * Checks the map services over HTTP against the houses that `town.ts` computes. One server is
 * started for the whole file and shared by the tests, which only read from it. Requests to the
 * services go through `ask`, which adds the company's key and returns the parsed body, so a
 * refusal shows in `status`.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { start } from '../testing.ts';
import { house, streets } from './town.ts';

const { get, tokenOf } = await start();

async function ask(service: string, query: Record<string, string>) {
  // The default key comes first, so that a query with its own `key` replaces it.
  const search = new URLSearchParams({ key: 'fernhollow-maps', ...query });
  return (await get(`maps/api/${service}/json?${search}`)).body;
}

test("the provider answers the company's key alone", async () => {
  const { status, results } = await ask('geocode', { address: '12 Millrace Road', key: 'other' });
  assert.deepEqual([status, results], ['REQUEST_DENIED', undefined]);
});

test('the office is found where the configuration says, however its address is written', async () => {
  const { body } = await get('app/configurations', await tokenOf('olivia.hart'));
  // Each spelling has to come down to number 12 on Millrace Road: without commas, with a short
  // street type, or with a unit before the number and a letter after it.
  for (const address of [
    '12 Millrace Road, Fernhollow, ON, L9F 2H4',
    '12 Millrace Road Fernhollow ON Canada L9F 2H4',
    '12 millrace rd.,ON',
    '4 / 12B Millrace Road',
  ]) {
    const [{ geometry, formatted_address }] = (await ask('geocode', { address })).results;
    assert.deepEqual(geometry.location, { lat: body.office_lat, lng: body.office_lon }, address);
    assert.ok(formatted_address.includes(body.office_zip), address);
  }
  // A number outside the street finds nothing; it isn't moved to the nearest house.
  for (const address of ['9999 Millrace Road', '0 Millrace Road', '12 Nowhere Road, Fernhollow'])
    assert.equal((await ask('geocode', { address })).status, 'ZERO_RESULTS', address);
});

test('a suggested house has its details, and is found again by its position', async () => {
  for (const { name, lastNumber } of streets) {
    const { address, lat, lng } = house(lastNumber - 5, name);
    const [{ place_id }] = (await ask('place/autocomplete', { input: address })).predictions;
    const { result } = await ask('place/details', { place_id });
    assert.deepEqual(result.geometry.location, { lat, lng }, address);
    const { results } = await ask('geocode', { latlng: `${lat},${lng}` });
    // The house comes first and equals its details in full; the country follows it.
    assert.deepEqual([results[0], results[1].types], [result, ['country']], address);
  }
  assert.equal((await ask('place/details', { place_id: 'custom' })).status, 'NOT_FOUND');
  assert.equal((await ask('geocode', { latlng: '0,0' })).status, 'ZERO_RESULTS');
});

test('suggestions follow what is typed', async () => {
  const suggested = async (input: string, components = 'country:ca') =>
    (await ask('place/autocomplete', { input, components })).predictions.map(
      ({ description }: { description: string }) => description.split(',')[0],
    );
  assert.deepEqual(await suggested('61 lark'), ['61 Larkspur Crescent']);
  assert.deepEqual(await suggested('coopers ln, fernh'), ["Cooper's Lane"]);
  assert.deepEqual(await suggested('2207'), ['2207 Old Ferry Road']);
  assert.equal((await suggested('3 st'))[0], '3 Station Road');
  assert.equal((await suggested('1')).length, 5);
  assert.deepEqual(await suggested('61 lark', 'country:us'), []);
});

// From 400 to 1200, counted in house numbers, going to the nearest stop first would take 450, 200,
// 900 and cost 50 + 250 + 700 + 300 = 1300. Starting with 200 costs 200 + 250 + 450 + 300 = 1200.
test('directions take the stops in the shortest order', async () => {
  const through = async (numbers: number[], destination = '1200 Main Street') => {
    const stops = numbers.map((number) => `${number} Main Street,ON`);
    const waypoints = ['optimize:true', ...stops].join('|');
    const origin = '400 Main Street';
    const { routes } = await ask('directions', { origin, destination, waypoints });
    return routes[0]?.waypoint_order.map((index: number) => numbers[index]);
  };
  // not the nearest first
  assert.deepEqual(await through([900, 450, 200]), [200, 450, 900]);
  // A round trip is equally long both ways, so the order that was sent has to stay.
  assert.deepEqual(await through([900, 600], '400 Main Street'), [900, 600]);
  // Twelve stops are past the limit for trying all orders, so this covers the choice of the
  // nearest stop.
  const many = [420, 440, 460, 480, 500, 520, 540, 560, 580, 600, 620, 640];
  assert.deepEqual(await through(many.toReversed()), many);
  // One stop that can't be located leaves no route at all.
  assert.equal(await through([9999]), undefined);

  // 0.09° are 10 km
  const { routes } = await ask('directions', { origin: '44,-79.5', destination: '44.09,-79.5' });
  // 13,024 m at 12.5 m/s are 1042 s, and 1.2 times that in traffic is 1250 s.
  const [{ distance, duration, duration_in_traffic }] = routes[0].legs;
  assert.deepEqual(
    [routes[0].waypoint_order, distance.value, duration.value, duration_in_traffic.value],
    [[], 13024, 1042, 1250],
  );
});
