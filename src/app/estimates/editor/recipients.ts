import type { WorkingEstimate } from '../working-estimate.model';

/** Addresses that get the estimate: those the user has chosen, else that of the lead's or the client's contact. */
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
