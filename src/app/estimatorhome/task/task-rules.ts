import type { AddressInfo } from '../../maps/address.model';
import type { TaskCategory } from '../../signin/configuration.model';
import type { ClientModel } from '../../signin/models/client.model';
import type { LeadModel } from '../../signin/models/lead.model';

/** What the form holds, by the keys of its fields. Hidden fields keep their values. */
export interface TaskValues {
  /** A category's id; 0 for time in which the assignee is busy. */
  type: number;
  assigned_id?: number | null;
  details: string;
  /** One day. */
  start_date: string[];
  /** "HH:MM" */
  start_time: string;
  end_time: string;
  client?: Partial<ClientModel> | null;
  lead?: Partial<LeadModel> | null;
  office_task: boolean;
  address: Partial<AddressInfo>;
  /** Id of the client who was made on the way, once the form has taken them over. */
  made_client?: number;
}

/** Which fields are shown: a busy time has no place, and that of a client or lead needn't be asked for. */
export type TaskVariant = 'busy' | 'client' | 'default';

export function variantOf({ type, client }: Pick<TaskValues, 'type' | 'client'>): TaskVariant {
  if (!Number(type)) return 'busy';
  return client?._id ? 'client' : 'default';
}

/** The texts of the statuses. */
export const STATUS_NAMES: Record<string, string> = {
  new: 'e.new',
  cancelled: 'c.canceled',
  done: 'c.done',
};

/** The first category stands in for a default one. */
export const defaultCategory = (categories: TaskCategory[]): TaskCategory | undefined =>
  categories.find((category) => category.default) ?? categories[0];

/** The details after a change of category: its own text, in place of nothing or of another category's text. */
export function detailsFor(type: number, details: string, categories: TaskCategory[]): string {
  const isDefault = !details || categories.some(({ description }) => description === details);
  return isDefault ? (categories.find(({ id }) => id === type)?.description ?? '') : details;
}

const DAY = 24 * 60;

const minutesOf = (time: string): number => {
  const [hours, minutes] = time.split(':').map(Number);
  return hours * 60 + minutes;
};

/** A time of day so many minutes later, perhaps on the next day. Nothing for a time that isn't complete. */
export function later(time: string, minutes: number): string | undefined {
  const sum = (minutesOf(time) + minutes) % DAY;
  if (isNaN(sum)) return undefined;
  return [Math.floor(sum / 60), sum % 60].map((part) => String(part).padStart(2, '0')).join(':');
}

/** "HH:MM" of the next whole hour. */
export const nextHour = (now: string): string => later(`${now.slice(0, 2)}:00`, 60)!;

interface Times {
  start: string;
  end: string;
}

/** Whether the times share a minute. One may begin when the other ends. */
export const overlap = (a: Times, b: Times): boolean =>
  minutesOf(a.start) < minutesOf(b.end) && minutesOf(b.start) < minutesOf(a.end);

/** The text that says what is wrong with the times of a task. The office opens and closes at whole hours. */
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
