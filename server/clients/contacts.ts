/** The contacts of clients. */
import { type Body, type Domain, existing, Refusal, text } from '../core/domain.ts';
import { idOf, ifSent, isOn } from '../core/fields.ts';
import type { Store } from '../core/store.ts';
import { leads } from '../leads/tables.ts';
import { contactRow, digitsOf } from './clients.rows.ts';
import { clients, contacts, type StoredContact } from './tables.ts';

export type ContactDetails = Pick<StoredContact, 'title' | 'name' | 'email' | 'phone'>;

/**
 * Keeps one primary contact per client: the mark is taken from whoever has it before it is set. As
 * setting comes last, a contact who was already primary stays so.
 */
function makePrimary(store: Store, { id, client }: StoredContact): void {
  for (const other of store.list(contacts, { client, primary: true })) {
    store.change(contacts, other.id, { primary: false });
  }
  store.change(contacts, id, { primary: true });
}

/** Adds a contact. A client's first contact is the primary one until another becomes it. */
export function addContact(
  store: Store,
  client: number,
  details: ContactDetails,
  primary = false,
): StoredContact {
  // Must be asked before the contact is added, which would otherwise find itself and never count
  // as the first.
  const isFirst = !store.find(contacts, { client });
  // The first contact is primary even if the caller didn't ask for it.
  const contact = store.add(contacts, { client, ...details, primary: isFirst });
  if (primary && !isFirst) makePrimary(store, contact);
  return contact;
}

/** The texts of a contact in which a search looks. */
export const contactTexts = ({ name, email, phone }: StoredContact): string[] => [
  name,
  email,
  phone,
];

function checkedDetails(body: Body, before?: StoredContact): ContactDetails {
  // A field that wasn't sent keeps its former value, or is empty for a new contact. An empty text
  // that was sent stays empty, as ?? passes over only null and undefined.
  const member = (name: keyof ContactDetails) =>
    (ifSent(body[`cc_${name}`], text) ?? before?.[name] ?? '').trim();
  const [name, email, phone] = [member('name'), member('email'), member('phone')];

  // Faults are keyed by form field, so that the reply can name them all at once. The two for
  // cc_phone can't meet: one needs an empty phone, the other a filled one.
  const faults: Record<string, string> = {};
  if (!name) faults.cc_name = 'The name is missing';
  if (!email && !phone) faults.cc_phone = 'A phone number or an e-mail address is needed';
  // The part after the @ needs a dot with text on both sides, so "eve@example" is refused.
  if (email && !/^[^\s@]+@[^\s@.]+(\.[^\s@.]+)+$/.test(email)) {
    faults.cc_email = 'This is not an e-mail address';
  }
  // Besides digits, only signs used in writing numbers and extensions are allowed. "555" fails,
  // having fewer than seven digits.
  if (phone && (/[^\d\s()+.#x-]/i.test(phone) || digitsOf(phone).length < 7)) {
    faults.cc_phone = 'This is not a phone number';
  }
  const [first] = Object.values(faults);
  if (first) throw new Refusal(422, first, { data: faults });
  return { title: member('title'), name, email, phone };
}

/**
 * Returns all contacts of the client, since a new primary contact changes another one too.
 */
const saved = (store: Store, { id, client }: StoredContact) => ({
  contacts: store.list(contacts, { client }).map(contactRow),
  contact_id: id,
});

export const contactsDomain: Domain = {
  calls: {
    'POST /contacts/create': ({ store, body }) => {
      const client = existing(store.get(clients, idOf(body.cc_client_id)), 'client').id;
      const details = checkedDetails(body);
      // a held request may come twice, and nothing marks it
      const contact =
        store.find(contacts, { client, ...details }) ?? addContact(store, client, details);
      if (isOn(body.cc_primary)) makePrimary(store, contact);
      return saved(store, contact);
    },

    'POST /contacts/update/:id': ({ store, params, body }) => {
      const contact = existing(store.get(contacts, idOf(params.id)), 'contact');
      store.change(contacts, contact.id, checkedDetails(body, contact));
      // The mark can only be given here. It is lost when another contact gets it.
      if (isOn(body.cc_primary)) makePrimary(store, contact);
      return saved(store, contact);
    },

    'POST /contacts/delete/:id': ({ store, params }) => {
      const contact = store.get(contacts, idOf(params.id));
      // A repeated deletion finds nothing and succeeds.
      if (!contact) return;
      const { id, client } = contact;
      // Removing first means that find can only give another contact. If there is none, the
      // refusal has to undo the removal, and the test finds the contact still there.
      store.remove(contacts, id);
      const next = store.find(contacts, { client });
      if (!next) throw new Refusal(409, 'The last contact of a client cannot be deleted');
      if (contact.primary) makePrimary(store, next);
      // Read after a possible handover, so it is the contact who is primary now. The leads of the
      // deleted contact move to this one, so that none points to a contact who is gone.
      const primary = store.find(contacts, { client, primary: true })!.id;
      for (const lead of store.list(leads, { client, contact: id })) {
        store.change(leads, lead.id, { contact: primary });
      }
    },
  },
};
