import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import type { ScheduleEvent } from '../../../../../server/workorders/records';
import { AlertService } from '../../../core/alert/alert.service';
import { formatDate } from '../../../core/dates';
import type {
  ClashText,
  MergedCall,
  Read,
  SharedRecord,
} from '../../../offline/merge/shared-record';
import { Clash, saysSame } from '../../../offline/merge/three-way';
import type { Payload } from '../../../offline/queue/offline-request';
import type { Call } from '../../../offline/queue/temporary-ids';
import { ConfigService } from '../../../company/config.service';
import { UxService } from '../../../company/ux.service';
import { inOrder } from '../../../core/language/language';
import { stateName } from '../../../fieldwork/job.model';
import { toArray, toMinute } from '../../../company/models/raw';
import type { RawWorkorder } from '../../../company/models/workorder.model';
import {
  bookedSince,
  changedWork,
  type DayRow,
  EventRow,
  hasLine,
  inTheWay,
  isSameBooking,
  overlapped,
  type OwnBooking,
  SeenBookings,
  seenEvent,
  type SeenSchedule,
  type SeenWork,
  workOf,
} from '../event-changes';
import { type Booking, eventOf } from '../schedule-payload';
import { clockOf } from '../schedule-times';
import { crewName, readDay } from './day-now';

const rowsIn = ({ list }: Payload) => toArray(list as EventRow[]);

const rowOf = (event: ScheduleEvent, date: string) => ({
  id: event.id,
  date,
  team_id: event.event_team_id,
  wo_id: event.event_wo_id,
  start_date: toMinute(event.event_date_time)!,
  end_date: toMinute(event.event_end_date_time)!,
  services: toArray(event.event_services),
  state: event.event_state,
});

type Row = ReturnType<typeof rowOf>;

/** Base class for merging changes of events: reads a day's events from the server, and describes them in messages. */
abstract class DayOfEvents {
  protected readonly config = inject(ConfigService);
  protected readonly translate = inject(TranslateService);
  private readonly ux = inject(UxService);
  private readonly names = new Map<number, string>();
  private readonly crews = new Map<number, string>();

  protected async eventsOn(date: string, read: Read): Promise<Row[]> {
    const { teams } = await readDay(date, read);
    for (const team of teams) this.crews.set(Number(team.team_id), crewName(team));
    const events = teams.flatMap((team) => toArray(team.events));
    for (const { id, client, workorder } of events)
      this.names.set(Number(id), this.nameOf(client?.name, workorder?.workorder_no));
    return events.map((event) => rowOf(event, date));
  }

  private nameOf(client?: string | null, workorderNo?: string | null): string {
    const no = workorderNo ? this.inOrder(workorderNo) : '';
    const job = `${this.translate.instant('x.job')} ${no}`.trim();
    return [client, job].filter(Boolean).join(', ');
  }

  /** The name of a work order, its lines, and its events on other days, apart from those that the user has seen. */
  protected async plannedSince(
    { wo_id, ids }: SeenSchedule['planned'][0],
    dates: string[],
    read: Read,
  ): Promise<{ about?: string; events: Row[]; work?: SeenWork }> {
    const { data } = await read<{ data?: RawWorkorder }>(`/workorders/fetch/${wo_id}`);
    const added = toArray(data?.schedules).filter(({ id }) => !ids.includes(Number(id)));
    const days = new Set(added.map((one) => String(one.event_date_time).slice(0, 10)));
    for (const date of dates) days.delete(date);
    const events = await Promise.all([...days].map((day) => this.eventsOn(day, read)));
    return {
      about: data && this.nameOf(data.client?.name, data.workorder_no),
      events: events.flat().filter(({ id }) => added.some((one) => saysSame(one.id, id))),
      work: data && workOf(this.ux.getFormattedWorkorder(data)),
    };
  }

