import type { ClientModel } from './client.model';
import type { LeadModel } from './lead.model';

type Texts = (string | null | undefined)[];

/** The texts by which a search finds a client: the names, phone numbers and e-mails of all contacts too. */
export const clientTexts = ({
  name,
  contacts,
  primaryContact,
}: Partial<ClientModel> = {}): Texts => [
  name,
  ...[primaryContact, ...(contacts ?? [])].flatMap((one) => [one?.name, one?.phone, one?.email]),
];

/** The texts by which a search finds a lead, and what has been made of it: the client's too. */
export const leadTexts = (
  lead?: Partial<LeadModel>,
  client: Partial<ClientModel> | undefined = lead?.client,
): Texts => [
  ...[lead?.no, lead?.address, lead?.city, lead?.zip, lead?.description],
  ...clientTexts(client),
];
