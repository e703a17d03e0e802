/*
 * Starts a server in each test and sends it real requests, to check who is turned away and with
 * which status. The tests cover the roles of signed-in users, entries batched in /sync, the origin
 * and host of requests to /dev, and the size of bodies. Most requests go through the helpers of
 * the started server; the size test opens raw ones, because it has to leave them unfinished.
 */
import assert from 'node:assert/strict';
import { request } from 'node:http';
import { test } from 'node:test';
import { start } from '../testing.ts';

test('a call is for estimators unless it is opened to others', async () => {
  const server = await start();
  // The order matters: the replies are compared by position with the three booleans of each case.
  const users = await Promise.all(['olivia.hart', 'diego.ramos', 'hugo.berg'].map(server.as));
  const cases = [
    // path, body, whether an estimator, a field worker and office staff get through
    ['/leads/delete', { lead_id: 29999 }, [true, false, false]],
    ['/contacts/delete/19999', {}, [true, false, false]],
    ['/leads/preupload', {}, [true, false, false]],
    ['/estimates/preupload', {}, [true, true, false]],
    ['/estimatesservices/update_status', {}, [true, true, false]],
    ['/leads/fetch/20001', undefined, [true, true, false]],
    ['/configurations', undefined, [true, true, true]],
    ['/tracker/2024-03-05', undefined, [true, true, true]],
  ] as const;
  for (const [path, body, expected] of cases) {
    // A case without a body is sent as GET; an empty object still makes a POST.
    const replies = await Promise.all(
      users.map((user) => (body ? user.post(path, body) : user.get(path))),
    );
    // Only 403 counts as being kept out. A call that fails for another reason, such as incomplete
    // input, has still let the user through.
    assert.deepEqual(
      replies.map(({ status }) => status !== 403),
      expected,
      path,
    );
  }
});

test('an entry of /sync has the rights of its own path', async () => {
  const diego = await (await start()).as('diego.ramos');
  const { not_accepted } = await diego.data('/sync', {
    requests: [
      { id: 1, url: '/app/leads/update_lead', obj: { lead_id: 20001 } },
      { id: 2, url: '/app/estimates/save', obj: {} },
    ],
  });
  assert.match(not_accepted[1], /not allowed/);
  // `doesNotMatch` needs a text, so the empty estimate must be refused too, but for a reason other
  // than access.
  assert.doesNotMatch(not_accepted[2], /not allowed/);
});

test('/dev serves neither other sites nor other host names', async () => {
  const { ask, port } = await start();
  // The host in the last GET merely begins with "localhost", so comparing only the start of the
  // name would let it in.
  const cases = [
    ['GET', {}, 200],
    ['GET', { host: `fernhollow.localhost:${port}` }, 200],
    ['GET', { origin: `http://127.0.0.1:${port}` }, 200],
    ['GET', { origin: 'https://elsewhere.example' }, 403],
    ['GET', { origin: 'null' }, 403],
    ['GET', { host: `localhost.elsewhere.example:${port}` }, 403],
    ['OPTIONS', { origin: 'https://elsewhere.example' }, 403],
  ] as const;
  for (const [method, headers, status] of cases) {
    const reply = await ask(method, 'dev/outbox', headers);
    assert.equal(reply.status, status, JSON.stringify(headers));
    // This holds for the replies with 200 as well: without the header, a browser doesn't let
    // scripts of another origin read them.
    assert.equal(reply.headers['access-control-allow-origin'], undefined);
  }
});

test('a body over the limit is refused before it has arrived', { timeout: 10_000 }, async () => {
  const server = await start();
  const authorization = await server.tokenOf('olivia.hart');
  const MB = 1024 * 1024;
  // the request is never finished: a server that waits for the whole body doesn't answer
  const begin = (path: string, headers: Record<string, string | number>, bytes: number) =>
    new Promise((resolve, reject) => {
      const sent = request(`${server.url}app${path}`, { method: 'POST', headers }, (reply) => {
        resolve([reply.statusCode, reply.headers['access-control-allow-origin']]);
        // The request has no end of its own, so its connection must be closed here.
        sent.destroy();
      });
      sent.on('error', reject).write(Buffer.alloc(bytes));
    });
  const refused = [413, '*'];
  // One byte arrives, so the declared length alone must cause the refusal.
  assert.deepEqual(await begin('/auth', { 'content-length': 2 * MB }, 1), refused);
  // No length is declared here, so the server has to count what arrives. The token doesn't raise
  // the limit of /auth.
  assert.deepEqual(await begin('/auth', { authorization }, 2 * MB), refused);
  const huge = { authorization, 'content-length': 101 * MB };
  assert.deepEqual(await begin('/leads/preupload', huge, 1), refused);

  // The same 2 MB that /auth refuses pass here, under the limit of 100 MB for signed-in users.
  const large = await server.post('app/leads/preupload', { a: 'a'.repeat(2 * MB) }, authorization);
  assert.equal(large.status, 200);
});
