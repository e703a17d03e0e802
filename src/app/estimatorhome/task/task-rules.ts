import { formatDate } from '../../core/dates';
import type { AddressInfo } from '../../maps/address.model';
import type { ConfigService } from '../../company/config.service';
import type { TaskCategory } from '../../company/configuration.model';
import type { ClientModel } from '../../company/models/client.model';
import type { LeadModel } from '../../company/models/lead.model';
import type { TaskModel } from '../../company/models/task.model';

/** The values of the task form, by the keys of its fields. Hidden fields keep their values. */
export interface TaskValues {
  /** Id of the task's category; 0 for a time in which the assignee is busy. */
  type: number;
  assigned_id?: number | null;
  details: string;
  /** The day of the task, as a list with one element. */
  start_date: string[];
  /** Start time, "HH:mm". */
  start_time: string;
  end_time: string;
  client?: Partial<ClientModel> | null;
  lead?: Partial<LeadModel> | null;
  office_task: boolean;
  address: Partial<AddressInfo>;
  /** Id of the client that was created from this form, once the form uses it. */
  made_client?: number;
}

/** Which fields the form shows. A busy time has no place, and a client's or lead's place is known. */
export type TaskVariant = 'busy' | 'client' | 'default';

export function variantOf({ type, client }: Pick<TaskValues, 'type' | 'client'>): TaskVariant {
  if (!Number(type)) return 'busy';
  return client?._id ? 'client' : 'default';
}

/** Translation keys of the task statuses. */
export const STATUS_NAMES: Record<string, string> = {
  new: 'e.new',
  cancelled: 'c.canceled',
  done: 'c.done',
};

/** Names a task in a question: "Appointment 03/15/2026". */
export function taskName(config: ConfigService, { category, startDate }: TaskModel): string {
  const name = config.taskCategories().find(({ id }) => id === category)?.name;
  return [name, formatDate(config, startDate, 'date')].filter(Boolean).join(' ');
}

/** The default category; if none is marked as such, the first. */
export const defaultCategory = (categories: TaskCategory[]): TaskCategory | undefined =>
  categories.find((category) => category.default) ?? categories[0];

/**
 * The details after the category has changed. The new category's text replaces an empty text or that of another
 * category.
 */
export function detailsFor(type: number, details: string, categories: TaskCategory[]): string {
  const isDefault = !details || categories.some(({ description }) => description === details);
  return isDefault ? (categories.find(({ id }) => id === type)?.description ?? '') : details;
}

const DAY = 24 * 60;

const minutesOf = (time: string): number => {
  const [hours, minutes] = time.split(':').map(Number);
  return hours * 60 + minutes;
};

/** A time of day plus some minutes, possibly on the next day; undefined if the time is incomplete. */
export function later(time: string, minutes: number): string | undefined {
  const sum = (minutesOf(time) + minutes) % DAY;
  if (isNaN(sum)) return undefined;
  return [Math.floor(sum / 60), sum % 60].map((part) => String(part).padStart(2, '0')).join(':');
}

/** The next full hour, "HH:mm". */
export const nextHour = (now: string): string => later(`${now.slice(0, 2)}:00`, 60)!;

interface Times {
  start: string;
  end: string;
}

/** Whether two periods overlap. One may begin when the other ends. */
export const overlap = (a: Times, b: Times): boolean =>
  minutesOf(a.start) < minutesOf(b.end) && minutesOf(b.start) < minutesOf(a.end);

/** Translation key of what is wrong with the times of a task. The office opens and closes at full hours. */
export function timeFault(
  { start, end }: Times,
  office: { opens: number; closes: number },
): string | undefined {
  const [from, to] = [minutesOf(start), minutesOf(end)];
  if (to <= from) return 'a.startMustBeEarlier';
  if (from < office.opens * 60) return 'a.startMustBeAfterStartWorkingHousrs';
  if (to > office.closes * 60) return 'a.endMustBeEarlierThenEndWorkingHours';
  return undefined;
}
