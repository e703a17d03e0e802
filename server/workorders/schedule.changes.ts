/** Changes of crews and their events, shared by all calls that make them. */
import { longDay } from '../core/clock.ts';
import { Refusal } from '../core/domain.ts';
import type { DateTime, Day } from '../core/records.ts';
import type { Store } from '../core/store.ts';
import { lines } from '../estimates/tables.ts';
import { users } from '../signin/users.ts';
import { equipment } from './equipment.ts';
import { dayOfEvent, eventsOf, membersOf } from './schedule.rows.ts';
import {
  events,
  eventState,
  type StoredEvent,
  type StoredTeam,
  type StoredWorkorder,
  teams,
} from './tables.ts';

/** The teams that work on at least one of these days. */
export const teamsBetween = (store: Store, firstDay: Day, lastDay = firstDay): StoredTeam[] =>
  store.list(teams).filter((team) => team.firstDay <= lastDay && firstDay <= team.lastDay);

export function checkUnlocked({ locked }: StoredTeam): void {
  if (locked) throw new Refusal(409, 'This crew is locked');
}

type Taking = Pick<StoredTeam, 'items' | 'tools'>;

const equipmentOf = ({ items, tools }: Taking) => [
  ...items.filter(({ type }) => type === 'equipment').map(({ id }) => id),
  ...tools,
];

/** Ids of the users and the equipment that belong to one of these teams. */
export const takenBy = (busy: Taking[]) => ({
  users: new Set(busy.flatMap(membersOf)),
  equipment: new Set(busy.flatMap(equipmentOf)),
});

type NewTeam = Omit<StoredTeam, 'id'>;

/** Says which person or machine is in another team on one of the team's days; "" if there is no conflict. */
export function conflictOf(store: Store, team: NewTeam & { id?: number }): string {
  for (const other of teamsBetween(store, team.firstDay, team.lastDay)) {
    if (other.id === team.id) continue;
    const taken = takenBy([other]);
    const user = membersOf(team).find((id) => taken.users.has(id));
    const machine = equipmentOf(team).find((id) => taken.equipment.has(id));
    if (!user && !machine) continue;
    const { firstname, lastname } = store.get(users, user ?? 0) ?? {};
    const name = user ? `${firstname} ${lastname}` : store.need(equipment, machine!).name;
    const day = [team.firstDay, other.firstDay].sort()[1]!;
    return `${name} is in another crew on ${longDay(day)}`;
  }
  return '';
}

/** Adds a team, or changes it when it has an id. */
export function saveTeam(store: Store, team: NewTeam & { id?: number }): StoredTeam {
  const { id, ...members } = team;
  if (team.lastDay < team.firstDay) throw new Refusal(400, 'The last day is before the first one');
  const conflict = conflictOf(store, team);
  if (conflict) throw new Refusal(409, conflict);
  if (!id) return store.add(teams, members);
  if (eventsOf(store, id).some((event) => !isOut(team, dayOfEvent(event)))) {
    throw new Refusal(409, 'This crew has work on a day that it would no longer be out');
  }
  return store.change(teams, id, members);
}

const isOut = ({ firstDay, lastDay }: Pick<StoredTeam, 'firstDay' | 'lastDay'>, day: Day) =>
  firstDay <= day && day <= lastDay;

export function checkTimes(team: StoredTeam, { start, end }: Pick<StoredEvent, 'start' | 'end'>) {
  if (!start || end <= start) throw new Refusal(400, 'The end must be after the start');
  if (!isOut(team, dayOfEvent({ start }))) throw new Refusal(400, 'This crew is not out that day');
}

/** Filters out the ids of lines that no longer exist. A line of another work order is refused. */
export function linesOf(store: Store, { estimate }: StoredWorkorder, asked: number[]): number[] {
  const found = [...new Set(asked)].flatMap((id) => store.get(lines, id) ?? []);
  if (found.some((line) => line.estimate !== estimate)) {
    throw new Refusal(400, 'This line belongs to another work order');
  }
  return found.map(({ id }) => id);
}

interface NewEvent {
  id?: number;
  team: StoredTeam;
  workorder: StoredWorkorder;
  start: DateTime;
  end: DateTime;
  lines: number[];
  note?: string;
}

export function addEvent(store: Store, event: NewEvent): StoredEvent {
  const { team, workorder, start, end, note = '' } = event;
  checkTimes(team, event);
  const booked = linesOf(store, workorder, event.lines);
  if (!booked.length) throw new Refusal(400, 'Choose the work that is to be done');
  let id = event.id ?? Date.now();
  while (store.get(events, id)) id++;
  return store.add(events, {
    id,
    team: team.id,
    workorder: workorder.id,
    start,
    end,
    lines: booked,
    note,
    state: eventState.scheduled,
    report: null,
  });
}
