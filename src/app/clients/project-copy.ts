/*
 * Splits a client and one lead into the records that project screens work with, leaving out the
 * client's other leads.
 */
import type { ClientModel } from '../signin/models/client.model';
import type { LeadModel } from '../signin/models/lead.model';

export type ProjectCopy = ReturnType<typeof projectCopy>;

/** What the screens of a project show without network. */
export function projectCopy({ leads: _, ...client }: ClientModel, lead: LeadModel) {
  const { estimate, files = [] } = lead;
  // The work order gets its lead's id and estimate added; without a work order this stays
  // undefined.
  const workorder = estimate?.workorder && { ...estimate.workorder, leadId: lead._id, estimate };
  return { client, lead, files, estimate, workorder, invoices: estimate?.invoices };
}
