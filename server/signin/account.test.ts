/*
 * Drives password reset, user pictures and the calendar switch over HTTP, with each test calling
 * `start()` for itself. Links are taken from where a user would find them, the outbox or a reply,
 * and then opened with plain `fetch`. The steps within a test build on one another: refused
 * attempts come first because they must leave the link usable, and the successful one then proves
 * that it is spent.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { start } from '../testing.ts';

/**
 * Takes everything from "http" up to the next white space, so a link must not be followed directly
 * by punctuation. Without a text or a link it gives '', on which the later `fetch` fails.
 */
const linkIn = (text = '') => /https?:\/\/\S+/.exec(text)?.[0] ?? '';

test('a forgotten password is set anew through the link in the e-mail, once', async () => {
  const { post, signIn, tokenOf, get, outbox } = await start();
  const before = await tokenOf('olivia.hart');
  const known = await post('app/reset-request', { username: ' Olivia.Hart@example.com' });
  const unknown = await post('app/reset-request', { username: 'nobody@example.com' });
  const inactive = await post('app/reset-request', { username: 'ines.costa@example.com' });
  // The headers are taken from `unknown` itself, so this compares all the rest of the two replies,
  // while headers may differ between requests.
  assert.deepEqual(unknown, { ...known, headers: unknown.headers });
  assert.deepEqual(inactive.body, known.body);
  assert.equal((await post('app/reset-request', { username: '' })).status, 400);
  assert.deepEqual(
    (await outbox()).map(({ to }) => to),
    ['olivia.hart@example.com'],
  );

  const link = linkIn((await outbox())[0]?.text);
  const save = (address: string, password: string) =>
    fetch(address, { method: 'POST', body: new URLSearchParams({ password }) });
  assert.match(await (await fetch(link)).text(), /type="password"/);
  assert.equal((await save(link, 'short')).status, 422);
  // The code ends the address and is a UUID, whose last character is a hex digit, so "-" always
  // makes it a wrong code.
  assert.equal((await save(link.replace(/.$/, '-'), 'a new password')).status, 404);
  assert.equal((await save(link, 'a new password')).status, 200);
  assert.equal((await save(link, 'a third password')).status, 404, 'used up');

  assert.equal((await signIn('olivia.hart')).status, 401);
  assert.equal((await signIn('olivia.hart', { password: 'a new password' })).status, 200);
  assert.equal((await get('app/users', before)).status, 401, 'other devices are signed out');
});

const png = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
);

test('a picture of a user is shown with them from then on', async () => {
  const { url, get, tokenOf } = await start();
  const token = await tokenOf('olivia.hart');
  const send = async (dataUrl: string) => {
    const body = new FormData();
    body.set('dataUrl', dataUrl);
    const headers = { authorization: token };
    const reply = await fetch(`${url}app/users/picture`, { method: 'POST', headers, body });
    return { status: reply.status, data: (await reply.json()).data };
  };
  // The type is only a claim in front of the bytes: below, PNG bytes are sent as image/jpeg and
  // must come back as image/png.
  const asUrl = (bytes: Buffer, type = 'image/png') =>
    `data:${type};base64,${bytes.toString('base64')}`;

  for (const [name, refused] of [
    ['nothing', ''],
    ['not a picture', asUrl(Buffer.from('<svg onload="alert(1)"/>'))],
  ] as const) {
    const { status, data } = await send(refused);
    // A refused picture is answered with status 200 too; only `error` in the data tells it from
    // success.
    assert.deepEqual([status, typeof data.error, data.picture], [200, 'string', undefined], name);
  }

  const { picture } = (await send(asUrl(png, 'image/jpeg'))).data;
  const [olivia] = (await get('app/users', token)).body.data;
  assert.ok(olivia.picture.endsWith(`/${picture}`), olivia.picture);
  const shown = await fetch(`${olivia.picture}?1234`);
  assert.deepEqual(Buffer.from(await shown.arrayBuffer()), png);
  assert.equal(shown.headers.get('content-type'), 'image/png');
  assert.equal(shown.headers.get('access-control-allow-origin'), '*');

  // A repeated request with the same etag must get 304, and still carry the header that lets other
  // origins read it.
  const headers = { 'if-none-match': shown.headers.get('etag') ?? '' };
  const again = await fetch(olivia.picture, { headers });
  assert.deepEqual([again.status, again.headers.get('access-control-allow-origin')], [304, '*']);
});

test('the calendar is connected and disconnected by its own page', async () => {
  const { get, tokenOf } = await start();
  const token = await tokenOf('olivia.hart');
  const link = async () => (await get('app/users/getGoogleAuthUrl', token)).body.url;
  const state = async () =>
    (await get('app/users/getGoogleSyncStatus', token)).body.google_synchronisation;
  const press = async (address: string) => (await fetch(address, { method: 'POST' })).status;

  const first = await link();
  assert.match(await (await fetch(first)).text(), />Connect</);
  assert.equal(await state(), 0, 'looking changes nothing');
  assert.equal(await press(first), 200);
  assert.equal(await state(), 1);
  assert.equal(await press(first), 404, 'used up');
  assert.equal(await press(await link()), 200);
  assert.equal(await state(), 0);

  // A link is made but not pressed, so only the sign-out can have ended it.
  const leftOpen = await link();
  await get('app/auth/logout', token);
  assert.equal(await press(leftOpen), 404, 'ended by the sign-out');
});
