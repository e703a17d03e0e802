/*
 * Checks, through calls to a started server, what happens to work that a device did without
 * network. Queued entries go to `/sync`, and the records are then read back to see which calls
 * took effect, in which order and how often. Other tests call the server directly, to check
 * temporary ids and request marks apart from the queue. Each test starts a server and signs in its
 * own users, while the temporary ids and the builders of entries and tasks are shared.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Client } from '../clients/records.ts';
import { today } from '../core/clock.ts';
import type { Lead } from '../leads/records.ts';
import { start } from '../testing.ts';

/**
 * Both have 13 digits; from 12 digits on, the server takes an id for a temporary one.
 */
const [client_id, tmp_lead_id] = [1766750000001, 1766750000002];

/**
 * The foreign host and the query must not matter: only the path after /app selects the call. The
 * fixed `created_at` is part of an entry's digest, so equal arguments make an entry that counts as
 * sent before.
 */
const entry = (id: number, path: string, obj: object) => ({
  id,
  created_at: '2026-3-5 9:7',
  url: `https://app.elsewhere.test/app${path}?x=1`,
  post: true,
  obj,
});

const task = (more: object) => ({
  category: 1,
  assigned_id: 1,
  start_date: today(),
  start_time: '09:00',
  end_time: '10:00',
  ...more,
});

test('a queue runs from its oldest entry on, and once however often it is sent', async () => {
  const olivia = await (await start()).as('olivia.hart');
  // Listed newest first, except for the two of the clock. They run as 5, 6, 1, 2, 3, 4, so client
  // and project exist before the update and the task that name them by temporary ids.
  const requests = [
    entry(4, '/tasks/create_task', task({ client_id, lead_id: tmp_lead_id })),
    entry(3, '/leads/update_lead', { lead_id: tmp_lead_id, lead_body: 'Oak' }),
    entry(5, '/tracker/timer', { login: `${today()} 00:00:00` }),
    entry(6, '/tracker/timer', { logout: `${today()} 00:00:05` }),
    entry(2, '/leads/create_lead', { client_id, tmp_lead_id, new_client_lead: 'Elm' }),
    entry(1, '/clients/create', { client_id, new_client_name: 'Ada', new_client_address: '5 Elm' }),
  ];
  const sync = async (requests: object[]) =>
    (await olivia.data('/sync', { requests })).not_accepted;
  const made = async () => {
    const client: Client = await olivia.data(`/clients/details/${client_id}`);
    return [client.id, client.leads?.map(({ body }) => body), client.tasks?.map((t) => t.lead?.id)];
  };

  assert.deepEqual(await sync(requests), []);
  // Projects come newest first: "Oak" is from entries 2 and 3, and the empty one was made along
  // with the client.
  assert.deepEqual(await made(), [10049, ['Oak', ''], [20074]]);
  assert.equal((await olivia.data(`/tracker/${today()}`)).today_tracked_seconds, 5);

  // The id of an earlier entry with another content has another digest, so it runs. The old queue
  // sent after it must not, or its entry 3 would bring "Oak" back.
  const later = entry(3, '/leads/update_lead', { tmp_lead_id, lead_body: 'Ash' });
  assert.deepEqual(await sync([later]), []);
  assert.deepEqual(await sync(requests), []);
  assert.deepEqual(await made(), [10049, ['Ash', ''], [20074]]);
});

