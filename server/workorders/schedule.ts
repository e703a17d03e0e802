/** Calls for the crew schedule: who works together on a day, with which machines, and on what. */
import { longDay } from '../core/clock.ts';
import {
  type Body,
  type CallRequest,
  type Domain,
  existing,
  reading,
  Refusal,
  Reply,
  text,
} from '../core/domain.ts';
import {
  dayOf,
  idOf,
  idsOf,
  ifSent,
  isOn,
  listOf,
  numberOf,
  objectOf,
  sentDay,
  sentTime,
} from '../core/fields.ts';
import { removeEvent } from '../leads/removal.ts';
import { realId } from '../offline/temporary-ids.ts';
import { crewTypes } from '../company/catalogue.ts';
import { users } from '../signin/users.ts';
import { equipment, equipmentRow } from './equipment.ts';
import {
  addEvent,
  checkTimes,
  checkUnlocked,
  conflictOf,
  linesOf,
  saveTeam,
  takenBy,
  teamsBetween,
} from './schedule.changes.ts';
import { eventsOf, memberRow, teamFigures, teamRow } from './schedule.rows.ts';
import {
  events,
  eventState,
  type StoredEvent,
  type StoredTeam,
  type TeamItem,
  teams,
  workorders,
} from './tables.ts';
import { noteOnWorkorder } from './workorders.changes.ts';

/**
 * Refuses an unknown crew but ignores the lock. That suits reading, copying, and the lock call
 * itself.
 */
const namedTeam = ({ store }: CallRequest, id: unknown): StoredTeam =>
  existing(store.get(teams, idOf(id)), 'crew');

/**
 * The way in for calls that change a crew or book work for it; a locked one is refused before
 * anything is stored.
 */
function unlockedTeam(request: CallRequest, id: unknown): StoredTeam {
  const team = namedTeam(request, id);
  checkUnlocked(team);
  return team;
}

/** Active field workers and usable machines that aren't in any of these teams. */
function free(request: CallRequest, busy: StoredTeam[]) {
  const { store } = request;
  // People and machines of all `busy` teams, gathered once and used for the three lists below.
  const taken = takenBy(busy);
  // Tools and other machines share one table and differ by the `tool` flag. Those in repair are
  // left out of both lists.
  const idle = (tool: boolean) =>
    store
      .list(equipment, { tool, inRepair: false })
      .filter(({ id }) => !taken.equipment.has(id))
      .map(equipmentRow);
  return {
    free_members: store
      .list(users, { inactive: false, fieldworker: true })
      .filter(({ id }) => !taken.users.has(id))
      .map((user) => memberRow(request, user)),
    free_items: idle(false),
    free_tools: idle(true),
  };
}

/** Reads a team's members and machines in their common order: by their weights, or else as they were sent. */
function sentItems({ body }: CallRequest, before: TeamItem[]): TeamItem[] {
  // Indexes the details by id. If an id occurs twice, the later entry wins.
  const details = (list: unknown, name: string) =>
    new Map(listOf(list).map((entry) => [idOf(objectOf(entry)[name]), objectOf(entry)]));
  const people = details(body.team_members_assoc, 'user_id');
  const machines = details(body.team_items_assoc, 'equipment_id');
  // An id without a weight gets Infinity and so goes behind all that have one.
  const weightIn = (entries: Map<number, Body>, id: number) => {
    const weight = entries.get(id)?.weight;
    return weight === undefined ? Infinity : numberOf(weight);
  };
  // If one kind wasn't sent, its items keep their old position as weight. With user 4, machine 503
  // and user 5 stored, sending just the members with weights 0 and 2 leaves 503 at 1, still
  // between them.
  const stays = (type: TeamItem['type']) =>
    before.flatMap((item, weight) => (item.type === type ? { item, weight } : []));
  // The Set drops repeated ids, so nobody is in a crew twice.
  const members =
    ifSent(body.team_members, (ids) =>
      [...new Set(idsOf(ids))].map((id) => ({
        item: { type: 'user', id } as const,
        weight: weightIn(people, id),
      })),
    ) ?? stays('user');
  // The driver comes from this request's details and not from `before`, so whoever sends the
  // machines has to send their drivers too.
  const items =
    ifSent(body.team_items, (ids) =>
      [...new Set(idsOf(ids))].map((id) => ({
        item: {
          type: 'equipment',
          id,
          driver: idOf(machines.get(id)?.equipment_driver_id),
        } as const,
        weight: weightIn(machines, id),
      })),
    ) ?? stays('equipment');
  // Compares instead of subtracting, because Infinity - Infinity is NaN. Equal weights keep their
  // order, as the sort is stable: members before machines, each as they were sent.
  return [...members, ...items]
    .sort((one, other) => (one.weight < other.weight ? -1 : Number(one.weight > other.weight)))
    .map(({ item }) => item);
}

