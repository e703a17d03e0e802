/**
 * Calls for tasks, which are appointments and other things to do at a certain time, or times in which somebody is busy.
 */
import { clients } from '../clients/tables.ts';
import { now } from '../core/clock.ts';
import {
  type Actor,
  type CallRequest,
  type Domain,
  existing,
  making,
  Refusal,
  Reply,
  text,
} from '../core/domain.ts';
import { dayOf, idOf, ifSent, isGiven, isOn, numberOf, sentDay } from '../core/fields.ts';
import type { Clock } from '../core/records.ts';
import type { Store } from '../core/store.ts';
import { leads } from '../leads/tables.ts';
import { nowhere, type Place, sentPlace } from '../maps/places.ts';
import { sendPush } from '../messaging/push.ts';
import { realId, recall, remember } from '../offline/temporary-ids.ts';
import { company } from '../company/company.ts';
import { users } from '../signin/users.ts';
import type { Task } from './records.ts';
import { type StoredTask, tasks } from './tables.ts';
import { taskRow } from './tasks.rows.ts';

/**
 * What a form or the seed decides about a task. `addTask` and the store supply the rest.
 */
export type TaskDetails = Omit<StoredTask, 'id' | 'status' | 'creator' | 'created'>;

/** Reads a time of day; "" if the text isn't one. */
function clockOf(sent: unknown): Clock {
  // The groups keep their colons, so the parts can simply be joined: '7:59' gives '7', ':59' and
  // the default ':00'. Text that doesn't match leaves all of them undefined.
  const [, hours, minutes, seconds = ':00'] =
    /^([01]?\d|2[0-3])(:[0-5]\d)(:[0-5]\d)?$/.exec(text(sent)) ?? [];
  // The padding matters because times are compared as text: '7:59:00' would come after '10:00:00',
  // but '07:59:00' comes before it.
  return hours ? hours.padStart(2, '0') + minutes + seconds : '';
}

/**
 * Gives undefined for anything but the three known words, so no other status gets into the store.
 */
const statusOf = (sent: unknown) =>
  (['new', 'cancelled', 'done'] as const).find((status) => status === sent);

/**
 * Builds the place from the present settings. A task stores the result, so a later move of the
 * office doesn't change the tasks that exist.
 */
export function office(store: Store): Place {
  const settings = company(store);
  return {
    address: settings.office_address,
    city: settings.office_city,
    state: settings.office_state,
    zip: settings.office_zip,
    country: settings.office_country,
    info: '',
    lat: settings.office_lat,
    lng: settings.office_lon,
  };
}

/**
 * Reads a task from a request. Fields that weren't sent are taken from `before`. If a category was sent, the request
 * contains the whole form, so a missing client, lead or part of the place was cleared. A lead that is deleted by now is
 * ignored.
 */
function sentTask({ store, body }: CallRequest, before?: StoredTask): TaskDetails {
  // Without any category this is -1 and not 0, as 0 would turn an incomplete request into a busy
  // time.
  const category = isGiven(body.category) ? numberOf(body.category) : (before?.category ?? -1);
  // A sent value counts even if it is empty: a description can be cleared, and an unreadable time
  // becomes '' and is reported by `check` rather than replaced by the former one. The assignee
  // differs, as an id of 0 falls back to the former.
  const when = {
    category,
    description: ifSent(body.description, text) ?? before?.description ?? '',
    assignee: idOf(body.assigned_id) || (before?.assignee ?? 0),
    day: ifSent(body.start_date, dayOf) ?? before?.day ?? '',
    start: ifSent(body.start_time, clockOf) ?? before?.start ?? '',
    end: ifSent(body.end_time, clockOf) ?? before?.end ?? '',
  };
  // A busy time has no place, client or lead, whatever else the request contains.
  if (!category) return { ...when, place: nowhere, client: null, lead: null };

  // The former client, lead and place are at hand only for a partial change. For a whole form they
  // are left out, so what is missing there is cleared.
  const linked = isGiven(body.category) ? undefined : before;
  const named = store.get(clients, ifSent(body.client_id, idOf) ?? linked?.client ?? 0);
  // The former lead stays only while the client does. If a task of client 5 is sent with client 6
  // and no lead, 6 differs from 5 and the lead is dropped; otherwise it would bring client 5 back
  // below.
  const staying = named?.id === linked?.client ? linked?.lead : null;
  const lead = store.get(leads, ifSent(body.lead_id, idOf) ?? staying ?? 0);
  // The request names the parts of a place just as `Place` does, so every member is mapped to
  // itself.
  const typed = sentPlace(
    body,
    Object.fromEntries(Object.keys(nowhere).map((member) => [member, member])),
    linked?.place,
  );
  // A typed address wins, then the lead's place, then the client's. Without any of them the
  // address stays empty, and `check` refuses the task.
  const place = typed.address ? typed : (lead?.place ?? named?.place ?? nowhere);
  // The lead's client goes before the one sent, so that client and lead of a task belong together.
  // A task in the office takes the office's place but keeps both.
  return {
    ...when,
    place: isOn(body.office_task) ? office(store) : place,
    client: lead?.client ?? named?.id ?? null,
    lead: lead?.id ?? null,
  };
}

/** Refuses a task with all faults by field, which the form shows at its fields. */
function refuse(faults: Record<string, string>): never {
  // Each field gets a list with its one fault. The message is the first fault in the order in
  // which `check` enters them.
  const errors = Object.entries(faults).map(([field, fault]) => [field, [fault]]);
  const message = Object.values(faults)[0] ?? '';
  throw new Refusal(200, message, { status: 'error', errors: Object.fromEntries(errors) });
}

