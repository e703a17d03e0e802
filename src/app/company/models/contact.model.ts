import type { Contact } from '../../../../server/clients/records';
import { Raw, Renamed, renameFields } from './raw';

const listedNames = {
  title: 'cc_title',
  name: 'cc_name',
  email: 'cc_email',
  isPrimary: 'cc_print',
  phoneLocal: 'cc_phone_view',
  cc_email_check: 'cc_email_check',
  cc_email_manual_approve: 'cc_email_manual_approve',
  cc_phone_clean: 'cc_phone_clean',
} as const;

/** A contact person of a client. */
export interface ContactModel extends Renamed<Contact, typeof listedNames> {
  _id: number;
  phone?: string | null;
}

/** A contact as the server sends it, or one that the app has made itself. */
export type RawContact = Raw<Contact> & {
  title?: string | null;
  name?: string | null;
  email?: string | null;
  phone?: string | null;
};

export function getFormattedContact(raw: RawContact | null | undefined): Partial<ContactModel> {
  if (!raw) return {};
  return {
    _id: Number(raw.cc_id),
    title: raw.cc_title || raw.title,
    name: raw.cc_name || raw.name,
    email: raw.cc_email || raw.email,
    phone: raw.cc_phone || raw.cc_phone_view || raw.phone,
    isPrimary: raw.cc_print,
    phoneLocal: raw.cc_phone_view,
  };
}

/** Reads a contact from a client's list, which has more fields than a single contact. */
export function getListedContact(raw: Raw<Contact>): ContactModel {
  return {
    _id: Number(raw.cc_id),
    ...renameFields(raw, listedNames),
    phone: raw.cc_phone || raw.cc_phone_view,
  };
}
