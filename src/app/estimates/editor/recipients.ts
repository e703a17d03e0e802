import type { WorkingEstimate } from '../working-estimate.model';

/** Who gets the estimate: until the user has chosen anybody, the lead's contact, or else the client's first one. */
export const emailsOf = (estimate: WorkingEstimate) => chosenOr(estimate, 'emails', 'email');
export const phonesOf = (estimate: WorkingEstimate) => chosenOr(estimate, 'phones', 'phone');

function chosenOr(
  { client, lead, ...estimate }: WorkingEstimate,
  list: 'emails' | 'phones',
  member: 'email' | 'phone',
): string[] {
  if (estimate[list]?.length) return estimate[list];
  const known = lead.projectContact?.[member] || client.primaryContact?.[member];
  return known ? [known] : [];
}
