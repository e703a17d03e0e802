/** The crews' jobs in the form in which replies contain them. A job is an event of the crew schedule. */
import { contactRow } from '../clients/clients.rows.ts';
import { clients } from '../clients/tables.ts';
import { instantOf } from '../core/clock.ts';
import type { Reader } from '../core/domain.ts';
import type { Day } from '../core/records.ts';
import type { Store } from '../core/store.ts';
import { invoices } from '../clients/invoices/tables.ts';
import { flatLines, lineRows } from '../estimates/lines.rows.ts';
import type { Line } from '../estimates/records.ts';
import { estimates } from '../estimates/tables.ts';
import { contactOf, workorderNo } from '../leads/project.ts';
import { leads, type StoredLead } from '../leads/tables.ts';
import { filesOf } from '../media/files.ts';
import { crewTypes, transport } from '../company/catalogue.ts';
import type { Tag } from '../company/records.ts';
import { tagRows } from '../company/tags.ts';
import { users } from '../signin/users.ts';
import { teamsBetween } from '../workorders/schedule.changes.ts';
import { dayOfEvent, eventsOf, membersOf, workRows } from '../workorders/schedule.rows.ts';
import {
  type StoredEvent,
  type StoredTeam,
  type StoredWorkorder,
  teams,
  workorders,
} from '../workorders/tables.ts';
import type { AgendaEntry, JobReport } from './records.ts';

/**
 * Stands in for the report of a job that has none. Its times are empty strings, so that a fallback
 * with || passes over them, and an empty work_done means that nobody has answered yet. The object
 * is shared, so copy it with a spread and never change it in place.
 */
export const emptyReport: JobReport = {
  ev_report_confirmed: 0,
  ev_start_travel: '',
  ev_start_work: '',
  ev_end_work: '',
  ev_description: '',
  work_done: '',
};

/** Whether a user is in this team. */
export const isInCrew = (team: StoredTeam, user: number): boolean =>
  team.leader === user || membersOf(team).includes(user);

/**
 * A schedule event with a work order. Get one through isJob, as projectOfJob relies on the id
 * being there.
 */
export type Job = StoredEvent & { workorder: number };

/** Whether an event is a job. After its work order was deleted, it no longer is. */
export const isJob = (event: StoredEvent): event is Job => !!event.workorder;

/** A user's jobs that start on these days, sorted by start. */
export const jobsBetween = (store: Store, user: number, from: Day, to: Day): Job[] =>
  teamsBetween(store, from, to)
    .filter((team) => isInCrew(team, user))
    .flatMap(({ id }) => eventsOf(store, id))
    .filter(isJob)
    .filter((job) => from <= dayOfEvent(job) && dayOfEvent(job) <= to)
    .sort((one, other) => one.start.localeCompare(other.start));

/** The add-ons and tools that the work needs, each once. */
export function needsOf(
  store: Store,
  work: Line[],
): Pick<AgendaEntry, 'addons' | 'suggested_tools'> {
  // Bundles are flattened first, so the add-ons and tools of their items count too.
  const all = flatLines(work);
  const addons = new Map<string, AgendaEntry['addons'][number]>();
  for (const { name, unit, qty } of all.flatMap((line) => line.addons)) {
    // Name and unit together make the key: 2 and 3 of the same add-on in one unit become a single
    // entry of 5, while another unit gets its own entry. The map keeps the order in which they
    // first appear.
    const key = `${name} ${unit}`;
    addons.set(key, { name, unit, qty: qty + (addons.get(key)?.qty ?? 0) });
  }
  // The tools are the keys of this object, so their ids arrive as strings and are turned into
  // numbers for the lookup below.
  const tools = all.flatMap((line) =>
    line.equipments.flatMap(({ equipment_tools_option }) => Object.keys(equipment_tools_option)),
  );
  return {
    addons: [...addons.values()],
    suggested_tools: [...new Set(tools)].flatMap((id) => {
      // An id that is no longer in the table gives an empty list, which flatMap drops.
      const tool = store.get(transport, Number(id));
      return tool ? { name: tool.vehicle_name } : [];
    }),
  };
}

