/** Calls with which a crew's leader corrects working hours. */
import { forFieldWorkers } from '../core/access.ts';
import { addDays, now } from '../core/clock.ts';
import { type CallRequest, type Domain, Reply, text } from '../core/domain.ts';
import { dayOf, idOf, objectOf } from '../core/fields.ts';
import type { DateTime, Day } from '../core/records.ts';
import type { Store } from '../core/store.ts';
import { teamsBetween } from '../workorders/schedule.changes.ts';
import { membersOf } from '../workorders/schedule.rows.ts';
import { isPaid } from './paydays.ts';
import type { FwMember } from './records.ts';
import { clockOf, dateOf, dayTotals, later, secondsOf, type Shift, shifts } from './shifts.ts';

const minutes = (clock: string) => clock.slice(0, 5);
const toTheMinute = (time: DateTime | '') => time.slice(0, 16);

/** A user's working hours on a day. */
export function hoursOf(
  store: Store,
  user: number,
  day: Day,
): Pick<FwMember, 'total_hrs' | 'times' | 'login_id' | 'employee_worked'> {
  const { parts, open, worked, lunch } = dayTotals(store.list(shifts, { user }), day);
  const hours = (seconds: number) => Math.round(seconds / 36) / 100;
  return {
    total_hrs: hours(worked),
    times: parts.map(({ id, login, logout }) => ({
      login: minutes(clockOf(login)),
      logout: minutes(clockOf(logout)),
      login_id: id,
    })),
    login_id: (open ?? parts.at(-1))?.id ?? null,
    employee_worked: parts.length
      ? { worked_hours: hours(worked), worked_lunch: hours(lunch) }
      : [],
  };
}

/** Reads the user, the day and the entry of a request. Returns a text if the requesting user may not change them. */
function askedTime(request: CallRequest, id: unknown) {
  const { store, user, body } = request;
  const [date, member] = [dayOf(body.date), idOf(body.member)];
  if (!date) return 'This is not a date';
  const leads = teamsBetween(store, date).some(
    (team) => team.leader === user.id && membersOf(team).includes(member),
  );
  if (member !== user.id && !(leads && user.permissions.TLCSTE)) {
    return 'Only the leader of the crew can change the hours of others';
  }
  if (isPaid(date)) return 'This day is paid already';
  const entry = store.get(shifts, idOf(id));
  const own = entry?.user === member ? entry : undefined;
  if (own && (date < dateOf(own.login) || dateOf(own.logout || now()) < date)) {
    return 'This time belongs to another day, so it can only be changed there';
  }
  return { date, member, entry: own };
}

/**
 * Makes entries of their own of what a shift has on the days before and after, as a correction counts for one day only.
 * Nia forgets to clock out, and does so on the next morning. Diego then enters yesterday's end, and deletes this morning.
 */
function keepOtherDays(store: Store, { user, login, logout, lunch }: Shift, date: Day): void {
  const [morning, midnight] = [`${date} 00:00:00`, `${addDays(date, 1)} 00:00:00`];
  if (login < morning) store.add(shifts, { user, login, logout: morning, lunch });
  if (logout > midnight) store.add(shifts, { user, login: midnight, logout, lunch: 0 });
}

const refused = (error: string) => new Reply({ error });

function setTime(request: CallRequest): Reply {
  const { store, sockets, body } = request;
  const sent = objectOf(body.data);
  const asked = askedTime(request, sent.login_id);
  if (typeof asked === 'string') return refused(asked);
  const { date, member, entry } = asked;

  const [login, logout] = [sent.login, sent.logout].map((clock) =>
    /^([01]\d|2[0-3]):[0-5]\d$/.test(text(clock)) ? `${date} ${text(clock)}:00` : '',
  ) as [string, string];
  if (!login || !logout) return refused('The time is missing');
  if (login >= logout) return refused('The clock-in must be before the clock-out');
  if (logout > now()) return refused('This time is still to come');

  const reply = (login_id: number) =>
    new Reply({ login_id, total_hrs: hoursOf(store, member, date).total_hrs });
  const others = store.list(shifts, { user: member }).filter(({ id }) => id !== entry?.id);
  const isSame = (shift: Shift) =>
    toTheMinute(shift.login) === toTheMinute(login) &&
    toTheMinute(shift.logout) === toTheMinute(logout);
  // one that was held on a device may come twice
  const known = entry ? undefined : others.find(isSame);
  if (known) return reply(known.id);
  // The crew sees and types no seconds: a time from 12:00 on may follow one until 12:00:22, and then begins at its end.
  const ends = others.filter((shift) => shift.login < logout).map((shift) => shift.logout || now());
  if (ends.some((end) => toTheMinute(login) < toTheMinute(end))) {
    return refused('This overlaps another entry');
  }
  const begin = ends.reduce(later, login);

  const ownLunch = entry && dateOf(entry.login) === date ? entry.lunch : 0;
  const lunch = Math.min(ownLunch, secondsOf(logout) - secondsOf(begin));
  if (entry) keepOtherDays(store, entry, date);
  // Nia clocks out for lunch, and has no network after it. Diego enters 16:00 as her end, before her clock-in arrives.
  const wentAt = entry?.left || entry?.logout || '';
  const left = begin < wentAt && wentAt < logout ? wentAt : '';
  const times = { login: begin, logout, lunch, left };
  const saved = entry
    ? store.change(shifts, entry.id, times)
    : store.add(shifts, { user: member, ...times });
  if (entry && !entry.logout) sockets.tellOfTracker(member, 'trackerStopped');
  return reply(saved.id);
}

function deleteTime(request: CallRequest): Reply {
  const { store, sockets, body } = request;
  const asked = askedTime(request, body.login_id);
  if (typeof asked === 'string') return refused(asked);
  const { date, member, entry } = asked;
  if (entry) {
    keepOtherDays(store, entry, date);
    store.remove(shifts, entry.id);
    if (!entry.logout) sockets.tellOfTracker(member, 'trackerStopped');
  }
  return new Reply({ total_hrs: hoursOf(store, member, date).total_hrs });
}

export const payrollDomain: Domain = {
  calls: {
    'POST /payroll/setTeamMemberTime': forFieldWorkers(setTime),
    'POST /payroll/delTeamMemberTime': forFieldWorkers(deleteTime),
  },
};
