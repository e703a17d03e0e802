/*
 * Lifts the files, estimate, work order and invoices out of a lead, beside a client without its
 * `leads`.
 */
import type { CachedProject } from '../offline/cache/project-cache.service';
import type { ClientModel } from '../company/models/client.model';
import type { LeadModel } from '../company/models/lead.model';

/** Makes the cached record of one of a client's projects. */
export function cachedProject(
  { leads: _, ...client }: ClientModel,
  lead: LeadModel,
): CachedProject {
  const { estimate, files = [] } = lead;
  // Spreading makes a copy, so the lead's own work order doesn't gain these links.
  const workorder = estimate?.workorder && { ...estimate.workorder, leadId: lead._id, estimate };
  return { client, lead, files, estimate, workorder, invoices: estimate?.invoices };
}
