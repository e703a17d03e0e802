import { inject, Service } from '@angular/core';
import type { Contact } from '../../../../server/clients/records';
import { areIdsEqual, newTemporaryId } from '../../core/records';
import { contactPart } from '../../leads/lead-payload';
import type { WaitingPath } from '../../offline/calls';
import { ChangesService } from '../../offline/changes.service';
import { MARK } from '../../offline/replay/outcome';
import { RequestQueueService } from '../../offline/queue/request-queue.service';
import { SyncEndpoints } from '../../offline/queue/sync-endpoints';
import { WaitingWorkService } from '../../offline/queue/waiting-work.service';
import { AskService } from '../../offline/ask.service';
import type { ClientModel } from '../../company/models/client.model';
import { ContactModel, getListedContact } from '../../company/models/contact.model';
import { isFlagSet } from '../../company/models/raw';
import { changedSince, creationWithContacts } from '../client-payload';
import { ClientService } from '../client.service';
import { waitingChanges } from '../waiting-clients';
import {
  chosen,
  ClientContacts,
  contactPayload,
  withContact,
  withoutContact,
  withPrimary,
} from './client-contacts';

interface ContactReply {
  data?: { contacts?: Contact[]; contact_id?: number };
}

type Change = (client: ClientModel) => ClientContacts;

/**
 * Saves and deletes the contacts of a client, on the device too. If the client still waits to be made, the change goes
 * into their queued creation; any other change is queued by itself.
 */
@Service()
export class ClientContactsService {
  private readonly ask = inject(AskService);
  private readonly changes = inject(ChangesService);
  private readonly clients = inject(ClientService);
  private readonly queue = inject(RequestQueueService);
  private readonly work = inject(WaitingWorkService);

  /**
   * Saves a contact, and gives the client's contacts as they are then; undefined after a failure, as the user has been
   * told. A contact without `_id` is a new one; of a known one only what the user has changed is saved. `client`: as
   * the user saw them when they began. `onRefused` gets the body of a refusal, and returns true if it tells the user
   * itself. `isWanted`: see `ChangesService.update`.
   */
  async save(
    client: ClientModel,
    contact: Partial<ContactModel>,
    onRefused?: (reply: unknown) => boolean | void,
    isWanted?: () => boolean,
  ): Promise<ClientContacts | undefined> {
    const id = await this.clients.idNow(client._id);
    const { _id, idIn } = await this.idsOf({ _id: contact._id ?? newTemporaryId() });
    const saved = { ...contact, _id };
    const known = client.contacts?.find((other) => areIdsEqual(other._id, contact._id));
    const changed: Change = (before) => {
      const name = { _id: idIn(before) };
      const isThere = before.contacts?.some((other) => areIdsEqual(other._id, name._id));
      return withContact(before, {
        ...(known && isThere ? changedSince(contact, known) : saved),
        ...name,
      });
    };
    const queued = await this.clients.changeCreation(id, (body) =>
      creationWithContacts(body, changed),
    );
    if (queued) return queued === 'waiting' ? this.show(client, id, changed) : undefined;

    const { primaryContact } = client;
    const isChosen = isFlagSet(contact.isPrimary) && !areIdsEqual(primaryContact?._id, contact._id);
    const payload = contactPayload(id, saved);
    let reply: ContactReply | undefined;
    const onTaken = (taken: unknown) => void (reply = taken as ContactReply);
    // one mark for all versions of a new contact: whichever arrives, there is one
    const own = { tmp_contact_id: _id, [MARK]: `make contact ${_id}` };
    const outcome = contact._id
      ? await this.changes.update(`/contacts/update/${_id}`, {
          body: { ...payload, ...(isChosen && chosen(contact)) },
          seen: {
            ...(known && contactPayload(id, known)),
            ...(isChosen && chosen(primaryContact)),
          },
          onTaken,
          onRefused,
          isWanted,
        })
      : await this.changes.update('/contacts/create', {
          body: { ...payload, ...own },
          seen: chosen(primaryContact),
          onTaken,
          onRefused,
          isWanted,
        });
    if (outcome === 'failed') return undefined;
    if (outcome === 'waiting') return this.show(client, id, changed);
    // the user has changed nothing
    if (!reply) return client;
    const contacts = reply.data?.contacts?.map(getListedContact);
    if (!contacts) return void this.ask.tell({});
    const made = contacts.find((one) => areIdsEqual(one._id, reply?.data?.contact_id));
    // a colleague has chosen another primary contact meanwhile: the user, who is still here, is asked
    if (!contact._id && isChosen && made && !isFlagSet(made.isPrimary))
      return this.save({ ...client, contacts }, { ...made, isPrimary: 1 }, undefined, isWanted);
    // the server's contacts lack changes that are still queued
    const waiting = await this.work.readToShow();
    const now = waitingChanges(waiting)({ _id: id, ...withPrimary(contacts) } as ClientModel);
    return this.show(client, id, () => withPrimary(now.contacts!, now.primaryContactId));
  }