test('an entry that is refused leaves nothing, stops no other, and can be sent again', async () => {
  const olivia = await (await start()).as('olivia.hart');
  const lead = async (): Promise<Lead> => (await olivia.data('/leads/fetch/20072')).lead;
  const early = entry(2, '/leads/create_lead', { client_id, tmp_lead_id });
  // From the end of the list, entry 1 sets the text, 2 to 5 are refused, and 6 still sets the
  // call.
  const { not_accepted } = await olivia.data('/sync', {
    requests: [
      entry(6, '/leads/update_lead', { lead_id: 20072, lead_call: 2 }),
      entry(5, '/leads/update_lead', { lead_id: 20072, tags: ['Half done'], lead_status_id: 77 }),
      entry(4, '/leads/delete', { id: 20072 }),
      entry(3, '/tasks/create_task', task({})),
      early,
      entry(1, '/leads/update_lead', { lead_id: 20072, lead_body: 'Elm' }),
    ],
  });
  assert.deepEqual(not_accepted, {
    2: 'Unknown temporary id',
    3: 'The place is missing',
    4: 'This request cannot be synchronized',
    5: 'There is no such status',
  });
  assert.partialDeepStrictEqual(await lead(), { body: 'Elm', call: 2, tags: [{ name: 'Storm' }] });
  // The new tag would be a record of its own, so the transaction has to take it back as well as
  // the project's change.
  assert.doesNotMatch(JSON.stringify(await olivia.data('/tags')), /Half done/);

  await olivia.data('/clients/create', { client_id, new_client_name: 'Ada' });
  // A refused entry leaves no digest behind. The very same one runs now that its client's
  // temporary id is known.
  assert.deepEqual(await olivia.data('/sync', { requests: [early] }), { not_accepted: [] });
  assert.equal((await olivia.data('/clients/get_client_leads', { client_id })).length, 2);
});

test('a temporary id stands for its record, to the user who gave it', async () => {
  const server = await start();
  const [olivia, marcus] = [await server.as('olivia.hart'), await server.as('marcus.lind')];
  const form = { client_id: 10003, tmp_lead_id };
  const hers = await olivia.data('/leads/create_lead', form);
  assert.deepEqual(await olivia.data('/leads/create_lead', form), hers);

  const assign = { lead_id: String(tmp_lead_id), lead_estimator: 2 };
  const unknown = await marcus.post('/leads/assign_lead', assign);
  assert.deepEqual([unknown.status, unknown.body.message], [409, 'Unknown temporary id']);
  // `withRealIds` doesn't look at a field named `id`, yet an unknown temporary id is refused there
  // too.
  assert.equal((await marcus.post('/leads/delete', { id: tmp_lead_id })).status, 409);
  assert.equal((await marcus.get(`/leads/fetch/${tmp_lead_id}`)).status, 200, 'only reads');
  assert.deepEqual(await marcus.data('/clients/get_client_leads', { client_id }), []);
  assert.notEqual((await marcus.data('/leads/create_lead', form)).lead_id, hers.lead_id);

  await olivia.data('/leads/assign_lead', assign);
  assert.equal((await olivia.data(`/leads/fetch/${hers.lead_id}`)).lead.lead_estimator, 2);
  // The temporary id is known and means another project, so this shows which of the two fields
  // decides.
  const beside = await olivia.data('/leads/update_lead', { lead_id: 20070, tmp_lead_id });
  assert.equal(beside.lead_id, 20070, 'a real id wins');

  await olivia.post('/leads/delete', { id: tmp_lead_id });
  // The temporary id outlives its record: a late repeat gets the first reply and doesn't bring the
  // project back.
  assert.deepEqual(await olivia.data('/leads/create_lead', form), hers);
  assert.equal((await olivia.get(`/leads/fetch/${hers.lead_id}`)).body.status, false);
});

test('a marked call is carried out once, and may be tried again after a refusal', async () => {
  const server = await start();
  const [olivia, marcus] = [await server.as('olivia.hart'), await server.as('marcus.lind')];
  const marked = task({ office_task: true, request_mark: 'a' });
  // It ends before its start at 09:00. The reply with status "error" is not kept, which leaves
  // mark "a" free for the next try.
  const refused = await olivia.post('/tasks/create_task', { ...marked, end_time: '08:00' });
  assert.equal(refused.body.status, 'error');

  const first = await olivia.data('/tasks/create_task', marked);
  assert.deepEqual(await olivia.data('/tasks/create_task', marked), first);
  // The mark counts per user, so the same "a" from a colleague makes a task of its own.
  assert.notDeepEqual(await marcus.data('/tasks/create_task', marked), first);
  assert.notDeepEqual(
    await olivia.data('/tasks/create_task', { ...marked, request_mark: 'b' }),
    first,
  );
});
