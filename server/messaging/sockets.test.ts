/*
 * Runs real socket.io clients against servers that the tests start, and checks which devices hear
 * which events when users connect, chat, move or lose their session. A device records what the
 * server sends it, and is put into the chat room with an empty record before a test uses it. HTTP
 * requests then set events off, and reading the record shows who was told and who wasn't.
 */
import assert from 'node:assert/strict';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { after, test } from 'node:test';
import { io } from 'socket.io-client';
import { today } from '../core/clock.ts';
import { start } from '../testing.ts';

const [olivia, marcus, diego] = [1, 2, 4];
type Started = Awaited<ReturnType<typeof start>>;

/** Connects a device of that user. */
function connect(server: Started, user_id: number, jwt: string) {
  const query = { user_id, chat: 'fernhollow', jwt };
  const socket = io(`http://127.0.0.1:${server.port}`, { query, forceNew: true });
  after(() => socket.close());
  // Listens from the moment of the call, and once. Where a request sets the event off, call this
  // before the request, or the event may have passed already.
  const next = (event: string) => new Promise((resolve) => socket.once(event, resolve));
  const heard: unknown[] = [];
  socket.onAny((event, payload) => heard.push([event, payload]));
  return {
    socket,
    next,
    /** Returns the events since the last call. It waits for an answer, which comes after all that was sent before. */
    async news() {
      socket.emit('getChatOnline');
      await next('responseChatOnline');
      // Empties the record and drops its last entry, the answer to the question just asked.
      return heard.splice(0).slice(0, -1);
    },
  };
}

async function connected(server: Started, user: number, username: string) {
  const token = await server.tokenOf(username);
  const device = connect(server, user, token);
  await device.next('connect');
  device.socket.emit('room', 'chat');
  // Waits until the server has handled 'room', as it answers in order, and discards the device's
  // own changeOnline.
  await device.news();
  return { ...device, token };
}

test('both sides hear of a message on all their devices, and a phone without a socket gets a push', async () => {
  const server = await start();
  const hers = [
    await connected(server, olivia, 'olivia.hart'),
    await connected(server, olivia, 'olivia.hart'),
  ];
  const his = await connected(server, diego, 'diego.ramos');
  const others = await connected(server, marcus, 'marcus.lind');
  // Each later connection has sent a changeOnline to the devices before it; these are cleared away
  // here.
  for (const device of [...hers, his, others]) await device.news();
  // Gives Diego's session a push token. It has to contain a non-digit, because sendPush skips
  // tokens made of digits alone.
  await server.get('app/auth/device/diegos-phone', his.token);

  const send = (message: string) =>
    server.post('app/chat/sendMessage', { to: diego, message, type: 'text' }, hers[0]!.token);
  await send('Are you there?');
  const news = (chat_id: number) => [['newIncomeMessage', { chat_id, from: olivia }]];
  for (const device of hers) assert.deepEqual(await device.news(), news(diego));
  assert.deepEqual(await his.news(), news(olivia));
  assert.deepEqual(await others.news(), []);
  assert.deepEqual(await server.outbox(), []);

  his.socket.close();
  // The server must have noticed that Diego's last socket is gone before the next message, or it
  // would still count him as online and send no push.
  await hers[0]!.next('changeOnline');
  await send('Call me');
  const [push] = await server.outbox();
  assert.equal(push?.to, 'diegos-phone');
  assert.deepEqual(JSON.parse(JSON.parse(push.text).quorvin_data), {
    action: 'Chat/message',
    message: { body: 'Olivia Hart: Call me' },
    params: { from: olivia },
  });
});

test('everybody hears who comes and who goes, by the first and the last device', async () => {
  const server = await start();
  const watching = await connected(server, olivia, 'olivia.hart');
  const change = (user_id: number, status: boolean) => ['changeOnline', { user_id, status }];

  const phone = await connected(server, diego, 'diego.ramos');
  const tablet = await connected(server, diego, 'diego.ramos');
  assert.deepEqual(await watching.news(), [change(diego, true)]);
  watching.socket.emit('getChatOnline');
  assert.deepEqual(await watching.next('responseChatOnline'), ['1', '4']);

  phone.socket.close();
  await server.get('app/auth/logout', phone.token);
  const ended = tablet.next('disconnect');
  await server.post('dev/users/4', { inactive: true });
  assert.equal(await ended, 'io server disconnect');
  // The record also holds the responseChatOnline that the test asked for directly, so only the
  // last event counts. Closing the phone caused none, as the tablet was still connected.
  assert.deepEqual((await watching.news()).slice(-1), [change(diego, false)]);
});

test('clocking in and out reaches the own devices, and positions reach the estimators', async (t) => {
  const server = await start();
  const hers = await connected(server, olivia, 'olivia.hart');
  const his = await connected(server, diego, 'diego.ramos');
  await hers.news();

  const day = today();
  const { new_rec_id } = (
    await server.post('app/tracker/timer', { login: `${day} 00:00:00` }, his.token)
  ).body.data;
  await server.post('app/tracker/timer', { logout: `${day} 00:00:01`, id: new_rec_id }, his.token);
  // Must come before the first position, which starts the timer of the pause.
  t.mock.timers.enable({ apis: ['setTimeout'] });
  for (const lat of [44.35, 44.36, 44.37]) {
    await server.post('app/gps/create', { lat, lng: -79.54 }, his.token);
  }
  const about = { user_id: diego };
  assert.deepEqual(await his.news(), [
    ['trackerStarted', about],
    ['trackerStopped', about],
  ]);
  // The first position is told at once, and the other two only mark that he has moved. The first
  // tick of 5000 ms therefore sends one more event and starts a new pause; nothing happens in that
  // one, so the second tick sends none.
  for (const told of [1, 1, 0]) {
    assert.deepEqual(await hers.news(), Array(told).fill(['newTrackingData', about]));
    t.mock.timers.tick(5000);
  }
});

test('a socket needs a token that holds, of its own user', async () => {
  const server = await start();
  const [hers, his] = [await server.tokenOf('olivia.hart'), await server.tokenOf('diego.ramos')];
  const refusal = async (user: number, token: string) =>
    ((await connect(server, user, token).next('connect_error')) as Error).message;
  assert.equal(await refusal(olivia, ''), 'Incorrect Token');
  // Diego's token is valid, but the handshake names user 1, so the ids differ.
  assert.equal(await refusal(olivia, his), 'Incorrect Token');

  const refreshed = (await server.get('app/token/refresh', hers)).body.data.Token;
  // Refreshing doesn't end the old token: both connect.
  await connect(server, olivia, hers).next('connect');
  await connect(server, olivia, refreshed).next('connect');
  await server.post('dev/expire');
  assert.equal(await refusal(olivia, refreshed), 'Expired Token');
  await server.get('app/auth/logout', hers);
  assert.equal(await refusal(olivia, hers), 'Unregistered Token');
});

test('a server that stops ends its sockets at once, and they find the next one', async () => {
  const data = mkdtempSync(join(tmpdir(), 'quorvin-'));
  after(() => rmSync(data, { recursive: true }));
  const server = await start({ data });
  const devices = [
    await connected(server, olivia, 'olivia.hart'),
    await connected(server, diego, 'diego.ramos'),
  ];
  const ended = Promise.all(devices.map(({ next }) => next('disconnect')));
  await server.close();
  await ended;
  const back = Promise.all(devices.map(({ next }) => next('connect')));
  // The clients reconnect by themselves to the address they know, hence the same port. Their
  // tokens are checked against the store, hence the same data directory.
  await start({ data, port: server.port });
  await back;
});
