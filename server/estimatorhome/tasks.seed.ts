/** The tasks that a new company starts with, around today. */
import { addDays, at, today } from '../core/clock.ts';
import type { Store } from '../core/store.ts';
import { leads } from '../leads/tables.ts';
import { nowhere } from '../maps/places.ts';
import { acting, daysAgo, marcus, olivia, placeAt, sana } from '../seeding.ts';
import { type StoredTask, tasks } from './tables.ts';
import { addTask, office } from './tasks.ts';

/**
 * Each name gets its own index as category id. The ids must be among the company's task
 * categories, because `addTask` refuses others, and 0 has to stay the busy time.
 */
const [busy, appointment, callBack, siteCheck, officeWork] = [0, 1, 2, 3, 4];
const meet = 'Meet the client and look at the trees together.';
const access = 'Check access, power lines and where the chipper can stand.';

/** A task of the seed. `where` is a lead's id, an address, or "office". */
type Entry = [
  inDays: number,
  time: string,
  assignee: number,
  category: number,
  description: string,
  where?: number | string,
  status?: StoredTask['status'],
];

// prettier-ignore
const diary: Entry[] = [
  [-40, '10:00-10:30', olivia, callBack, 'Ask whether the neighbour agrees to the crane.', 20038],
  [-21, '09:00-10:00', olivia, appointment, meet, 20045, 'done'],
  [-17, '13:00-14:00', marcus, appointment, meet, 20047, 'done'],
  [-12, '11:00-12:00', sana, appointment, meet, 20049, 'cancelled'],
  [-9, '15:00-15:30', olivia, callBack, 'The board meets this week: ask what it has decided.', 20051],
  [-7, '08:30-09:30', olivia, officeWork, 'Send the permit applications to the town.', 'office', 'done'],
  [-5, '14:00-15:00', marcus, siteCheck, access, 20042, 'done'],
  [-3, '10:00-11:00', olivia, appointment, meet, 20056, 'done'],
  [-2, '16:00-16:30', olivia, callBack, 'No answer twice. Try once more.', 20055, 'cancelled'],
  [-1, '09:00-10:00', marcus, appointment, meet, 20057, 'done'],
  [-1, '14:30-15:30', olivia, siteCheck, access, 20035],
  [0, '08:00-08:45', olivia, officeWork, "Go through the day's jobs with the crew leaders.", 'office', 'done'],
  [0, '09:00-10:00', olivia, appointment, 'The limb blocks the drive: see it first.', 20072],
  [0, '10:30-11:30', olivia, appointment, meet, 20068],
  [0, '12:00-13:00', olivia, busy, 'Lunch'],
  [0, '14:00-15:00', olivia, siteCheck, access, 20058],
  [0, '16:00-16:30', olivia, callBack, 'Has questions about the price of the planting.', 20053],
  [0, '09:30-10:30', marcus, appointment, meet, 20062],
  [0, '13:00-15:00', marcus, busy, 'Dentist'],
  [0, '15:30-16:30', marcus, appointment, meet, 20067],
  [0, '08:00-12:00', sana, busy, 'With the climbing crew'],
  [0, '13:30-14:30', sana, appointment, meet, 20064],
  [1, '09:00-10:00', olivia, appointment, meet, 20066],
  [1, '11:00-12:00', olivia, siteCheck, 'Look at a yard where chips may be tipped.', '410 Quarry Hill Road'],
  [1, '10:00-11:00', marcus, appointment, meet, 20052],
  [1, '14:00-15:00', sana, appointment, meet, 20069],
  [2, '08:00-10:00', olivia, officeWork, 'Safety meeting', 'office'],
  [2, '13:00-14:00', olivia, appointment, meet, 20071],
  [3, '10:00-11:00', sana, appointment, meet, 20059],
  [4, '08:00-18:00', marcus, busy, 'First-aid course'],
  [6, '15:00-15:30', olivia, callBack, 'Back from holiday: ask about a date.', 20060],
  [9, '09:00-10:00', olivia, appointment, meet, 20054],
];

/**
 * Sends the diary through `addTask`, so an entry must pass the same check as a request: within the
 * office hours, with a place unless it is a busy time, and without overlapping another busy time
 * of the same person. The leads, users and company settings have to be in the store before this
 * runs.
 */
export function seedTasks(store: Store): void {
  diary.forEach(([inDays, time, assignee, category, description, where, status], index) => {
    // '10:00-10:30' gives '10:00' and '10:30'; the seconds are added below, since stored times are
    // compared as text of equal length.
    const [start, end] = time.split('-');
    const lead = typeof where === 'number' ? store.need(leads, where) : undefined;
    // A function, because the address is needed only for an entry that has no lead but does have a
    // `where`.
    const elsewhere = () => (where === 'office' ? office(store) : placeAt(String(where)));
    // Worked out before `at` sets the clock back, so that it counts from the real today.
    const day = addDays(today(), inDays);
    // A task is planned two days before its day, but yesterday at the latest: -40 gives 42 days
    // ago, 0 gives 2, and 9 gives 1 instead of -7.
    const planned = daysAgo(Math.max(1, 2 - inDays), index);
    // If the lead came in after the planned moment, the lead's own time is taken, so that no task
    // is older than its lead. `addTask` reads the clock for `created`, which is why it runs inside
    // `at`.
    const task = at(lead && lead.created > planned ? lead.created : planned, () =>
      addTask(acting(store, olivia), {
        category,
        description,
        assignee,
        day,
        start: `${start}:00`,
        end: `${end}:00`,
        place: lead?.place ?? (where ? elsewhere() : nowhere),
        client: lead?.client ?? null,
        lead: lead?.id ?? null,
      }),
    );
    // `addTask` makes new tasks only, so an entry that is done or cancelled gets its status
    // afterwards. Entries without a status stay new.
    if (status) store.change(tasks, task.id, { status });
  });
}
