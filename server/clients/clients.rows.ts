/** Clients and their contacts in the form in which replies contain them. */
import { flag } from '../core/domain.ts';
import type { Store } from '../core/store.ts';
import { cents, projectSums, type ProjectSums, sumOf } from '../estimates/sums.ts';
import type { StoredEstimate } from '../estimates/tables.ts';
import { estimatesOfClient } from '../leads/project.ts';
import { estimateStatuses } from '../company/statuses.ts';
import { tagRows } from '../company/tags.ts';
import { workorders } from '../workorders/tables.ts';
import type { Client, Contact } from './records.ts';
import { contacts, type StoredClient, type StoredContact } from './tables.ts';

/**
 * Keeps only the digits, so "(705) 555-0133" becomes 7055550133. The check of a contact's phone
 * counts its digits with this too.
 */
export const digitsOf = (phone: string): string => phone.replace(/\D/g, '');

/**
 * Splits before the digits are taken, as otherwise an extension would run into the number:
 * "17055550199#12" gives 17055550199 and 12. An x of either case parts them just as # does.
 */
const partsOf = (phone: string) => phone.split(/#|x/i).map(digitsOf);

/** Formats a phone number, such as "(705) 555-0123 #204". A foreign number isn't changed. */
function phoneView(phone: string): string {
  const [number = '', extension] = partsOf(phone);
  // Ten digits, with or without a 1 in front, which the view drops. Any other count, such as that
  // of an empty phone, comes back as it was typed.
  const parts = /^1?(\d{3})(\d{3})(\d{4})$/.exec(number);
  if (!parts) return phone;
  return `(${parts[1]}) ${parts[2]}-${parts[3]}${extension ? ` #${extension}` : ''}`;
}

export function contactRow(contact: StoredContact): Contact {
  return {
    cc_id: contact.id,
    cc_client_id: contact.client,
    cc_title: contact.title,
    cc_name: contact.name,
    cc_email: contact.email,
    cc_phone: contact.phone,
    cc_phone_clean: partsOf(contact.phone)[0] ?? '', // with its extension, the number could not be dialled
    cc_phone_view: phoneView(contact.phone),
    cc_print: flag(contact.primary),
    cc_email_check: flag(!!contact.email),
    cc_email_manual_approve: 0,
  };
}

/**
 * An estimate along with its sums, so that several totals can be taken without computing them
 * again.
 */
type Project = StoredEstimate & { sums: ProjectSums };

export const projectsOf = (store: Store, client: number): Project[] =>
  estimatesOfClient(store, client).map((one) => ({ ...one, sums: projectSums(store, one) }));

/**
 * Work in progress is what remains after the confirmed and the declined, not a sum of its own, so
 * the parts add up to the whole: 1000 in all with 400 confirmed and 100 declined leave 500.
 * Without a meaning, total takes every project.
 */
export function estimatesTotals(store: Store, projects: Project[]): Client['estimates_totals'] {
  const statuses = estimateStatuses(store);
  const total = (meaning?: 'confirmed' | 'declined') =>
    sumOf(
      projects
        .filter(({ status }) => !meaning || statuses.is(status, meaning))
        .map(({ sums }) => sums.whole.sum_for_services),
    );
  const [all, confirmed, declined] = [total(), total('confirmed'), total('declined')];
  return {
    estimates_total: all,
    confirmed_total: confirmed,
    inprogress_total: cents(all - confirmed - declined),
    declined_total: declined,
  };
}

/**
 * Sets what the invoices bill, with tax, against the payments. With 200 billed and 50 paid, 150 is
 * open and 25 percent is paid. When nothing is billed the percentage is 0, as total && skips the
 * division by zero.
 */
function salesTotals(projects: Project[]): Client['sales_totals'] {
  const billed = projects.flatMap(({ sums }) => [...sums.invoices.values()]);
  const total = sumOf(billed.map((one) => one.total_with_tax));
  const paid = sumOf(projects.map(({ sums }) => sums.whole.payments_total));
  return {
    total,
    paid,
    inprogress: cents(total - paid),
    paid_percent: total && Math.round((paid / total) * 100),
  };
}

/** A client for a reply, without leads and tasks. */
export function clientRow(store: Store, client: StoredClient): Client {
  const { id, name, place, tax } = client;
  const people = store.list(contacts, { client: id }).map(contactRow);
  // null if no contact is marked. The reply then has empty contact texts and a null
  // primary_contact_id.
  const primary = people.find(({ cc_print }) => cc_print) ?? null;
  const tags = tagRows(store, client.tags);
  const projects = projectsOf(store, id);
  // workorders_count counts the estimates that have a work order, not the work orders. A client
  // without a tax gets no client_tax_ fields at all, rather than empty ones.
  return {
    id,
    client_id: id,
    name,
    client_name: name,
    client_type: client.type,
    client_address: place.address,
    client_city: place.city,
    client_state: place.state,
    client_zip: place.zip,
    client_country: place.country,
    client_main_intersection: place.info,
    client_lat: place.lat,
    client_lng: place.lng,
    brand_id: client.brand,
    client_brand_id: client.brand,
    tags,
    client_tags: tags,
    contacts: people,
    primary_contact: primary,
    client_contact: primary,
    primary_contact_id: primary?.cc_id ?? null,
    cc_name: primary?.cc_name ?? '',
    cc_email: primary?.cc_email ?? '',
    cc_phone: primary?.cc_phone ?? '',
    workorders_count: projects.filter((one) => store.find(workorders, { estimate: one.id })).length,
    ...(tax && {
      client_tax_name: tax.name,
      client_tax_value: tax.value,
      client_tax_rate: tax.rate,
    }),
    estimates_totals: estimatesTotals(store, projects),
    sales_totals: salesTotals(projects),
  };
}
