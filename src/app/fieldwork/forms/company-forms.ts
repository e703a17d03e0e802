import type { FormDescriptor } from '../../../../server/fieldwork/records';

/** Clocking in or out. */
export type ClockKind = 'in' | 'out';

/** What an address of the form page asks for. */
export interface FormVisit {
  /** Empty for a job's form: the company has one of each kind. */
  formId: string;
  jobForm?: 'safety' | 'finish';
  jobId?: number;
  clientId?: number;
  /** The submission that the user wants to change. */
  submissionId: string;
}

/** Address of the page that shows the form. */
export function formUrl({ form_id, used_as, entity }: FormDescriptor): string {
  const places = { clock: 'tracker', app: 'app', estimate: 'estimate' } as const;
  const place = places[entity as keyof typeof places];
  return place ? `/form/${place}/${used_as}/${form_id}` : `/form/general/${form_id}`;
}
