/** The crews that a new company starts with, from two weeks ago until tomorrow, and their work. */
import { addDays, companyTime, instantOf, today } from '../core/clock.ts';
import { existing, flag } from '../core/domain.ts';
import type { Day } from '../core/records.ts';
import type { Store } from '../core/store.ts';
import { lines } from '../estimates/tables.ts';
import type { JobReport } from '../fieldwork/records.ts';
import { sana } from '../seeding.ts';
import { crewTypes } from '../company/catalogue.ts';
import { company } from '../company/company.ts';
import { workorderStatuses } from '../company/statuses.ts';
import { users } from '../signin/users.ts';
import { equipment, seedEquipment } from './equipment.ts';
import { addEvent, saveTeam } from './schedule.changes.ts';
import {
  events,
  eventState,
  type StoredEvent,
  type StoredTeam,
  type StoredWorkorder,
  workorders,
} from './tables.ts';

/**
 * Ids of seeded users. They have to match the ids that the seed of the users gives out.
 */
const [diego, nia, tomasz, lea] = [4, 5, 6, 7];

/** A crew's work on a day. Lines are given by their index in the estimate. */
type Job = [
  state: StoredEvent['state'],
  workorder: number,
  from: string,
  to: string,
  ...lines: number[],
];

/** The report of an event in this state. */
function reportOf({ start, end }: StoredEvent, state: StoredEvent['state']): JobReport | null {
  // Only a scheduled event has no report. The comparison below needs the numbers in eventState to
  // rise with progress: from inProgress on, the work has a start, and only a finished event has an
  // end.
  if (state === eventState.scheduled) return null;
  const hasBegun = state >= eventState.inProgress;
  const isOver = state === eventState.finished;
  // Travel starts 15 minutes before the event, so work at 07:30 gives 07:15. Only events from
  // before today are confirmed; the times are compared as text, which sorts them by date.
  return {
    ev_report_confirmed: flag(start < `${today()} 00:00:00`),
    ev_start_travel: companyTime(instantOf(start) - 15 * 60_000),
    ev_start_work: hasBegun ? start : '',
    ev_end_work: isOver ? end : '',
    ev_description: isOver ? 'All done, the site is raked.' : '',
    work_done: isOver ? 'yes' : '',
  };
}

/**
 * The order matters: equipment comes first because crews find their machines by name, and a crew
 * has to exist before events are booked for it. Users, crew types, statuses, work orders and
 * estimate lines have to be in the store already.
 */
