import type { AddressInfo } from '../../maps/address.model';
import type { LeadModel } from '../../company/models/lead.model';

/** What the company's settings and the device know of leads. */
export interface LeadKnowledge {
  isEstimated(statusId: number): boolean;
  /** Whether the lead has got an estimate without network. */
  leadEstimated(lead: LeadModel): boolean;
}

/** Whether the lead has an estimate already: it can have only one. */
export const hasEstimate = (lead: LeadModel, { isEstimated, leadEstimated }: LeadKnowledge) =>
  isEstimated(lead.statusId) || leadEstimated(lead) || !!Object.keys(lead.estimate ?? {}).length;

/** Whether the server can make a lead with this address. */
export function isAddressComplete(place: Partial<AddressInfo>, isZipMandatory: boolean): boolean {
  const parts = [place.address, place.city, place.state];
  if (isZipMandatory) parts.push(place.zip);
  return parts.every((part) => part?.trim());
}
