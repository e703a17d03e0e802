/*
 * Checks which contact wins when the screen's contact, the id and the client's list disagree; toBe
 * demands the very same object, not an equal copy.
 */
import { shownContact } from './shown-contact';

/**
 * Ids follow the order, so Eve is 3, which the client below doesn't list.
 */
const [ann, bob, eve] = ['Ann', 'Bob', 'Eve'].map((name, i) => ({ _id: i + 1, name }));
const client = { contacts: [ann, bob], primaryContact: ann };

it.each([
  ['the one that the screen has', bob, undefined, bob],
  ['… also if the client no longer lists it', eve, 3, eve],
  ['the listed one with the id', undefined, 2, bob],
  ['… which is newer than the contact', ann, 2, bob],
  ['the primary one without either', { name: '' }, null, ann],
  ['… or with an unknown id', undefined, 9, ann],
])('a project has as its contact %s', (_, contact, id, expected) =>
  expect(shownContact(client, contact, id)).toBe(expected),
);
