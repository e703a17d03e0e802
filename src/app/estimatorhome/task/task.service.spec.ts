/*
 * Checks that tasks read from the server or the device show the user's own changes, whether these
 * were taken, still wait or were just removed from the queue. The cases switch the network with
 * `online` and play the server with `answer`, which gives the reply to a path that a service has
 * requested. A change made without network is queued, and later reads through the task service or
 * the agenda must include it. Each case empties the local storage before it starts the lists, so
 * nothing queued or stored by another case shows up.
 */
import { TestBed } from '@angular/core/testing';
import { ChangesService } from '../../offline/changes.service';
import { settled, startLists } from '../../offline/lists/lists.testing';
import { WaitingWorkService } from '../../offline/queue/waiting-work.service';
import { task } from '../../company/models/records.testing';
import { getFormattedTask } from '../../company/models/task.model';
import { taskDocument, TaskDocuments } from '../../leads/lead-map/task-documents';
import { UserService } from '../../signin/user.service';
import { AgendaTasksService } from '../agenda/agenda-tasks.service';
import { TaskCache } from '../task-cache.service';
import type { TaskValues } from './task-rules';
import { TaskService } from './task.service';

it('has a task as it was saved last also when the network goes right after that', async () => {
  localStorage.clear();
  const { answer, online } = startLists();
  const tasks = TestBed.inject(TaskService);
  const fetched = tasks.fetch(70001);
  await answer('/tasks/fetch/70001', { task });
  const seen = await fetched;
  // The fetched task goes along as the edited one, so the save is an update and not a new task.
  const saved = tasks.save(
    {
      ...{ type: 0, details: 'Fell the elm', office_task: false, address: {} },
      ...{ start_date: ['2026-05-05'], start_time: '09:00', end_time: '10:00' },
    },
    seen,
  );
  await answer('/leads/update_task', { status: true });
  expect((await saved).outcome).toBe('taken');
  online.set(false);
  // No answer is given for this fetch, so the new text can only come from the device.
  expect((await tasks.fetch(70001))?.task_desc).toBe('Fell the elm');
});

it('has a queued change also after the agenda was loaded, which the server answers without it', async () => {
  localStorage.clear();
  const { answer, online } = startLists();
  const tasks = TestBed.inject(TaskService);
  online.set(false);
  // The state before the change goes along with the new one; they differ only in the text.
  const seen = { task_status: 'new', task_desc: 'Old' } as const;
  expect(await tasks.changeState(70001, { ...seen, task_desc: 'Fell the elm' }, seen)).toBe(
    'waiting',
  );
  online.set(true);
  const agenda = TestBed.inject(AgendaTasksService).load('2026-05-05', '2026-05-05');
  // The server doesn't know the change yet and still sends "Old", which must not replace the
  // queued text.
  await answer('/leads/agenda/2026-05-05/2026-05-05', {
    data: [{ ...task, ...seen }],
  });
  expect(await agenda).toMatchObject([{ task_status: 'new', task_desc: 'Fell the elm' }]);
});

it('leaves a task out of the agenda while its deletion waits, with and without network', async () => {
  localStorage.clear();
  const { answer, online } = startLists();
  const agenda = TestBed.inject(AgendaTasksService);
  const day = '2026-05-05';
  const load = async () => {
    const loaded = agenda.load(day, day);
    // The server lists both tasks every time, even after the deletion, so a missing 70001 can only
    // be due to the waiting deletion.
    await answer(`/leads/agenda/${day}/${day}`, { data: [task, { ...task, task_id: 70002 }] });
    return (await loaded)?.map(({ id }) => id);
  };
  expect(await load()).toEqual([70001, 70002]);
  online.set(false);
  expect(await TestBed.inject(TaskService).delete(getFormattedTask(task))).toBe('waiting');
  // The stored agenda leaves the task out at once, without a new load.
  expect((await agenda.stored(day, day))?.map(({ id }) => id)).toEqual([70002]);
  online.set(true);
  expect(await load()).toEqual([70002]);
});