export function seedSchedule(store: Store): void {
  seedEquipment(store);
  const date = today();
  const machine = (name: string) => existing(store.find(equipment, { name }), name).id;

  // Goes through saveTeam, so the seed obeys the rule that no person or machine is in two crews on
  // one day. `more` is spread last and replaces defaults; without a lastDay in it, the crew is out
  // for one day.
  const addTeam = (
    crew: string,
    people: number[],
    machines: string[],
    tools: string[],
    more: Partial<StoredTeam> & { firstDay: Day },
  ): StoredTeam => {
    const type = existing(store.find(crewTypes, { crew_name: crew }), crew);
    // The first person leads the crew; an empty list gives 0, which means no leader.
    const [leader = 0] = people;
    return saveTeam(store, {
      crew: type.id,
      leader,
      color: type.crew_color,
      lastDay: more.firstDay,
      items: [
        ...people.map((id) => ({ type: 'user', id }) as const),
        ...machines.map(
          (name, index) =>
            // the leader drives the truck; what follows is pulled by it
            ({ type: 'equipment', id: machine(name), driver: index ? 0 : leader }) as const,
        ),
      ],
      tools: tools.map(machine),
      note: '',
      hiddenNote: '',
      manHours: 0,
      locked: false,
      ...more,
    });
  };
  // firstDay comes after `more`, so `more` can't move the crew to another day.
  const climbers = (firstDay: Day, more: Partial<StoredTeam> = {}) =>
    addTeam(
      'CL1',
      [diego, nia],
      ['Bucket truck 1', 'Chipper 1'],
      ['Climbing kit 1', 'Rigging kit 1', 'Chain saw 20 in'],
      { ...more, firstDay },
    );
  const bucketCrew = (firstDay: Day, more: Partial<StoredTeam> = {}) =>
    addTeam('BM1', [tomasz, lea], ['Chip truck 1', 'Dump trailer 1'], ['Chain saw 36 in'], {
      ...more,
      firstDay,
    });

  // Counts across all calls of `book`, so that each event gets an id of its own: the first stands
  // for 09:00, the third for 09:02.
  let made = 0;
  // addEvent makes every event scheduled and without a report, so state and report are set in a
  // second step.
  const book = (team: StoredTeam, day: Day, jobs: Job[]) => {
    for (const [state, id, from, to, ...chosen] of jobs) {
      const workorder = store.need(workorders, id);
      const own = store.list(lines, { estimate: workorder.estimate, bundle: null });
      const event = addEvent(store, {
        // booked one after the other, three weeks ago
        id: instantOf(`${addDays(date, -21)} 09:00:00`) + made++ * 60_000,
        team,
        workorder,
        start: `${day} ${from}:00`,
        end: `${day} ${to}:00`,
        lines: chosen.map((line) => own[line % own.length]!.id),
      });
      store.change(events, event.id, {
        state,
        report: reportOf(event, state),
        isSummarized: state === eventState.finished,
      });
    }
  };

  const finished = store
    .list(workorders)
    .filter(({ status }) => workorderStatuses(store).is(status, 'finished'));
  // `place` chooses both the work order and the line. With four finished work orders, place 6
  // takes the one at index 2, and `book` fits 6 into the number of its lines.
  const done = (place: number, from: string, to: string): Job => [
    eventState.finished,
    finished[place % finished.length]!.id,
    from,
    to,
    place,
  ];
  // A date without a time is read as midnight UTC, so getUTCDay gives the right weekday in any
  // time zone of the server. 0 is Sunday and 6 is Saturday.
  const isWorkday = (day: Day) => ![0, 6].includes(new Date(day).getUTCDay());
  const yesterday = addDays(date, -1);
  // Runs from 14 days ago to yesterday. Two whole weeks always leave ten workdays, whatever day it
  // is today.
  const past = Array.from({ length: 14 }, (_, index) => addDays(date, index - 14)).filter(
    isWorkday,
  );
  const first = climbers(date, {
    note: 'The lane at the second stop is narrow: leave the chipper at the gate.',
    hiddenNote: 'Nia has to leave at 16:30.',
  });
  const second = bucketCrew(date);
  // Out for three days as one team. Its person, truck and tool must not be in the other crews, or
  // saveTeam would refuse one of them.
  const planters = addTeam('AC1', [sana], ['Pickup 1'], ['Ground mats'], {
    firstDay: yesterday,
    lastDay: addDays(date, 1),
    note: 'The nursery opens at 7: load the maples first.',
  });

  // Each day uses three places in a row, two for the climbers and one for the other crew: index 2
  // takes 6, 7 and 8.
  past.forEach((day, index) => {
    // The last workday but one is locked, so there is one crew that can't be changed.
    const isLocked = index === past.length - 2;
    const team = climbers(day, { locked: isLocked, manHours: 16 + (index % 3) });
    book(team, day, [
      done(index * 3, '07:30', '11:00'),
      done(index * 3 + 1, '12:00', index % 2 ? '15:30' : '16:15'),
    ]);
    // If yesterday was a workday, the crew that is already out then does this work. After a
    // weekend or on a Sunday, yesterday isn't in the list, and that crew has no past event.
    const other = day === yesterday ? planters : bucketCrew(day, { manHours: 17 });
    book(other, day, [done(index * 3 + 2, '08:00', '14:30')]);
  });

  const { scheduled, onTheWay, inProgress, finished: over } = eventState;
  // States are fixed and don't follow the clock: the day looks half done at whatever hour the seed
  // runs.
  book(first, date, [
    [over, 60012, '07:30', '09:15', 0, 1],
    [inProgress, 60022, '09:45', '12:00', 0],
    [scheduled, 60014, '13:00', '14:15', 0],
    [scheduled, 60023, '14:45', '16:30', 0, 1],
  ]);
  book(second, date, [
    [over, 60015, '07:00', '09:30', 0],
    [onTheWay, 60015, '10:00', '12:30', 1],
    [scheduled, 60022, '13:30', '16:00', 0],
  ]);
  book(planters, date, [
    [over, 60014, '08:00', '09:00', 1],
    [scheduled, 60012, '11:00', '13:30', 1],
  ]);
  // its work order was deleted after the crew had been there
  const lost = store.find(events, { team: planters.id, start: `${date} 08:00:00` })!;
  // The event was found by its exact start, so that time has to stay equal to the one booked
  // above. Without work order and lines, eventRow shows it with no client and no work.
  store.change(events, lost.id, { workorder: null, lines: [] });

  const tomorrow = addDays(date, 1);
  // The climbers need a new team for tomorrow, while the planters are still out and only get
  // another event.
  book(climbers(tomorrow), tomorrow, [
    [scheduled, 60022, '07:30', '10:00', 0],
    [scheduled, 60015, '10:30', '12:00', 1],
    [scheduled, 60023, '13:00', '15:00', 1],
  ]);
  book(planters, tomorrow, [[scheduled, 60014, '08:00', '10:30', 1]]);
}

