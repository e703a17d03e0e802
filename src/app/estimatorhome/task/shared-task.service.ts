import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import type { Task } from '../../../../server/estimatorhome/records';
import { formatDate } from '../../core/dates';
import type { MemberNames } from '../../offline/merge/asked-members';
import {
  clashInMembers,
  type ClashText,
  type Read,
  type SharedRecord,
} from '../../offline/merge/shared-record';
import { type Clash, type MergeShape, saysSame } from '../../offline/merge/three-way';
import type { Payload } from '../../offline/queue/offline-request';
import type { Call } from '../../offline/queue/temporary-ids';
import { isRefused, type Waiting } from '../../offline/queue/waiting-work';
import { ConfigService } from '../../company/config.service';
import type { Raw } from '../../company/models/raw';
import { getFormattedTask, type TaskModel } from '../../company/models/task.model';
import { UserService } from '../../signin/user.service';
import { UxService } from '../../company/ux.service';
import { taskPayload, type TaskSavePayload, taskValues, WHERE, withPlaceOf } from './task-payload';
import { STATUS_NAMES } from './task-rules';

export const CREATE_TASK = '/tasks/create_task';
export const UPDATE_TASK = '/leads/update_task';
/** Server path that changes a task's status and its description. */
export const CHANGE_STATUS = '/tasks/change_status';
export const DELETE_TASK = '/tasks/delete_task';

/** What can be changed in a task without its form. Both values are always sent. */
export interface TaskState {
  task_status: Task['task_status'];
  task_desc: string;
}

/**
 * What the user has seen of a task whose state they change. A new status rests on the plan too: a visit that was moved to
 * tomorrow, or given to a colleague, isn't done today.
 */
export type SeenState = TaskState &
  Partial<Pick<Raw<Task>, 'task_date' | 'task_start' | 'task_end' | 'task_assigned_user'>>;

export const stateBody = (task_id: number, { task_status, task_desc }: TaskState): Payload => ({
  status: task_status,
  task_desc,
  task_id,
});

export const seenBody = (task_id: number, seen: SeenState): Payload => ({
  ...stateBody(task_id, seen),
  start_date: seen.task_date,
  start_time: seen.task_start,
  end_time: seen.task_end,
  assigned_id: seen.task_assigned_user,
});

export const stateIn = ({ status, task_desc }: Payload) =>
  ({ task_status: status, task_desc }) as TaskState;

export const STATE_SHAPE: MergeShape = {
  fixed: ['task_id', 'start_date', 'start_time', 'end_time', 'assigned_id'],
  texts: ['task_desc'],
};

/** Names of a task's members but for those that say for whom it is, and where: see `SharedTask.describe`. */
const NAMES: Record<string, string> = {
  category: 'c.taskCategory',
  assigned_id: 'c.assignedTo',
  start_date: 'c.date',
  start_time: 't.startTime',
  end_time: 't.finishTime',
  status: 'c.status',
  description: 'c.details',
} satisfies MemberNames<SharedTask, Omit<TaskSavePayload, (typeof WHERE)[number]>> &
  MemberNames<SharedTaskDeletion, ReturnType<typeof taskToDelete>>;

const fetchTask = async ({ body }: Call, read: Read) =>
  (await read<{ task?: Raw<Task> }>(`/tasks/fetch/${body.task_id}`)).task;

/** The client or the place of a task, and its day. */
const nameOf = ({ client_name, task_address, task_date }: Raw<Task>, config: ConfigService) =>
  [client_name || task_address, task_date && formatDate(config, task_date, 'dayMonth')]
    .filter(Boolean)
    .join(', ');

/** Whether the task gets another time, and was cancelled or done since the user saw it, so that nobody would come then. */
function isOverMeanwhile(merged: Payload, theirs: Payload, seen: Payload[]): boolean {
  const isKnown = seen.some(({ status }) => !status || saysSame(status, theirs.status));
  const isSame = ['start_date', 'start_time'].every((name) => saysSame(merged[name], theirs[name]));
  return !isKnown && !isSame && theirs.status !== 'new';
}

/** Merges changes of a task that were made in its form. */
@Service()
export class SharedTask implements SharedRecord {
  private readonly config = inject(ConfigService);
  private readonly translate = inject(TranslateService);
  private readonly users = inject(UserService);
  private readonly ux = inject(UxService);

  readonly kind = 'whole';
  readonly aliases = { description: 'task_desc' };
  readonly shape = {
    fixed: ['task_id', 'anytime'],
    groups: [WHERE],
    derived: ['lat', 'lng'],
    texts: ['description'],
    ranges: [['start_time', 'end_time']],
    appointments: [['start_date', 'start_time', 'end_time']],
  } as const satisfies MergeShape;

  /** The body that the form would send for a task without changes. */
  bodyOf(task: Raw<Task>): Payload {
    const office = this.config.office().address;
    return taskPayload(
      taskValues(task, office, (lead) => this.ux.getFormattedLead(lead)),
      task,
    );
  }

  async read(call: Call, read: Read): Promise<Payload | undefined> {
    const task = await fetchTask(call, read);
    return (
      task && {
        ...withPlaceOf(call.body, this.bodyOf(task)),
        about: nameOf(task, this.config),
      }
    );
  }