/**
 * Collects the faults before refusing, so the form can show them together. It takes details that
 * aren't stored yet, which have no id or status, as well as a stored task.
 */
function check(store: Store, task: TaskDetails & Partial<StoredTask>): void {
  const { category, assignee, day, start, end } = task;
  const settings = company(store);
  // an office that is open until midnight closes at 24:00
  const [opens, closes] = [settings.office_schedule_start, settings.office_schedule_end].map(
    (hour) => `${String(hour).padStart(2, '0')}:00:00`,
  );
  const faults: Record<string, string> = {};

  if (!settings.task_categories.some(({ category_id }) => category_id === category)) {
    faults.category = 'There is no such category';
  }
  if (!store.get(users, assignee)) faults.assigned_id = 'There is no such user';
  if (!day) faults.start_date = 'The date is missing';
  if (!start) faults.start_time = 'The start is missing';
  else if (start < opens) faults.start_time = 'The start lies before the office hours';
  // A missing or unreadable end is '', which sorts before any start and is therefore reported here
  // too.
  if (end <= start) faults.end_time = 'The end must lie after the start';
  else if (end > closes) faults.end_time = 'The end lies after the office hours';
  if (category && !task.place.address) faults.address = 'The place is missing';
  // A cancelled busy time blocks nothing. New details have no status yet and are checked.
  if (!category && task.status !== 'cancelled') {
    // Busy times are compared with other busy times of the same person and day; appointments may
    // lie within them. Times that merely touch don't overlap: 13:00 to 13:30 is free after 12:00
    // to 13:00, but 12:30 to 13:30 is not. The task itself is left out because a change is already
    // stored when it is checked.
    const overlaps = store
      .list(tasks, { category, assignee, day })
      .filter(({ id, status }) => id !== task.id && status !== 'cancelled')
      .some((other) => other.start < end && start < other.end);
    if (overlaps) faults.start_time = 'This time is blocked already';
  }
  if (Object.keys(faults).length) refuse(faults);
}

/**
 * Checks before it stores, so a refused task isn't added. It sends no notification, which lets the
 * seed use it as well.
 */
export function addTask({ store, user }: Actor, details: TaskDetails): StoredTask {
  check(store, details);
  return store.add(tasks, { ...details, status: 'new', creator: user.id, created: now() });
}

/** Notifies the assignee of a new task, unless they have created it themselves. */
function tellAssignee({ store, user }: Actor, task: StoredTask): void {
  if (task.assignee === user.id) return;
  sendPush(store, task.assignee, {
    action: 'Agenda/est',
    message: { body: `New in your agenda: ${task.day} at ${task.start.slice(0, 5)}` },
    params: { task_id: task.id },
  });
}

function createTask(request: CallRequest): StoredTask {
  const task = addTask(request, sentTask(request));
  tellAssignee(request, task);
  return task;
}

/** The tasks of the requesting user, even if they may see those of others. */
function agenda(request: CallRequest, status?: StoredTask['status']): Task[] {
  const { store, user, params } = request;
  // Days are text with the year first, so comparing them as text below gives their order; both
  // ends are included.
  const [from, to] = [params.from, params.to].map(sentDay);
  // Day and time have fixed lengths, so the joined text sorts by day first and then by start.
  const startOf = ({ day, start }: StoredTask) => day + start;
  // Without a status nothing is added to the filter, and tasks of any status are listed.
  return store
    .list(tasks, { assignee: user.id, ...(status && { status }) })
    .filter(({ day }) => from <= day && day <= to)
    .sort((one, other) => startOf(one).localeCompare(startOf(other)))
    .map((task) => taskRow(request, task));
}

export const tasksDomain: Domain = {
  calls: {
    'GET /leads/agenda/:from/:to': (request) => agenda(request),
    'GET /leads/agenda/:from/:to/new': (request) => agenda(request, 'new'),

    'POST /tasks/create_task': making(['task'], (request) => {
      // A request may bring a temporary id of its own. It is looked up before anything is created,
      // so that sending the same request again returns the first task instead of making a second
      // one.
      const temporary = request.body.task_id;
      const id = recall(request, 'task', temporary) || createTask(request).id;
      remember(request, 'task', temporary, id);
      return { task_id: id };
    }),

    'POST /leads/update_task': (request) => {
      const { store, body } = request;
      const task =
        store.get(tasks, idOf(body.task_id)) ?? refuse({ task_id: 'There is no such task' });
      // `sentTask` gets the stored task to fill in what wasn't sent.
      const changes = { ...sentTask(request, task), status: statusOf(body.status) };
      const changed = store.change(tasks, task.id, changes);
      // Runs on the changed record, which has its id and status. A refusal thrown here relies on
      // the store undoing the change of the line before.
      check(store, changed);
      // A new time or place isn't announced, only a new assignee.
      if (changed.assignee !== task.assignee) tellAssignee(request, changed);
      return { task_id: task.id };
    },

    'GET /tasks/fetch/:task_id': (request) => {
      // A missing task is answered with 200 and no `task`, unlike in the status call below.
      const task = existing(request.store.get(tasks, idOf(request.params.task_id)), 'task', 200);
      return new Reply({ status: true, task: taskRow(request, task) });
    },

    'POST /tasks/change_status': ({ store, body }) => {
      const task = existing(store.get(tasks, idOf(body.task_id)), 'task');
      store.change(tasks, task.id, {
        status: existing(statusOf(body.status), 'status', 400),
        description: ifSent(body.task_desc, text),
      });
    },

    'POST /tasks/delete_task': (request) => {
      // The id may be a temporary one, so it is translated before the removal.
      request.store.remove(tasks, realId(request, 'task', request.body.id));
    },
  },
};
