import {
  chosenRecipients,
  contactsSeen,
  correctedAddress,
  type Reachable,
} from '../messaging/present-recipients';
import type { WorkingEstimate } from './working-estimate.model';

type People = Pick<WorkingEstimate, 'client' | 'lead'>;

/** Addresses that get the estimate: those the user has chosen, else that of the lead's or the client's contact. */
export const emailsOf = (estimate: WorkingEstimate) => chosenOr(estimate, estimate.emails, 'email');
export const phonesOf = (estimate: WorkingEstimate) => chosenOr(estimate, estimate.phones, 'phone');

function chosenOr(people: People, chosen: string[], member: 'email' | 'phone'): string[] {
  const usual = usualAddress(people, member);
  return chosen.length || !usual ? chosen : [usual];
}

/** The addresses that get the estimate with its next save. */
export const recipientsOf = ({ isSendEmail, emails, isSendSms, phones }: WorkingEstimate) => [
  ...(isSendEmail ? emails : []),
  ...(isSendSms ? phones : []),
];

const usualAddress = ({ client, lead }: People, member: 'email' | 'phone') =>
  lead.projectContact?.[member] || client.primaryContact?.[member];

/**
 * Directs the messages of an estimate to the present addresses. `before`: the lead and the client as the estimate had them
 * until now. The project may have another contact since, or the contact another address; what the user has typed stays.
 */
export function correctRecipients(estimate: WorkingEstimate, before: People): void {
  const present = (member: 'email' | 'phone') => (address: string) => {
    if (address === usualAddress(before, member)) return usualAddress(estimate, member) || address;
    return correctedAddress(address, member, before.client.contacts, estimate.client.contacts);
  };
  estimate.emails = [...new Set(estimate.emails.map(present('email')))];
  estimate.phones = [...new Set(estimate.phones.map(present('phone')))];
}

/** The addresses that would get the estimate, and the contacts as the user sees them. */
export const audienceOf = (estimate: WorkingEstimate) => ({
  to: recipientsOf(estimate),
  contacts: contactsSeen(estimate.client, estimate.lead.projectContact),
});

/** Whether an estimate would go to somebody else than `before`. A corrected address is still that of the same contact. */
export function goesToOthers(
  estimate: WorkingEstimate,
  before: ReturnType<typeof audienceOf>,
): boolean {
  const { to, contacts } = audienceOf(estimate);
  const known = before.to.flatMap((address) => [
    address,
    correctedAddress(address, 'email', before.contacts, contacts),
    correctedAddress(address, 'phone', before.contacts, contacts),
  ]);
  return to.some((address) => !known.includes(address));
}

/** The messages that the user wants to send with the next save, and the contacts as they saw them. */
export interface ChosenMessages extends Pick<
  WorkingEstimate,
  'isSendEmail' | 'isCustomEmail' | 'isSendSms' | 'emails' | 'phones'
> {
  contacts: Reachable[];
}

export function messagesOf(estimate: WorkingEstimate): ChosenMessages {
  const { isSendEmail, isCustomEmail, isSendSms, emails, phones } = estimate;
  const { contacts } = audienceOf(estimate);
  return { isSendEmail, isCustomEmail, isSendSms, emails, phones, contacts };
}

/** Chooses the messages again that the user has chosen before a restart of the app. */
export function chooseAgain(
  estimate: WorkingEstimate,
  { contacts: before, emails, phones, ...ticks }: ChosenMessages,
): void {
  const { contacts } = audienceOf(estimate);
  Object.assign(estimate, ticks, {
    emails: chosenRecipients('emails', emails, before, contacts),
    phones: chosenRecipients('phones', phones, before, contacts),
  });
}
