import { areIdsEqual } from '../../core/records';
import type { Payload } from '../../offline/offline-request';
import type { ClientModel } from '../../signin/models/client.model';
import type { ContactModel } from '../../signin/models/contact.model';

/** What a change of one contact can change in its client. */
export type ClientContacts = Pick<ClientModel, 'contacts' | 'primaryContact' | 'primaryContactId'>;

export function contactPayload(clientId: number, contact: Partial<ContactModel>): Payload {
  return {
    cc_client_id: clientId,
    cc_email: contact.email ?? '',
    cc_name: contact.name,
    cc_title: contact.title,
    cc_phone: contact.phone?.replace('+', '') ?? '',
    cc_primary: contact.isPrimary ?? '',
  };
}

/** With a new contact at the end, or a changed one in its place. */
export function withContact(client: ClientModel, contact: Partial<ContactModel>): ClientContacts {
  const { contacts = [], primaryContactId } = client;
  const isIt = ({ _id }: Partial<ContactModel>) => areIdsEqual(_id, contact._id);
  const all = contacts.some(isIt)
    ? contacts.map((other) => (isIt(other) ? { ...other, ...contact } : other))
    : [...contacts, contact];
  return withPrimary(all, contact.isPrimary ? contact._id : primaryContactId);
}

/** When the primary contact goes, the first one that is left takes its place. */
export function withoutContact(client: ClientModel, contact: Partial<ContactModel>) {
  const { contacts = [], primaryContactId } = client;
  const left = contacts.filter(({ _id }) => !areIdsEqual(_id, contact._id));
  return withPrimary(left, primaryContactId);
}

function withPrimary(all: Partial<ContactModel>[], id?: number | null): ClientContacts {
  const primary = all.find(({ _id }) => areIdsEqual(_id, id)) ?? all.at(0);
  const contacts = all.map((contact) => ({
    ...contact,
    isPrimary: contact === primary ? (1 as const) : (0 as const),
  }));
  const primaryContact = contacts.find(({ isPrimary }) => isPrimary);
  return { contacts, primaryContact, primaryContactId: primaryContact?._id };
}
