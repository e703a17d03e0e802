import { areIdsEqual } from '../core/records';
import { getClientFromFullLeadPayload } from '../leads/lead-payload';
import { SyncEndpoints } from '../offline/sync-endpoints';
import { Call, withServerIds } from '../offline/temporary-ids';
import type { Entry, Waiting } from '../offline/waiting-work';
import type { ClientModel } from '../signin/models/client.model';
import type { ContactModel } from '../signin/models/contact.model';
import { updatedClient } from './client-payload';
import { contactIn, withContact, withoutContact } from './contacts/client-contacts';

/** The client whom a waiting request is to make. What can't be read gives none, and hides no other. */
export function clientIn({ list, path, body }: Entry): ClientModel | undefined {
  if (list !== 'requests' || path !== SyncEndpoints.clients.create) return undefined;
  try {
    return getClientFromFullLeadPayload(body);
  } catch (error) {
    return void console.error("Error while reading a waiting client's creation: ", error);
  }
}

/** Gives a client as the server has them the user's changes that it doesn't have yet. */
export function waitingChanges({ entries, ids }: Waiting): (client: ClientModel) => ClientModel {
  const calls = entries
    .filter(({ list, path }) => list === 'post_requests' && /^\/(clients|contacts)\//.test(path))
    .sort((a, b) => a.note.at - b.note.at)
    .map((entry) => withServerIds(entry, ids));
  return (client) => calls.reduce(changedBy, client);
}

function changedBy(client: ClientModel, { path, body }: Call): ClientModel {
  const [, action, id] = /^\/(\w+\/\w+)\/?(\d*)$/.exec(path) ?? [];
  const { contacts = [] } = client;
  const known = contacts.find(({ _id }) => areIdsEqual(_id, id));
  if (action === 'clients/update')
    return areIdsEqual(id, client._id) ? updatedClient(client, body) : client;
  if (action === 'contacts/create' && areIdsEqual(body.cc_client_id, client._id)) {
    const contact = contactIn(body);
    // the server may have it already, and only its answer is missing
    const isIt = ({ name, phone, email }: Partial<ContactModel>) =>
      name === contact.name && (phone || email) === (contact.phone || contact.email);
    const _id = contacts.find(isIt)?._id ?? Number(body.tmp_contact_id);
    return { ...client, ...withContact(client, { ...contact, _id }) };
  }
  if (!known) return client;
  if (action === 'contacts/update')
    return { ...client, ...withContact(client, { ...contactIn(body), _id: known._id }) };
  return action === 'contacts/delete'
    ? { ...client, ...withoutContact(client, { _id: known._id! }) }
    : client;
}
