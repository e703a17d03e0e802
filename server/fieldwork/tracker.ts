/** Calls for clocking in and out, and for a user's working hours of a week. */
import { forEverybody } from '../core/access.ts';
import { addDays, mondayOf, now, today } from '../core/clock.ts';
import { type CallRequest, type Domain, Refusal, text } from '../core/domain.ts';
import type { DateTime, Day } from '../core/records.ts';
import type { Store } from '../core/store.ts';
import { type User, users } from '../signin/users.ts';
import type { TimerReply, TrackerData } from './records.ts';
import {
  clockOf,
  dateOf,
  dayTotals,
  isTime,
  later,
  secondsOf,
  type Shift,
  shifts,
  timeOf,
} from './shifts.ts';

function trackerData(store: Store, user: number, asked: Day): TrackerData {
  const date = today();
  const own = store.list(shifts, { user });
  const { open, start, end, lunch, worked } = dayTotals(own, date);
  const monday = mondayOf(asked);
  const week = Array.from({ length: 7 }, (_, index) => addDays(monday, index));
  return {
    date,
    login_time: start,
    logout_time: end,
    today_tracked_seconds: worked,
    today_lunch_seconds: lunch,
    login_rec_id: open?.id ?? null,
    current_login_row: open ? { id: open.id, login: clockOf(open.login) } : null,
    first_day: monday,
    last_day: addDays(monday, 6),
    days: Object.fromEntries(
      week.map((day) => {
        const { start, end, lunch, worked } = dayTotals(own, day);
        return [
          day,
          {
            worked_tracked_seconds: worked,
            worked_lunch_seconds: lunch,
            worked_start: start,
            worked_end: end,
          },
        ];
      }),
    ),
  };
}

/** Reads a time that a device has sent; "" if there is none. */
function sentTime(value: unknown): DateTime | '' {
  const time = text(value).replace('T', ' ');
  if (time && !isTime(time)) throw new Refusal(400, 'This is not a time');
  return time;
}

/** The time from which a shift counts: not before the start of the user's checked working hours. */
const counted = ({ checkWorkTime, startTime }: User, time: DateTime): DateTime =>
  checkWorkTime ? later(time, `${dateOf(time)} ${startTime}`) : time;

/** Maximum difference in seconds between the clocks of two devices. */
const CLOCKS_DIFFER = 600;

/**
 * Clocks a user in. A queued request arrives late, and another device may have clocked the user in or out since: then
 * no minute is counted twice, and a user who has left isn't clocked in again. `until` is the clock-out in the same
 * request.
 */
function clockIn(store: Store, user: User, time: DateTime, until: DateTime | ''): Shift {
  const own = store
    .list(shifts, { user: user.id })
    .sort((one, other) => one.login.localeCompare(other.login));
  const asked = counted(user, time);
  const around = own.find(({ login, logout }) => login <= asked && (!logout || asked < logout));
  if (around?.left && around.left < asked) {
    store.change(shifts, around.id, { logout: around.left, left: '' });
    return store.add(shifts, { user: user.id, login: asked, logout: around.logout, lunch: 0 });
  }
  const left = around?.logout && secondsOf(around.logout) - secondsOf(asked) <= CLOCKS_DIFFER;
  if (around && !left) return around;

  const login = around?.logout || asked;
  const next = own.find((shift) => shift.login >= login && shift.login !== shift.logout);
  if (next?.login === login) return next;
  const end = until && later(until, login);
  const logout = next && (!end || next.login < end) ? next.login : end;
  return store.add(shifts, { user: user.id, login, logout, lunch: 0 });
}

/**
 * Clocks a user out. If another device has ended the shift, it isn't changed, but an earlier time is noted: it may begin a
 * break. If that device has started another shift since, that one counts instead.
 */
function clockOut(store: Store, user: User, time: DateTime, id: number): DateTime {
  const [last] = store
    .list(shifts, { user: user.id })
    .filter(({ login }) => login <= counted(user, time))
    .sort((one, other) => other.login.localeCompare(one.login));
  const named = id ? store.get(shifts, id) : last;
  if (named?.user !== user.id) throw new Refusal(409, 'You are not clocked in');
  const shift = (named.logout && last) || named;
  if (shift.logout) {
    if (shift.login < time && time < shift.logout) store.change(shifts, shift.id, { left: time });
    return shift.logout;
  }
  const logout = later(time, shift.login);
  store.change(shifts, shift.id, { logout });
  return logout;
}

function timer({ store, sockets, user, body }: CallRequest): TimerReply {
  const [login, logout] = [sentTime(body.login), sentTime(body.logout)];
  if (!login && !logout) throw new Refusal(400, 'The time is missing');
  const reply: TimerReply = {};
  let id = Number(body.id);
  if (login) {
    const shift = clockIn(store, user, login, logout);
    id = shift.id;
    const shown = store.find(shifts, { user: user.id, logout: '' }) ?? shift;
    reply.login_time = clockOf(later(shown.login, `${dateOf(login)} 00:00:00`));
    reply.new_rec_id = shown.id;
    sockets.tellOfTracker(user.id, 'trackerStarted');
  }
  if (logout) {
    reply.logout_time = clockOf(clockOut(store, user, logout, id));
    reply.today_tracked_seconds = dayTotals(store.list(shifts, { user: user.id }), today()).worked;
    sockets.tellOfTracker(user.id, 'trackerStopped');
  }
  return reply;
}

export const trackerDomain: Domain = {
  calls: {
    'GET /tracker/:date': forEverybody(({ store, user, params: { date = '' } }) => {
      if (!isTime(`${date} 00:00:00`)) throw new Refusal(400, 'This is not a date');
      return trackerData(store, user.id, date);
    }),
    'POST /tracker/timer': forEverybody(timer),
  },

  /** Adds two weeks of shifts for every field worker and estimator. One of them is still at work. */
  seed(store) {
    const date = today();
    const minute = 60;
    for (const user of store.list(users, { inactive: false })) {
      if (!user.fieldworker && !user.estimator) continue;
      for (let ago = 14; ago > 0; ago--) {
        const day = addDays(date, -ago);
        if ([0, 6].includes(new Date(day).getUTCDay())) continue;
        const chance = (user.id * 37 + ago * 53) % 60; // some come earlier, some stay longer
        const login = secondsOf(`${day} ${user.startTime}`) + (chance % 13) * minute;
        const logout = login + (7 * 60 + 30 + chance * 2) * minute;
        store.add(shifts, {
          user: user.id,
          login: timeOf(login),
          logout: timeOf(logout),
          lunch: 30 * minute,
        });
      }
    }
    const diego = store.find(users, { email: 'diego.ramos@example.com' });
    if (!diego) return;
    const login = later(timeOf(secondsOf(now()) - 160 * minute), `${date} 00:00:00`);
    store.add(shifts, { user: diego.id, login, logout: '', lunch: 0 });
  },
};
