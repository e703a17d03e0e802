import { areIdsEqual } from '../../core/records';
import { plainPhone } from '../../formengine/controls/phone/phone-entry';
import type { Payload } from '../../offline/queue/offline-request';
import type { ClientModel } from '../../company/models/client.model';
import type { ContactModel } from '../../company/models/contact.model';
import { isFlagSet } from '../../company/models/raw';

/** The fields of a client that a change of one contact can change. */
export type ClientContacts = Pick<ClientModel, 'contacts' | 'primaryContact' | 'primaryContactId'>;

export function contactPayload(clientId: number, contact: Partial<ContactModel>) {
  return {
    cc_client_id: clientId,
    cc_email: contact.email ?? '',
    cc_name: contact.name,
    cc_title: contact.title,
    cc_phone: plainPhone(contact.phone ?? '').replace('+', ''),
    cc_primary: isFlagSet(contact.isPrimary) ? 1 : 0,
  };
}

/** The client's primary contact, as the calls of contacts name them. The server only marks the chosen one. */
export const chosen = (contact?: Partial<ContactModel>) => ({
  cc_id: contact?._id,
  primary: contact?.name,
});

/** Reads a contact from a payload, with only the fields that it names. */
export function contactIn(payload: Payload): Partial<ContactModel> {
  const names = ['email', 'name', 'title', 'phone'].filter((name) => `cc_${name}` in payload);
  return {
    ...Object.fromEntries(names.map((name) => [name, payload[`cc_${name}`]])),
    ...('cc_primary' in payload && { isPrimary: Number(payload.cc_primary) > 0 ? 1 : 0 }),
  };
}

/** The fields of a client's creation that hold the contacts. If none is marked, the first is the primary one. */
export function contactColumns(contacts: Partial<ContactModel>[]): Payload {
  const primary = contacts.find(({ isPrimary }) => isPrimary) ?? contacts.at(0);
  const column = (of: (contact: Partial<ContactModel>) => unknown) =>
    contacts.map((contact) => of(contact) || null);
  return {
    contacts,
    cc_title: primary?.title,
    cc_phone: primary?.phone || null,
    cc_email: primary?.email,
    client_email: column(({ email }) => email),
    client_name: column(({ name }) => name),
    client_phone: column(({ phone }) => phone),
    client_title: column(({ title }) => title),
    client_print: contacts.map((contact) => (contact === primary ? '1' : '0')),
  };
}

/** Adds a new contact at the end of a client's contacts, or puts a changed one in its place. */
export function withContact(client: ClientContacts, contact: Partial<ContactModel>) {
  const { contacts = [], primaryContactId } = client;
  const isIt = ({ _id }: Partial<ContactModel>) => areIdsEqual(_id, contact._id);
  const all = contacts.some(isIt)
    ? contacts.map((other) => (isIt(other) ? edited(other, contact) : other))
    : [...contacts, contact];
  return withPrimary(all, contact.isPrimary ? contact._id : primaryContactId);
}

/** Removes a contact from a client. If it was the primary one, the first that is left takes its place. */
export function withoutContact(client: ClientContacts, contact: Pick<ContactModel, '_id'>) {
  const { contacts = [], primaryContactId } = client;
  const left = contacts.filter(({ _id }) => !areIdsEqual(_id, contact._id));
  return withPrimary(left, primaryContactId);
}

/** Applies changes to a contact, and drops the server's checks of a phone or e-mail that has changed. */
function edited(before: Partial<ContactModel>, contact: Partial<ContactModel>) {
  const { phone = before.phone, email = before.email } = contact;
  return {
    ...before,
    ...contact,
    ...(phone !== before.phone && { phoneLocal: phone, cc_phone_clean: undefined }),
    ...(email !== before.email && { cc_email_check: undefined }),
  };
}

export function withPrimary(all: Partial<ContactModel>[], id?: number | null): ClientContacts {
  const primary =
    all.find(({ _id }) => areIdsEqual(_id, id)) ??
    all.find(({ isPrimary }) => isPrimary) ??
    all.at(0);
  const contacts = all.map((contact) => ({
    ...contact,
    isPrimary: contact === primary ? (1 as const) : (0 as const),
  }));
  const primaryContact = contacts.find(({ isPrimary }) => isPrimary);
  return { contacts, primaryContact, primaryContactId: primaryContact?._id };
}
