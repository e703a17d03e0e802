/*
 * Checks signing in and what follows from it: captcha, passcodes, tokens, push registrations and
 * the headers for browsers. Each test calls `start()` for itself and then works through `signIn`,
 * `tokenOf`, `get` and `post`, reading e-mails and pushes from `outbox`. Failures, spent answers
 * and sent messages add up within a test, so the order of its calls matters.
 */
import assert from 'node:assert/strict';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { after, test } from 'node:test';
import { start } from '../testing.ts';

/**
 * Reads the middle part of a token without checking the signature. `toString` decodes the bytes as
 * UTF-8, which keeps letters outside ASCII whole.
 */
const claimsOf = (token: string) =>
  JSON.parse(Buffer.from(token.split('.')[1] ?? '', 'base64url').toString());

// Hosts that name no company, such as localhost or a bare IP address, must be served as well; only
// the label of a different company gives 404.
test('the company is told by the first label of the host', async () => {
  const { get } = await start();
  for (const [host, status] of [
    ['fernhollow.localhost:3000', 200],
    ['localhost:3000', 200],
    ['192.168.1.20:3000', 200],
    ['[::1]:3000', 200],
    ['elmwood.localhost:3000', 404],
  ] as const) {
    assert.equal((await get('app/settings/online', '', { host })).status, status, host);
  }
});

test('a company with another build gives its address, and the browser stays', async () => {
  const { get } = await start({ otherBuildUrl: 'https://beta.example.com/' });
  const { status, body, headers } = await get('app/settings/online');
  assert.deepEqual([status, body.url], [301, 'https://beta.example.com/']);
  // With a `location` header `fetch` would follow the 301 by itself, and the caller would never
  // see the address in the body.
  assert.equal(headers.location, undefined);
});

test('who cannot sign in learns no reason', async () => {
  const { post, signIn } = await start();
  // A wrong password, an unknown name and an inactive user must look alike. The three failures are
  // for three different names, yet together they make the captcha due below, even for a request
  // without a name.
  const refused = [
    await signIn('olivia.hart', { password: 'Fernhollow' }),
    await signIn('nobody'),
    await signIn('ines.costa'), // inactive
  ];
  for (const { status, body } of refused) {
    assert.deepEqual([status, body.message], [401, 'Incorrect Credentials']);
  }
  // by now the captcha is due for everybody at this address, whatever comes
  assert.equal((await post('app/auth')).status, 422);
});

test('after three failures a sign-in needs a captcha answer, which serves once', async () => {
  const { post, signIn, get } = await start();
  for (let i = 0; i < 3; i++) await signIn('olivia.hart', { password: 'wrong' });
  const { status, body } = await signIn('olivia.hart');
  assert.deepEqual([status, body.message], [422, 'Captcha required']);
  assert.equal((await signIn('olivia.hart', { 'g-recaptcha-response': 'made up' })).status, 422);

  const { answer } = (await post('captcha/answer')).body;
  // The password is wrong on purpose: the answer is spent by the attempt, not by its success, so
  // the next sign-in with it gets 422 although its password is right.
  const first = { 'g-recaptcha-response': answer, password: 'wrong' };
  assert.equal((await signIn('olivia.hart', first)).status, 401);
  assert.equal((await signIn('olivia.hart', { 'g-recaptcha-response': answer })).status, 422);

  const next = (await post('captcha/answer')).body.answer;
  const signedIn = await signIn('olivia.hart', { 'g-recaptcha-response': next });
  assert.equal((await get('app/users', signedIn.body.data.Token)).status, 200);
  assert.equal((await signIn('olivia.hart')).status, 200, 'the failures are forgotten');
});

