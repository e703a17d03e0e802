import { areIdsEqual } from '../../core/records';
import type { ClientModel } from '../../company/models/client.model';
import type { ContactModel } from '../../company/models/contact.model';

export type Contact = Partial<ContactModel>;

/**
 * The contact of a project. The screen may have the contact itself, its id or both; after a change the id is the newer of
 * the two. Without either it is the client's primary contact.
 */
export function shownContact(
  client: Pick<ClientModel, 'contacts' | 'primaryContact'> | null | undefined,
  contact?: Contact | null,
  id?: number | null,
): Contact | undefined {
  const listed = id ? client?.contacts?.find(({ _id }) => areIdsEqual(_id, id)) : undefined;
  const isGiven = !!contact && Object.values(contact).some(Boolean);
  if (isGiven && (!listed || areIdsEqual(contact._id, id))) return contact;
  return listed ?? client?.primaryContact;
}