/** Reads a team from a request. Fields that weren't sent are taken from `before`. */
function sentTeam(request: CallRequest, before?: StoredTeam): Omit<StoredTeam, 'id'> {
  const { store, body } = request;
  // `??` lets a sent 0 or empty text replace the stored value, so a leader or a note can be
  // cleared. Hours and lock are never read from the body; they have their own calls.
  const team = {
    crew: ifSent(body.team_crew_id, idOf) ?? before?.crew ?? 0,
    leader: ifSent(body.team_leader_user_id, idOf) ?? before?.leader ?? 0,
    color: ifSent(body.team_color, text) ?? before?.color ?? '',
    firstDay: before?.firstDay ?? '',
    lastDay: before?.lastDay ?? '',
    items: sentItems(request, before?.items ?? []),
    tools: ifSent(body.team_tools, idsOf) ?? before?.tools ?? [],
    note: ifSent(body.team_note, text) ?? before?.note ?? '',
    hiddenNote: ifSent(body.team_hidden_note, text) ?? before?.hiddenNote ?? '',
    manHours: before?.manHours ?? 0,
    locked: before?.locked ?? false,
  };
  // A sent start wins over the stored day, and `team_date` is the last resort. It is read just
  // when the other two are empty, so an update without any dates passes, while a new team without
  // a valid day is refused.
  team.firstDay = dayOf(body.team_date_start) || team.firstDay || sentDay(body.team_date);
  // Needs the first day from the line above: a new team without an end lasts one day. An update
  // that sends just a start keeps the stored end.
  team.lastDay = dayOf(body.team_date_end) || team.lastDay || team.firstDay;

  // These checks answer 400 and not 404, because a wrong reference in the body is at fault and not
  // the thing that was called for.
  existing(store.get(crewTypes, team.crew), 'type of crew', 400);
  if (team.leader) existing(store.get(users, team.leader), 'user', 400);
  // Members and machines live in different tables, so the type decides where to look, and it also
  // names what is missing.
  for (const { type, id } of team.items) {
    existing(store.get<{ id: number }>(type === 'user' ? users : equipment, id), type, 400);
  }
  for (const tool of team.tools) existing(store.get(equipment, tool), 'tool', 400);
  return team;
}

/**
 * Characters 0 to 9 of the start are the day, and 11 to 15 the hour and minutes; seconds are
 * dropped.
 */
const shownTime = ({ start }: StoredEvent) =>
  `${longDay(start.slice(0, 10))}, ${start.slice(11, 16)}`;

function createEvent(request: CallRequest): { id: number } {
  const { store, body } = request;
  const team = unlockedTeam(request, body.team_id);
  const sent = listOf(body.services).map(objectOf);
  // A request may name the work order at the top or just in its first line.
  const wanted = realId(request, 'workorder', body.wo_id ?? sent[0]?.workorder_id);
  const workorder = existing(store.get(workorders, wanted), 'work order');
  // Both sides go through `realId`, so a temporary id and the real one of the same work order
  // count as equal. Lines that name no work order are accepted.
  if (sent.some(({ workorder_id: id }) => id && realId(request, 'workorder', id) !== wanted)) {
    throw new Refusal(400, 'This line belongs to another work order');
  }
  const event = addEvent(store, {
    team,
    workorder,
    start: sentTime(body.start_date),
    end: sentTime(body.end_date),
    lines: sent.map(({ estimate_service_id }) => idOf(estimate_service_id)),
    note: text(body.details),
  });
  // Comes after the booking, so a refused event leaves no note on the project.
  noteOnWorkorder(request, workorder, `is planned for ${shownTime(event)}`);
  return { id: event.id };
}

