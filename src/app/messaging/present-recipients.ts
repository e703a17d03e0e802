import { shownContact } from '../clients/client-card/shown-contact';
import type { ClientModel } from '../company/models/client.model';
import type { ContactModel } from '../company/models/contact.model';
import { areIdsEqual } from '../core/records';
import { receivesTexts } from '../formengine/controls/phone/phone-entry';
import type { MailDetails } from './mail';

/** How a client's contact can be reached. */
export type Reachable = Partial<Pick<ContactModel, '_id' | 'email' | 'phone'>>;

/**
 * The contacts of a client as the user sees them, for the `seenContacts` of a message. Some records have the list without the
 * project's contact, or only that one and the primary one.
 */
export function contactsSeen(
  client?: Pick<ClientModel, 'contacts' | 'primaryContact'>,
  projectContact?: Reachable,
): Reachable[] {
  const contacts = [...(client?.contacts ?? []), projectContact, client?.primaryContact];
  return contacts.flatMap((contact) => {
    const { _id, email, phone } = contact ?? {};
    return _id ? { _id, email, phone } : [];
  });
}

/**
 * The present address of a recipient: a colleague may have corrected that of the contact who had it `before`. One that the
 * user has typed stays.
 */
export function correctedAddress(
  address: string,
  field: 'email' | 'phone',
  before: readonly Reachable[] = [],
  now: readonly Reachable[] = [],
): string {
  const seen = before.find((contact) => contact[field] === address);
  return now.find(({ _id }) => areIdsEqual(_id, seen?._id))?.[field] || address;
}

const FIELDS = { emails: 'email', phones: 'phone' } as const;
export type RecipientKind = keyof typeof FIELDS;

/** The recipients whom the user has chosen when the client had the contacts `before`, at their present addresses. */
export function chosenRecipients(
  kind: RecipientKind,
  chosen: readonly string[],
  before?: readonly Reachable[],
  now?: readonly Reachable[],
): string[] {
  const present = chosen.map((address) => correctedAddress(address, FIELDS[kind], before, now));
  return [...new Set(present)];
}

/**
 * The recipients of a message that its caller has addressed to `given`, as `presentAddresses` gives them. Text messages go only to
 * numbers that receive them.
 */
export function presentRecipients(...whose: Parameters<typeof presentAddresses>): string[] {
  const recipients = presentAddresses(...whose);
  return whose[2] === 'phones' ? recipients.filter(receivesTexts) : recipients;
}

/**
 * The addresses or numbers for those that a caller has `given`: the contact's present one, and that of the present contact if a
 * colleague has chosen another one since the caller's record was read.
 */
export function presentAddresses(
  client: ClientModel,
  { leadId, entityType }: MailDetails,
  kind: RecipientKind,
  given: string[],
): string[] {
  const field = FIELDS[kind];
  const lead = client.leads?.find(({ _id }) => areIdsEqual(_id, leadId));
  const contact = shownContact(client, lead?.projectContact, lead?.projectContactId);
  const present = contact?.[field] || client.primaryContact?.[field];
  // where the project isn't known, its contact may be any of the client's
  const isOfProject = !!lead || entityType === 'client';
  const listed = client.contacts?.map((one) => one[field] ?? '') ?? [];
  const isOutdated = isOfProject || given.some((recipient) => !listed.includes(recipient));
  return present && isOutdated ? [present] : given;
}
