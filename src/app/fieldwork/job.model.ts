import type { Line } from '../../../server/estimates/records';
import type { AgendaEntry, JobReport, JobState } from '../../../server/fieldwork/records';
import { type CallKey, keyOf } from '../offline/calls';
import { type ContactModel, getFormattedContact } from '../company/models/contact.model';
import { type Raw, toArray } from '../company/models/raw';
import type { JobLine } from './job-items/job-line';
import { addDays } from './tracker/tracker.model';

/*
 * The states of a job. Their order counts: a job never returns to an earlier state, so the highest number wins where two
 * versions of a job meet (`withKnown`, `afterForm`, `showProgress`, `takeBack` in `events.service.ts`; on the server `report`
 * in `server/fieldwork/jobs.ts`). If a new state isn't the last one, those behind it need new numbers, in stored jobs too.
 * A state that a job leaves for an earlier one, such as a pause, can't be one of these. It is a field beside `event_state`: on
 * the server in `StoredEvent`, `AgendaEntry` and `ScheduleEvent`, on the device in `JobWork`, `withKnown`, `pretify`, and
 * `change` in `events.service.ts`, or the next load of the day undoes it.
 *
 * A new state begins in `JobState`, and the compiler asks for its name, its look and its text in the history of the work
 * order. It doesn't ask for
 * - the call that leads to the state: `STATE_AFTER`, `job/open-job.service.ts` with the button in
 *   `job/job-profile.component.ts`, and `server/fieldwork/jobs.ts`;
 * - what the crew can do in it: search for the names of the states below, and on the server for `eventState`.
 */
const SCHEDULED = 0;
export const ON_MY_WAY = 1;
export const IN_PROGRESS = 2;
export const FINISHED = 3;

/** Whether the crew has set out and hasn't finished. */
export const isUnderWay = (state: number) => state === ON_MY_WAY || state === IN_PROGRESS;

const STATE_NAMES = {
  [SCHEDULED]: 'f.scheduled',
  [ON_MY_WAY]: 'f.onMyWay',
  [IN_PROGRESS]: 'f.inProgress',
  [FINISHED]: 'f.finished',
} satisfies Record<JobState, string>;

/** The state as which a job is shown. A number that only a newer server knows counts as finished. */
export const shownState = (state: number) => (state in STATE_NAMES ? state : FINISHED) as JobState;

/** The translation key of a job's state. */
export const stateName = (state: number) => STATE_NAMES[shownState(state)];

/** The state of a job after a call. */
const STATE_AFTER: Partial<Record<CallKey, JobState>> = {
  '/jobs/ride/:job': ON_MY_WAY,
  '/jobs/start/:job': IN_PROGRESS,
  '/jobs/stop/:job': FINISHED,
  '/jobs/stop_summary/:job': FINISHED,
};

/** A job that a request takes further, and the state that the job then has. */
export interface JobStep {
  job: number;
  state: number;
}

/** Reads the step from a request's path. Undefined for a request that is none. */
export function stepOf({ path }: { path: string }): JobStep | undefined {
  const key = keyOf(path);
  const state = key ? STATE_AFTER[key] : undefined;
  return state === undefined ? undefined : { job: Number(path.split('/').at(-1)), state };
}

/** The recorded times and notes of a job's work; any may be missing. */
export type WorkReport = Partial<JobReport>;

/** A line of a job: what the crew has to do. */
export type JobService = Pick<
  Raw<Line>,
  'service_time' | 'service_travel_time' | 'is_product' | 'is_bundle' | 'invoice_id' | 'invoice_no'
> &
  Omit<JobLine, 'items'> & { items?: JobService[]; equipments?: { name?: string }[] };

/** One visit of a crew to a client on one day, as the screens show it. */
export interface JobRecord {
  id: number;
  pw_certified_job_id: number;
  leadId: number;
  state: number;
  latitude: number;
  longitude: number;
  /** The day on which the job starts, "YYYY-MM-DD". */
  date: string;
  /** Start of the job, "YYYY-MM-DD HH:mm:ss" in the company's time zone. */
  start: string;
  end: string;
  estimate_creation_date: string;
  members: AgendaEntry['members'];
  client: { name: string };
  client_type: number;
  address: { street: string; city: string; state: string; zip: string };
  workorder: { no: string };
  addons: AgendaEntry['addons'];
  services: JobService[];
  /** The server's paths of the files that belong to the job. */
  files: string[];
  /** Start of the job in seconds, to sort by. */
  event_start: number;
  event_end: number;
  time: string;
  phone: string;
  name: string;
  email: string;
  projectContact: Partial<ContactModel>;
  leaderId: number;
  clientId: number;
  invoiceId: number | null;
  estimateId: number;
  forms: AgendaEntry['forms'];
  event_report: WorkReport;
  /** Whether the company's safety form is required before the job starts. */
  startForm: boolean;
  finishForm: boolean;
  pdfs: AgendaEntry['pdfs'];
  notes: string;
  woId: number;
  /** First name of the estimator. */
  firstname: string;
  lastname: string;
  suggested_tools: { name: string }[];
  index: number;
  tags: { text?: string; name?: string }[];
  category_color: string;
}

