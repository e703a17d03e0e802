/*
 * Replays the user's waiting changes on a day from the server, so that the schedule shows them and
 * further edits start from them. `teamsOf` takes the entries in order and feeds the teams that
 * result from one into the next. Changes to hours, notes, crews and moved events are put into the
 * form of their request, merged three ways with the server's state and turned back into models.
 * Bookings, deletions and locks are applied directly.
 */
import { inject, Service } from '@angular/core';
import { areIdsEqual } from '../../core/records';
import type { SharedRecord } from '../../offline/merge/shared-record';
import { mergeThree } from '../../offline/merge/three-way';
import type { Payload } from '../../offline/queue/offline-request';
import { SyncEndpoints } from '../../offline/queue/sync-endpoints';
import { type Entry, isRefused, type Waiting } from '../../offline/queue/waiting-work';
import type { EquipmentModel } from '../../company/models/equipment.model';
import type { MemberModel } from '../../company/models/member.model';
import {
  _getBlocksCount,
  type TeamItem,
  type TeamModel,
} from '../../company/models/schedule.model';
import { WorkorderService } from '../workorder.service';
import { eventPayload, type EventRow, withBooked, withEvents } from './event-changes';
import { withChange } from './own-changes.service';
import {
  bookedEvent,
  type Booking,
  type EditedTeam,
  lockOf,
  teamPayload,
} from './schedule-payload';
import { idOf, type MergedCrew } from './sharing/crew-items';
import { SharedCrewHours, SharedTeamNotes, SharedCrews } from './sharing/shared-crews.service';
import { SharedEvents } from './sharing/shared-events.service';

/**
 * The teams are what changes apply to. The other lists supply names, since a queued change carries
 * only ids.
 */
export interface ScheduleDay {
  date: string;
  teams: TeamModel[];
  /** The company's field workers on that day, including those who are in a team. */
  members: MemberModel[];
  equipments: EquipmentModel[];
  freeTools: EquipmentModel[];
}

/** A crew's save in the form in which it is merged. */
type MergedTeam = Omit<ReturnType<typeof teamPayload>, 'team_leader_user_id'> & MergedCrew;

/** Adds the user's queued changes to a day of the crew schedule. */
@Service()
export class WaitingChangesService {
  private readonly crews = inject(SharedCrews);
  private readonly events = inject(SharedEvents);
  private readonly hours = inject(SharedCrewHours);
  private readonly notes = inject(SharedTeamNotes);
  private readonly workorders = inject(WorkorderService);

  /**
   * Returns the teams of a day from the server with the user's queued changes, so that the next change builds on them.
   * `entries` are what waits, and what was sent since the day was requested.
   */
  async teamsOf(day: ScheduleDay, { entries }: Waiting): Promise<TeamModel[]> {
    // One entry after the other, because a later change may build on an earlier one. Refused
    // entries are left out, so the server's state shows in their place.
    let { teams } = day;
    for (const entry of entries)
      if (!isRefused(entry.note)) teams = await this.withEntry({ ...day, teams }, entry);
    return teams;
  }

  private async withEntry(day: ScheduleDay, entry: Entry): Promise<TeamModel[]> {
    const { path, body } = entry;
    const { date, teams } = day;
    // Applies a change to the team named in the entry's body and gives undefined for the others.
    const withTeam = (change: (team: TeamModel) => EditedTeam) =>
      withChange(teams, (team) => (areIdsEqual(team._id, body.team_id) ? change(team) : undefined));
    switch (path) {
      case SyncEndpoints.schedule.book: {
        const booking = body as Booking;
        // A booking for another day has no place in these teams.
        if (booking.date !== date) return teams;
        const event = bookedEvent(booking, await this.workorders.fromCache(booking.wo_id));
        return withChange(teams, (team) => withBooked(team, event));
      }
      case '/schedule/event/update':
        return this.withMoved(day, entry);
      case '/schedule/event/delete':
        // Looks through all teams, as this case goes by the event's id alone.
        return teams.map((team) => ({
          ...team,
          events: team.events.filter(({ _id }) => !areIdsEqual(_id, body.id)),
        }));
      case '/schedule/change_team_man_hours':
        return withTeam(({ manHours }) => {
          const merged = mergedWith({ team_man_hours: manHours }, entry, this.hours);
          return { manHours: Number(merged.team_man_hours) };
        });
      case '/schedule/close_team':
        // A `team_closed` of 1 locks the crew; other values open it.
        return withTeam(() => lockOf(Number(body.team_closed) === 1));
      case '/schedule/save_team_note':
        return withTeam(({ note, hiddenNote }) => {
          // The merge works on the request's field names, so the notes are renamed before it and
          // back after it.
          const saved = { team_note: note, hidden_team_note: hiddenNote };
          const merged = mergedWith(saved, entry, this.notes);
          return {
            note: merged.team_note as string,
            hiddenNote: merged.hidden_team_note as string,
          };
        });
      case '/schedule/team/update':
        return withTeam((team) => {
          // The team is first turned into the payload that a save would have, so that both sides
          // of the merge have the same form.
          const merged = mergedWith(teamPayload(team, date), entry, this.crews);
          return editedTeam(merged as unknown as MergedTeam, team, day);
        });
      default:
        // Removes the team whose deletion waits: `/schedule/team/delete/7` drops team 7. Other
        // paths match no team and leave the list as it is.
        return teams.filter(({ _id }) => path !== `/schedule/team/delete/${_id}`);
    }
  }

