import type { Task } from '../../../../server/estimatorhome/records';
import type { UserPosition } from '../../../../server/maps/records';
import type { UserRow } from '../../../../server/signin/records';
import { convertAddress } from '../../core/text';
import type { StoredMarker, StoredMetaData } from '../../maps/markers/markers.base';
import type { Raw } from '../../company/models/raw';
import { placeOf } from '../../company/models/task.model';
import { type LeadPin, PIN_LOOK } from '../lead-marker';

export interface TaskPin extends StoredMetaData {
  tab: 'task';
  /** Number of the task's lead. */
  no: string;
  address: string;
  clientName: string;
  task_category: number;
  /** The start of the task, as "YYYY-MM-DD HH:mm:ss". */
  task_start_date: string;
  task_end_date: string;
  ass_id: number;
}

export interface UserPin extends StoredMetaData {
  tab: 'user';
}

/** The data that a marker of each kind has on the lead map. */
export type MapPin = LeadPin | TaskPin | UserPin;

/** Whether a task has a marker: it needs a position, and a category, which times without a task lack. */
export function isOnMap(task: Raw<Task>): boolean {
  const { latitude, longitude } = placeOf(task);
  return [task.task_category, latitude, longitude].every(Number);
}

export function taskMarker(task: Raw<Task>): StoredMarker<TaskPin> {
  const id = `task${task.task_id}`;
  const { task_start_date, ass_id, ass_color } = task;
  const { address, city, state, zip, latitude, longitude } = placeOf(task);
  return {
    ...PIN_LOOK,
    iconAnchor: { x: 0, y: 38 },
    mId: id,
    id,
    coordinate: { lat: Number(latitude), lng: Number(longitude) },
    metaData: {
      id,
      tab: 'task',
      no: task.lead?.no ?? '',
      address: convertAddress(address, city, state, zip),
      clientName: task.client_name ?? '',
      task_category: Number(task.task_category),
      task_start_date: task_start_date ?? '',
      task_end_date: task.task_end_date ?? '',
      ass_id: Number(ass_id),
      iconUrl: 'taskPin',
      iconUrlParams: [ass_color ?? '', ass_id ?? 0, task_start_date ?? ''],
    },
  };
}

/** Makes a user's marker. `seen`: what a tap shows under the user's name. */
export function userMarker(
  user: UserRow,
  { ut_lat, ut_lng }: UserPosition,
  seen: string,
): StoredMarker<UserPin> {
  const { color, firstname, lastname } = user;
  const id = `user${user.id}`;
  return {
    ...PIN_LOOK,
    mId: id,
    id,
    coordinate: { lat: ut_lat, lng: ut_lng },
    metaData: {
      id,
      tab: 'user',
      iconUrl: 'user_pin',
      iconUrlParams: [{ color, firstname, lastname }],
    },
    title: `${firstname} ${lastname}`,
    snippet: seen,
  };
}