/** Time of an evening after which work may go on past midnight, although the plan ends before it. */
const LATE = '20:00';

/** Time before which a start counts as one at night. */
export const NIGHT_ENDS = '05:00';

/** Whether a time of a job, "YYYY-MM-DD HH:mm:ss", is so late that the work may go on past midnight. */
export const isLate = (time: string) => time.slice(11) >= LATE;

/** The last day on which a crew can begin a job, by its planned end. The first job of a storm's night may take until 00:11. */
export const lastDayOf = (end: string): string =>
  isLate(end) ? addDays(end.slice(0, 10), 1) : end.slice(0, 10);

/**
 * Whether the night is over in which a crew could still have begun a job, by its planned end. One that was planned until 21:00,
 * and that nobody began, is none of the next day's jobs.
 */
export const isNightOver = (end: string, now: string): boolean =>
  (isLate(end) || end.slice(11) < NIGHT_ENDS) && `${lastDayOf(end)} ${NIGHT_ENDS}` <= now;

export const dateOf = ({ formatted_event_start }: AgendaEntry): string =>
  (formatted_event_start ?? '').split(' ')[0];

/** Converts the server's entry to a job record. It copies all values, as the device's entries are changed in place. */
export function pretify(sent: AgendaEntry): JobRecord {
  const entry = structuredClone(sent);
  const contact = entry.client_contact as AgendaEntry['client_contact'] | undefined;
  return {
    id: Number(entry.id),
    pw_certified_job_id: Number(entry.pw_certified_job_id ?? 0),
    leadId: Number(entry.lead_id),
    state: Number(entry.event_state),
    latitude: Number(entry.latitude ?? 0),
    longitude: Number(entry.longitude ?? 0),
    date: dateOf(entry),
    start: entry.formatted_event_start,
    end: entry.formatted_event_end,
    estimate_creation_date: entry.estimate_creation_date,
    members: entry.members ?? [],
    client: { name: entry.client_name },
    client_type: entry.client_type,
    address: {
      street: entry.lead_address,
      city: entry.lead_city,
      state: entry.lead_state,
      zip: entry.lead_zip,
    },
    workorder: { no: entry.workorder_no },
    addons: entry.addons ?? [],
    services: (entry.estimate_services ?? []).map(serviceOf),
    files: entry.files ?? [],
    event_start: entry.event_start,
    event_end: entry.event_end,
    time: entry.ev_start_time,
    phone: contact?.cc_phone ?? '',
    name: contact?.cc_name ?? '',
    email: contact?.cc_email ?? '',
    projectContact: getFormattedContact(contact),
    leaderId: Number(entry.team_leader_user_id),
    clientId: Number(entry.client_id),
    invoiceId: entry.invoice_id,
    estimateId: entry.estimate_id,
    forms: entry.forms ?? {},
    event_report: entry.event_report ?? {},
    startForm: !!entry.require_start_form,
    finishForm: !!entry.require_finish_form,
    pdfs: entry.pdfs ?? {},
    notes: entry.estimate_crew_notes,
    woId: entry.event_wo_id,
    firstname: entry.firstname,
    lastname: entry.lastname,
    suggested_tools: toArray(entry.suggested_tools),
    index: entry.index,
    tags: toArray(entry.tags),
    category_color: entry.category_color,
  };
}

const serviceOf = (line: Line) =>
  ({ ...line, addons: line.addons ?? [], items: line.items ?? [] }) as JobService;

/** A time of a crew's step, which its leader's tap records. */
export type StepTime = 'ev_start_travel' | 'ev_start_work' | 'ev_end_work';

/** What a crew has done at a job, which the server may not know yet. */
export interface JobWork {
  /** The time in `event_report` of a tap whose step hasn't begun yet; empty once it has, or the user has given it up. */
  tapped?: StepTime | '';
  event_state?: AgendaEntry['event_state'];
  event_report?: Partial<JobReport>;
  /** Whether the server knows that the work has begun. It takes the report then, also without the job's work order. */
  isStartKnown?: boolean;
  /** Work classifications by user id, which are sent to the server when the job starts. */
  chosen?: Record<number, number | undefined>;
}

