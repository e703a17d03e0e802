/** Calls for leads. A lead is what a client has asked for at one place. */
import { noteAddress } from '../clients/addresses.ts';
import { addClient, sentClient } from '../clients/clients.changes.ts';
import { clientRow } from '../clients/clients.rows.ts';
import { contactTexts } from '../clients/contacts.ts';
import { clients, contacts } from '../clients/tables.ts';
import { forFieldWorkers } from '../core/access.ts';
import { addDays, today } from '../core/clock.ts';
import {
  type CallRequest,
  type Domain,
  existing,
  making,
  reading,
  Reply,
  text,
} from '../core/domain.ts';
import { idOf, idsOf, ifSent, isGiven, isOn, listOf, objectOf } from '../core/fields.ts';
import {
  anyOf,
  checkBookAccess,
  searchedText,
  inDays,
  isListedFor,
  narrow,
  paged,
  saying,
} from '../core/listing.ts';
import type { Store } from '../core/store.ts';
import { tasks } from '../estimatorhome/tables.ts';
import { taskRow } from '../estimatorhome/tasks.rows.ts';
import { sentPlace } from '../maps/places.ts';
import { claimFiles } from '../media/files.ts';
import { realId, recall, remember } from '../offline/temporary-ids.ts';
import { type Item, items } from '../company/catalogue.ts';
import { leadStatuses } from '../company/statuses.ts';
import { tagsFor } from '../company/tags.ts';
import { localTax, sentTax } from '../company/taxes.ts';
import {
  addLead,
  assignLead,
  sentCall,
  sentContact,
  sentDescription,
  sentEstimator,
  sentItems,
  sentPriority,
  sentReferral,
  setLeadStatus,
} from './leads.changes.ts';
import { listedLead, wholeLead } from './leads.nesting.ts';
import { chainReply, leadNo } from './project.ts';
import type { ChainReply } from './records.ts';
import { removeLead } from './removal.ts';
import { leads, type StoredLead } from './tables.ts';

/** The texts of a project in which a search looks. */
export function leadTexts(store: Store, { id, client, place, description }: StoredLead): string[] {
  // The texts of all the client's contacts are included, not just those of the lead's own contact,
  // so a search for any of them finds each project of that client.
  return [
    ...[leadNo(id), place.address, place.city, place.zip, description],
    store.need(clients, client).name,
    ...store.list(contacts, { client }).flatMap(contactTexts),
  ];
}

function list(request: CallRequest) {
  const { store, user, body } = request;
  checkBookAccess(user);
  // A lead must pass every one of these tests, and a filter that isn't sent lets all leads
  // through. The first test doesn't depend on the body: it holds back other people's leads from
  // users who may only see their own. For `filter_assigned_to: ['none', 10]` the wanted ids are 0
  // and 10, and an unassigned lead counts as 0, so it is found along with those of user 10.
  const found = narrow(store.list(leads), [
    ({ estimator }) => isListedFor(user, estimator),
    anyOf(listOf(body.status_ids).map(idOf), ({ status }) => status),
    anyOf(idsOf(body.search_tags), ({ tags }) => tags),
    // "none" is no id, so it reads as 0
    anyOf(listOf(body.filter_assigned_to).map(idOf), ({ estimator }) => estimator ?? 0),
    anyOf(idsOf(body.filter_service), (lead) => lead.items),
    anyOf(listOf(body.lead_priority).map(text), ({ priority }): string => priority),
    inDays(body.date_from, body.date_to, ({ created }) => created),
    anyOf(idsOf(body.brands), ({ client }) => store.need(clients, client).brand),
    saying(body.search_input, (lead) => searchedText(...leadTexts(store, lead))),
  ]);
  // Rows are built for the requested page alone, after filtering, so the work of nesting doesn't
  // grow with the number of leads found.
  return paged(request, found, (page) => ({ leads: page.map((one) => listedLead(request, one)) }));
}

/** Leads for the map: those that still have to be visited. */
function map(request: CallRequest) {
  const { store, user } = request;
  checkBookAccess(user);
  const statuses = leadStatuses(store);
  // The limit is inclusive: a task from exactly 30 days ago is still shown, one from 31 days ago
  // isn't.
  const since = addDays(today(), -30);
  const shown = store
    .list(leads)
    .filter(({ status }) => !statuses.is(status, 'declined') && !statuses.is(status, 'estimated'))
    .filter(({ estimator }) => isListedFor(user, estimator));
  // a client's sums are costly, and thousands of leads share a few clients
  const owners = new Map(
    [...new Set(shown.map(({ client }) => client))].map((id) => [
      id,
      clientRow(store, store.need(clients, id)),
    ]),
  );
  // Tasks are chosen independently of the leads shown. One without a category goes to everyone who
  // may open the map, and the others follow the same rule as leads.
  return {
    leads: shown
      .map((lead) => listedLead(request, lead, owners.get(lead.client)))
      // the map filters by `services` alone
      .map((lead) => ({
        ...lead,
        services: [...lead.services, ...lead.products, ...lead.bundles],
        products: [],
        bundles: [],
      })),
    tasks: store
      .list(tasks, { status: 'new' })
      .filter(({ day }) => day >= since)
      .filter(({ category, assignee }) => !category || isListedFor(user, assignee))
      .map((task) => taskRow(request, task)),
  };
}