  /** The work order is put off or finished by now, or the lines that are planned aren't those that the user has seen. */
  protected changesOfWork(before: SeenWork, after: SeenWork, services: number[]): ClashText[] {
    const { config } = this;
    const state = (status?: number) =>
      status === undefined ? '' : config.estimateServiceStatus(status).name;
    const statuses = [before, after].map((one) => config.workorderStatus(one.status));
    const { confirmed, default: isUsual } = statuses[1];
    const isPutOff = before.status !== after.status && !confirmed && !isUsual;
    const [mine, theirs] = statuses.map(({ name }) => name);
    return [
      ...(isPutOff ? [{ name: this.translate.instant('c.woStatus'), mine, theirs }] : []),
      ...changedWork(before, after, services).map((line) => ({
        ...{ name: line.name, mine: state(line.before) },
        theirs: state(line.after) || this.translate.instant('x.deletedMeanwhile'),
      })),
    ];
  }

  protected day(date: unknown): string {
    return formatDate(this.config, String(date), 'dayMonth');
  }

  /** The client and the number of a job. */
  protected jobName(id: unknown): string {
    return this.names.get(Number(id)) ?? this.translate.instant('x.job');
  }

  protected crewName(id: unknown): string {
    return this.crews.get(Number(id)) ?? '';
  }

  protected times({
    start_date,
    end_date,
  }: Partial<Pick<EventRow, 'start_date' | 'end_date'>>): string {
    const clocks = [start_date, end_date].map((time) => clockOf(time));
    return this.inOrder(clocks.map((clock) => formatDate(this.config, clock, 'time')).join(' - '));
  }

  private inOrder(text: string): string {
    return inOrder(text, this.config.lang());
  }

  /** Names other jobs with their times and crews, and with their day unless it is this one. */
  protected jobs(found: Omit<EventRow, 'wo_id'>[], date: unknown): string {
    const textOf = (job: (typeof found)[0]) => {
      const day = job.date === date ? '' : this.day(job.date);
      return [this.jobName(job.id), day, this.times(job), this.crewName(job.team_id)];
    };
    return found.map((job) => textOf(job).filter(Boolean).join(', ')).join('; ');
  }
}

/** Merges changes of a crew's events. A call contains only the changed events, each with only its changed fields. */
@Service()
export class SharedEvents extends DayOfEvents implements SharedRecord {
  private readonly alert = inject(AlertService);

  /** Compared as a whole record, although a call has only the changed fields: `read` leaves out the others too. */
  readonly kind = 'whole';
  readonly shape = {
    fixed: ['day', 'own', 'planned', 'elsewhere'],
    rows: {
      list: {
        id: 'id',
        fixed: ['date'],
        sets: ['services'],
        // a time is free in one crew and taken in another
        groups: [['team_id', 'start_date', 'end_date']],
      },
    },
  };

  /** Reads the changed events, and what they have to fit into: see `SeenSchedule`. */
  async read({ body }: Call, read: Read, seen: Payload[]): Promise<Payload> {
    const rows = rowsIn(body);
    const dates = [...new Set(rows.map((row) => row.date))];
    const { own, planned = [] } = seenIn(seen) ?? {};
    const [days, others] = await Promise.all([
      Promise.all(dates.map((date) => this.eventsOn(date, read))),
      Promise.all(planned.map((one) => this.plannedSince(one, dates, read))),
    ]);
    const day = days.flat();
    const gone: EventRow[] = [];
    const list = rows.map((row) => {
      const event = day.find(({ id }) => saysSame(id, row.id));
      // the server ignores an event that was deleted from the day, and so does the merge
      if (!event) {
        gone.push(row);
        return row;
      }
      return Object.fromEntries(Object.entries(event).filter(([name]) => name in row));
    });
    if (gone.length) this.tellGone(gone);
    const known = planned.map(({ wo_id, ids, work }, place) => ({
      ...{ wo_id, ids: [...ids, ...others[place].events.map(({ id }) => Number(id))] },
      work: work && { ...work, ...others[place].work },
    }));
    return { list, day, own, planned: known, elsewhere: others.flatMap(({ events }) => events) };
  }

