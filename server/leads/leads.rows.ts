/** Leads in the form in which replies contain them. */
import { contactRow } from '../clients/clients.rows.ts';
import { clients } from '../clients/tables.ts';
import { flag, type Reader } from '../core/domain.ts';
import { estimates } from '../estimates/tables.ts';
import { fileRows } from '../media/files.ts';
import { catalogueItem, type Item, items } from '../company/catalogue.ts';
import { leadStatuses } from '../company/statuses.ts';
import { tagRows } from '../company/tags.ts';
import { personRow, users } from '../signin/users.ts';
import { contactOf, leadNo } from './project.ts';
import type { CatalogueLink, Lead } from './records.ts';
import type { StoredLead } from './tables.ts';

/** A lead for a reply, without its client and estimate. */
export function leadRow(reader: Reader, lead: StoredLead): Lead {
  const { store, web } = reader;
  const { id, place, status, referral } = lead;
  const statuses = leadStatuses(store);
  // Descriptions are stored with plain line breaks, and replies carry them as `<br />`.
  // `sentDescription` turns them back when a lead is saved, so a text survives the round trip only
  // while both agree.
  const body = lead.description.replaceAll('\n', '<br />');
  const person = contactOf(store, lead);
  const contact = person ? contactRow(person) : null;
  // The referral holds ids only. Where there is no referral, or the record isn't found, the reply
  // has null instead of failing.
  const referringClient = store.get(clients, referral?.client ?? 0);
  const referringUser = store.get(users, referral?.user ?? 0);
  // An item that is no longer found in the catalogue is dropped, and the rest keep their order: of
  // [3, 9, 5] without a 9, items 3 and 5 remain.
  const asked = lead.items.flatMap((item) => store.get(items, item) ?? []);
  // Splits the items by kind, since the reply has a list for each. `id` comes after the spread, so
  // it is the item's own id whatever `catalogueItem` returns.
  const links = (kind: Item['kind']): CatalogueLink[] =>
    asked
      .filter((item) => item.kind === kind)
      .map((item) => ({ ...catalogueItem(store, item), id: item.id }));

  // Many values appear under two or three names, with and without the prefix `lead_`. Such names
  // must get the same value, so a change to one has to be made to its twins too. Missing values
  // are mostly null, and an empty referral comment becomes null as well, but `tax` is left out
  // entirely if the lead has none of its own. `estimate_id` is looked up from the estimate's side,
  // because the lead doesn't store it.
  return {
    id,
    lead_id: id,
    no: leadNo(id),
    lead_no: leadNo(id),
    client_id: lead.client,
    lead_body: body,
    body,
    address: place.address,
    lead_address: place.address,
    city: place.city,
    lead_city: place.city,
    state: place.state,
    lead_state: place.state,
    zip: place.zip,
    lead_zip: place.zip,
    country: place.country,
    lead_country: place.country,
    add_info: place.info,
    lead_add_info: place.info,
    lead_additionalInfo: place.info,
    latitude: place.lat,
    longitude: place.lng,
    date_created: lead.created,
    lead_date_created: lead.created,
    lead_estimator: lead.estimator,
    estimator: personRow(reader, lead.estimator),
    lead_status_id: status,
    lead_status_name: statuses.nameOf(status),
    status: {
      id: status,
      lead_status_id: status,
      lead_status_name: statuses.nameOf(status),
      lead_status_estimated: flag(statuses.is(status, 'estimated')),
      lead_status_declined: flag(statuses.is(status, 'declined')),
      lead_status_default: flag(statuses.is(status, 'default')),
    },
    lead_reason_status_id: lead.reason,
    priority: lead.priority,
    lead_priority: lead.priority,
    call: lead.call,
    lead_call: lead.call,
    tags: tagRows(store, lead.tags),
    services: links('service'),
    products: links('product'),
    bundles: links('bundle'),
    lead_reffered_by: referral?.source ?? null,
    reffered_client: referringClient
      ? { client_id: referringClient.id, client_name: referringClient.name }
      : null,
    reffered_user: referringUser
      ? {
          id: referringUser.id,
          firstname: referringUser.firstname,
          lastname: referringUser.lastname,
        }
      : null,
    lead_reffered_user: referringUser?.id ?? null,
    lead_reffered_other: referral?.other || null,
    contact,
    lead_contact: contact,
    client_contact: contact,
    ...(lead.tax && { tax: lead.tax }),
    files: fileRows(store, { kind: 'lead', id }, web),
    estimate_id: store.find(estimates, { lead: id })?.id ?? null,
  };
}
