import { deepClone } from '../../core/records';
import { convertAddress } from '../../core/text';
import type { AddressInfo } from '../../maps/address.model';
import type { TaxModel } from '../../company/configuration.model';
import type { ClientModel } from '../../company/models/client.model';
import type { LeadModel } from '../../company/models/lead.model';
import { NOT_ASSIGNED } from '../../signin/user.model';
import type { LeadFormRecord } from '../lead-form.model';
import { itemsOf, LeadCompany, referralOf } from '../lead-payload';
import { hasReferrer } from '../referral/referral';

/** The values with which a new lead begins. */
export interface LeadDefaults {
  estimatorId?: number;
  tax: TaxModel | null;
  /** Id of the company's default source of leads. */
  refferedBy: number | null;
}

type Place = Partial<
  Pick<
    LeadModel | ClientModel,
    'additionalInfo' | 'address' | 'city' | 'country' | 'latitude' | 'longitude' | 'state' | 'zip'
  >
>;

export function addressOf(place: Place = {}): AddressInfo {
  const text = (part: keyof Place) => String(place[part] ?? '');
  const [address, city, state, zip] = [text('address'), text('city'), text('state'), text('zip')];
  const additionalInfo = text('additionalInfo');
  return {
    address,
    city,
    state,
    zip,
    additionalInfo,
    country: text('country'),
    latitude: Number(place.latitude) || 0,
    longitude: Number(place.longitude) || 0,
    fullAddress: convertAddress(address, city, state, zip, additionalInfo),
  };
}

/** Copies a lead for the form, or begins a new one. */
export function startLead(
  given: LeadFormRecord | null | undefined,
  defaults: LeadDefaults,
): LeadFormRecord {
  const { files = [], ...rest } = given ?? {};
  const lead: LeadFormRecord = {
    ...deepClone(rest),
    files: [...files], // a clone of a picked file would lose its fields
    contacts: deepClone(rest.contacts ?? []),
    addressInfo: deepClone(rest.addressInfo) ?? addressOf(rest),
    isDifferentAddress: !!rest.isDifferentAddress,
    priority: rest.priority || 'Regular',
    isCallClient: rest.isCallClient ?? 1,
  };
  if (!lead._id) {
    lead.estimatorId ??= defaults.estimatorId;
    lead.refferedBy ??= defaults.refferedBy ?? undefined;
    lead.tax ??= { ...defaults.tax };
  }
  lead.estimatorId ||= NOT_ASSIGNED;
  return lead;
}

/** The fields that a lead takes over from its client at once. */
export function fromClient(client: Partial<ClientModel> | null | undefined) {
  const contacts = client?.contacts ?? [];
  return {
    contacts,
    projectContact: contacts[0],
    projectContactId: contacts[0]?._id,
    addressInfo: addressOf(client ?? {}),
  } satisfies LeadFormRecord;
}

/** The client's own tax; undefined if the company's default applies. */
export function taxOfClient(
  { tax }: ClientModel,
  companyTax: (tax: TaxModel) => TaxModel | undefined,
): TaxModel | undefined {
  return tax?.name ? { ...(companyTax(tax) ?? tax) } : undefined;
}

export interface LeadRequirements {
  client: boolean;
  source: boolean;
  zip: boolean;
}

/** Whether a lead has all that the server needs. */
export function isComplete(lead: LeadFormRecord, needs: LeadRequirements): boolean {
  const { addressInfo, client, projectContact, refferedBy } = lead;
  const parts = [addressInfo?.address, addressInfo?.city, addressInfo?.state];
  if (needs.zip) parts.push(addressInfo?.zip);
  // a lead never loses its address
  const keepsAddress = !lead.address || !!addressInfo?.address?.trim();
  return (
    keepsAddress &&
    (!lead.isDifferentAddress || parts.every((part) => part?.trim())) &&
    // an old lead without a source can be corrected all the same
    (!needs.source || !!refferedBy || !!lead._id) &&
    (!needs.client || (!!client?._id && !!projectContact)) &&
    hasReferrer(lead)
  );
}

/** The lead as its screen gets it: with the records of its items, of which the form has only the ids. */
export const finishedLead = (lead: LeadFormRecord, company: LeadCompany): LeadFormRecord => ({
  ...lead,
  ...referralOf(lead, company),
  services: itemsOf(lead, 'services', company),
  products: itemsOf(lead, 'products', company),
  bundles: itemsOf(lead, 'bundles', company),
});