test('a passcode comes by e-mail, serves once and stands five tries', async () => {
  const { signIn, outbox } = await start();
  // Reads the code from the first entry of the outbox, which has to be the latest message. It must
  // therefore be called after the sign-in that sends the e-mail.
  const passcode = async () => /is (\w{6})\./.exec((await outbox())[0]?.text ?? '')?.[1];

  assert.equal((await signIn('sana.okafor', { password: 'wrong' })).status, 401);
  assert.deepEqual(await outbox(), []);

  const asked = await signIn('sana.okafor');
  assert.equal(asked.status, 419);
  const step = { ukey: asked.body.data.ukey, mfa_key: await passcode() };
  // One wrong try leaves the passcode valid, as the next line shows. Success then uses it up.
  assert.equal((await signIn('sana.okafor', { ...step, mfa_key: 'ABCDEF' })).status, 419);
  assert.equal((await signIn('sana.okafor', step)).status, 200);
  assert.equal((await signIn('sana.okafor', step)).status, 419, 'used up');

  const { ukey } = (await signIn('sana.okafor')).body.data;
  const right = { ukey, mfa_key: await passcode() };
  // "------" can't be right by chance, since `passcode` reads six word characters and a hyphen
  // isn't one. After these five tries even the right code is refused.
  for (let i = 0; i < 5; i++) await signIn('sana.okafor', { ukey, mfa_key: '------' });
  assert.equal((await signIn('sana.okafor', right)).status, 419, 'five tries');
});

test('the second step needs no second captcha', async () => {
  const { post, signIn, outbox } = await start();
  for (let i = 0; i < 3; i++) await signIn('sana.okafor', { password: 'wrong' });
  const captcha = { 'g-recaptcha-response': (await post('captcha/answer')).body.answer };
  const { ukey } = (await signIn('sana.okafor', captcha)).body.data;
  const [mail] = await outbox();
  const mfa_key = / is (\w{6})/.exec(mail?.text ?? '')?.[1];
  // The captcha answer sent along was already spent in the first step. This passes only if the
  // second step doesn't ask for a fresh one.
  assert.equal((await signIn('sana.okafor', { ...captcha, ukey, mfa_key })).status, 200);
});

test('a token says who it is for, in letters of any language', async () => {
  const { tokenOf, get } = await start();
  const token = await tokenOf('diego.ramos');
  const { exp, user_id, permissions, roles } = claimsOf(token);
  // `exp` is in seconds and `Date.now()` in milliseconds. The token has to last eight hours, give
  // or take five seconds for the test's own run.
  assert.ok(Math.abs(exp - Date.now() / 1000 - 8 * 3600) < 5);
  assert.deepEqual([user_id, permissions.fwAdditionalWork], [4, 2]);
  assert.deepEqual(roles, { estimator: false, fieldworker: true });
  const everybody = (await get('app/allUsers', token)).body.data;
  assert.equal(everybody.length, 10);
  assert.equal((await get('app/users', token)).body.data.length, 9);
});

test('tokens are refused by what is wrong with them', async () => {
  const { get, post, tokenOf } = await start();
  // This token must be made before `dev/expire` and the others after it, so that it is the only
  // one to have expired.
  const old = await tokenOf('olivia.hart');
  await post('dev/expire');
  const token = await tokenOf('olivia.hart');
  const [head, , signature] = token.split('.');
  // Only the payload changes, to user 2, while the head and signature of a valid token are kept.
  // The server must notice that they no longer fit together.
  const forged = Buffer.from(JSON.stringify({ ...claimsOf(token), user_id: 2 }));
  const ended = await tokenOf('olivia.hart');
  await get('app/auth/logout', ended);

  // The last column is the message of a refresh. It is undefined for the expired token alone, the
  // one case in which a refresh succeeds and its new token must work.
  for (const [name, sent, message, refreshed] of [
    ['missing', '', 'Incorrect Token', 'Incorrect Token'],
    ['broken', 'a.b', 'Incorrect Token', 'Incorrect Token'],
    [
      'forged',
      `${head}.${forged.toString('base64url')}.${signature}`,
      'Incorrect Token',
      'Incorrect Token',
    ],
    ['expired', old, 'Expired Token', undefined],
    ['signed out', ended, 'Unregistered Token', 'Unregistered Token'],
  ] as const) {
    const used = await get('app/users', sent);
    assert.deepEqual([used.status, used.body.message], [401, message], name);
    const refresh = await get('app/token/refresh', sent);
    assert.equal(refresh.body.message, refreshed, `${name}, refreshed`);
    if (!refreshed) assert.equal((await get('app/users', refresh.body.data.Token)).status, 200);
  }
  assert.equal((await get('app/users', token)).status, 200, 'another session goes on');
});

