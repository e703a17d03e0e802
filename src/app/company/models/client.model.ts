/*
 * Turns a raw client, from the server or from the app's queue, into the model that the app works
 * with, and does the same for a client's addresses. The tables of names drive both the types and
 * the copying of fields; what needs a conversion or has several possible sources is set by hand.
 * Contacts are read first, because the id of the primary contact may have to come from them. Leads
 * and tasks go back through the shared formatters.
 */
import type { Client, ClientAddress as RawAddress } from '../../../../server/clients/records';
import type { Tag } from '../../../../server/company/records';
import { taxModel } from '../configuration';
import type { TaxModel } from '../configuration.model';
import { ContactModel, getFormattedContact, getListedContact, RawContact } from './contact.model';
import type { LeadModel } from './lead.model';
import type { Formatters } from './formatters.service';
import { hasValue, Raw, Renamed, renameFields } from './raw';
import type { TaskModel } from './task.model';

/**
 * Maps each name in the model to the name in the raw record. `ClientModel` is derived from the
 * same table, so a changed entry changes the type and the copied field together.
 */
const clientNames = {
  address: 'client_address',
  city: 'client_city',
  state: 'client_state',
  country: 'client_country',
  zip: 'client_zip',
  additionalInfo: 'client_main_intersection',
  latitude: 'client_lat',
  longitude: 'client_lng',
  workordersCount: 'workorders_count',
} as const;

const estimateTotals = {
  confirmed: 'confirmed_total',
  declined: 'declined_total',
  estimates: 'estimates_total',
  inProgress: 'inprogress_total',
} as const;

const salesTotals = {
  inProgress: 'inprogress',
  paid: 'paid',
  total: 'total',
  paidPercent: 'paid_percent',
} as const;

export interface ClientModel extends Renamed<Client, typeof clientNames> {
  /**
   * NaN if the record has none of the three ids that are tried.
   */
  _id: number;
  /** Type of the client: 1 residential, 2 commercial, 3 municipal. */
  type: number;
  name?: string | null;
  brandId: number;
  tagNames?: (string | Raw<Tag>)[] | null;
  /** The client's own tax; without one the company's default applies. */
  tax?: TaxModel;
  /**
   * Undefined if the record only has a single `contact`; that one is then found in
   * `primaryContact`.
   */
  contacts?: Partial<ContactModel>[];
  primaryContactId?: number | null;
  primaryContact?: Partial<ContactModel>;
  leads?: LeadModel[];
  tasks?: TaskModel[];
  totalEstimates?: Renamed<Client['estimates_totals'], typeof estimateTotals>;
  totalSales?: Renamed<Client['sales_totals'], typeof salesTotals>;
}

/**
 * Tags come as plain texts or as records, and both end up as names. A missing client or list gives
 * an empty list.
 */
export const tagsOfClient = (client?: Pick<ClientModel, 'tagNames'>) =>
  (client?.tagNames ?? []).map((tag) => (typeof tag === 'string' ? tag : tag.name));

/** A client as the server sends it, or as the app has queued it. */
export type RawClient = Omit<Raw<Client>, 'contacts' | 'tags' | 'client_tags'> & {
  clientId?: number | null;
  tags?: (string | Raw<Tag>)[] | null;
  client_tags?: (string | Raw<Tag>)[] | null;
  contacts?: RawContact | RawContact[] | null;
  contact?: RawContact | null;
};

/**
 * Alternative names are joined by `||`, so an empty text or a 0 also passes on to the next one.
 * The last part of `primaryContactId` repeats the first on purpose: if no contact has an id
 * either, a null stays null and isn't turned into undefined.
 */
export function getFormattedClient(raw: RawClient, models: Formatters): ClientModel {
  const { contacts, primaryContact } = contactsOf(raw);
  const { estimates_totals, sales_totals } = raw;
  return {
    _id: Number(raw.id || raw.client_id || raw.clientId),
    type: Number(raw.client_type),
    name: raw.name || raw.client_name,
    ...renameFields(raw, clientNames),
    brandId: Number(raw.brand_id || raw.client_brand_id),
    tagNames: raw.tags || raw.client_tags,
    tax: taxOf(raw),
    contacts,
    primaryContact,
    primaryContactId: raw.primary_contact_id || primaryContact?._id || raw.primary_contact_id,
    leads: raw.leads?.map((lead) => models.getFormattedLead(lead)),
    tasks: raw.tasks?.map((task) => models.getFormattedTask(task)),
    totalEstimates: estimates_totals ? renameFields(estimates_totals, estimateTotals) : undefined,
    totalSales: sales_totals ? renameFields(sales_totals, salesTotals) : undefined,
  };
}

/** Reads the client's own tax. An empty value isn't a tax of 0%: the company's default applies then. */
function taxOf({
  client_tax_name: name,
  client_tax_value: value,
  client_tax_rate: rate,
}: RawClient) {
  // Only a missing name rules a tax out here; a null one becomes an empty text. A value of 0 with
  // a rate of 1 passes and gives a tax of 0%, which keeps an exempt client from getting the
  // company's default.
  if (name === undefined || !hasValue(value) || !hasValue(rate)) return undefined;
  return taxModel(name ?? '', value, rate);
}

/**
 * Reads a client's contacts. A profile has a list of them; other records have one contact, or only its name, phone and
 * e-mail.
 */
function contactsOf(raw: RawClient): Pick<ClientModel, 'contacts' | 'primaryContact'> {
  const { contacts, contact } = raw;
  const primaryContact = raw.primary_contact ? getFormattedContact(raw.primary_contact) : undefined;
  // Must come before the checks below: an empty list is an answer too, and no primary contact is
  // made up for it.
  if (Array.isArray(contacts)) return { contacts: contacts.map(getListedContact), primaryContact };
  if (!contacts && contact) {
    return { primaryContact: primaryContact ?? getFormattedContact(contact) };
  }
  // Without any contact record, this makes one of the client's own `cc_` fields. It has no `_id`,
  // so `primaryContactId` then keeps what the record says.
  const only = contacts
    ? getFormattedContact(contacts)
    : { name: raw.cc_name, phone: raw.cc_phone, email: raw.cc_email };
  // The same object serves as list entry and primary contact unless the record names a primary
  // one.
  return { contacts: [only], primaryContact: primaryContact ?? only };
}

const addressNames = {
  _id: 'id',
  clientId: 'client_id',
  fullAddress: 'full_address',
  street: 'address',
  city: 'city',
  state: 'state',
  country: 'country',
  zip: 'zip',
  latitude: 'latitude',
  longitude: 'longitude',
  name: 'name',
} as const;

const addressLeadNames = { _id: 'lead_id', no: 'lead_no' } as const;

/** An address at which the client has projects. */
export interface ClientAddress extends Renamed<RawAddress, typeof addressNames> {
  /**
   * Empty, never undefined, if the raw address has no leads.
   */
  leads: Renamed<RawAddress['leads'][number], typeof addressLeadNames>[];
}

export function getFormattedClientAddress(raw: Raw<RawAddress>): ClientAddress {
  return {
    ...renameFields(raw, addressNames),
    leads: (raw.leads ?? []).map(getFormattedClientAddressLead),
  };
}

export function getFormattedClientAddressLead(
  raw: Raw<RawAddress['leads'][number]>,
): ClientAddress['leads'][number] {
  return renameFields(raw, addressLeadNames);
}
