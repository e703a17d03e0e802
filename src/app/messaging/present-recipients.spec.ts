import type { ClientModel } from '../company/models/client.model';
import type { LeadModel } from '../company/models/lead.model';
import { presentRecipients } from './present-recipients';

const mei = { _id: 1, email: 'accounts@example.com', phone: '7055550111' };
const luc = { _id: 2, email: 'luc@example.com', phone: '7055550112' };
const client = {
  contacts: [mei, luc],
  primaryContact: mei,
  leads: [{ _id: 20001, projectContactId: 2 } as LeadModel],
} as ClientModel;

it.each([
  ['goes to the project’s present contact', { leadId: 20001 }, 'emails', [mei.email], [luc.email]],
  ['goes to the client’s present one', { entityType: 'client' }, 'phones', ['1'], [mei.phone]],
  ['about a job stays with any contact', { entityType: 'job' }, 'emails', [luc.email], [luc.email]],
  ['about a job leaves a corrected address', { entityType: 'job' }, 'emails', ['old'], [mei.email]],
  ['about a job without an address stays so', { entityType: 'job' }, 'emails', [], []],
] as const)('a message %s', (_, mail, kind, given, expected) => {
  expect(presentRecipients(client, mail, kind, [...given])).toEqual(expected);
});