  /** Tells the user which of the changed events a colleague has deleted. The other changes are saved nevertheless. */
  private tellGone(rows: EventRow[]): void {
    const names = rows.map((row) =>
      [this.jobName(row.id), this.day(row.date), this.times(row)].join(', '),
    );
    const text = `${this.translate.instant('a.deletedByColleague')} ${names.join('; ')}`;
    this.alert.warning({ text, unique: 'gone jobs' });
  }

  /** Removes events from a merged change that the server already has as the user wants them. */
  complete(merged: Payload, theirs: Payload): Payload {
    const saved = rowsIn(theirs);
    const isNews = (row: EventRow) => !saved.some((it) => saysSame(it, row));
    return { ...merged, list: rowsIn(merged).filter(isNews) };
  }

  /**
   * A changed job comes to lie over another one that the user hasn't seen there, its lines have been planned once more, its
   * crew has begun with it, or it gets lines that the client has declined since.
   */
  doubts(merged: Payload, now: Payload, seen: Payload[], { body }: Call): ClashText[] {
    const known = seenIn(seen);
    if (!known) return [];
    const [all, changes] = [rowsIn(merged), rowsIn(body)];
    const { day, elsewhere, planned } = now as unknown as SeenSchedule & {
      day: Row[];
      elsewhere: Row[];
    };
    return all.flatMap((row): ClashText[] => {
      const isIt = ({ id }: { id: number }) => saysSame(id, row.id);
      const [before, shown] = [day, known.day].map((rows) => rows.find(isIt));
      if (!before) return [];
      const isMoved = !saysSame(placeIn(before), placeIn(row));
      const isAmong = (rows: OwnBooking[], job: DayRow) =>
        rows.some((one) => ('id' in one && saysSame(one.id, job.id)) || isSameBooking(one, job));

      const seenThere = overlapped(changes.find(isIt)!, changes, known.day);
      const inItsTime = isMoved ? overlapped(row, all, day) : [];
      const again = [...day, ...elsewhere].filter(
        (job) => !isIt(job) && hasLine(job.services, row.services ?? shown?.services),
      );
      const news: DayRow[] = [
        ...inItsTime.filter((job) => !isAmong(seenThere, job)),
        ...again.filter((job) => !isAmong([...known.day, ...(known.own ?? [])], job)),
      ];
      const jobs = [...new Map(news.map((job) => [Number(job.id), job])).values()];
      const name = `${this.jobName(row.id)}, ${this.day(row.date)}, ${this.times(row)}`;
      const state = (of: DayRow) => this.translate.instant(stateName(of.state));

      const added = (row.services ?? []).filter((id) => !hasLine([id], shown?.services));
      const [work, workNow] = [known.planned, planned].map(
        (all) => all?.find(({ wo_id }) => saysSame(wo_id, before.wo_id))?.work,
      );
      return [
        ...(added.length && work && workNow ? this.changesOfWork(work, workNow, added) : []),
        ...(jobs.length ? [{ name, mine: '', theirs: this.jobs(jobs, row.date) }] : []),
        // a job that has begun isn't pushed aside by another; this screen didn't know yet that it had
        ...(isMoved && shown && !shown.state && before.state
          ? [{ name, mine: state(shown), theirs: state(before) }]
          : []),
      ];
    });
  }

  describe({ members, mine = {}, theirs = {} }: Clash) {
    const isOtherCrew = members.includes('team_id');
    const textOf = (row: Partial<EventRow>) =>
      this.times(row) + (isOtherCrew ? `, ${this.crewName(row.team_id)}` : '');
    const name = `${this.jobName(mine.id)}, ${this.day(mine.date)}`;
    return { name, mine: textOf(mine), theirs: textOf(theirs) };
  }
}

