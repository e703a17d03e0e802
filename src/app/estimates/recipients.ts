import { receivesTexts } from '../formengine/controls/phone/phone-entry';
import {
  contactsSeen,
  correctedAddress,
  type RecipientKind,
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

/** Which recipients the estimate has by itself, as the user hasn't chosen others. */
export const proposedRecipients = (estimate: WorkingEstimate): RecipientKind[] =>
  (['email', 'phone'] as const)
    .filter((member) => estimate[`${member}s`].join() === (usualAddress(estimate, member) ?? ''))
    .map((member) => `${member}s` as const);

/** The addresses that get the estimate with its next save. */
export const recipientsOf = ({ isSendEmail, emails, isSendSms, phones }: WorkingEstimate) => [
  ...(isSendEmail ? emails : []),
  ...(isSendSms ? phones : []),
];

function usualAddress({ client, lead }: People, member: 'email' | 'phone') {
  const address = lead.projectContact?.[member] || client.primaryContact?.[member];
  return member === 'phone' && address && !receivesTexts(address) ? undefined : address;
}

/** The contact who gets the estimate unless the user chooses others, and all whom they can choose. */
const reachableOf = (people: People) => ({
  usual: { email: usualAddress(people, 'email'), phone: usualAddress(people, 'phone') },
  contacts: contactsSeen(people.client, people.lead.projectContact),
});

/**
 * Directs the messages of an estimate to the present addresses. `before`: the lead and the client as the estimate had them
 * until now. The project may have another contact since, or the contact another address; what the user has typed stays.
 */
export function correctRecipients(estimate: WorkingEstimate, before: People): void {
  redirect(estimate, reachableOf(before));
}

function redirect(estimate: WorkingEstimate, before: ReturnType<typeof reachableOf>): void {
  const { usual, contacts } = reachableOf(estimate);
  const present = (member: 'email' | 'phone') => (address: string) => {
    if (address === before.usual[member]) return usual[member] || address;
    return correctedAddress(address, member, before.contacts, contacts);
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

/** The messages that the user wants to send with the next save, and whom they could reach then. */
export interface ChosenMessages {
  chosen: Pick<
    WorkingEstimate,
    'isSendEmail' | 'isCustomEmail' | 'isSendSms' | 'emails' | 'phones'
  >;
  before: ReturnType<typeof reachableOf>;
}

export function messagesOf(estimate: WorkingEstimate): ChosenMessages {
  const { isSendEmail, isCustomEmail, isSendSms, emails, phones } = estimate;
  const chosen = { isSendEmail, isCustomEmail, isSendSms, emails, phones };
  return { chosen, before: reachableOf(estimate) };
}

/** Chooses the messages again that the user has chosen before a restart of the app, for the present addresses. */
export function chooseAgain(estimate: WorkingEstimate, { chosen, before }: ChosenMessages): void {
  Object.assign(estimate, chosen);
  redirect(estimate, before);
}
