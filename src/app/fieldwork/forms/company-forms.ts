import type { FormDescriptor } from '../../../../server/fieldwork/records';

/** Clocking in or out. */
export type ClockKind = 'in' | 'out';

/** A company may ask for a safety form before each job, and for a finish form after it. */
export type JobFormKind = 'safety' | 'finish';

/** What an address of the form page asks for. */
export interface FormVisit {
  /** Empty for a job's form: the company has one of each kind. */
  formId: string;
  jobForm?: JobFormKind;
  jobId?: number;
  clientId?: number;
  /** The submission that the user wants to change. */
  submissionId: string;
}

/** Address of the page on which the form of a job is changed after it was filled in. */
export function jobFormUrl({ jobForm, jobId, clientId, submissionId }: FormVisit): string {
  const submission = submissionId && `&form=${submissionId}`;
  return `/form/${jobForm === 'safety' ? 'job' : 'finish'}/${jobId}/${clientId}?edit=1${submission}`;
}

/** Address of the page that shows the form. */
export function formUrl({ form_id, used_as, entity }: FormDescriptor): string {
  const places = { clock: 'tracker', app: 'app', estimate: 'estimate' } as const;
  const place = places[entity as keyof typeof places];
  return place ? `/form/${place}/${used_as}/${form_id}` : `/form/general/${form_id}`;
}
