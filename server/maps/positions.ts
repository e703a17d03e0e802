/** Positions of the users, which their phones report while they are clocked in. */
import { companyTime, instantOf, today } from '../core/clock.ts';
import { bodyOf, type Domain, Refusal, text } from '../core/domain.ts';
import { listOf, objectOf } from '../core/fields.ts';
import { type Row, type Store, table } from '../core/store.ts';
import { signedIn } from '../signin/session.ts';
import { users } from '../signin/users.ts';
import type { UserPosition } from './records.ts';
import { house, type Position } from './town.ts';

interface Report extends Position {
  /** Time of the report in milliseconds since 1970. */
  time: number;
}

/** The latest report of each user, under the user's id. */
const positions = table<Report & Row>('positions', { purpose: 'traffic' });

const minute = 60_000;
/** Milliseconds for which an expired token is accepted, as a phone whose app is closed can't renew it. */
const TOKEN_GRACE = 30 * 24 * 60 * minute;

/** Reads a number; NaN for anything else. */
const figureOf = (value: unknown) => Number(text(value).trim() || NaN);

/** Reads a report; undefined if it isn't valid. One without a time, or with a future one, gets the present time. */
function readReport(sent: unknown): Report | undefined {
  const record = objectOf(sent);
  const place = objectOf(record.coords ?? record);
  const lat = figureOf(place.latitude ?? place.lat);
  const lng = figureOf(place.longitude ?? place.lng);
  const when = record.time ?? record.timestamp ?? Date.now();
  const time = figureOf(when) || Date.parse(text(when));
  if (!(Math.abs(lat) <= 90 && Math.abs(lng) <= 180 && time > 0)) return undefined;
  return { lat, lng, time: Math.min(time, Date.now()) };
}

function keep(store: Store, user: number, report: Report): void {
  const last = store.get(positions, user);
  if (!last) store.add(positions, { id: user, ...report });
  else if (last.time <= report.time) store.change(positions, user, report);
}

export const positionsDomain: Domain = {
  calls: {
    'GET /gps/show_latest': ({ store }): UserPosition[] =>
      store
        .list(positions)
        .map(({ id, lat, lng, time }) => ({
          ut_user_id: id,
          ut_lat: lat,
          ut_lng: lng,
          ut_date: companyTime(time),
        }))
        .filter(({ ut_date }) => ut_date.startsWith(today())),
  },

  routes(app, { store, sockets }) {
    app.post('/app/gps/create', async (c) => {
      const { user } = signedIn(store, c, TOKEN_GRACE);
      if (!user.permissions.GPS) throw new Refusal(403, 'Your positions are not recorded');
      const reports = listOf(await bodyOf(c)).flatMap((sent) => readReport(sent) ?? []);
      store.transaction(() => reports.forEach((report) => keep(store, user.id, report)));
      if (reports.length) sockets.tellOfPosition(user.id);
      return c.json({ status: true });
    });
  },

  seed(store) {
    const reports: [name: string, minutesAgo: number, place: Position][] = [
      ['diego.ramos', 95, house(3, 'Nursery Lane')],
      ['diego.ramos', 60, house(420, 'Main Street')],
      ['diego.ramos', 12, house(61, 'Larkspur Crescent')],
      ['nia.brooks', 7, house(88, 'Maple Avenue')],
      ['lea.martin', 25, house(40, 'Heron Crescent')],
      ['amir.saleh', 18, { lat: 0.1, lng: 0.1 }],
      ['ines.costa', 140, house(210, 'Station Road')],
    ];
    const midnight = instantOf(`${today()} 00:00:00`);
    for (const [place, [name, minutesAgo, { lat, lng }]] of reports.entries()) {
      const user = store.find(users, { email: `${name}@example.com` });
      // shortly after midnight they are today's all the same, and in this order
      const time = Math.max(Date.now() - minutesAgo * minute, midnight + place);
      if (user) keep(store, user.id, { lat, lng, time });
    }
  },
};