  complete(merged: Payload, theirs: Payload, seen: Payload[]): Payload {
    return isOverMeanwhile(merged, theirs, seen) ? { ...merged, status: 'new' } : merged;
  }

  /** Whoever goes on plans the task again. */
  doubts(merged: Payload, theirs: Payload, seen: Payload[]): ClashText[] {
    if (!isOverMeanwhile(merged, theirs, seen)) return [];
    return [this.describe({ key: '', members: ['status'], mine: seen.at(-1), theirs })];
  }

  describe(clash: Clash) {
    if (clash.members.some((member) => member in NAMES))
      return clashInMembers(
        clash,
        (member) => this.translate.instant(NAMES[member]),
        (member, value) => this.textOf(member, String(value ?? '')),
      );
    const { mine = {}, theirs = {} } = clash;
    const name = mine.client_id || theirs.client_id ? 'c.client' : 'c.address';
    return { name: this.translate.instant(name), mine: whereOf(mine), theirs: whereOf(theirs) };
  }

  private textOf(name: string, value: string): string {
    const { config } = this;
    switch (name) {
      case 'category':
        return config.taskCategories().find(({ id }) => id === Number(value))?.name ?? '';
      case 'assigned_id':
        return this.users.getUser(Number(value)).name;
      case 'status':
        return this.translate.instant(STATUS_NAMES[value] ?? value);
      case 'description':
        return value;
      default:
        return formatDate(config, value, name === 'start_date' ? 'date' : 'time');
    }
  }
}

/** Merges changes of a task's status and description that were made without its form. */
@Service()
export class SharedTaskState implements SharedRecord {
  private readonly config = inject(ConfigService);
  private readonly task = inject(SharedTask);

  readonly kind = 'whole';
  readonly shape = STATE_SHAPE;
  readonly aliases = { task_desc: 'description' };

  async read(call: Call, read: Read): Promise<Payload | undefined> {
    const task = await fetchTask(call, read);
    if (!task?.task_id) return undefined;
    return { ...seenBody(task.task_id, task as SeenState), about: nameOf(task, this.config) };
  }

  /** The task gets another status, and became another appointment, or a colleague's, since the user saw it. */
  doubts(merged: Payload, theirs: Payload, seen: Payload[]): ClashText[] {
    if (saysSame(merged.status, theirs.status)) return [];
    const isKnown = (member: string) =>
      seen.some((version) => !version[member] || saysSame(version[member], theirs[member]));
    // a few minutes more or less are the same appointment
    const isLater = !seen.some(({ end_time }) => !end_time || end_time > theirs.start_time!);
    const members = ['start_date', 'assigned_id'].filter((member) => !isKnown(member));
    if (isLater && !members.includes('start_date')) members.unshift('start_time');
    return members.map((member) =>
      this.describe({ key: '', members: [member], mine: seen.at(-1), theirs }),
    );
  }

  describe(clash: Clash) {
    return this.task.describe(clash);
  }
}

function whereOf({ task_client, task_lead, address, city }: Payload): string {
  const { client_name } = (task_client ?? {}) as { client_name?: string };
  const { lead_no } = (task_lead ?? {}) as { lead_no?: string };
  return [client_name, lead_no, address, city].filter(Boolean).join(', ');
}

/** What the user has seen of a task that they delete, to compare with the server's. */
export const taskToDelete = (task: TaskModel) => ({
  status: task.status,
  description: task.description,
  category: task.category,
  assigned_id: task.estimatorId,
  start_date: task.startDate.split(' ')[0],
  start_time: task.startDate.split(' ')[1],
  end_time: task.endDate.split(' ')[1],
  estimate: task.estimateId,
});

/** Leaves out the tasks whose deletion waits in the queue. A deletion on its first try may still fail. */
export function withoutDeleted<T extends Raw<Task>>(
  tasks: T[],
  { entries, firstTries = [] }: Waiting,
): T[] {
  const deleted = entries
    .filter(({ path, note }) => path === DELETE_TASK && !isRefused(note))
    .filter(({ note }) => !firstTries.includes(note.mark))
    .map(({ body }) => Number(body.id));
  return tasks.filter(({ task_id }) => !deleted.includes(Number(task_id)));
}

/** Deletes a task only if it is still as the user has seen it. */
@Service()
export class SharedTaskDeletion implements SharedRecord {
  private readonly config = inject(ConfigService);
  private readonly task = inject(SharedTask);

  readonly kind = 'decision';
  readonly shape = { fixed: ['estimate'] } as const;

  async read({ body }: Call, read: Read, seen: Payload[]): Promise<Payload | undefined> {
    const { task } = await read<{ task?: Raw<Task> }>(`/tasks/fetch/${body.id}`);
    if (!task) return undefined;
    const now: Payload = {
      ...taskToDelete(getFormattedTask(task)),
      about: nameOf(task, this.config),
    };
    // an estimate that is made without network completes the visit on its device, and maybe only there
    const wasShownDone = seen.some(({ estimate, status }) => !!estimate && status === 'done');
    return now.status === 'new' && wasShownDone ? { ...now, status: 'done' } : now;
  }

  describe(clash: Clash) {
    return this.task.describe(clash);
  }
}
