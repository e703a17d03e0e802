import { isRecord } from '../../core/records';
import type { Payload } from '../offline-request';
import type { Draft, Noted } from '../waiting-work';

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
  /** Address of the screen where the user can correct the form, when it was refused after it had waited. */
  address?: string;
  /** Id of the submission that is edited; "" for a new one. */
  _submitionId: string;
  /** What the form renderer gives: the answers in `data`, and what stands beside them. */
  body: Payload;
  report?: FormReport;
}

/** How a submission has ended. The user has been told of "waiting" and "failed", and not of "refused". */
export interface SubmissionEnd {
  end: 'taken' | 'waiting' | 'refused' | 'failed';
  /** Labels of the fields that are wrong, after a refusal. */
  labels?: string[];
  /** The server's own words, after a refusal. */
  message?: string;
}

/** Labels of the fields because of which a server has refused a form. */
export function labelsIn(refusal: unknown): string[] {
  const details = isRecord(refusal) && Array.isArray(refusal.details) ? refusal.details : [];
  return details
    .map((detail) => isRecord(detail) && isRecord(detail.context) && detail.context.label)
    .filter((label) => typeof label === 'string');
}

/** Adds a form to the held ones. A job has each of its forms once: the later one takes the place of the earlier. */
export function withForm(
  own: Noted<QueuedFormSubmission>[],
  added: Draft<QueuedFormSubmission>,
): Draft<QueuedFormSubmission>[] {
  const { job_id, _fid } = added.item;
  const older = own.find(({ item }) => job_id && item.job_id === job_id && item._fid === _fid);
  if (!older) return [...own, added];
  // what the form service has of the earlier one is edited
  const { at, made, firstTry } = older.note;
  const submitted = added.note?.submitted ?? older.note.submitted;
  const item = { ...added.item, _submitionId: added.item._submitionId || older.item._submitionId };
  const draft = { item, note: { firstTry, ...added.note, submitted, at, made } };
  return own.map((held) => (held === older ? draft : held));
}