/** What the user has seen last of the schedule. Older versions of the app haven't noted it. */
const seenIn = (seen: Payload[]) =>
  seen.filter(({ day }) => day).at(-1) as
    (Partial<SeenSchedule> & Pick<SeenSchedule, 'day'>) | undefined;

const placeIn = ({ team_id, start_date, end_date }: EventRow) => [team_id, start_date, end_date];

/** Deletes an event only if it is still as the user has seen it. What they saw also contains the day. */
@Service()
export class SharedEventDeletions extends DayOfEvents implements SharedRecord {
  readonly kind = 'decision';
  readonly shape = { fixed: ['date'] };

  async read({ body }: Call, read: Read, [seen]: Payload[]): Promise<Payload | undefined> {
    const events = await this.eventsOn(String(seen.date), read);
    const event = events.find(({ id }) => saysSame(id, body.id));
    return event && seenEvent(event, event.state);
  }

  describe({ mine, theirs }: Clash, { body }: Call) {
    const textOf = (version: Payload = {}) => {
      const { state, ...event } = version.event as ReturnType<typeof seenEvent>['event'];
      const services = `${this.translate.instant('c.services')}: ${event.services.length}`;
      const progress = state ? this.translate.instant(stateName(state)) : '';
      const parts = [this.times(event), this.crewName(event.team_id), services, progress];
      return parts.filter(Boolean).join(', ');
    };
    const name = `${this.jobName(body.id)}, ${this.day(mine?.date)}`;
    return { name, mine: textOf(mine), theirs: textOf(theirs) };
  }
}

/**
 * Books an event only if nobody has booked its time, or its lines on any day, since the user looked, and if the work is still to be
 * done: a client may have declined a line meanwhile, or a colleague has finished the work order.
 */
@Service()
export class SharedBookings extends DayOfEvents implements SharedRecord {
  readonly kind = 'decision';
  readonly shape = { fixed: ['own', 'planned', 'work'] };
  readonly knowsOwnTry = true;
  private events: Row[] = [];

  async read({ body, isTried }: MergedCall, read: Read, [seen]: Payload[]): Promise<Payload> {
    const booking = body as Booking;
    const event = eventOf(booking);
    const known = seen as unknown as SeenBookings;
    const isOwn = (row: Row) => !!known.own?.some((one) => isSameBooking(one, row));
    const [sameDay, work] = await Promise.all([
      this.eventsOn(booking.date, read),
      known.planned
        ? this.plannedSince({ wo_id: booking.wo_id, ids: known.planned }, [booking.date], read)
        : undefined,
    ]);
    // an event with the same lines at the same time is this booking itself, whose answer was lost
    if (isTried && sameDay.some((row) => isSameBooking(event, row))) return seen;
    const events = [...sameDay, ...(work?.events ?? [])].filter((row) => !isOwn(row));
    this.events = events;
    return {
      ...known,
      ...bookedSince(known, inTheWay(event, events)),
      work: work?.work ?? known.work,
      about: work?.about,
    };
  }

  doubts(_: Payload, now: Payload, seen: Payload[], { body }: Call): ClashText[] {
    const [before, after] = [seen.at(-1), now].map((one) => one?.['work'] as SeenWork | undefined);
    if (!before || !after) return [];
    return this.changesOfWork(before, after, eventOf(body as Booking).services);
  }

  describe({ members: [name], mine = {}, theirs = {} }: Clash, { body }: Call) {
    const [known, ids] = [mine, theirs].map((one) => toArray(one[name] as number[]).map(Number));
    const found = this.events.filter(({ id }) => ids.includes(+id) && !known.includes(+id));
    const what =
      name === 'slot' ? this.times(body as Booking) : this.translate.instant('c.services');
    return {
      name: `${this.day(body.date)}, ${what}`,
      mine: '',
      theirs: this.jobs(found, body.date),
    };
  }
}
