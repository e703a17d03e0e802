/*
 * Tests the lead calls end to end, with a server of its own for each test. `data` gives a reply's
 * payload, while `post` and `get` also show the HTTP status and the body's own `status`, where a
 * refusal can appear although HTTP says 200. After a change, the tests read the records again
 * instead of relying on the reply. The expected ids and counts belong to the records that a server
 * starts with, so changing those breaks the tests.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { addDays, today } from '../core/clock.ts';
import type { Task } from '../estimatorhome/records.ts';
import { start } from '../testing.ts';
import type { Lead } from './records.ts';

test('leads are filtered, and who may only see their own gets no others', async () => {
  const server = await start();
  const [olivia, marcus] = [await server.as('olivia.hart'), await server.as('marcus.lind')];
  // Ids are compared in order, so the cases also fix the sorting: the highest id comes first.
  const cases: [object, number[]][] = [
    [{ filter_assigned_to: ['none', 10] }, [20070, 20065, 20061, 20007, 20005]],
    [{ lead_priority: ['Emergency'], date_from: [today()], date_to: [today()] }, [20072]],
    [{ status_ids: ['4'], search_input: 'pruitt' }, [20023]],
    [{ search_input: '20012-L' }, [20012]],
    [{ search_input: 'gordon pavilion' }, [20052, 20048]],
    [{ brands: [3], filter_service: [134] }, [20007]],
  ];
  for (const [filter, expected] of cases) {
    const { leads } = await olivia.data('/leads/list/1', filter);
    assert.deepEqual(
      leads.map(({ id }: Lead) => id),
      expected,
      JSON.stringify(filter),
    );
  }

  const all: { leads: Lead[]; tasks: Task[] } = await olivia.data('/leads/get');
  // The map leaves out estimated and declined leads, whose status ids in this data are 3 and 4.
  assert.ok(all.leads.every(({ lead_status_id }) => lead_status_id < 3));
  assert.equal(all.leads.find(({ id }) => id === 20072)?.services[0]?.service_name, 'Storm set');
  // Later than 31 days ago is the same as the map's own limit, which still includes the day 30
  // days ago.
  assert.ok(all.tasks.every((t) => t.task_status === 'new' && t.task_date > addDays(today(), -31)));

  const own: typeof all = await marcus.data('/leads/get');
  const listed: Lead[] = (await marcus.data('/leads/list/1', {})).leads;
  // Both calls together must give estimator 2 and nothing else: an unassigned lead would add null
  // to the set, and two empty lists would leave it empty.
  assert.deepEqual(new Set([...own.leads, ...listed].map((l) => l.lead_estimator)), new Set([2]));
  // Tasks without a category are shown whoever has them, so two that aren't this user's remain.
  assert.deepEqual(
    own.tasks.filter(({ ass_id }) => ass_id !== 2).map(({ category_name }) => category_name),
    ['Busy', 'Busy'],
  );
});

test('a lead changes only in what is sent, and leaves its tasks behind', async () => {
  const olivia = await (await start()).as('olivia.hart');
  const lead = async (id: number): Promise<Lead> => (await olivia.data(`/leads/fetch/${id}`)).lead;
  // With `new_add` at 0 the lead takes the client's place, so the address below is the client's
  // own. Estimator 99999 ends up as null without a refusal.
  const { lead_id } = await olivia.data('/leads/create_lead', {
    client_id: 10001,
    lead_id: 1766750000000,
    new_add: 0,
    new_address: null,
    lead_estimator: 99999,
    lead_contact_id: 15002,
    est_services: '101|125|134',
    lead_reffered_by: 2,
    lead_reffered_client: 10002,
  });
  const made = await lead(lead_id);
  assert.partialDeepStrictEqual(made, {
    address: '600 Main Street',
    estimator: null,
    contact: { cc_name: 'Gordon Teale' },
    reffered_client: { client_name: 'Margaret Whitlock' },
  });

  await olivia.data('/leads/update_lead', {
    lead_id,
    lead_status_id: 0,
    full_address: null,
    lead_priority: '',
    lead_contact_id: 15006, // another client's
    est_products: '',
  });
  // Status 0, an empty priority and another client's contact each leave the old value. The
  // products were sent, though empty, so that list is cleared, while the services weren't sent and
  // stay.
  assert.deepEqual(await lead(lead_id), { ...made, products: [] });

  const status = async (status_id: number, lead_reason_status_id: number | null) => {
    const reply = await olivia.post('/leads/update_status', {
      lead_id,
      status_id,
      lead_reason_status_id,
    });
    const { lead_status_id, lead_reason_status_id: reason } = await lead(lead_id);
    return [reply.status, reply.body.status, lead_status_id, reason];
  };
  assert.deepEqual(await status(4, 2), [200, true, 4, 2]);
  assert.deepEqual(await status(3, null), [200, false, 4, 2], 'it has no estimate');
  // Reason 2 is sent along, but isn't kept with a status other than declined.
  assert.deepEqual(await status(2, 2), [200, true, 2, null]);

  // The address of the file has to be read now, because the lead can't be fetched once it is
  // deleted.
  const { url } = (await lead(20072)).files[0]!;
  assert.equal((await fetch(url)).headers.get('content-type'), 'image/png');
  assert.equal((await olivia.post('/leads/delete', { id: 20072 })).body.status, 'ok');
  assert.equal((await olivia.post('/leads/delete', { id: 20072 })).body.status, 'ok');
  assert.equal((await fetch(url)).status, 404);
  const gone = await olivia.get('/leads/fetch/20072');
  assert.deepEqual([gone.status, gone.body.status, gone.body.data], [200, false, undefined]);
  const { task } = (await olivia.get('/tasks/fetch/70013')).body;
  assert.deepEqual([task.lead, task.task_lead_id, task.client_id], [null, '', 10002]);
});

test('an edit that was made before the estimate, and comes after it, deletes nothing', async () => {
  const olivia = await (await start()).as('olivia.hart');
  const edit = async (lead_id: number, lead_status_id: number) => {
    await olivia.data('/leads/update_lead', { lead_id, lead_status_id, lead_body: 'Late' });
    const { lead } = await olivia.data(`/leads/fetch/${lead_id}`);
    return [lead.body, lead.lead_status_id, lead.estimate_id];
  };
  // The text is saved in all three edits. The status is ignored in the first two, which would
  // enter or leave "estimated", and taken in the third.
  assert.deepEqual(await edit(20001, 1), ['Late', 3, 30001]);
  assert.deepEqual(await edit(20072, 3), ['Late', 1, null]);
  assert.deepEqual(await edit(20072, 2), ['Late', 2, null]);
});

test('a company can have thousands of leads, spread over everything that the map filters by', async () => {
  const server = await start();
  const olivia = await server.as('olivia.hart');
  const mapped = async (): Promise<Lead[]> => (await olivia.data('/leads/get')).leads;
  const before = (await mapped()).length;
  await server.post('dev/leads', { count: 300 });
  const added = (await mapped()).filter(({ id }) => id > 20072);
  assert.equal(added.length, 300);
  // One in ten of the added leads has no coordinates, which reads as latitude 0.
  assert.equal(added.filter(({ latitude }) => !latitude).length, 30);
  const count = (by: (lead: Lead) => unknown) => new Set(added.map(by)).size;
  assert.deepEqual([count((l) => l.lead_estimator), count((l) => l.priority)], [3, 3]);
  assert.equal(
    count((l) => l.date_created.slice(0, 10)),
    60,
  );

  assert.equal((await server.post('dev/leads', { count: 9001 })).status, 400);
  await server.post('dev/reset');
  assert.equal((await mapped()).length, before);
});