/** Adds crews of two people with consecutive events, for trying out the app with a large company. */
export function addManyCrews(store: Store, day: Day, crews: number, eventsEach: number): void {
  // Serves as a pattern: the new users take over everything but id, name and email.
  const worker = store.need(users, lea);
  const isOpen = ({ status }: StoredWorkorder) => !workorderStatuses(store).is(status, 'finished');
  const open = store.list(workorders).filter(isOpen);
  const types = store.list(crewTypes);
  const { crew_schedule_start: opens, crew_schedule_end: closes } = company(store);
  // Length of an event in minutes, rounded down to whole quarters of an hour. Ten hours and three
  // events give floor(40 / 3) = 13 quarters, so 195 minutes. With more events than quarters it
  // would be 0, and checkTimes would refuse the first event.
  const length = Math.floor(((closes - opens) * 4) / eventsEach) * 15;
  // Turns minutes after opening into a time: with opening at 7, 195 becomes "10:15".
  const clock = (minutes: number) =>
    [opens + Math.floor(minutes / 60), minutes % 60]
      .map((part) => String(part).padStart(2, '0'))
      .join(':');
  for (let crew = 1; crew <= crews; crew++) {
    const people = ['Leader', 'Helper'].map((firstname) => {
      // The id is taken out so that the copy doesn't carry it into the new row.
      const { id: _, ...rest } = worker;
      const lastname = `Number ${crew}`;
      const email = `${firstname}.${crew}@example.com`.toLowerCase();
      return store.add(users, { ...rest, firstname, lastname, email }).id;
    });
    const type = types[crew % types.length]!;
    // Every crew has new people and no equipment, so any number of crews can be out on the same
    // day without a conflict.
    const team = saveTeam(store, {
      crew: type.id,
      leader: people[0]!,
      color: type.crew_color,
      firstDay: day,
      lastDay: day,
      items: people.map((id) => ({ type: 'user', id })),
      tools: [],
      note: '',
      hiddenNote: '',
      manHours: 20,
      locked: false,
    });
    for (let index = 0; index < eventsEach; index++) {
      // Goes on where the crew before stopped and starts over at the end of the list: with four
      // events each, crew 2 takes the places 8 to 11.
      const workorder = open[(crew * eventsEach + index) % open.length]!;
      const [line] = store.list(lines, { estimate: workorder.estimate, bundle: null });
      // No id is given, so addEvent starts from the current time and counts up past ids that this
      // loop has just used.
      addEvent(store, {
        team,
        workorder,
        start: `${day} ${clock(index * length)}:00`,
        end: `${day} ${clock((index + 1) * length)}:00`,
        lines: [line!.id],
      });
    }
  }
}
