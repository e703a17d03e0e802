/*
 * Tests the calls for tasks over a started server, from the form to the agenda. The first test
 * takes one task through refusals, creation, partial and whole changes, a change of status and
 * deletion, so its steps build on each other and can't be reordered. The second only reads and
 * compares the agendas with the seeded diary. Both depend on that diary: a changed time or status
 * there changes the expected results here.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { addDays, today } from '../core/clock.ts';
import { start } from '../testing.ts';
import type { Task } from './records.ts';

test('a task needs a time in the office hours, somebody and a place', async () => {
  const server = await start();
  const olivia = await server.as('olivia.hart');
  const task = async (id: number): Promise<Task> =>
    (await olivia.get(`/tasks/fetch/${id}`)).body.task;
  // The start comes without seconds and the end with them, and the assignee as text, since the
  // calls must read all of these forms.
  const form = {
    category: 1,
    assigned_id: '1',
    start_date: today(),
    start_time: '12:30',
    end_time: '13:30:00',
    lead_id: 20002,
  };
  // Each case spoils one thing and expects a fault at just that field. An end equal to the start
  // is refused, 18:01 is one minute past closing, and 7:59 has to be read as 07:59 to count as too
  // early. In the last case 12:30 to 13:30 meets the lunch from 12:00 to 13:00, which doesn't
  // hinder an appointment.
  const cases: [object, string][] = [
    [{ end_time: '12:30' }, 'end_time'],
    [{ end_time: '18:01' }, 'end_time'],
    [{ start_time: '7:59' }, 'start_time'],
    [{ start_date: '2025-02-30' }, 'start_date'],
    [{ assigned_id: 77 }, 'assigned_id'],
    [{ lead_id: null }, 'address'],
    [{ category: 0 }, 'start_time'], // her lunch
  ];
  for (const [change, field] of cases) {
    const { status, body } = await olivia.post('/tasks/create_task', { ...form, ...change });
    assert.deepEqual([status, body.status, Object.keys(body.errors)], [200, 'error', [field]]);
  }

  const { task_id } = await olivia.data('/tasks/create_task', form);
  const made = await task(task_id);
  assert.partialDeepStrictEqual(made, {
    client_name: 'Margaret Whitlock',
    task_address: '61 Larkspur Crescent',
    task_start_date: `${today()} 12:30:00`,
  });
  // The description alone would be accepted, so finding the old one afterwards shows that the
  // whole change was undone.
  await olivia.post('/leads/update_task', { task_id, description: 'Late', end_time: '20:00' });
  assert.deepEqual(await task(task_id), made, 'a refused change leaves nothing');
  await olivia.post('/leads/update_task', { task_id, description: 'Bring the plans' });
  assert.equal((await task(task_id)).task_lead_id, 20002, 'what is not sent stays');
  // Zero is a valid coordinate and must not be taken for a missing one.
  await olivia.data('/leads/update_lead', { lead_id: 20002, latitude: 0, longitude: 0 });
  assert.equal((await task(task_id)).latitude, 0, 'a visit is where its lead is');

  // With 24 as the closing hour the limit is 24:00:00, so 23:59 passes. The next change puts the
  // end back for the steps below.
  await server.post('dev/settings', { office_schedule_end: 24 });
  await olivia.data('/leads/update_task', { task_id, end_time: '23:59' });
  await olivia.data('/leads/update_task', { task_id, end_time: '13:30' });

  // The category is sent, so this counts as the whole form, and the missing lead is cleared
  // together with its client.
  const { lead_id: _, ...cleared } = form;
  await olivia.data('/leads/update_task', { ...cleared, task_id, address: '5 Mill Lane' });
  assert.partialDeepStrictEqual(await task(task_id), {
    client_id: '',
    lead: null,
    task_address: '5 Mill Lane',
  });

  // The start at 13:00 touches the end of the lunch, which is allowed. The form still names a
  // lead, but a busy time drops lead, client and place.
  await olivia.data('/leads/update_task', { ...form, task_id, category: 0, start_time: '13:00' });
  await olivia.data('/tasks/change_status', { task_id, status: 'done', task_desc: 'Rested' });
  assert.partialDeepStrictEqual(await task(task_id), {
    client_id: '',
    task_address: '',
    lead: null,
    task_status: 'done',
    task_desc: 'Rested',
  });
  await olivia.data('/tasks/delete_task', { id: task_id });
  assert.equal(await task(task_id), undefined);
});

test('an agenda has the tasks of its own user on these days, by their start', async () => {
  const server = await start();
  const yesterday = addDays(today(), -1);
  const agenda = async (name: string, path: string): Promise<Task[]> =>
    (await server.as(name)).data(`/leads/agenda/${path}`);
  const starts = (all: Task[]) => all.map(({ task_start }) => task_start.slice(0, 5)).join(' ');

  const days = `${yesterday}/${today()}`;
  const olivias = await agenda('olivia.hart', days);
  // 14:30 is yesterday's task, so it comes before 08:00 of today: the day goes before the time.
  assert.equal(starts(olivias), '14:30 08:00 09:00 10:30 12:00 14:00 16:00');
  assert.equal(
    starts(await agenda('olivia.hart', `${days}/new`)),
    '14:30 09:00 10:30 12:00 14:00 16:00',
  );
  assert.equal(starts(await agenda('marcus.lind', days)), '09:00 09:30 13:00 15:30');
  // The three are those of 40, 9 and 1 days ago; the others before today are done or cancelled.
  assert.equal((await agenda('olivia.hart', `2000-01-01/${yesterday}/new`)).length, 3);
  const wrong = await (await server.as('olivia.hart')).get('/leads/agenda/today/2026-02-30');
  assert.equal(wrong.status, 400);
});