function fetchLead(request: CallRequest, forEstimate: boolean) {
  const { store, params } = request;
  // A missing lead is refused with HTTP 200, and the reply says so by `status: false` in its body.
  const found = existing(store.get(leads, idOf(params.lead_id)), 'lead', 200);
  const lead = wholeLead(request, found);
  const client = clientRow(store, store.need(clients, found.client));
  // The tax follows the state of the lead's place, which can differ from the client's. Without a
  // tax, the spread below adds nothing, so the three fields are missing rather than null.
  const tax = forEstimate && localTax(found.place.state);
  return {
    lead: {
      ...lead,
      ...(tax && { lead_tax_name: tax.name, lead_tax_value: tax.value, lead_tax_rate: tax.rate }),
    },
    client,
    primary_contact: client.primary_contact,
    files: lead.files,
  };
}

function create(request: CallRequest): ChainReply {
  const { store, user, body } = request;
  // This has to come before anything is added. When a device repeats a request whose lead was
  // already made, it gets the same ids again, and no second client or lead appears. If that lead
  // was deleted in the meantime, the client's id is taken from the request.
  const known = recall(request, 'lead', body.tmp_lead_id);
  if (known)
    return chainReply(store, store.get(leads, known)?.client ?? idOf(body.client_id), known);

  // A client id that is sent must exist, or the call is refused with 400. A new client is added
  // only when no id is given.
  const client = isGiven(body.client_id)
    ? existing(store.get(clients, idOf(body.client_id)), 'client', 400)
    : addClient(store, sentClient(store, objectOf(body.client)));
  // This place is used only if `new_add` is on; otherwise the lead gets the client's place and
  // these fields have no effect.
  const place = sentPlace(body, {
    address: 'new_address',
    city: 'new_city',
    state: 'new_state',
    zip: 'new_zip',
    country: 'lead_country',
    info: 'lead_add_info',
    lat: 'new_lat',
    lng: 'new_lon',
  });
  const tax = objectOf(body.tax);
  // The client must be known by now, because the contact is looked up among that client's contacts
  // and the place may be the client's. The source and the user of a referral can each arrive under
  // two names, and the `lead_` name wins.
  const lead = addLead(request, client, {
    contact: sentContact(store, client.id, body.lead_contact_id),
    description: sentDescription(body.new_client_lead),
    place: isOn(body.new_add) ? place : client.place,
    estimator: sentEstimator(store, body.lead_estimator),
    priority: sentPriority(body.new_lead_priority),
    call: sentCall(body.lead_call),
    tags: tagsFor(store, body.lead_tags),
    items: sentItems(store, body.est_services),
    referral: sentReferral(request, {
      source: body.lead_reffered_by ?? body.reffered,
      client: body.lead_reffered_client,
      user: body.lead_reffered_user ?? objectOf(body.reffered_user).id,
      other: body.lead_reffered_other,
    }),
    tax: sentTax(tax.name, tax.value),
  });
  // The files were uploaded before the lead existed, so they can get their owner only now that it
  // has an id.
  claimFiles({ store, user }, body.pre_uploaded_files, {
    owner: { kind: 'lead', id: lead.id },
    client: client.id,
  });
  // From here on, the temporary id leads to this lead, which is what the check at the top relies
  // on when the request is repeated.
  remember(request, 'lead', body.tmp_lead_id, lead.id);
  return chainReply(store, client.id, lead.id);
}

/**
 * Ids of the requested items after a change. Each kind of item has its own list, and a list that wasn't sent isn't
 * changed.
 */
function changedItems({ store, body }: CallRequest, lead: StoredLead): number[] {
  // The type demands an entry for each kind of item, so a new kind can't be forgotten here.
  const lists: Record<Item['kind'], unknown> = {
    service: body.est_services,
    product: body.est_products,
    bundle: body.est_bundles,
  };
  // Only undefined means "not sent". With `est_products: ''` and no other list, the lead's
  // products are dropped and nothing replaces them, while its services and bundles stay.
  const staying = lead.items.filter((id) => lists[store.need(items, id).kind] === undefined);
  return sentItems(store, staying, ...Object.values(lists));
}

function changedReferral(request: CallRequest, { referral }: StoredLead): StoredLead['referral'] {
  // A default applies only to undefined, so a null that is sent replaces the stored value. For the
  // source, `lead_reffered_by` wins over `reffered`, and the stored source comes last.
  const {
    reffered = referral?.source,
    lead_reffered_by: source = reffered,
    lead_reffered_client: client = referral?.client,
    lead_reffered_user: user = referral?.user,
    lead_reffered_other: other = referral?.other,
  } = request.body;
  return sentReferral(request, { source, client, user, other });
}

/**
 * The lead's status after an edit. Every edit contains the status that the device last saw, which may be outdated: it
 * must neither delete an estimate that was made since, nor be refused because the estimate was deleted.
 */
