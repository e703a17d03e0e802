/** Calls for a crew's jobs, and for its reports about them. */
import { forFieldWorkers } from '../core/access.ts';
import { now } from '../core/clock.ts';
import { type CallRequest, type Domain, existing, Refusal, text } from '../core/domain.ts';
import { idOf, listOf, numberOf, objectOf, sentDay, sentTime } from '../core/fields.ts';
import type { Store } from '../core/store.ts';
import { flatLines, lineRows } from '../estimates/lines.rows.ts';
import { estimates, lines } from '../estimates/tables.ts';
import { company } from '../company/company.ts';
import { membersOf, workRows } from '../workorders/schedule.rows.ts';
import { events, eventState, type StoredEvent, teams, workorders } from '../workorders/tables.ts';
import { noteOnWorkorder } from '../workorders/workorders.changes.ts';
import { jobForms } from './forms/forms.ts';
import { emptyReport, isInCrew, isJob, jobRow, jobsBetween } from './jobs.rows.ts';
import type { AgendaEntry, FormRef, JobReport, JobState } from './records.ts';

/**
 * Finds any event of the schedule. Whether the user may see it, and whether it still has a work
 * order, is left to the callers.
 */
const jobOf = ({ store }: CallRequest, id: unknown): StoredEvent =>
  existing(store.get(events, idOf(id)), 'job');

/** Finds a job, and refuses users who don't lead its crew. */
function ledJob(request: CallRequest, id: unknown = request.params.id): StoredEvent {
  const job = jobOf(request, id);
  // Being a member of the crew isn't enough here; only the leader of the team passes.
  if (request.store.need(teams, job.team).leader !== request.user.id) {
    throw new Refusal(403, 'Only the leader of the crew can do this');
  }
  return job;
}

function agenda(request: CallRequest): { jobs: { events: AgendaEntry[] } } {
  const { store, user, params } = request;
  const jobs = jobsBetween(store, user.id, sentDay(params.from), sentDay(params.to));
  // The forms are the same for all jobs, so only the first entry carries them. Without jobs there
  // is no entry to put them in, and the list stays empty.
  const [first, ...others] = jobs.map((job, index) => jobRow(request, job, index));
  if (!first) return { jobs: { events: [] } };
  return { jobs: { events: [{ ...first, formsConfig: { event: jobForms(store) } }, ...others] } };
}

function fetch(request: CallRequest): AgendaEntry {
  const { store, user } = request;
  const job = jobOf(request, request.params.id);
  if (!isInCrew(store.need(teams, job.team), user.id)) {
    throw new Refusal(403, 'This job belongs to another crew');
  }
  if (!isJob(job)) throw new Refusal(404, 'The work order of this job was deleted');
  const day = job.start.slice(0, 10);
  // The index is the job's place among the user's jobs of its own day, so it equals the one in an
  // agenda for that day alone.
  const place = jobsBetween(store, user.id, day, day).findIndex(({ id }) => id === job.id);
  return jobRow(request, job, place);
}

/** What the history of the work order says about a job that has reached a state. */
const reached = {
  [eventState.onTheWay]: 'has a crew on its way',
  [eventState.inProgress]: 'is being worked on',
  [eventState.finished]: 'was worked on',
} as const satisfies Record<Exclude<JobState, typeof eventState.scheduled>, string>;

/** Stores a crew's report. A job never returns to an earlier state. */
function report(
  request: CallRequest,
  job: StoredEvent,
  state: keyof typeof reached,
  members: Partial<StoredEvent>,
): void {
  const { store } = request;
  // States are compared as numbers. A start (2) that arrives after the stop (3) is no news: its
  // other fields are stored, but the state stays 3 and the history gets no second note.
  const isNews = state > job.state;
  store.change(events, job.id, { ...members, state: isNews ? state : job.state });
  const workorder = store.get(workorders, job.workorder ?? 0);
  // An event without a work order still stores its report; just the note is left out.
  if (workorder && isNews) noteOnWorkorder(request, workorder, reached[state]);
}

