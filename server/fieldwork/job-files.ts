/** The photos that a crew takes at a job, and the documents from its reports. */
import { forFieldWorkers } from '../core/access.ts';
import { longDay } from '../core/clock.ts';
import {
  type Actor,
  type CallRequest,
  type Domain,
  existing,
  type Reader,
  Refusal,
} from '../core/domain.ts';
import { idOf } from '../core/fields.ts';
import { pdfReply, readerOfDocument } from '../estimates/documents.ts';
import { lookOf } from '../estimates/documents.papers.ts';
import { flatLines, lineRows } from '../estimates/lines.rows.ts';
import { lines } from '../estimates/tables.ts';
import { workorderNo } from '../leads/project.ts';
import { fullAddress } from '../maps/places.ts';
import { fileAt, filesOf, removeFile } from '../media/files.ts';
import { isPrintable, type PdfBlock, type PdfPart } from '../media/pdf.ts';
import { takeFiles } from '../media/sent-files.ts';
import { plainText } from '../messaging/mail.ts';
import { company } from '../company/company.ts';
import { personRow } from '../signin/users.ts';
import { membersOf, workRows } from '../workorders/schedule.rows.ts';
import { events, teams } from '../workorders/tables.ts';
import { formPaper } from './forms/answers.ts';
import { emptyReport, isInCrew, isJob, type Job, projectOfJob } from './jobs.rows.ts';

/** Finds a job that the user may see: one of their own crew, or any job for an estimator. */
function openJob({ store, user }: Actor, id: unknown): Job {
  const job = existing(store.get(events, idOf(id)), 'job');
  // Estimators skip the crew check, and the team is read for the others alone. Leaders and members
  // of the team both pass.
  if (!user.estimator && !isInCrew(store.need(teams, job.team), user.id)) {
    throw new Refusal(403, 'This job belongs to another crew');
  }
  // This comes after the crew check, so another crew gets a 403 even if the work order was
  // deleted. It also narrows the event to a Job, which projectOfJob needs to find the work order.
  return existing(isJob(job) ? job : undefined, 'job');
}

function upload(request: CallRequest) {
  const { store, body } = request;
  const job = openJob(request, body.id);
  const { estimate, lead } = projectOfJob(store, job);
  const service = idOf(body.service);
  // Without a service the photo belongs to the job itself. In both cases it is taken under the
  // client of the project.
  if (!service) return takeFiles(request, lead.client, { kind: 'job', id: job.id });
  const line = existing(store.get(lines, service), 'line');
  // A line is looked up by its id alone, so it has to be compared with the estimate of this job
  // before a photo is attached to it.
  if (line.estimate !== estimate.id) throw new Refusal(409, 'This line belongs to another project');
  return takeFiles(request, lead.client, { kind: 'line', id: line.id });
}

/** Deletes a file of a job or of its lines, as the app uses the same call for both. */
function deleteFile(request: CallRequest): void {
  const { store, body } = request;
  const job = openJob(request, body.id);
  // flatLines also gives the items inside bundles, so a photo of such an item is found as well.
  const work = flatLines(workRows(job, lineRows(request, projectOfJob(store, job).estimate)));
  const file = fileAt(request, body.file);
  // A file that is already gone is no error, so a repeated delete succeeds.
  if (!file) return;
  const isOfJob =
    (file.ownerKind === 'job' && file.ownerId === job.id) ||
    (file.ownerKind === 'line' && work.some(({ id }) => id === file.ownerId));
  if (!isOfJob) throw new Refusal(404, 'This job has no such file');
  removeFile(store, file);
}

/**
 * Cuts hours and minutes out of a stored time: "07:30" from a day followed by " 07:30:00". An
 * empty time stays empty.
 */
const clock = (time: string) => time.slice(11, 16);

/** The first rows of every document about a job. */
function headRows(reader: Reader, job: Job): PdfBlock[] {
  const { store } = reader;
  const { lead } = projectOfJob(store, job);
  const crew = membersOf(store.need(teams, job.team)).map((id) => personRow(reader, id)?.full_name);
  return [
    ['Work order', workorderNo(lead.id)],
    ['Work address', fullAddress(lead.place)],
    ['Date', longDay(job.start.slice(0, 10))],
    ['Crew', crew.join(', ')],
  ];
}

function reportPaper(reader: Reader, job: Job): PdfPart {
  const { store } = reader;
  const { estimate } = projectOfJob(store, job);
  const { ev_start_travel, ev_start_work, ev_end_work, work_done, ev_description } =
    job.report ?? emptyReport;
  // Bundles are left out, since their items are in the flat list as rows of their own.
  const work = flatLines(workRows(job, lineRows(reader, estimate))).filter(({ items }) => !items);
  const { estimate_service_statuses: statuses } = company(store);
  // A path without contents becomes an empty list, which flatMap drops, so a missing photo doesn't
  // stop the report.
  const pictures = filesOf(store, { kind: 'job', id: job.id })
    .flatMap(({ path }) => store.contents(path) ?? [])
    .filter(isPrintable);
  // Used only if the question was answered: an empty work_done gives no row at all, rather than
  // "No".
  const isDone: PdfBlock = ['Work is done', work_done === 'yes' ? 'Yes' : 'No'];
  return {
    title: 'Job report',
    blocks: [
      ...headRows(reader, job),
      ['On the way from', clock(ev_start_travel)],
      ['Work', `${clock(ev_start_work)} - ${clock(ev_end_work)}`],
      ...(work_done ? [isDone] : []),
      ...work.map(({ service_name, service_status, addons }): PdfBlock => {
        const used = addons.map(({ name, used, unit }) => `${name}: ${used} ${unit}`);
        return [service_name, statuses[service_status]!.services_status_name, used.join('\n')];
      }),
      ...(ev_description ? [plainText(ev_description)] : []),
      ...(pictures.length ? [{ pictures }] : []),
    ],
  };
}

function paperOf(reader: Reader, job: Job, kind: string): PdfPart | undefined {
  // Reports exist from the summary on, not from the end of the work. This is the condition under
  // which pdfsOf lists the address.
  if (kind === 'report') return job.isSummarized ? reportPaper(reader, job) : undefined;
  // The kind comes from the address, so it is compared with the two known names before it serves
  // as a key. Any other kind ends as undefined, which the route turns into a 404.
  const ref = kind === 'safety' || kind === 'finish' ? job.forms?.[kind] : undefined;
  const paper = ref && formPaper(reader.store, ref);
  return paper && { title: paper.title, blocks: [...headRows(reader, job), ...paper.answers] };
}

export const jobFilesDomain: Domain = {
  calls: {
    'POST /jobs/upload': forFieldWorkers(upload),
    'POST /jobs/delete_file': forFieldWorkers(deleteFile),
  },

  routes(app, { store }) {
    app.get('/app/jobs/pdf/:id/:kind', (c) => {
      // The reader comes from the request itself, and openJob then applies the same rule as for
      // uploads: the own crew, or an estimator.
      const reader = readerOfDocument(store, c);
      const job = openJob(reader, c.req.param('id'));
      const paper = existing(paperOf(reader, job, c.req.param('kind')), 'document');
      return pdfReply(c, lookOf(store, projectOfJob(store, job).estimate), [paper]);
    });
  },
};