/** Changes an event. Overlaps are allowed, so that several changes can be made in any order. */
function updateEvent(request: CallRequest, sent: Body): void {
  const { store } = request;
  const event = store.get(events, idOf(sent.id));
  // An event that is gone is skipped without an error, so the other changes in the list still go
  // through.
  if (!event) return;
  // Both crews must be unlocked: this line guards the one that would lose the work, the next one
  // the crew that would get it.
  checkUnlocked(store.need(teams, event.team));
  const team = unlockedTeam(request, sent.team_id ?? event.team);
  const times = {
    start: ifSent(sent.start_date, sentTime) ?? event.start,
    end: ifSent(sent.end_date, sentTime) ?? event.end,
  };
  // Checked even if no times were sent, because the new team may work on other days than the old
  // one.
  checkTimes(team, times);

  // an event whose work order was deleted stays without lines, even if a device sends old ones
  const asked = realId(request, 'workorder', sent.wo_id) || event.workorder;
  // Null for an event whose work order was deleted, which also skips the lines and the note below.
  const workorder = event.workorder && existing(store.get(workorders, asked!), 'work order');
  const booked = ifSent(sent.services, idsOf) ?? event.lines;
  // the new crew hasn't set out yet, and its ride isn't that of the crew that was on its way
  const isTakenOver = team.id !== event.team && event.state === eventState.onTheWay;
  // A job in state 1 that goes to another team gets state 0 and loses its report. One in state 2
  // keeps both, whichever team it goes to.
  const changed = store.change(events, event.id, {
    ...times,
    team: team.id,
    ...(isTakenOver && { state: eventState.scheduled, report: null }),
    ...(workorder && { workorder: workorder.id, lines: linesOf(store, workorder, booked) }),
  });
  // A change of just the end or the lines isn't noted.
  if (workorder && (changed.start !== event.start || changed.team !== event.team)) {
    noteOnWorkorder(request, workorder, `is now planned for ${shownTime(changed)}`);
  }
}

/** Copies a team to several days. If one of these has a conflict, nothing is copied, and the conflicts are returned. */
function copyTeam(request: CallRequest): string[] {
  const { store, body } = request;
  // The id is left out so that `saveTeam` adds a new team; with an id, it would change the
  // original.
  const { id: _, ...team } = namedTeam(request, body.crew_id);
  // The days come as one text, separated by "|". Empty parts and repeated days are dropped, so
  // "A|A|B|" gives two copies.
  const days = [...new Set(text(body.date).split('|').filter(Boolean))].map(sentDay);
  if (!days.length) throw new Refusal(400, 'Choose a date');
  // Events point to their team by id and aren't part of it, so a copy starts without work.
  const copies = days.map((day) => ({
    ...team,
    firstDay: day,
    lastDay: day,
    manHours: 0,
    locked: false,
  }));
  // Every day is checked before the first copy is saved. The copies can't get in each other's way,
  // since each has a day of its own.
  const warnings = copies.map((copy) => conflictOf(store, copy)).filter(Boolean);
  if (!warnings.length) for (const copy of copies) saveTeam(store, copy);
  return warnings;
}

/**
 * Maps each method and path to its handler. Handlers that build a `Reply` decide on the whole body
 * themselves; the others return plain data or nothing.
 */