/** Adds the form that was sent with the start or end of a job. */
function withForm(
  { body }: CallRequest,
  { forms = {} }: StoredEvent,
  kind: 'safety' | 'finish',
): Pick<StoredEvent, 'forms'> {
  const sent: FormRef = { form_id: text(body.form_id), submission_id: text(body.submission_id) };
  // Both ids are needed to count as a form. Otherwise the stored forms stay as they are, and a new
  // form replaces only the one of its own kind.
  return { forms: sent.form_id && sent.submission_id ? { ...forms, [kind]: sent } : forms };
}

function withClassifications(
  store: Store,
  { team, classifications = {} }: StoredEvent,
  sent: unknown[],
): Pick<StoredEvent, 'classifications'> {
  const crew = membersOf(store.need(teams, team));
  const known = company(store).pw_work_classifications;
  const given = sent.map(objectOf).flatMap((member) => {
    const [user, id] = [idOf(member.user_id), idOf(member.pw_work_classification_id)];
    // Entries for people outside the crew or with an unknown classification are dropped without an
    // error, so that one bad entry doesn't stop a start.
    return crew.includes(user) && known.some((one) => one.id === id) ? [[user, id]] : [];
  });
  // Sent values go over the stored ones, and members who weren't sent keep theirs. With user 4
  // stored as 2, sending 1 for user 4 and 1 for an outsider 9 leaves just user 4 with 1.
  return { classifications: { ...classifications, ...Object.fromEntries(given) } };
}

/** Reports that the crew is on its way. A queued request arrives late, and contains the time. */
function ride(request: CallRequest): void {
  const job = ledJob(request);
  // A ride that arrives after the start, or twice, changes nothing, not even the travel time.
  if (job.state >= eventState.onTheWay) return;
  const ev_start_travel = sentTime(request.body.event_start_travel) || now();
  report(request, job, eventState.onTheWay, {
    report: { ...emptyReport, ...job.report, ev_start_travel },
  });
}

/** Reports that the work has begun. A queued request arrives late and maybe twice, so known times aren't changed. */
function start(request: CallRequest): void {
  const { store, body } = request;
  const job = ledJob(request);
  const before = job.report ?? emptyReport;
  const begun = sentTime(body.event_start_work) || now();
  // The time of an earlier ride comes first, then the one sent along. If neither is there, the
  // ride counts as beginning with the work, so that the field is never left empty.
  const travelled = before.ev_start_travel || sentTime(body.event_start_travel) || begun;
  // The form and the classifications are stored even if the job has begun already; only the times
  // are then left alone.
  report(request, job, eventState.inProgress, {
    ...withForm(request, job, 'safety'),
    ...withClassifications(store, job, listOf(body.members)),
    report:
      job.state >= eventState.inProgress
        ? before
        : { ...before, ev_start_travel: travelled, ev_start_work: begun },
  });
}

function stop(request: CallRequest): void {
  const { body } = request;
  const job = ledJob(request);
  const before = job.report ?? emptyReport;
  // Known times win over sent ones, so a repeated stop keeps the first end. A job that was never
  // started may keep empty times here, which the summary can fill in.
  report(request, job, eventState.finished, {
    ...withForm(request, job, 'finish'),
    report: {
      ...before,
      ev_start_travel: before.ev_start_travel || sentTime(body.event_start_travel),
      ev_start_work: before.ev_start_work || sentTime(body.event_start_work),
      ev_end_work: before.ev_end_work || now(),
    },
  });
}

