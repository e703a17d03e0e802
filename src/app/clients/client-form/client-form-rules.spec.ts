/*
 * Checks the rules for a complete client and the record with which the form starts. One valid new
 * client is the base, and each case changes it in a single respect, so that a failure points to
 * one rule.
 */
import type { ClientFormRecord } from '../client-payload';
import { isClientComplete, startClient } from './client-form-rules';

const addressInfo = { address: '9 Elm Street', city: 'Fernhollow', state: 'ON' };
const ann = { title: 'Owner', name: 'Ann', email: 'ann@example.com' };
const client: ClientFormRecord = { name: 'Mill Lofts', addressInfo, contacts: [ann] };
/**
 * The address above has no zip code, which passes only while zip is false. A phone counts as
 * possible here if it has ten characters.
 */
const needs = { zip: false, isPhone: (phone: string) => phone.length === 10 };

it.each<[string, ClientFormRecord, boolean]>([
  ['one contact', {}, true],
  ['no name but blanks', { name: ' ' }, false],
  ['an address without a city', { addressInfo: { ...addressInfo, city: '' } }, false],
  ['no contact', { contacts: [] }, false],
  ['a contact without a title', { contacts: [ann, { ...ann, title: '' }] }, false],
  ['neither e-mail nor phone', { contacts: [{ ...ann, email: '' }] }, false],
  ['a malformed e-mail', { contacts: [{ ...ann, email: 'ann@' }] }, false],
  ['an impossible phone beside an e-mail', { contacts: [{ ...ann, phone: '416' }] }, false],
  ['what a mask leaves of a phone', { contacts: [{ ...ann, phone: '(' }] }, true],
  ['no contact, but known', { _id: 10001, contacts: undefined }, true],
])('a client with %s: %s', (_, change, isComplete) => {
  // The spread is shallow: a changed address or contact list replaces the whole one.
  expect(isClientComplete({ ...client, ...change }, needs)).toBe(isComplete);
});

it('asks for a zip code where the company does', () => {
  expect(isClientComplete(client, { ...needs, zip: true })).toBe(false);
});

it('starts with all tags of the client, also with those that the company’s list doesn’t have yet', () => {
  // Without tags of its own, the record gets them from tagNames, where a bare text becomes a tag
  // with only a name to go by.
  const given = { _id: 10001, tagNames: [{ tag_id: 4, name: 'Permit' }, 'Wasps'] };
  const { tags } = startClient(given, { type: 1, tax: null });
  expect(tags).toMatchObject([{ id: 4, name: 'Permit' }, { name: 'Wasps' }]);
});
