/*
 * Checks to whom a message or call goes when the caller's address may be outdated. The tests share
 * one client, whose projects have other contacts than the primary one.
 */
import type { ClientModel } from '../company/models/client.model';
import type { LeadModel } from '../company/models/lead.model';
import { presentAddresses, presentRecipients } from './present-recipients';

const mei = { _id: 1, email: 'accounts@example.com', phone: '7055550111' };
const luc = { _id: 2, email: 'luc@example.com', phone: '7055550112' };
/**
 * The part after `#` is an extension: such a number can be called but gets no text messages.
 */
const desk = { _id: 3, email: 'desk@example.com', phone: '7055550113#204' };
const client = {
  contacts: [mei, luc, desk],
  primaryContact: mei,
  leads: [
    { _id: 20001, projectContactId: 2 } as LeadModel,
    { _id: 20002, projectContactId: 3 } as LeadModel,
  ],
} as ClientModel;

// Without a project, "old" is on no contact's record, so the primary contact's address replaces
// it; Luc's is on one and stays.
it.each([
  ['goes to the project’s present contact', { leadId: 20001 }, 'emails', [mei.email], [luc.email]],
  ['goes to the client’s present one', { entityType: 'client' }, 'phones', ['1'], [mei.phone]],
  ['about an unknown project stays with any contact', {}, 'emails', [luc.email], [luc.email]],
  ['about an unknown project leaves a corrected address', {}, 'emails', ['old'], [mei.email]],
  ['about an unknown project stays without an address', {}, 'emails', [], []],
  ['goes to no number with an extension', { leadId: 20002 }, 'phones', [desk.phone], []],
] as const)('a message %s', (_, mail, kind, given, expected) => {
  // Copied because `as const` makes the lists readonly, and the function takes a mutable array.
  expect(presentRecipients(client, mail, kind, [...given])).toEqual(expected);
});

it('a call goes to a number with an extension', () => {
  expect(presentAddresses(client, { leadId: 20002 }, 'phones', ['1'])).toEqual([desk.phone]);
});