test('who is let go is signed out everywhere', async () => {
  const { get, post, tokenOf, signIn } = await start();
  const tokens = [await tokenOf('diego.ramos'), await tokenOf('diego.ramos')];
  await post('dev/users/4', { inactive: true });
  for (const token of tokens) {
    assert.equal((await get('app/users', token)).body.message, 'Unregistered Token');
  }
  assert.equal((await signIn('diego.ramos')).status, 401);
  await post('dev/users/4', { inactive: false });
  // Making the user active again must not revive the sessions that ended when he was let go.
  assert.equal((await get('app/users', tokens[0])).status, 401, 'he signs in anew');
  assert.equal((await signIn('diego.ramos')).status, 200);
});

test('messages reach the phones that a user is signed in on, and nobody after them', async () => {
  const { get, post, tokenOf, outbox } = await start();
  const register = (token: string, pushToken: string, device: string) =>
    get(`app/auth/device/${pushToken}`, token, { 'device-id': device });
  const reached = async (user: number) => {
    const before = (await outbox()).length;
    await post(`dev/push/${user}`, { action: 'Chat/message', message: { body: 'Hello' } });
    // New messages stand at the front, so the growth of the outbox is the number to take: from 2
    // entries to 4, the first two are new. Sorting makes the result independent of the sending
    // order.
    const sent = (await outbox()).slice(0, (await outbox()).length - before);
    return sent.map(({ to }) => to).sort();
  };

  const [olivia, tablet, browser] = [
    await tokenOf('olivia.hart'),
    await tokenOf('olivia.hart'),
    await tokenOf('olivia.hart'),
  ];
  await register(olivia, 'phone:1', 'phone');
  await register(tablet, 'tablet:1', 'tablet');
  await register(browser, '1766745600000', '1766745600001');
  assert.deepEqual(await reached(1), ['phone:1', 'tablet:1']);

  await get('app/auth/logout', tablet);
  assert.deepEqual(await reached(1), ['phone:1'], 'signed out');

  const diego = await tokenOf('diego.ramos');
  // The phone changes hands without Olivia signing out. The push token has to move to Diego, or
  // her messages would show up on his phone.
  await register(diego, 'phone:1', 'phone');
  assert.deepEqual([await reached(1), await reached(4)], [[], ['phone:1']], 'same token');
  // This time the device id is the same and the push token is new, so Diego's older registration
  // for that device has to go as well.
  await register(olivia, 'phone:2', 'phone');
  assert.deepEqual([await reached(1), await reached(4)], [['phone:2'], []], 'new token');
});

test('a session outlives a restart of the server, and a reset of the company', async () => {
  const data = mkdtempSync(join(tmpdir(), 'quorvin-'));
  after(() => rmSync(data, { recursive: true }));
  const before = await start({ data });
  const token = await before.tokenOf('olivia.hart');
  // The first server has to be closed before the second one opens the same folder, so that the
  // session can come only from the stored data.
  await before.close();
  const { get, post } = await start({ data });
  assert.equal((await get('app/users', token)).status, 200);
  await post('dev/reset');
  assert.equal((await get('app/users', token)).status, 200);
});

test('browsers may ask from any origin, failures included', async () => {
  const { ask, get } = await start();
  const { status, headers } = await ask('OPTIONS', 'app/leads/delete', {
    origin: 'http://localhost:4200',
    'access-control-request-method': 'POST',
    'access-control-request-headers': 'authorization,version,role',
  });
  assert.equal(status, 204);
  assert.equal(headers['access-control-allow-origin'], '*');
  assert.equal(headers['access-control-allow-credentials'], undefined);
  assert.match(String(headers['access-control-allow-headers']), /authorization.*version.*role/);
  assert.equal(headers['access-control-max-age'], '600');
  // This request has no token and is refused. Without the header a browser would hide the refusal
  // from the page, which could then not tell it from a lost connection.
  assert.equal((await get('app/users')).headers['access-control-allow-origin'], '*');
});
