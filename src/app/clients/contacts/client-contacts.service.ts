import { inject, Service } from '@angular/core';
import type { Contact } from '../../../../server/clients/records';
import { areIdsEqual, newTemporaryId } from '../../core/records';
import { ChangesService } from '../../offline/changes.service';
import { ClientDetailsCopies } from '../../offline/lists/client-details-copies.service';
import { AskService } from '../../signin/ask.service';
import type { ClientModel } from '../../signin/models/client.model';
import { ContactModel, getListedContact } from '../../signin/models/contact.model';
import { ClientContacts, contactPayload, withContact, withoutContact } from './client-contacts';

interface ContactReply {
  data?: { contacts?: Contact[]; contact_id?: number };
}

/** Saves and deletes the contacts of a client, on the device too. */
@Service()
export class ClientContactsService {
  private readonly ask = inject(AskService);
  private readonly changes = inject(ChangesService);
  private readonly copies = inject(ClientDetailsCopies);

  /**
   * Gives the client's contacts as they are after that; nothing when it has failed, as the user has been told. A contact
   * without `_id` is a new one. `onRefused` gets the body of a refusal, and tells the user itself when it returns true.
   */
  async save(
    client: ClientModel,
    contact: Partial<ContactModel>,
    onRefused?: (reply: unknown) => boolean | void,
  ): Promise<ClientContacts | undefined> {
    const path = contact._id ? `/contacts/update/${contact._id}` : '/contacts/create';
    let reply: ContactReply = {};
    const outcome = await this.changes.send(
      path,
      contactPayload(client._id, contact),
      (taken) => (reply = taken as ContactReply),
      onRefused,
    );
    if (outcome === 'failed') return undefined;
    if (outcome === 'waiting') {
      return this.keep(client, withContact(client, { _id: newTemporaryId(), ...contact }));
    }
    const contacts = reply.data?.contacts?.map(getListedContact);
    if (!contacts) return void this.ask.tell({});
    const primaryContact = contacts.find(({ isPrimary }) => isPrimary) ?? contacts.at(0);
    return this.keep(client, { contacts, primaryContact, primaryContactId: primaryContact?._id });
  }

  /** As `save`. The caller asks the user first. */
  async delete(
    client: ClientModel,
    contact: Partial<ContactModel>,
  ): Promise<ClientContacts | undefined> {
    const outcome = await this.changes.send(`/contacts/delete/${contact._id}`, {});
    if (outcome === 'failed') return undefined;
    return this.keep(client, withoutContact(client, contact));
  }

  private async keep({ _id }: ClientModel, contacts: ClientContacts): Promise<ClientContacts> {
    await this.copies.change(_id, (copy) =>
      areIdsEqual(copy._id, _id) ? { ...copy, ...contacts } : copy,
    );
    return contacts;
  }
}
