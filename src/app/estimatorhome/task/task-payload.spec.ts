/*
 * Checks how form values become the request body of a task, and how that body is then laid over a
 * cached task. The cases spread their own client, lead or category over one shared set of form
 * values, so a result differs only by what the case gives. Bodies from `taskPayload` go on into
 * `withPlaceOf` or `editedTask`, as these work on its output.
 */
import type { ClientModel } from '../../company/models/client.model';
import { editedTask, taskPayload, withPlaceOf } from './task-payload';
import type { TaskValues } from './task-rules';

const typed = { address: '1 Elm', city: 'Ayr', fullAddress: '1 Elm, Ayr', latitude: 43 };
const values: TaskValues = {
  ...{ type: 1, assigned_id: 2, details: 'Look', office_task: true, address: typed },
  ...{ start_date: ['2030-01-02'], start_time: '09:00', end_time: '10:00' },
};
/**
 * Latitudes 43, 44 and 45 tell the typed, client's and lead's places apart.
 */
const client = {
  ...{ _id: 10001, address: '2 Oak', latitude: 44 },
  primaryContact: { _id: 7, name: 'Ann' },
} as ClientModel;
/**
 * The latitude is text here, and the body must still have the number 45.
 */
const lead = { _id: 20001, address: '3 Ash', latitude: '45' };

it.each<[string, Partial<TaskValues>, object]>([
  [
    'the typed address',
    {},
    { address: '1 Elm', lat: 43, full_address: '1 Elm, Ayr', office_task: true },
  ],
  ['the client', { client }, { address: '2 Oak', lat: 44, client_id: '10001', office_task: false }],
  ['the lead', { client, lead }, { address: '3 Ash', lat: 45, lead_id: 20001 }],
  ['a lead without an address', { client, lead: { _id: 20001 } }, { address: '2 Oak' }],
])('a task has its place from %s', (_, given, expected) => {
  expect(taskPayload({ ...values, ...given })).toMatchObject(expected);
});

it("a client's new address is no change of their task, but another client is", () => {
  const before = taskPayload({ ...values, client });
  const moved = taskPayload({ ...values, client: { ...client, address: '9 Fir' } });
  expect(withPlaceOf(moved, before)).toEqual(moved);
  // Client 10002 differs from 10001, so the body comes back with its own place.
  expect(withPlaceOf(taskPayload({ ...values, client: { _id: 10002 } }), before)).toEqual(before);
});

it('a busy time keeps nothing of what was chosen before', () => {
  // Type 0 makes the variant "busy", which drops the client, and a lead counts only together with
  // a client.
  const busy = taskPayload(
    { ...values, client, lead, type: 0 },
    { task_id: 7, task_status: 'new' },
  );
  expect(busy).toEqual({
    ...{ anytime: false, category: 0, assigned_id: '2', description: 'Look', office_task: false },
    ...{ start_date: '2030-01-02', start_time: '09:00', end_time: '10:00' },
    ...{ address: '', city: '', state: '', zip: '', country: '', lat: 0, lng: 0 },
    ...{ task_id: 7, status: 'new' },
  });
});

it("a task that waits is opened again as it was sent, without its former lead's estimate and place", () => {
  const before = {
    ...{ task_id: 7, task_lead_id: 20002, estimate_id: 30, task_desc: 'Meet' },
    ...{ lead_address: '9 Fir', lead_city: 'Ayr', latitude: 40 },
  };
  const sent = taskPayload({ ...values, client, lead }, before);
  // Lead 20001 replaces 20002, so the estimate is emptied and the missing city becomes '' instead
  // of staying "Ayr".
  expect(editedTask(before, sent, 'Call', 'Ann Lee')).toMatchObject({
    ...{ task_desc: 'Look', task_start_date: '2030-01-02 09:00:00', task_address: '3 Ash' },
    ...{ client_id: 10001, task_lead_id: 20001, estimate_id: '', category_name: 'Call' },
    ...{ lead_address: '3 Ash', lead_city: '', latitude: 45 },
  });
});
