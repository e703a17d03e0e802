/*
 * Checks that chosen email addresses follow the contacts when these change, while a typed one
 * stays. Each case takes both ways to the same result: `correctRecipients` on an estimate that is
 * open, and `messagesOf` with `chooseAgain` on one that is opened again.
 */
import { chooseAgain, correctRecipients, messagesOf } from './recipients';
import type { WorkingEstimate } from './working-estimate.model';

it.each([
  ['the project has another contact', 2, ['ann@oak.example'], ['bob@oak.example']],
  [
    'a contact has another address',
    1,
    ['ann@oak.example', 'bo@oak.example'],
    ['anna@oak.example', 'bob@oak.example'],
  ],
  ['the user has typed one', 2, ['office@oak.example'], ['office@oak.example']],
])(
  'directs the letter of an old draft, or of changes that the device has kept, to the present address: %s',
  (_, contact, emails, expected) => {
    // Ids count from 1 in the order of the addresses. Without `chosen` there is no project
    // contact, so the first contact is the usual recipient.
    const peopleWith = (addresses: string[], chosen?: number) => {
      const contacts = addresses.map((email, place) => ({ _id: place + 1, email }));
      const projectContact = contacts.find(({ _id }) => _id === chosen);
      return { client: { contacts, primaryContact: contacts[0] }, lead: { projectContact } };
    };
    const before = peopleWith(['ann@oak.example', 'bo@oak.example']);
    const now = peopleWith(['anna@oak.example', 'bob@oak.example'], contact);
    const estimate = { ...now, emails, phones: [] as string[] } as WorkingEstimate;
    correctRecipients(estimate, before as WorkingEstimate);
    expect(estimate.emails).toEqual(expected);

    // Starts without addresses, so those expected can only come from the kept messages.
    const reopened = { ...now, emails: [] as string[], phones: [] as string[] } as WorkingEstimate;
    chooseAgain(
      reopened,
      messagesOf({ ...before, emails, phones: [] as string[] } as WorkingEstimate),
    );
    expect(reopened.emails).toEqual(expected);
  },
);