/**
 * Lists only papers that can be opened, so its conditions have to agree with those of paperOf in
 * job-files.ts, and its addresses with the route there.
 */
function pdfsOf(web: string, { id, forms, isSummarized }: Job): AgendaEntry['pdfs'] {
  // The base address has to end with a slash, as the path follows it directly.
  const address = (kind: string) => `${web}app/jobs/pdf/${id}/${kind}`;
  // Spreading a false or missing value adds no key, so a job without forms and summary gets an
  // empty object.
  return {
    ...(forms?.safety && { safety: address('safety') }),
    ...(forms?.finish && { finish: address('finish') }),
    ...(isSummarized && { report: address('report') }),
  };
}

/** The tags of a project and of its client, each once: the crew has to know of both the power line and the dog. */
export const jobTags = (store: Store, lead: StoredLead): Tag[] =>
  tagRows(store, [...new Set([...lead.tags, ...store.need(clients, lead.client).tags])]);

/** The work order, estimate and lead of a job. */
export function projectOfJob(store: Store, { workorder: id }: Job) {
  const workorder: StoredWorkorder = store.need(workorders, id);
  const estimate = store.need(estimates, workorder.estimate);
  // A job knows only its work order. The estimate is found through that, and the lead through the
  // estimate.
  return { workorder, estimate, lead: store.need(leads, estimate.lead) };
}

/** A job for a reply. `index` is its position in the list. */
export function jobRow(reader: Reader, job: Job, index: number): AgendaEntry {
  const { store, web } = reader;
  const { id, start, end } = job;
  const { workorder, estimate, lead } = projectOfJob(store, job);
  const client = store.need(clients, lead.client);
  const team = store.need(teams, job.team);
  // A project without a contact gets a blank one with id 0, so the reply has the same fields in
  // either case.
  const contact = contactOf(store, lead) ?? {
    id: 0,
    client: client.id,
    title: '',
    name: '',
    email: '',
    phone: '',
    primary: false,
  };
  // An estimate may have no estimator. The lookup then finds nobody, and both names stay empty
  // strings.
  const { firstname = '', lastname = '' } = store.get(users, estimate.estimator ?? 0) ?? {};
  const { address, city, state, zip, lat, lng } = lead.place;
  // Worked out once, as the reply contains these rows and needsOf adds up their add-ons and tools.
  const work = workRows(job, lineRows(reader, estimate));
  // Gaps are filled so that the app gets the same fields for a new job as for a finished one: no
  // classification or invoice is null, no forms are an empty object, and no report is emptyReport.
  // With several invoices the last in the list counts. The work order number is made from the id
  // of the lead, not of the work order.
  return {
    id,
    index,
    event_state: job.state,
    formatted_event_start: start,
    formatted_event_end: end,
    event_start: instantOf(start) / 1000,
    event_end: instantOf(end) / 1000,
    ev_start_time: start.slice(11),
    latitude: lat,
    longitude: lng,
    lead_address: address,
    lead_city: city,
    lead_state: state,
    lead_zip: zip,
    client_id: client.id,
    client_name: client.name,
    client_type: client.type,
    client_contact: contactRow(contact),
    lead_id: lead.id,
    estimate_id: estimate.id,
    invoice_id: store.list(invoices, { estimate: estimate.id }).at(-1)?.id ?? null,
    event_wo_id: workorder.id,
    workorder_no: workorderNo(lead.id),
    estimate_creation_date: estimate.created,
    estimate_crew_notes: estimate.crewNotes,
    pw_certified_job_id: estimate.certifiedJob,
    firstname,
    lastname,
    team_leader_user_id: team.leader,
    members: membersOf(team).map((user) => ({
      user_id: user,
      pw_work_classification_id: job.classifications?.[user] ?? null,
    })),
    estimate_services: work,
    ...needsOf(store, work),
    tags: jobTags(store, lead),
    files: filesOf(store, { kind: 'job', id }).map(({ path }) => path),
    category_color: store.need(crewTypes, team.crew).crew_color,
    require_start_form: workorder.needsStartForm,
    require_finish_form: workorder.needsFinishForm,
    forms: job.forms ?? {},
    pdfs: pdfsOf(web, job),
    event_report: job.report ?? emptyReport,
  };
}