  /**
   * Merges each moved event on its own and then hands all of them to every team, because an event
   * may have gone from one team to another.
   */
  private withMoved({ date, teams }: ScheduleDay, entry: Entry): TeamModel[] {
    // The events of all teams as they were before the move.
    const events = teams.flatMap((team) => team.events);
    const rows = entry.body.list as EventRow[];
    const moved = events.flatMap((event) => {
      const row = rows.find(({ id }) => areIdsEqual(id, event._id));
      // Events that the change doesn't mention are left out of `moved`.
      if (!row) return [];
      // Takes only the fields that the queued row has. For a row with just an id and times, the
      // event's services stay out of the merge.
      const saved = Object.entries(eventPayload(event, date)).filter(([name]) => name in row);
      // Narrows the entry to this row but keeps its note, from which the merge takes what the user
      // had seen.
      const own = { ...entry, body: { list: [row] } };
      const merged = mergedWith({ list: [Object.fromEntries(saved)] }, own, this.events);
      const [{ team_id, start_date, end_date, services }] = merged.list as EventRow[];
      return {
        ...event,
        teamId: team_id,
        startDate: start_date,
        endDate: end_date,
        blocks: _getBlocksCount(start_date, end_date),
        ...(services && { servicesId: services }),
      };
    });
    return withChange(teams, (team) => withEvents(team, moved, events));
  }
}

/** Merges a queued change with what the server has, as the replay will do. A conflict keeps the user's value. */
function mergedWith(saved: Payload, { body, note }: Entry, { open, shape }: SharedRecord): Payload {
  // A record without `open` is merged in the form in which it comes.
  const opened = (version: Payload) => open?.(version) ?? version;
  // `seen` can hold several versions or be missing, in which case the merge starts from an empty
  // list.
  return mergeThree((note.seen ?? []).map(opened), opened(body), opened(saved), shape).merged;
}

/** A team after a queued change from its editor. The change has only ids, so the names come from the day. */
function editedTeam(merged: MergedTeam, team: TeamModel, day: ScheduleDay): EditedTeam {
  const { members, equipments, freeTools, teams } = day;
  // A tool in use may be missing from the free ones, so the tools of all teams are searched too.
  const tools = [...freeTools, ...teams.flatMap((one) => one.tools)];
  // An id that the day doesn't know gets an empty name, so the item itself isn't lost.
  const named = (all: { _id?: number | null; name?: string | null }[], id: number) => ({
    _id: id,
    name: all.find(({ _id }) => _id === id)?.name ?? '',
  });
  // Unless the leader has changed, the team's own record is kept below. A new one is looked up
  // among the day's members and is undefined if not found there, as for id 0.
  const leaderId = Number(merged.team_leader_user_id);
  return {
    crewId: merged.team_crew_id,
    color: merged.team_color,
    leaderId,
    leader: leaderId === team.leaderId ? team.leader : members.find(({ _id }) => _id === leaderId),
    note: merged.team_note,
    hiddenNote: merged.team_hidden_note,
    items: merged.items.map((it): TeamItem => {
      // The merged form has the type in the text of `item`; what doesn't start with `user` counts
      // as equipment and is named from that list.
      const isMember = it.item.startsWith('user');
      return {
        ...named(isMember ? members : equipments, idOf(it)),
        type: isMember ? 'user' : 'equipment',
        driverId: it.driver,
      };
    }),
    tools: merged.tools.map((it) => named(tools, idOf(it))),
  };
}
