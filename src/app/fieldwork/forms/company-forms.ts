import type { FormDescriptor, FormServiceConfig } from '../../../../server/fieldwork/records';

/** Clocking in or out. */
export type ClockKind = 'in' | 'out';

/** Every form that the company has, other than those of jobs. */
export function allForms(config: FormServiceConfig | null): FormDescriptor[] {
  return Object.values(config?.forms ?? {}).flatMap((forms) => forms ?? []);
}

/** A mandatory form is asked for even if the user has once passed it over. */
export const isOwed = ({ form_id, mandatory }: FormDescriptor, skipped: string[]) =>
  mandatory || !skipped.includes(form_id);

/** Address of the page that shows the form. */
export function formUrl({ form_id, used_as, entity }: FormDescriptor): string {
  const places = { clock: 'tracker', app: 'app', estimate: 'estimate' } as const;
  const place = places[entity as keyof typeof places];
  return place ? `/form/${place}/${used_as}/${form_id}` : `/form/general/${form_id}`;
}
