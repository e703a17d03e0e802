import { isRecord } from '../../core/records';
import type { Payload } from '../offline-request';
import type { Draft, Noted } from '../waiting-work';

/** The second step of a submission: the company's server hears of it. For the form of a job this starts or ends the job. */
export interface FormReport {
  /** Path on the company's server, such as "/jobs/start/5". */
  path: string;
  /** It gets the `submission_id` when the form service has given one. */
  body: Payload;
}

/** A filled form on its way, with all that it needs when it is sent long after its screen is gone. */
export interface QueuedFormSubmission {
  /** The job of a safety or finish form. */
  job_id?: number;
  /** Its place in the job's day: the safety form comes before the finish form, and both before the summary. */
  kind: 'safety' | 'finish' | 'other';
  /** The form's id. */
  _fid: string;
  /** What the user knows the form by. Without it the company's configuration is asked. */
  title?: string;
  /** Where the user can correct it, when the server has refused it after it has waited. */
  address?: string;
  /** The submission that is edited; "" for a new one. */
  _submitionId: string;
  /** What the renderer gives: `data`, and what stands beside it. */
  body: Payload;
  report?: FormReport;
}

/** How a submission has ended. The user has been told of "waiting" and "failed", and not of "refused". */
export interface SubmissionEnd {
  end: 'taken' | 'waiting' | 'refused' | 'failed';
  /** Of a refusal: the labels of the fields that are wrong. */
  labels?: string[];
  /** Of a refusal: the server's own words. */
  message?: string;
}

/** The labels of the fields for whose sake a server has said no. */
export function labelsIn(refusal: unknown): string[] {
  const details = isRecord(refusal) && Array.isArray(refusal.details) ? refusal.details : [];
  return details
    .map((detail) => isRecord(detail) && isRecord(detail.context) && detail.context.label)
    .filter((label) => typeof label === 'string');
}

/** The held forms with a new one. A job has each of its forms once: the later one takes the place of the earlier. */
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
