import { areIdsEqual } from '../core/records';
import { getClientFromFullLeadPayload } from '../leads/lead-payload';
import { isAbout, keyOf } from '../offline/calls';
import { SyncEndpoints } from '../offline/queue/sync-endpoints';
import { clientChange } from '../offline/replay/later-changes';
import { Call, withServerIds } from '../offline/queue/temporary-ids';
import type { Entry, ServerIds, Waiting } from '../offline/queue/waiting-work';
import type { ClientModel } from '../company/models/client.model';
import type { ContactModel } from '../company/models/contact.model';
import { updatedClient } from './client-payload';
import { ClientContacts, contactIn, withContact, withoutContact } from './contacts/client-contacts';

/** The client whom a queued request will make. An unreadable request gives undefined, and hides no other client. */
export function clientIn({ list, path, body }: Entry): ClientModel | undefined {
  if (list !== 'requests' || path !== SyncEndpoints.clients.create) return undefined;
  try {
    return getClientFromFullLeadPayload(body);
  } catch (error) {
    return void console.error("Error while reading a waiting client's creation: ", error);
  }
}

/** Returns a function that applies the user's queued changes to the server's version of a client. */
export function waitingChanges({ entries, ids }: Waiting): (client: ClientModel) => ClientModel {
  const changes = [...entries]
    .sort((a, b) => a.note.at - b.note.at)
    .flatMap((entry) => {
      const { list, path } = entry;
      if (list === 'requests') return editedIn(entry, ids) ?? [];
      if (list !== 'post_requests' || !isAbout(path, 'client', 'contact')) return [];
      const call = withServerIds(entry, ids);
      return (client: ClientModel) => changedBy(client, call);
    });
  return (client) => changes.reduce((before, changed) => changed(before), client);
}

/** Finds changes in a queued creation whose client the server already has: they were made while it waited. */
function editedIn(entry: Entry, ids: ServerIds) {
  const made = clientIn(entry);
  const id = made && ids[`client_${made._id}`];
  if (!id) return undefined;
  return (client: ClientModel): ClientModel => {
    if (!areIdsEqual(client._id, id)) return client;
    // sorted by their ids, the server's contacts have the order of the creation's rows
    const known = (client.contacts ?? []).map(({ _id }) => Number(_id)).sort((a, b) => a - b);
    const contacts = (made.contacts ?? []).map((one, row) => ({
      ...one,
      _id: known[row] ?? one._id,
    }));
    const left = known
      .slice(contacts.length)
      .reduce<ClientContacts>((before, _id) => withoutContact(before, { _id }), client);
    const people = contacts.reduce(withContact, left);
    return { ...updatedClient(client, clientChange(entry.body, id).body), ...people };
  };
}

function changedBy(client: ClientModel, { path, body }: Call): ClientModel {
  const [key, id] = [keyOf(path), path.split('/').at(-1)];
  const { contacts = [] } = client;
  const known = contacts.find(({ _id }) => areIdsEqual(_id, id));
  if (key === '/clients/update/:client')
    return areIdsEqual(id, client._id) ? updatedClient(client, body) : client;
  if (key === '/contacts/create' && areIdsEqual(body.cc_client_id, client._id)) {
    const contact = contactIn(body);
    // the server may have it already, and only its answer is missing
    const isIt = ({ name, phone, email }: Partial<ContactModel>) =>
      name === contact.name && (phone || email) === (contact.phone || contact.email);
    const _id = contacts.find(isIt)?._id ?? Number(body.tmp_contact_id);
    return { ...client, ...withContact(client, { ...contact, _id }) };
  }
  if (!known) return client;
  if (key === '/contacts/update/:contact')
    return { ...client, ...withContact(client, { ...contactIn(body), _id: known._id }) };
  return key === '/contacts/delete/:contact'
    ? { ...client, ...withoutContact(client, { _id: known._id! }) }
    : client;
}
