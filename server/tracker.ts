/** When people worked: their clocking in and out, and what it adds up to in a week. */
import { addDays, now, today } from './clock.ts';
import { type Domain, Refusal } from './domain.ts';
import type { Clock, Day, TrackerData } from './records.ts';
import { type Row, type Store, table } from './store.ts';
import { users } from './users.ts';

/** From a clocking in to the clocking out; somebody may have several in a day. */
interface Shift extends Row {
  user: number;
  day: Day;
  login: Clock;
  /** "" while it lasts. */
  logout: Clock | '';
  /** Seconds of it that don't count as worked. */
  lunch: number;
}

const shifts = table<Shift>('shifts');

function secondsOf(clock: Clock): number {
  const [hours = 0, minutes = 0, seconds = 0] = clock.split(':').map(Number);
  return hours * 3600 + minutes * 60 + seconds;
}

const clockOf = (seconds: number): Clock =>
  [seconds / 3600, (seconds / 60) % 60, seconds % 60]
    .map((part) => String(Math.floor(part)).padStart(2, '0'))
    .join(':');

/** What a day's shifts add up to; one that still lasts counts once it is over. */
function dayOf(store: Store, user: number, day: Day) {
  const own = store
    .list(shifts, { user, day })
    .sort((one, other) => one.login.localeCompare(other.login));
  const closed = own.filter(({ logout }) => logout);
  const lunch = own.reduce((sum, shift) => sum + shift.lunch, 0);
  const present = closed.reduce(
    (sum, { login, logout }) => sum + secondsOf(logout) - secondsOf(login),
    0,
  );
  const open = own.find(({ logout }) => !logout);
  return {
    open,
    start: own[0]?.login ?? '',
    end: open ? '' : (own.at(-1)?.logout ?? ''),
    lunch,
    worked: present - closed.reduce((sum, shift) => sum + shift.lunch, 0),
  };
}

function trackerData(store: Store, user: number, asked: Day): TrackerData {
  const date = today();
  const { open, start, end, lunch, worked } = dayOf(store, user, date);
  const monday = addDays(asked, -((new Date(asked).getUTCDay() + 6) % 7));
  const week = Array.from({ length: 7 }, (_, index) => addDays(monday, index));
  return {
    date,
    login_time: start,
    logout_time: end,
    today_tracked_seconds: worked,
    today_lunch_seconds: lunch,
    login_rec_id: open?.id ?? null,
    current_login_row: open ? { id: open.id, login: open.login } : null,
    first_day: monday,
    last_day: addDays(monday, 6),
    days: Object.fromEntries(
      week.map((day) => {
        const { start, end, lunch, worked } = dayOf(store, user, day);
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

export const trackerDomain: Domain = {
  calls: {
    'GET /tracker/:date': ({ store, user, params: { date = '' } }) => {
      if (!/^\d{4}-\d\d-\d\d$/.test(date) || isNaN(Date.parse(date))) {
        throw new Refusal(400, 'This is not a date');
      }
      return trackerData(store, user.id, date);
    },
  },

  /** Two weeks of work behind every field worker; one of them is at work now. */
  seed(store) {
    const date = today();
    const minute = 60;
    for (const user of store.list(users, { fieldworker: true })) {
      const begin = secondsOf(user.checkWorkTime ? user.startTime : '07:00:00');
      for (let ago = 14; ago > 0; ago--) {
        const day = addDays(date, -ago);
        if ([0, 6].includes(new Date(day).getUTCDay())) continue;
        const chance = (user.id * 37 + ago * 53) % 60; // some come earlier, some stay longer
        const login = begin + (chance % 13) * minute;
        const logout = login + (7 * 60 + 30 + chance * 2) * minute;
        store.add(shifts, {
          user: user.id,
          day,
          login: clockOf(login),
          logout: clockOf(logout),
          lunch: 30 * minute,
        });
      }
    }
    const diego = store.find(users, { email: 'diego.ramos@example.com' });
    if (!diego) return;
    const login = Math.max(0, secondsOf(now().slice(11)) - 160 * minute);
    store.add(shifts, { user: diego.id, day: date, login: clockOf(login), logout: '', lunch: 0 });
  },
};