  /**
   * Renames the contacts who have the client's `former` name: the form of a new client copies it, and letters address the
   * contact. A company's contact has a name of their own and keeps it, as does one whom a colleague has renamed.
   */
  async followName(clientId: number, former: string): Promise<void> {
    const client = await this.clients.fetch(clientId);
    if (!client?.name || client.name === former) return;
    for (const contact of client.contacts ?? []) {
      if (contact.name === former) await this.save(client, { ...contact, name: client.name });
    }
  }

  /** Deletes a contact, with the same result as `save`. The caller asks the user first. */
  async delete(
    client: ClientModel,
    contact: Partial<ContactModel>,
  ): Promise<ClientContacts | undefined> {
    const id = await this.clients.idNow(client._id);
    const { _id, idIn } = await this.idsOf(contact);
    const changed: Change = (before) => withoutContact(before, { _id: idIn(before) });
    const queued = await this.clients.changeCreation(id, (body) =>
      creationWithContacts(body, changed),
    );
    // the name is for the user, as long as the deletion waits
    const body = { cc_name: contact.name, cc_client_id: id };
    const seen = contactPayload(id, contact);
    const outcome =
      queued ?? (await this.changes.update(`/contacts/delete/${_id}`, { body, seen }));
    if (outcome === 'failed') return undefined;
    const { primaryContact } = changed(client);
    if (queued && primaryContact) await this.moveProjects(_id, primaryContact, id);
    const wasPrimary = areIdsEqual(client.primaryContactId, idIn(client));
    if (!queued && outcome === 'waiting' && wasPrimary && primaryContact?._id) {
      // the server would choose among those whom it knows by then
      const path: WaitingPath = `/contacts/update/${primaryContact._id}`;
      const before = contactPayload(id, { ...primaryContact, isPrimary: 0 });
      await this.changes.update(path, { body: { cc_client_id: id, cc_primary: 1 }, seen: before });
    }
    return this.show(client, id, changed);
  }

  /**
   * Gives the queued projects of a deleted contact to the primary one. The server doesn't get to know the deleted one, and
   * would choose whoever is the primary contact by then.
   */
  private async moveProjects(
    id: number,
    to: Partial<ContactModel>,
    clientId: number,
  ): Promise<void> {
    const leads = (await this.queue.getStoredRequestsByURL(SyncEndpoints.lead.create)) ?? [];
    const own = leads.filter(({ obj }) => areIdsEqual(obj?.lead_contact_id, id));
    const contact = { lead_contact_id: to._id, lead_contact: contactPart(to, clientId) };
    for (const lead of own)
      await this.queue.editRequest(lead.id, ({ obj }) => ({ obj: { ...obj, ...contact } }));
  }

  /** The id by which the server knows the contact, and a function for their id in a record, which may be older. */
  private async idsOf(contact: Partial<ContactModel>) {
    const _id = await this.clients.idNow(contact._id!, 'contact');
    const isIt = (other: Partial<ContactModel>) =>
      [_id, contact._id].some((id) => areIdsEqual(other._id, id));
    const idIn = ({ contacts }: ClientModel) => contacts?.find(isIt)?._id ?? _id;
    return { _id, idIn };
  }

  private async show(client: ClientModel, id: number, changed: Change): Promise<ClientContacts> {
    await this.clients.patch(id, (before) => ({ ...before, ...changed(before) }));
    return changed(client);
  }
}
