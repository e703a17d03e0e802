/** Changes of leads, shared by all calls that make them. */
import { noteAddress } from '../clients/addresses.ts';
import { clients, contacts, type StoredClient } from '../clients/tables.ts';
import { now } from '../core/clock.ts';
import { type Actor, Refusal, text } from '../core/domain.ts';
import { idOf, idsOf } from '../core/fields.ts';
import type { Store } from '../core/store.ts';
import { estimates } from '../estimates/tables.ts';
import { noteOnProject } from '../messaging/notes.ts';
import { ownId, recall } from '../offline/temporary-ids.ts';
import { items } from '../company/catalogue.ts';
import { company } from '../company/company.ts';
import { leadStatuses } from '../company/statuses.ts';
import { users } from '../signin/users.ts';
import { leadNo } from './project.ts';
import type { Priority } from './records.ts';
import { removeEstimateOf } from './removal.ts';
import { leads, type StoredLead } from './tables.ts';

export type LeadDetails = Partial<Omit<StoredLead, 'id' | 'client' | 'status' | 'created'>>;

/** Adds a lead. Unless `details` say otherwise, it has the client's address and primary contact. */
export function addLead(actor: Actor, client: StoredClient, details: LeadDetails): StoredLead {
  const { store } = actor;
  const lead = store.add(leads, {
    client: client.id,
    contact:
      details.contact ?? store.find(contacts, { client: client.id, primary: true })?.id ?? null,
    description: details.description ?? '',
    place: details.place ?? client.place,
    estimator: details.estimator ?? null,
    status: leadStatuses(store).first('default'),
    reason: null,
    priority: details.priority ?? 'Regular',
    call: details.call ?? 0,
    tags: details.tags ?? [],
    items: details.items ?? [],
    referral: details.referral ?? null,
    tax: details.tax ?? null,
    created: now(),
  });
  noteAddress(store, client.id, lead.place, true);
  noteOnProject(actor, lead, `Lead ${leadNo(lead.id)} was created`);
  return lead;
}

/**
 * Changes the status of a lead. A lead has the status "estimated" exactly while it has an estimate. `refusedWith` is
 * the HTTP status of a refusal.
 */
export function setLeadStatus(
  actor: Actor,
  lead: StoredLead,
  status: number,
  { reason = 0, refusedWith = 400 } = {},
): void {
  const { store } = actor;
  const statuses = leadStatuses(store);
  // 0 is the status of leads that exist only on a device
  if (!status || !statuses.has(status)) throw new Refusal(refusedWith, 'There is no such status');
  if (!statuses.is(status, 'estimated')) removeEstimateOf(actor, lead);
  else if (!store.find(estimates, { lead: lead.id })) {
    throw new Refusal(refusedWith, 'This lead has no estimate yet');
  }
  store.change(leads, lead.id, {
    status,
    reason: statuses.is(status, 'declined') ? reason || lead.reason : null,
  });
  if (status === lead.status) return;
  noteOnProject(actor, lead, `Lead ${leadNo(lead.id)} is now "${statuses.nameOf(status)}"`);
}

export function assignLead(actor: Actor, lead: StoredLead, estimator: number | null): void {
  if (estimator === lead.estimator) return;
  actor.store.change(leads, lead.id, { estimator });
  const name = nameOfEstimator(actor.store, estimator);
  noteOnProject(actor, lead, `Lead ${leadNo(lead.id)} was assigned to ${name}`);
}

export function nameOfEstimator(store: Store, estimator: number | null): string {
  const user = store.get(users, estimator ?? 0);
  return user ? `${user.firstname} ${user.lastname}` : 'nobody';
}

// Fields that several calls send in the same way. A choice that was deleted by now is ignored, and the lead is saved.

/** Reads the id of an estimator. For "nobody", the app sends null or a number that no user has. */
export const sentEstimator = (store: Store, sent: unknown): number | null =>
  store.get(users, idOf(sent))?.id ?? null;

export function sentContact(store: Store, client: number, sent: unknown): number | undefined {
  const contact = store.get(contacts, idOf(sent));
  return contact?.client === client ? contact.id : undefined;
}

export const sentDescription = (sent: unknown): string =>
  text(sent).replace(/<br\s*\/?>\r?\n?|\r\n/gi, '\n');

const priorities: Priority[] = ['Regular', 'Priority', 'Emergency'];
export const sentPriority = (sent: unknown) => priorities.find((one) => one === sent);

export const sentCall = (sent: unknown) =>
  ([0, 1, 2] as const).find((call) => String(call) === text(sent));

export const sentItems = (store: Store, ...sent: unknown[]): number[] =>
  [...new Set(sent.flatMap(idsOf))].filter((id) => store.get(items, id));

/** Reads how the client found the company. Client, user and comment are kept only if the chosen source needs them. */
export function sentReferral(
  actor: Actor,
  sent: { source: unknown; client: unknown; user: unknown; other: unknown },
): StoredLead['referral'] {
  const { store } = actor;
  const source = company(store).client_references.find(({ id }) => id === idOf(sent.source));
  if (!source) return null;
  const client = store.get(clients, ownId(sent.client) || recall(actor, 'client', sent.client));
  return {
    source: source.id,
    client: source.is_client_active && client ? client.id : null,
    user: source.is_user_active ? (store.get(users, idOf(sent.user))?.id ?? null) : null,
    other: source.with_comment ? text(sent.other) : '',
  };
}
