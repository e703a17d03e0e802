import type { MergeShape } from '../offline/merge/three-way';
import type { Payload } from '../offline/queue/offline-request';
import { startLead } from './lead-form/lead-form-rules';
import type { LeadFormRecord } from './lead-form.model';
import { LeadCompany, updatePayload } from './lead-payload';

/** How the body of "/leads/update_lead" is merged when two people change a lead. */
export const leadShape = {
  fixed: ['lead_id'],
  groups: [
    [
      ...['lead_address', 'lead_city', 'lead_state', 'lead_zip', 'lead_country'],
      ...['latitude', 'longitude', 'full_address'],
    ],
    [
      ...['reffered', 'lead_reffered_by', 'lead_reffered_client', 'lead_reffered_user'],
      'lead_reffered_other',
    ],
    ['lead_contact_id', 'lead_contact'],
  ],
  derived: ['latitude', 'longitude'],
  computed: ['full_address', 'lead_contact'],
  texts: ['lead_body'],
  sets: ['tags', 'est_services', 'est_products', 'est_bundles'],
} as const satisfies MergeShape;

/** A lead as its form shows it, in the form of that body: what the form fills in by itself is no change. */
export const shownPayload = (
  lead: LeadFormRecord,
  company: Pick<LeadCompany, 'getReference'>,
): Payload => updatePayload(startLead(lead, { tax: null, refferedBy: null }), company);
