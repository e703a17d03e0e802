/*
 * Checks through the HTTP calls that a push goes to the assignee of a task when somebody else
 * creates it for them or hands it over, and that one's own tasks and plain edits cause none.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { today } from '../core/clock.ts';
import { start } from '../testing.ts';

test('a user hears of a task that somebody else has given them', async () => {
  const server = await start();
  const [olivia, marcus] = [await server.as('olivia.hart'), await server.as('marcus.lind')];
  assert.equal((await olivia.data('/notifications')).length, 5);

  const task = { category: 1, start_date: today(), start_time: '17:00', end_time: '17:30' };
  const create = (assigned_id: number) =>
    olivia.data('/tasks/create_task', { ...task, office_task: true, assigned_id });
  const { task_id } = await create(1);
  const { task_id: his } = await create(2);
  await olivia.data('/leads/update_task', { task_id, description: 'Bring the plans' });
  await olivia.data('/leads/update_task', { task_id, assigned_id: 2 });
  assert.equal((await olivia.data('/notifications')).length, 5);
  // Newest first: the task handed over last precedes the one created for Marcus. The partial
  // comparison leaves out id and created_at.
  const body = `New in your agenda: ${today()} at 17:00`;
  assert.partialDeepStrictEqual(await marcus.data('/notifications'), [
    { action: 'Agenda/est', body, params: { task_id } },
    { action: 'Agenda/est', body, params: { task_id: his } },
  ]);
});
