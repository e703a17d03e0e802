/** The field worker's dashboard: the crew on a day, its equipment, and its jobs. */
import { clients } from '../clients/tables.ts';
import { forFieldWorkers } from '../core/access.ts';
import type { CallRequest, Domain } from '../core/domain.ts';
import { sentDay } from '../core/fields.ts';
import type { Day } from '../core/records.ts';
import { lineRows } from '../estimates/lines.rows.ts';
import { fullAddress } from '../maps/places.ts';
import { personRow } from '../signin/users.ts';
import { equipment } from '../workorders/equipment.ts';
import { teamsBetween } from '../workorders/schedule.changes.ts';
import { eventsOf, membersOf, workRows } from '../workorders/schedule.rows.ts';
import type { StoredTeam } from '../workorders/tables.ts';
import { expensesRow } from './expenses.ts';
import { isInCrew, isJob, jobTags, needsOf, projectOfJob } from './jobs.rows.ts';
import { paydayOf } from './paydays.ts';
import { hoursOf } from './payroll.ts';
import type { FwDashboard, FwMember } from './records.ts';

/**
 * Members come in the order of membersOf, and weight is the position in that full list. A user
 * without a person row is dropped without closing the gap: if the second of three has none, the
 * remaining weights are 0 and 2.
 */
function memberRows(request: CallRequest, team: StoredTeam, date: Day): FwMember[] {
  const { store } = request;
  return membersOf(team).flatMap((user, weight) => {
    const person = personRow(request, user);
    if (!person) return [];
    const { id, firstname, lastname, full_name, initials, picture } = person;
    return {
      id,
      name: full_name,
      firstname,
      lastname,
      initials,
      picture,
      ...hoursOf(store, user, date),
      pivot: { employee_team_id: team.id, user_id: user, weight },
      expenses: expensesRow(store, team.id, user, date),
    };
  });
}

/**
 * The reply is an empty list, not an object without fields, when the user is in no crew on that
 * day. The crew is found first, as its jobs, members and equipment all hang on it.
 */
function dashboard(request: CallRequest): FwDashboard | [] {
  const { store, user, params } = request;
  const date = sentDay(params.date);
  // If several crews of the day include the user, the first one found is shown.
  const team = teamsBetween(store, date).find((one) => isInCrew(one, user.id));
  if (!team) return [];

  // Each job carries its lead, client and work rows along, so the steps below read them without a
  // second lookup.
  const jobs = eventsOf(store, team.id, date)
    .filter(isJob)
    .map((job) => {
      const { estimate, lead } = projectOfJob(store, job);
      const client = store.need(clients, lead.client);
      return { job, lead, client, work: workRows(job, lineRows(request, estimate)) };
    });
  // Here needsOf sees the work of one job; the reply calls it again with the work of all jobs
  // joined, for the needs of the whole day.
  const events = jobs.map(({ job, lead, work }) => ({
    id: job.id,
    start_formatted: job.start,
    end_formatted: job.end,
    address: fullAddress(lead.place),
    event_state: job.state,
    tags: jobTags(store, lead),
    ...needsOf(store, work),
  }));
  // The client is that of the first job, or 0 on a day without jobs. A tag name shared by several
  // jobs appears once: A, B and B, C give A, B, C.
  return {
    id: team.id,
    client_id: jobs[0]?.client.id ?? 0,
    teamId: team.id,
    events,
    tags: [...new Set(events.flatMap(({ tags }) => tags.map(({ name }) => name)))],
    ...needsOf(
      store,
      jobs.flatMap(({ work }) => work),
    ),
    payday: paydayOf(date),
    team: { team_note: team.note, team_leader_user_id: team.leader },
    members: memberRows(request, team, date),
    equipment: team.items.flatMap((item) =>
      item.type === 'equipment'
        ? {
            eq_id: item.id,
            name: store.need(equipment, item.id).name,
            pivot: { equipment_driver_id: item.driver },
          }
        : [],
    ),
    tools: team.tools.map((id) => ({ eq_id: id, name: store.need(equipment, id).name })),
  };
}

export const dashboardDomain: Domain = {
  calls: { 'GET /jobs/dashboard/:date': forFieldWorkers(dashboard) },
};
