/*
 * Checks that the map styles refer to sources the server can deliver, and that houses are drawn in
 * their true place and size. Both tests share one server and only read from it.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { start } from '../testing.ts';
import { distance, house } from './town.ts';

const { get } = await start();

test('each style names only sources that this server has, and may be cached for a day', async () => {
  for (const mode of ['light', 'dark', 'satellite']) {
    const { body, headers } = await get(`maps/style/${mode}.json`);
    assert.match(headers['cache-control']!, /max-age=86400/);
    assert.equal(headers['access-control-allow-origin'], '*');
    // The first layer is left out; the others must each name a source listed in the style.
    for (const { source } of body.layers.slice(1)) assert.ok(body.sources[source], source);
    // The addresses of the sources are absolute, so only the path is requested, without its
    // leading slash.
    for (const { data } of Object.values<{ data: string }>(body.sources)) {
      assert.equal((await get(new URL(data).pathname.slice(1))).body.type, 'FeatureCollection');
    }
  }
  assert.equal((await get('maps/style/sepia.json')).status, 404);
});

test("a house of true size stands at the office's address", async () => {
  const office = house(12, 'Millrace Road');
  const { features } = (await get('maps/shapes/town.json')).body;
  // Each house becomes the rounded distances of its corners from the office's door. The front
  // corners are 6 m away, the back ones √(6² + 9²) ≈ 11 m, and the closing point repeats the
  // first.
  const walls = features
    .filter(({ properties }: { properties: { kind: string } }) => properties.kind === 'house')
    .map(({ geometry }: { geometry: { coordinates: number[][][] } }) =>
      geometry.coordinates[0]!.map(([lng, lat]) =>
        Math.round(distance(office, { lat, lng })),
      ).join(),
    );
  // The door is in the middle of a front of 12 metres, and the house is 9 deep.
  assert.ok(walls.includes('6,6,11,11,6'));
});
