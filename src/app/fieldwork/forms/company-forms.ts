import type { FormDescriptor } from '../../../../server/fieldwork/records';

/** Whether the user clocks in or out. */
export type ClockKind = 'in' | 'out';

/**
 * Milliseconds after a clock-in during which its forms may be filled, and it still counts from the tap. A form that was left
 * half filled for longer begins anew, as its answers were about another day.
 */
export const LONGEST_FILLING = 12 * 3600_000;

/** The two forms of a job: a company may ask for a safety form before it, and for a finish form after it. */
export type JobFormKind = 'safety' | 'finish';

/** The form that a URL of the form page asks for. */
export interface FormVisit {
  /** Id of the form; empty for a job's form, as the company has only one of each kind. */
  formId: string;
  jobForm?: JobFormKind;
  jobId?: number;
  clientId?: number;
  /** Id of the submission that the user wants to change; empty for a new one. */
  submissionId: string;
  /** Place in the queue of the refused form that the user wants to correct. */
  refusedAt?: number;
}

/** URL of the page on which a submitted form can be changed. */
export function submittedFormUrl(form: FormDescriptor, visit: FormVisit): string {
  const { jobForm, jobId, clientId, submissionId } = visit;
  const path = jobForm
    ? `/form/${jobForm === 'safety' ? 'job' : 'finish'}/${jobId}/${clientId}`
    : formUrl(form);
  return `${path}?edit=1${submissionId && `&form=${submissionId}`}`;
}

/** URL of the page that shows the form. */
export function formUrl({ form_id, used_as, entity }: FormDescriptor): string {
  const places = { clock: 'tracker', app: 'app', estimate: 'estimate' } as const;
  const place = places[entity as keyof typeof places];
  return place ? `/form/${place}/${used_as}/${form_id}` : `/form/general/${form_id}`;
}
