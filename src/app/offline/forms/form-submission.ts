import type { Payload } from '../offline-request';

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
  /** The submission that is edited; "" for a new one. */
  _submitionId: string;
  /** What the renderer gives: `data`, and what stands beside it. */
  body: Payload;
  report?: FormReport;
}

/** How a submission has ended. The user has been told of "waiting" and "failed", and not of "refused". */
export interface SubmissionEnd {
  end: 'taken' | 'waiting' | 'refused' | 'failed';
  /** Of a refusal by the form service: the labels of the fields that are wrong. */
  labels?: string[];
  /** Of a refusal: the server's own words. */
  message?: string;
}
