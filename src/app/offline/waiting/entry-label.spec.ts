/*
 * Checks what the user reads about waiting entries: who gets a message, which step of a job's day
 * was taken, and what was typed. It also goes through the whole table of calls, to see that the
 * label of each deletion starts with "Delete".
 */
import { clientsDictionary } from '../../shell/i18n/texts/clients';
import { commonDictionary } from '../../shell/i18n/texts/common';
import { namesDictionary } from '../../shell/i18n/texts/names';
import { type CallKey, calls, deedOf, rowOf } from '../calls';
import type { Entry } from '../queue/waiting-work';
import { labelOf, typedIn } from './entry-label';

it.each([
  [
    '/templates/sendEmail',
    { to: ['ann@example.com', 'bo@example.com'], subject: 'Your estimate', body: '<p>Hello</p>' },
    'ann@example.com, bo@example.com · Your estimate',
  ],
  [
    '/templates/sendSms',
    { number: ['7055550100'], message: 'We are on our way' },
    '7055550100 · We are on our way',
  ],
])('what waits by %s tells who gets it', (path, body, name) => {
  // The empty note has no seen texts, so the words come from the body alone. Of an email that is
  // the subject, as its body member isn't among the telling ones.
  const entry = { list: 'post_requests', path, body, item: { url: path }, note: {} };
  expect(labelOf(entry as unknown as Entry)).toMatchObject({ name });
});

it.each([
  ['/jobs/ride/1234567890123', 'b.startTravel'],
  ['/jobs/start/1234567890123', 'f.startWork'],
])('%s is called by its step of the day', (path, kind) => {
  const entry = { list: 'post_requests', path, body: {}, item: { url: path }, note: {} };
  expect(labelOf(entry as unknown as Entry)).toMatchObject({ kind });
});

it('whatever deletes says so', () => {
  const texts: Record<string, Record<string, { en: string }>> = {
    c: commonDictionary,
    cl: clientsDictionary,
    x: namesDictionary,
  };
  const labels = (Object.keys(calls) as CallKey[]).flatMap((path) => {
    const { label } = rowOf(path);
    // A key such as "c.client" splits into a dictionary and a text in it. A group that isn't among
    // the three gives undefined, which fails the last check instead of being passed over.
    const [group, key] = label?.[0].split('.') ?? [];
    return label && deedOf({ path, body: {} }) === 'deletes' ? texts[group]?.[key].en : [];
  });
  // With no labels found, the check below would pass without having compared anything.
  expect(labels.length).toBeGreaterThan(0);
  expect(labels.filter((label) => !label?.startsWith('Delete '))).toEqual([]);
});

it('all that was typed into an entry can be read', () => {
  const [contact, notes] = [
    { cc_client_id: 5, cc_name: 'Ann', cc_phone: '7055550100', cc_email: '' },
    { id: 6, estimate_crew_notes: `<p>${'Mind the dog. '.repeat(9)}</p>` },
  ].map((body) => typedIn({ body } as unknown as Entry));
  // The id isn't a typed text and the empty email is dropped, which leaves the name and the phone,
  // one on each line.
  expect(contact).toBe('Ann\n7055550100');
  // The note has 125 characters. A label would be cut after 80, but here the whole text has to
  // remain, without its tags.
  expect(notes).toBe('Mind the dog. '.repeat(9).trim());
});
