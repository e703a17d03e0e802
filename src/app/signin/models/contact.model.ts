import type { Contact, Flag, Tag } from '../../../../server/records';
import type { Raw } from './raw';

/** Somebody to talk to at a client's. */
export interface ContactModel {
  _id: number;
  title?: string | null;
  name?: string | null;
  email?: string | null;
  phone?: string | null;
  isPrimary?: Flag | null;
  /** The phone as it is written where the client lives. */
  phoneLocal?: string | null;
}

/** The server's, or one that the app has made itself. */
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

/** A label that clients and leads are sorted by. */
export interface TagModel {
  id: number;
  name: string;
}

export function getFormattedTag(raw: Raw<Tag>): TagModel {
  return { id: Number(raw.tag_id || raw.id), name: raw.text || raw.name || '' };
}