export const scheduleDomain: Domain = {
  calls: {
    'GET /schedule/teams/get/:day': (request) => {
      const day = sentDay(request.params.day);
      // The shown teams and the free lists come from the same `busy` teams, so the two can't
      // contradict each other.
      const busy = teamsBetween(request.store, day);
      return new Reply({
        status: true,
        teams: busy.map((team) => teamRow(request, team, day)),
        ...free(request, busy),
      });
    },

    'POST /schedule/statistics': reading(({ store, body }) => {
      const day = sentDay(body.date);
      const figures = teamsBetween(store, day).map((team) => [
        team.id,
        { ...teamFigures(store, team, day), team_closed: Number(team.locked) },
      ]);
      // An object with the team ids as keys, not a list.
      return { teams: Object.fromEntries(figures) };
    }),

    'GET /schedule/free_members_for_team/:team': (request) => {
      const { firstDay, lastDay } = namedTeam(request, request.params.team);
      // Looks at all days of the team, so someone who is busy on one of them isn't offered. The
      // team itself is among the busy ones, which leaves out its own members too.
      const busy = teamsBetween(request.store, firstDay, lastDay);
      const { free_members, free_items } = free(request, busy);
      return new Reply({ status: true, free_members, free_items });
    },

    'POST /schedule/event/create': createEvent,

    'POST /schedule/event/update': (request) => {
      // Applied in the order sent; a later entry for the same event builds on the earlier one.
      for (const sent of listOf(request.body)) updateEvent(request, objectOf(sent));
    },

    'POST /schedule/event/delete': (request) => {
      const { store, body } = request;
      const event = store.get(events, idOf(body.id));
      if (!event) return;
      checkUnlocked(store.need(teams, event.team));
      // Relies on the order of the states: 0 and 1 can be deleted, 2 and 3 are refused.
      if (event.state >= eventState.inProgress) {
        throw new Refusal(409, 'The crew has begun this work already');
      }
      removeEvent(store, event.id);
      // Without a work order, 0 is looked up. Work order ids start at 60001, so nothing is found
      // and no note is written.
      const workorder = store.get(workorders, event.workorder ?? 0);
      if (workorder) noteOnWorkorder(request, workorder, `is off the plan of ${shownTime(event)}`);
    },

    'POST /schedule/team/create': (request) => void saveTeam(request.store, sentTeam(request)),

    'POST /schedule/team/update': (request) => {
      const team = unlockedTeam(request, request.body.team_id);
      // The stored team fills in what wasn't sent, and its id makes this a change instead of a new
      // team.
      saveTeam(request.store, { id: team.id, ...sentTeam(request, team) });
    },

    'POST /schedule/copy_team': (request) =>
      new Reply({ status: true, warnings: copyTeam(request) }),

    'POST /schedule/team/delete/:team': ({ store, params }) => {
      const team = store.get(teams, idOf(params.team));
      // Deleting a team that is gone already succeeds quietly.
      if (!team) return;
      checkUnlocked(team);
      // Events left behind would point to a missing team, and `updateEvent` needs that team to
      // check its lock.
      if (eventsOf(store, team.id).length) {
        throw new Refusal(409, 'This crew still has work. Move or delete it first.');
      }
      store.remove(teams, team.id);
    },

    'POST /schedule/change_team_man_hours': (request) => {
      const { store, body } = request;
      const { id } = unlockedTeam(request, body.team_id);
      // Negative hours become 0; fractions such as 12.5 are kept.
      store.change(teams, id, { manHours: Math.max(0, numberOf(body.team_man_hours)) });
    },

    'POST /schedule/close_team': (request) => {
      const { store, user, body } = request;
      if (!user.permissions.ALCS) throw new Refusal(403, 'You are not allowed to lock a crew');
      // Must not use `unlockedTeam`, or a locked crew could never be opened again.
      const { id } = namedTeam(request, body.team_id);
      store.change(teams, id, { locked: isOn(body.team_closed) });
    },

    'POST /schedule/save_team_note': (request) => {
      const { store, body } = request;
      const { id } = unlockedTeam(request, body.team_id);
      // The hidden note is called `hidden_team_note` in this call, but `team_hidden_note` where a
      // whole team is sent.
      store.change(teams, id, {
        note: ifSent(body.team_note, text),
        hiddenNote: ifSent(body.hidden_team_note, text),
      });
    },
  },
};