/** A job as the device stores it. */
export type KnownEntry = AgendaEntry & Pick<JobWork, 'chosen'>;

/**
 * Whether the server knows all of this work, or somebody else has taken the job further. The server takes the arrival of
 * the finish form for the end of the work, so the time of a tap on "Finish work" counts until the summary is there.
 */
export function isOutdated({ event_state, event_report }: JobWork, sent: AgendaEntry): boolean {
  const [ours, state] = [Number(event_state ?? 0), Number(sent.event_state)];
  const isEndedHere = !!event_report?.ev_end_work && state === FINISHED;
  return !!sent.pdfs?.report || (ours < state && !isEndedHere);
}

/**
 * Merges the server's entry of a job with the crew's work on this device. The job never returns to an earlier state.
 * The crew's times stay until the server has the summary, as it may date a queued start later. If two phones have
 * started the job, the earlier times count.
 */
export function withKnown(sent: AgendaEntry, known?: JobWork): KnownEntry {
  if (!known) return sent;
  const [state, ours] = [Number(sent.event_state), Number(known.event_state) || 0];
  const { ev_start_travel } = known.event_report ?? {};
  // the server forgets a ride that is reported after the other phone has started the work
  const isRiding = ours === ON_MY_WAY || known.tapped === 'ev_start_travel';
  const hasRidden = isRiding && state === IN_PROGRESS;
  const event_report = {
    ...known.event_report,
    ...sent.event_report,
    ...filled(known.event_report),
    ...(isOutdated(known, sent) ? filled(sent.event_report) : {}),
    ...(ours === state && ours < FINISHED ? firstTimes(known.event_report, sent.event_report) : {}),
    ...(hasRidden ? firstTimes({ ev_start_travel }, sent.event_report) : {}),
  };
  const event_state = Math.max(state, ours) as AgendaEntry['event_state'];
  const chosen = state < IN_PROGRESS ? known.chosen : undefined;
  const members = chosen ? withClasses(sent.members, chosen) : sent.members;
  return { ...sent, event_report, event_state, members, chosen };
}

const firstTimes = (one: WorkReport = {}, other: WorkReport = {}): WorkReport =>
  Object.fromEntries(
    (['ev_start_travel', 'ev_start_work'] as const).flatMap((name) => {
      const [first, last] = [one[name], other[name]].filter((time) => !!time).sort();
      const isNewRide = name === 'ev_start_travel' && isRideOver(first, last);
      return first ? [[name, isNewRide ? last : first]] : [];
    }),
  );

/** Milliseconds that no ride to a job takes. */
const LONGEST_RIDE = 8 * 3600_000;

/**
 * Whether a ride from the day before had nothing to do with what the crew did at a later time: Diego sets out at 15:00, a
 * storm sends him home, and he comes back on the next morning.
 */
export function isRideOver(ride = '', later = ''): boolean {
  const at = (time: string) => Date.parse(`${time.replace(' ', 'T')}Z`);
  return ride.slice(0, 10) < later.slice(0, 10) && at(later) - at(ride) > LONGEST_RIDE;
}

/**
 * Whether a crew is driving to a job at a time `now`. It counts from the tap of its leader, who may not have answered yet whether to
 * tell the client.
 */
export function isOnTheWay(entry: AgendaEntry, work: JobWork | undefined, now: string): boolean {
  const state = Number(entry.event_state) || 0;
  const hasSetOut =
    state === ON_MY_WAY || (state < ON_MY_WAY && work?.tapped === 'ev_start_travel');
  return hasSetOut && !isRideOver(entry.event_report?.ev_start_travel, now);
}

const filled = (report: Partial<JobReport> = {}): Partial<JobReport> =>
  Object.fromEntries(Object.entries(report).filter(([, value]) => value !== ''));

/** The crew's members with the work classifications in `classes`, which are stored by user id. */
const withClasses = (
  members: AgendaEntry['members'] = [],
  classes: Record<number, number | undefined>,
): AgendaEntry['members'] =>
  members.map((member) => ({
    ...member,
    pw_work_classification_id: classes[member.user_id] ?? member.pw_work_classification_id,
  }));

/** Sorts jobs in the order in which the crew visits them. */
export const byTime = (one: AgendaEntry, other: AgendaEntry) =>
  one.event_start + one.event_end - (other.event_start + other.event_end);