function changedStatus(store: Store, lead: StoredLead, sent: number): number {
  const statuses = leadStatuses(store);
  // An edit can't move a lead into or out of "estimated". With 3 as that status, a lead at 3 stays
  // there when 1 is sent, and a lead at 1 stays there when 3 is sent. Going from 1 to 2 is
  // accepted, because neither is "estimated". An id of 0 means that no status was sent.
  const isStale = statuses.is(sent, 'estimated') !== statuses.is(lead.status, 'estimated');
  return !sent || isStale ? lead.status : sent;
}

/** Moves a project with its tasks to another client. Its contact is then that client's primary one. */
function moveLead(store: Store, lead: StoredLead, to: unknown): StoredLead {
  const client = existing(store.get(clients, idOf(to)), 'client', 400).id;
  // An edit may repeat the present client's id. Without this return, it would reset the chosen
  // contact to null.
  if (client === lead.client) return lead;
  // Tasks store a client of their own, so they must change along with the lead or they would stay
  // with the old client.
  for (const { id } of store.list(tasks, { lead: lead.id })) store.change(tasks, id, { client });
  return store.change(leads, lead.id, { client, contact: null });
}

function update(request: CallRequest): ChainReply {
  const { store, body } = request;
  let lead = existing(store.get(leads, idOf(body.lead_id)), 'lead', 400);
  // Moving comes first, since the contact below is checked against the lead's client and the
  // address is noted for that client.
  if (idOf(body.client_id)) lead = moveLead(store, lead, body.client_id);

  // Fields that the request leaves out keep their values, and the parts of a place fall back on
  // the stored one. `store.change` returns the changed row, which the steps below need.
  lead = store.change(leads, lead.id, {
    contact: sentContact(
      store,
      lead.client,
      body.lead_contact_id ?? objectOf(body.lead_contact).cc_id,
    ),
    description: ifSent(body.lead_body, sentDescription),
    place: sentPlace(
      body,
      {
        address: 'lead_address',
        city: 'lead_city',
        state: 'lead_state',
        zip: 'lead_zip',
        country: 'lead_country',
        info: 'lead_add_info',
        lat: 'latitude',
        lng: 'longitude',
      },
      lead.place,
    ),
    priority: sentPriority(body.lead_priority),
    call: sentCall(body.lead_call),
    tags: ifSent(body.tags, (names) => tagsFor(store, names)),
    items: changedItems(request, lead),
    referral: changedReferral(request, lead),
    tax: ifSent(body.tax, (tax) => sentTax(objectOf(tax).name, objectOf(tax).value)),
  });
  noteAddress(store, lead.client, lead.place, true);
  // Null counts as sent here; only a missing field leaves the assignment alone.
  if (body.lead_estimator !== undefined) {
    assignLead(request, lead, sentEstimator(store, body.lead_estimator));
  }
  // The status isn't part of the change above because it has rules of its own and can be refused.
  // The lead's present status decides whether the sent one is outdated.
  setLeadStatus(request, lead, changedStatus(store, lead, idOf(body.lead_status_id)), {
    reason: idOf(body.lead_reason_status_id),
  });
  return chainReply(store, lead.client, lead.id);
}

/**
 * A missing lead is treated differently by these calls: fetching it and `update_status` refuse
 * with HTTP 200, `update_lead` refuses with 400, and `delete` reports success.
 */
export const leadsDomain: Domain = {
  calls: {
    'POST /leads/list/:page': reading(list),
    'GET /leads/get': map,
    // with the client's details: an estimate on a job is opened with both
    'GET /leads/fetch/:lead_id': forFieldWorkers((request) => fetchLead(request, false)),
    'GET /leads/fetch/:lead_id/new_estimate': (request) => fetchLead(request, true),
    'POST /leads/create_lead': making(['lead'], create),
    'POST /leads/update_lead': update,

    'POST /leads/update_status': (request) => {
      const { store, body } = request;
      const lead = existing(store.get(leads, idOf(body.lead_id)), 'lead', 200);
      // Unlike an edit, this call passes the status on without checking whether it is outdated,
      // since the user chose it. A refusal, such as "estimated" for a lead without an estimate, is
      // sent with HTTP 200.
      setLeadStatus(request, lead, idOf(body.status_id), {
        reason: idOf(body.lead_reason_status_id),
        refusedWith: 200,
      });
    },

    'POST /leads/assign_lead': (request) => {
      const { store, body } = request;
      const lead = existing(store.get(leads, idOf(body.lead_id)), 'lead');
      assignLead(request, lead, sentEstimator(store, body.lead_estimator));
    },

    'POST /leads/delete': (request) => {
      // The id may be a temporary one that a device gave to a lead it made offline.
      const lead = request.store.get(leads, realId(request, 'lead', request.body.id));
      // A lead that is already gone is no error, so a device can repeat the deletion and get the
      // same reply.
      if (lead) removeLead(request, lead);
      return new Reply({ status: 'ok' });
    },
  },
};