it('lists a new task in the agenda of its day until the server has it', async () => {
  localStorage.clear();
  const { answer, online } = startLists();
  const [tasks, agenda] = [TestBed.inject(TaskService), TestBed.inject(AgendaTasksService)];
  const textsOf = (list?: { task_desc?: string | null; waits?: string }[]) =>
    list?.map(({ task_desc, waits }) => [task_desc, waits]);
  await TestBed.inject(UserService).restored;
  const day = '2026-05-05';
  online.set(false);
  const saved = tasks.save({
    ...{ type: 1, details: 'Fell the elm', office_task: false, address: {}, assigned_id: 7 },
    ...{ start_date: [day], start_time: '08:00', end_time: '08:30' },
  } as TaskValues);
  expect((await saved).outcome).toBe('waiting');
  // A waiting task alone doesn't make an agenda: as long as the day was never loaded, the result
  // is undefined and not a list with one task.
  expect(await agenda.stored(day, day)).toBeUndefined();

  online.set(true);
  const load = async (...list: object[]) => {
    const loaded = agenda.load(day, day);
    await answer(`/leads/agenda/${day}/${day}`, { data: list });
    return textsOf(await loaded);
  };
  // The waiting task stands first and carries a mark; the server's own task has none.
  const both = [
    ['Fell the elm', 'to be sent'],
    [task.task_desc, undefined],
  ];
  expect(await load(task)).toEqual(both);
  expect(textsOf(await agenda.stored(day, day))).toEqual(both);
  // its answer was lost
  const made = { ...task, task_desc: 'Fell the elm', task_start_date: `${day} 08:00:00` };
  // The server's list now has a task with the same text, day and start as the waiting one. They
  // must count as one task, so a single entry without the mark is left.
  expect(await load(made)).toEqual([['Fell the elm', undefined]]);
});

it('lists a task that was moved without network in the agenda of its new day, and not in that of the old one', async () => {
  localStorage.clear();
  const { answer, online } = startLists();
  const [tasks, agenda] = [TestBed.inject(TaskService), TestBed.inject(AgendaTasksService)];
  await TestBed.inject(UserService).restored;
  const [day, next] = ['2026-05-05', '2026-05-06'];
  const later = { ...task, task_id: 70002, task_date: next, task_start_date: `${next} 13:00:00` };
  // Both tasks belong to assignee 7, so that the later move to assignee 8 makes a difference.
  const mine = [task, later].map((one) => ({ ...one, ass_id: 7 }));
  // One request covers both days, and each day can then be read on its own from what was stored.
  const loaded = agenda.loadAhead(day);
  await answer(`/leads/agenda/${day}/${next}`, { data: mine });
  await loaded;
  online.set(false);
  // Both moves start from the task as it was first loaded, so the second is made while the first
  // still waits.
  const move = (to: string, assigned_id: number) =>
    tasks.save(
      {
        ...{ type: 1, details: '', office_task: false, address: {}, assigned_id },
        ...{ start_date: [to], start_time: '08:00', end_time: '08:30' },
      } as TaskValues,
      mine[0],
    );
  const days = async () =>
    Promise.all(
      [day, next].map(async (one) => (await agenda.stored(one, one))?.map(({ id }) => id)),
    );
  await move(next, 7);
  // The moved task starts at 08:00 and so comes before 70002, which starts at 13:00.
  expect(await days()).toEqual([[], [70001, 70002]]);
  await move(next, 8);
  // The day is the same as in the first move, but the task now belongs to assignee 8 and leaves
  // this agenda.
  expect(await days()).toEqual([[], [70002]]);
});

