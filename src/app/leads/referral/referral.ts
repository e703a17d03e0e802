import type { ClientReference } from '../../company/configuration.model';
import type { ClientModel } from '../../company/models/client.model';
import type { LeadFormRecord } from '../lead-form.model';

/** Where a lead came from: a source of the company's, and, by the source's kind, a client, an employee or a comment. */
export type Referral = Pick<
  LeadFormRecord,
  'refferedBy' | 'reference' | 'refferedClientId' | 'refferedEmployeeId' | 'refferedComment'
>;

export const copyReferral = (lead: Referral): Referral => ({
  refferedBy: lead.refferedBy,
  reference: lead.reference,
  refferedClientId: lead.refferedClientId,
  refferedEmployeeId: lead.refferedEmployeeId,
  refferedComment: lead.refferedComment,
});

/** Whether the referral names the client or the employee that its source asks for. */
export const hasReferrer = ({ reference, refferedClientId, refferedEmployeeId }: Referral) =>
  (!reference?.isClient || !!refferedClientId) && (!reference?.isEmployee || !!refferedEmployeeId);

/** The referral of a client who has had leads before, and so counts as their own referrer. */
export function returningReferral(
  { _id, leads }: ClientModel,
  source: ClientReference | undefined,
): Referral | undefined {
  if (!leads?.length || !source) return undefined;
  return {
    refferedBy: source.id,
    reference: source,
    refferedClientId: _id,
    refferedEmployeeId: null,
    refferedComment: null,
  };
}