/** Stores the summary of a job. Its times replace the stored ones, as a job done offline may have only its summary. */
function stopSummary(request: CallRequest): void {
  const { body } = request;
  const job = ledJob(request);
  const before = job.report ?? emptyReport;
  // Checked before anything is stored. The refusals in this method have status 200, and the app
  // reads the failure from the body.
  if (before.ev_report_confirmed) {
    throw new Refusal(200, 'The office has confirmed this report already');
  }
  // The order of these keys matters, as the check below reads the values in this order.
  const times = {
    ev_start_travel: sentTime(body.ev_start_travel) || before.ev_start_travel,
    ev_start_work: sentTime(body.ev_start_work) || before.ev_start_work,
    ev_end_work: sentTime(body.ev_end_work) || before.ev_end_work,
  };
  const inOrder = Object.values(times);
  if (inOrder.some((time) => !time)) throw new Refusal(200, 'The times of the work are missing');
  // The times are text in one format, so sorting them as text sorts them by time. 07:00, 07:30 and
  // 07:10 come out of the sort in another order and are refused, while equal times pass.
  if (inOrder.join() !== inOrder.toSorted().join()) {
    throw new Refusal(200, 'The times of the work are out of order');
  }
  // Any other answer becomes undefined here and is stored as an empty string, which means
  // unanswered.
  const work_done = ['yes', 'no'].find((one) => one === body.work_done) as JobReport['work_done'];
  // Comes after all checks, so a refused summary leaves the amounts unchanged too.
  setUsedAddons(request, job);
  report(request, job, eventState.finished, {
    isSummarized: true,
    report: {
      ...before,
      ...times,
      work_done: work_done ?? '',
      ev_description: text(body.ev_description),
    },
  });
}

/**
 * Stores the used amounts of add-ons. They are sent in the order of the lines, as two lines may have the same add-on.
 */
function setUsedAddons(request: CallRequest, job: StoredEvent): void {
  const { store, body } = request;
  const sent = listOf(body.addons).map(objectOf);
  const workorder = store.get(workorders, job.workorder ?? 0);
  // Without any sent add-ons the stored amounts stay, instead of becoming zero.
  if (!workorder || !sent.length) return;
  const estimate = store.need(estimates, workorder.estimate);
  for (const { id } of flatLines(workRows(job, lineRows(request, estimate)))) {
    const { kept } = store.need(lines, id);
    const addons = kept.addons.map((addon) => {
      const place = sent.findIndex((one) => idOf(one.id) === addon.id);
      if (place < 0) return addon;
      // Takes the entry out of the list, so the next line with the same add-on gets the next one.
      // If add-on 5 is sent with 3 and then with 4, the first line stores 3 and the second 4.
      const [{ used } = {}] = sent.splice(place, 1);
      // Negative amounts are stored as 0.
      return { ...addon, used: Math.max(0, numberOf(used)), updated_at: now() };
    });
    if (addons.length) store.change(lines, id, { kept: { ...kept, addons } });
  }
}

function changeClassification(request: CallRequest): void {
  const { store, body } = request;
  const job = ledJob(request, body.event_id);
  const changed = withClassifications(store, job, [body]);
  // withClassifications drops a bad entry silently, so the result is compared with what was asked
  // for. If the sent value isn't in it, the user or the classification is unknown, and nothing is
  // stored.
  if (changed.classifications?.[idOf(body.user_id)] !== idOf(body.pw_work_classification_id)) {
    throw new Refusal(400, 'There is no such classification or crew member');
  }
  store.change(events, job.id, changed);
}

/**
 * The two GET calls are for the whole crew, while the POST calls go through ledJob and so take the
 * leader.
 */
export const jobsDomain: Domain = {
  calls: {
    'GET /jobs/agenda/:from/:to': forFieldWorkers(agenda),
    'GET /jobs/fetch/:id/:date': forFieldWorkers(fetch),
    'POST /jobs/ride/:id': forFieldWorkers(ride),
    'POST /jobs/start/:id': forFieldWorkers(start),
    'POST /jobs/stop/:id': forFieldWorkers(stop),
    'POST /jobs/stop_summary/:id': forFieldWorkers(stopSummary),
    'POST /jobs/change_pw_work_classification': forFieldWorkers(changeClassification),
  },
};
