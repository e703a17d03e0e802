/*
 * Checks which position the server keeps for each user, who may report one and who may read them.
 * Each test starts a server of its own through `company`, since reports change what is stored.
 * Positions are sent as one user and read back through Olivia's session.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { start } from '../testing.ts';
import type { UserPosition } from './records.ts';
import { house } from './town.ts';

async function company() {
  const server = await start();
  const olivia = await server.as('olivia.hart');
  const latest = (): Promise<UserPosition[]> => olivia.data('/gps/show_latest');
  const placeOf = async (user: number) => {
    const found = (await latest()).find(({ ut_user_id }) => ut_user_id === user);
    return found && [found.ut_lat, found.ut_lng];
  };
  return { ...server, latest, placeOf };
}

test("the seed has today's last position of five users", async () => {
  const { latest, placeOf } = await company();
  const ids = (await latest()).map(({ ut_user_id }) => ut_user_id);
  assert.deepEqual(ids, [4, 5, 7, 8, 10]);
  // The seed reports three places for this user; only the latest, 12 minutes old, remains.
  const { lat, lng } = house(61, 'Larkspur Crescent');
  assert.deepEqual(await placeOf(4), [lat, lng]);
  assert.deepEqual(await placeOf(8), [0.1, 0.1]);
});

test('positions count by their time, and those that cannot be read are skipped', async () => {
  const { as, placeOf } = await company();
  const marcus = await as('marcus.lind');
  const send = async (body: object) =>
    assert.equal((await marcus.post('/gps/create', body)).status, 200);

  // The report is accepted and stored, but the list shows only positions of the present day.
  await send({ latitude: 40, longitude: -70, time: Date.now() - 48 * 3600_000 });
  assert.equal(await placeOf(2), undefined, 'not of today');

  // Taken once, so that the second report is exactly one second older than the first and can't
  // replace it, although it comes later in the list.
  const now = Date.now();
  await send([
    { coords: { latitude: 44.1, longitude: -79.1 }, timestamp: new Date(now).toISOString() },
    { lat: 44.2, lng: -79.2, time: now - 1000 },
    { lat: 91, lng: 0 },
    { lat: '', lng: null },
    { lat: 1, lng: 1, time: 'noon' },
    'nothing',
  ]);
  assert.deepEqual(await placeOf(2), [44.1, -79.1]);

  // A future time is cut to the server's present. The next report has no time, gets the present
  // too, and so replaces this one.
  await send({ lat: 44.3, lng: -79.3, time: now + 3600_000 });
  await send({ lat: '44.4', lng: '-79.4' });
  assert.deepEqual(await placeOf(2), [44.4, -79.4], 'a clock that was ahead blocks nothing');
});

test('an expired token reports until its session ends, and only for a user who is tracked', async () => {
  const { as, post } = await company();
  const [nia, tomasz] = [await as('nia.brooks'), await as('tomasz.wolny')];
  const place = { latitude: 44, longitude: -79 };
  assert.equal((await tomasz.post('/gps/create', place)).status, 403);
  // Being allowed to report doesn't include reading the positions of others.
  assert.equal((await nia.get('/gps/show_latest')).status, 403);

  await post('dev/expire');
  assert.equal((await nia.get('/allUsers')).status, 401);
  // The same expired token that was just refused elsewhere is accepted here.
  assert.equal((await nia.post('/gps/create', place)).status, 200);
  // Logging out ends the session, and with it the extra time for the token.
  await nia.get('/auth/logout');
  assert.equal((await nia.post('/gps/create', place)).status, 401);
});
