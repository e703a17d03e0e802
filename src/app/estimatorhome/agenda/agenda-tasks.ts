import type { Task } from '../../../../server/estimatorhome/records';
import type { Day } from '../../core/calendar';
import { areIdsEqual } from '../../core/records';
import { agendaPin } from '../../maps/agenda/agenda-pin';
import type { StoredMarker, StoredMetaData } from '../../maps/markers/markers.base';
import type { Raw } from '../../company/models/raw';
import { placeOf } from '../../company/models/task.model';
import type { NewTask } from '../task/task.service';

export type TaskStatus = Task['task_status'];

/** A task as the agenda lists it. */
export interface AgendaTask extends Raw<Task> {
  id: number;
  /** Number of the task in the list, from 1. */
  index: number;
  /** State of a new task that is still queued. */
  waits?: NewTask['waits'];
  isOnlyHere?: NewTask['isOnlyHere'];
}

type Range = readonly [Day, Day];

const startOf = ({ task_start_date }: Raw<Task>) => task_start_date ?? '';
const inOrder = <T extends Raw<Task>>(tasks: readonly T[]) =>
  [...tasks].sort((one, other) => startOf(one).localeCompare(startOf(other)));

const isInAgenda = (
  { ass_id, task_date }: Raw<Task>,
  user: number | undefined,
  [from, to]: Range,
) => areIdsEqual(ass_id, user) && from <= (task_date ?? '') && (task_date ?? '') <= to;

/**
 * Lists the tasks that the user has changed, and of which the server doesn't know yet, under their new days and assignees.
 * `changed` are all of them, as they are now.
 */
export function withMoved<T extends Raw<Task>>(
  tasks: readonly T[],
  changed: readonly T[],
  user: number | undefined,
  range: Range,
): T[] {
  if (!changed.length) return [...tasks];
  const ids = new Set(changed.map(({ task_id }) => Number(task_id)));
  const others = tasks.filter(({ task_id }) => !ids.has(Number(task_id)));
  return inOrder([...others, ...changed.filter((task) => isInAgenda(task, user, range))]);
}

/** Adds the user's new tasks that the server doesn't have yet to the tasks of a range of days. */
export function withNotSent<T extends Raw<Task>>(
  tasks: readonly T[],
  notSent: readonly T[],
  user: number | undefined,
  range: Range,
): T[] {
  const textOf = ({ task_desc, task_category }: Raw<Task>) => `${task_category} ${task_desc}`;
  // after a lost answer, the server may have one already
  const isThere = (task: T) =>
    tasks.some((one) => startOf(one) === startOf(task) && textOf(one) === textOf(task));
  const added = notSent.filter((task) => isInAgenda(task, user, range) && !isThere(task));
  return added.length ? inOrder([...tasks, ...added]) : [...tasks];
}

export const listed = (tasks: readonly Raw<Task>[]): AgendaTask[] =>
  tasks.map((task, place) => ({ ...task, id: Number(task.task_id), index: place + 1 }));

export interface TaskPin extends StoredMetaData {
  tab: 'task';
  address: string;
  task_status?: TaskStatus | null;
  task_category: number;
  task_start_date: string;
  task_end_date: string;
}

function colourOf({ category_name, category_color }: Raw<Task>): string {
  if (category_color) return category_color;
  if (category_name?.includes('User color')) return '#579DFF';
  return category_name?.includes('No color') ? '#ffffff' : '#ff0000';
}

export function taskMarker(task: AgendaTask): StoredMarker<TaskPin> {
  const { address, latitude, longitude } = placeOf(task);
  const pin: TaskPin = {
    id: `task${task.id}`,
    tab: 'task',
    address: address ?? '',
    task_status: task.task_status,
    task_category: Number(task.task_category),
    task_start_date: task.task_start_date ?? '',
    task_end_date: task.task_end_date ?? '',
  };
  const coordinate = { lat: Number(latitude), lng: Number(longitude) };
  return { ...agendaPin(pin, task.index, colourOf(task)), coordinate };
}
