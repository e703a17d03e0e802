import { isRecord } from '../../core/records';
import type { Payload } from '../queue/offline-request';
import type { Draft, Noted } from '../queue/waiting-work';

/** Report of a submission to the company's server, its second step. That of a job's form starts or ends the job. */
export interface FormReport {
  /** Path on the company's server, such as "/jobs/start/5". */
  path: string;
  /** Body of the report. The `submission_id` is added when the form service has given one. */
  body: Payload;
}

/** A filled form on its way, with all that it needs when it is sent long after its screen is gone. */
export interface QueuedFormSubmission {
  /** Id of the job that a safety or finish form belongs to. */
  job_id?: number;
  /** Role of the form in a job: the safety form comes before the finish form, and both before the summary. */
  kind: 'safety' | 'finish' | 'other';
  /** The form's id. */
  _fid: string;
  /** Title by which the user knows the form. Without it the company's configuration is asked. */
  title?: string;
  /** Address of the form's page. Older versions of the app gave it only to the forms of jobs. */
  address?: string;
  /** Id of the submission that is edited; "" for a new one. */
  _submitionId: string;
  /** What the form renderer gives: the answers in `data`, and what stands beside them. */
  body: Payload;
  /**
   * For a changed submission, the answers that the form service may have without anybody else's doing: see
   * `withAnswersOfOthers`. Without them, the user's answers replace all others.
   */
  seen?: Payload[];
  /**
   * Labels of the form's fields and choices when it was filled. With them the answers can be read after the company has
   * changed or deleted the form.
   */
  words?: Record<string, string>;
  report?: FormReport;
}

/** How a submission has ended. The user has been told of "waiting" and "failed", and not of "refused". */
export interface SubmissionEnd {
  end: 'taken' | 'waiting' | 'refused' | 'failed';
  /** The reason for a refusal, which names the fields that are wrong. */
  message?: string;
  /** The answers that were taken in place of the user's, as the office has changed others meanwhile. */
  joined?: Payload;
}

/** Labels of the fields because of which a server has refused a form. */
export function labelsIn(refusal: unknown): string[] {
  const details = isRecord(refusal) && Array.isArray(refusal.details) ? refusal.details : [];
  const labels = details.map(
    (detail) =>
      isRecord(detail) && ((isRecord(detail.context) && detail.context.label) || detail.message),
  );
  // each row of a list may lack the same
  return [...new Set(labels.filter((label) => typeof label === 'string' && !!label))] as string[];
}

/** Address of the page on which the user corrects a form that was refused after it had waited. */
export function correctionUrl({ item, note }: Noted<QueuedFormSubmission>): string {
  const address = item.address ?? `/form/general/${item._fid}`;
  return `${address}${address.includes('?') ? '&' : '?'}refused=${note.at}`;
}

/**
 * Adds a form to the user's forms in the queue. It takes the place of the refused form that it corrects, whose place in the
 * order (`at`) it has, or of an earlier one for the same job: a job has each of its forms once.
 */
export function withForm(
  queued: Noted<QueuedFormSubmission>[],
  added: Draft<QueuedFormSubmission>,
): Draft<QueuedFormSubmission>[] {
  const { job_id, _fid } = added.item;
  const older = queued.find(
    ({ item, note }) =>
      note.at === added.note?.at || (job_id && item.job_id === job_id && item._fid === _fid),
  );
  if (!older) return [...queued, added];
  // if the form service has the earlier form, that is edited
  const { at, made, firstTry, job } = older.note;
  const submitted = added.note?.submitted ?? older.note.submitted;
  const item = { ...added.item, _submitionId: added.item._submitionId || older.item._submitionId };
  const draft = { item, note: { firstTry, job, ...added.note, submitted, at, made } };
  return queued.map((held) => (held === older ? draft : held));
}
