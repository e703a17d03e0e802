import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import type { ScheduleEvent } from '../../../../../server/workorders/records';
import { AlertService } from '../../../core/alert/alert.service';
import { formatDate } from '../../../core/dates';
import type { MergedCall, Read, SharedRecord } from '../../../offline/merge/shared-record';
import { Clash, saysSame } from '../../../offline/merge/three-way';
import type { Payload } from '../../../offline/offline-request';
import type { Call } from '../../../offline/temporary-ids';
import { ConfigService } from '../../../signin/config.service';
import { toArray, toMinute } from '../../../signin/models/raw';
import {
  bookedSince,
  EventRow,
  inTheWay,
  isSameBooking,
  SeenBookings,
  seenEvent,
} from '../event-changes';
import type { Booking } from '../schedule-payload';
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
});

/** Base class for merging changes of events: reads a day's events from the server, and describes them in messages. */
abstract class DayOfEvents {
  private readonly config = inject(ConfigService);
  protected readonly translate = inject(TranslateService);
  private readonly numbers = new Map<number, string>();
  private readonly crews = new Map<number, string>();

  protected async eventsOn(date: string, read: Read) {
    const { teams } = await readDay(date, read);
    for (const team of teams) this.crews.set(Number(team.team_id), crewName(team));
    const events = teams.flatMap((team) => toArray(team.events));
    for (const { id, workorder } of events)
      this.numbers.set(Number(id), workorder?.workorder_no ?? '');
    return events.map((event) => rowOf(event, date));
  }

  protected day(date: unknown): string {
    return formatDate(this.config, String(date), 'dayMonth');
  }

  protected jobName(id: unknown): string {
    return `${this.translate.instant('x.job')} ${this.numbers.get(Number(id)) ?? ''}`.trim();
  }

  protected crewName(id: unknown): string {
    return this.crews.get(Number(id)) ?? '';
  }

  protected times({
    start_date,
    end_date,
  }: Partial<Pick<EventRow, 'start_date' | 'end_date'>>): string {
    const clocks = [start_date, end_date].map((time) => clockOf(time));
    return clocks.map((clock) => formatDate(this.config, clock, 'time')).join(' - ');
  }
}

/** Merges changes of a crew's events. A call contains only the changed events, each with only its changed fields. */
@Service()
export class SharedEvents extends DayOfEvents implements SharedRecord {
  private readonly alert = inject(AlertService);

  /** The call counts as a whole record, because `read` leaves out the fields that it doesn't contain. */
  readonly kind = 'whole';
  readonly shape = {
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

  async read({ body }: Call, read: Read): Promise<Payload> {
    const rows = rowsIn(body);
    const events: EventRow[] = [];
    for (const date of new Set(rows.map((row) => row.date)))
      events.push(...(await this.eventsOn(date, read)));
    const gone: EventRow[] = [];
    const list = rows.map((row) => {
      const event = events.find(({ id }) => saysSame(id, row.id));
      // the server ignores an event that was deleted from the day, and so does the merge
      if (!event) {
        gone.push(row);
        return row;
      }
      return Object.fromEntries(Object.entries(event).filter(([name]) => name in row));
    });
    if (gone.length) this.tellGone(gone);
    return { list };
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

  describe({ members, mine = {}, theirs = {} }: Clash) {
    const isOtherCrew = members.includes('team_id');
    const textOf = (row: Partial<EventRow>) =>
      this.times(row) + (isOtherCrew ? `, ${this.crewName(row.team_id)}` : '');
    const name = `${this.jobName(mine.id)}, ${this.day(mine.date)}`;
    return { name, mine: textOf(mine), theirs: textOf(theirs) };
  }
}

/** Deletes an event only if it is still as the user has seen it. What they saw also contains the day. */
@Service()
export class SharedEventDeletions extends DayOfEvents implements SharedRecord {
  readonly kind = 'decision';
  readonly shape = { fixed: ['date'] };

  async read({ body }: Call, read: Read, [seen]: Payload[]): Promise<Payload | undefined> {
    const events = await this.eventsOn(String(seen.date), read);
    const event = events.find(({ id }) => saysSame(id, body.id));
    return event && seenEvent(event);
  }

  describe({ mine, theirs }: Clash, { body }: Call) {
    const textOf = (version: Payload = {}) => {
      const event = version.event as EventRow;
      const services = `${this.translate.instant('c.services')}: ${event.services!.length}`;
      return [this.times(event), this.crewName(event.team_id), services].join(', ');
    };
    const name = `${this.jobName(body.id)}, ${this.day(mine?.date)}`;
    return { name, mine: textOf(mine), theirs: textOf(theirs) };
  }
}

/** Books an event only if nobody has booked its time or its lines since the user looked. */
@Service()
export class SharedBookings extends DayOfEvents implements SharedRecord {
  readonly kind = 'decision';
  readonly shape = { fixed: ['own'] };
  private events: ReturnType<typeof rowOf>[] = [];

  async read({ body, isTried }: MergedCall, read: Read, [seen]: Payload[]): Promise<Payload> {
    const { date, team_id, start_date, end_date, services } = body as Booking;
    const event = {
      teamId: Number(team_id),
      startDate: start_date,
      endDate: end_date,
      servicesId: services.map((line) => Number(line.estimate_service_id)),
    };
    const known = seen as unknown as SeenBookings;
    // an event with the same lines at the same time is this booking itself, whose answer was lost
    const itself = { team_id, start_date, end_date, services: event.servicesId };
    const own = [...(isTried ? [itself] : []), ...(known.own ?? [])];
    const isOwn = (row: ReturnType<typeof rowOf>) => own.some((one) => isSameBooking(one, row));
    const events = (await this.eventsOn(date, read)).filter((row) => !isOwn(row));
    this.events = events;
    return { ...known, ...bookedSince(known, inTheWay(event, events)) };
  }

  describe({ members: [name], mine = {}, theirs = {} }: Clash, { body }: Call) {
    const [known, ids] = [mine, theirs].map((one) => toArray(one[name] as number[]).map(Number));
    const found = this.events.filter(({ id }) => ids.includes(+id) && !known.includes(+id));
    const what =
      name === 'slot' ? this.times(body as Booking) : this.translate.instant('c.services');
    return {
      name: `${this.day(body.date)}, ${what}`,
      mine: '',
      theirs: found
        .map((it) => [this.jobName(it.id), this.times(it), this.crewName(it.team_id)].join(', '))
        .join('; '),
    };
  }
}