it('has a queued change without network also when the app was killed while it was sent', async () => {
  localStorage.clear();
  const { online } = startLists();
  // The cache holds the task with its old text.
  await TestBed.inject(TaskCache).put([task], () => 70001);
  online.set(false);
  const [seen, change] = [task.task_desc, 'Fell the elm'].map((task_desc) => ({
    ...{ task_id: 70001, status: 'new', task_desc },
  }));
  // The change goes straight to the queue, past the task service, so the cached task isn't updated
  // with it. Fetching has to combine the two.
  await TestBed.inject(ChangesService).update('/tasks/change_status', { body: change, seen });
  expect((await TestBed.inject(TaskService).fetch(70001))?.task_desc).toBe('Fell the elm');
});

it('has a change that was refused at first, and taken while the server still answered without it', async () => {
  localStorage.clear();
  const { answer, online } = startLists();
  const [tasks, work] = [TestBed.inject(TaskService), TestBed.inject(WaitingWorkService)];
  const seen = { task_status: 'new', task_desc: 'Old' } as const;
  online.set(false);
  await tasks.changeState(70001, { ...seen, task_desc: 'Fell the elm' }, seen);
  const { entries } = await work.readAll();
  // The refused change stays in the queue with a note; it is not dropped.
  await work.addNote(entries[0], { refusal: 'Not now' }, 'mark');

  online.set(true);
  const fetched = tasks.fetch(70001);
  // The request must be on its way before the entry is removed. The answer then shows the state
  // before the change, although the queue no longer holds it.
  await settled();
  await work.removeSent(entries[0]);
  await answer('/tasks/fetch/70001', { task: { ...task, ...seen } });
  // Looking into the queue only after the answer would find nothing and bring back "Old".
  expect((await fetched)?.task_desc).toBe('Fell the elm');
});

it('frees the time of a task that is cancelled without network, also when its text is corrected after that', async () => {
  localStorage.clear();
  const { online } = startLists();
  const tasks = TestBed.inject(TaskService);
  const busy = { ...task, task_category: 0, task_assigned_user: 7, task_date_clear: '2026-05-05' };
  // The busy time is stored first, as without network there is no server to ask for it.
  await TestBed.inject(TaskDocuments).mutate(taskDocument(busy));
  const times = () => tasks.busyTimes(7, '2026-05-05');
  expect(await times()).toHaveLength(1);
  online.set(false);
  const [seen, now] = (['new', 'cancelled'] as const).map((task_status) => ({
    ...{ task_status, task_desc: '' },
  }));
  await tasks.changeState(70001, now, seen);
  expect(await times()).toEqual([]);
  const values = {
    ...{ type: 0, details: 'At the dentist', office_task: false, address: {}, assigned_id: 7 },
    ...{ start_date: ['2026-05-05'], start_time: '09:00', end_time: '10:00' },
  };
  // The edited task already has the status "cancelled". The correction sends times again, 09:00 to
  // 10:00, but these must not make the assignee busy.
  await tasks.save(values, { ...busy, ...now });
  expect(await times()).toEqual([]);
});

it('has the tasks of a client as the user has changed them without network', async () => {
  localStorage.clear();
  const { online } = startLists();
  const tasks = TestBed.inject(TaskService);
  const raw = [70001, 70002, 70003].map((task_id) => ({ ...task, task_id }));
  await TestBed.inject(TaskCache).put(raw, ({ task_id }) => Number(task_id));
  // The list is made before the changes, so it still has all three tasks in their old state.
  const listed = raw.map(getFormattedTask);
  online.set(false);
  const seen = { task_status: 'new', task_desc: '' } as const;
  await tasks.changeState(70001, { ...seen, task_status: 'cancelled' }, seen);
  await tasks.delete(listed[1]);
  const now = await tasks.asChanged(listed);
  // A cancelled task stays in the list with its new status, a deleted one is left out, and 70003
  // remains as it was.
  expect(now.map(({ _id, status }) => [_id, status])).toEqual([
    [70001, 'cancelled'],
    [70003, 'new'],
  ]);
});
