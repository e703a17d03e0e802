/** The list of clients, their details, and changes of these. */
import { forFieldWorkers } from '../core/access.ts';
import {
  type Body,
  type CallRequest,
  type Domain,
  existing,
  making,
  reading,
  Refusal,
  text,
} from '../core/domain.ts';
import { idOf, idsOf, isOn, listOf, numberOf, objectOf } from '../core/fields.ts';
import {
  anyOf,
  checkBookAccess,
  searchedText,
  inDays,
  inRange,
  narrow,
  paged,
  saying,
} from '../core/listing.ts';
import type { Store, View } from '../core/store.ts';
import {
  addLead,
  sentCall,
  sentDescription,
  sentEstimator,
  sentItems,
  sentPriority,
  sentReferral,
} from '../leads/leads.changes.ts';
import { listedLead } from '../leads/leads.nesting.ts';
import { chainReply, estimatesOfClient } from '../leads/project.ts';
import type { ChainReply } from '../leads/records.ts';
import { leads, type StoredLead } from '../leads/tables.ts';
import { sentPlace } from '../maps/places.ts';
import { claimFiles } from '../media/files.ts';
import { recall, remember } from '../offline/temporary-ids.ts';
import { estimateStatuses } from '../company/statuses.ts';
import { tagsFor, tagsNamed } from '../company/tags.ts';
import { sentTax } from '../company/taxes.ts';
import { noteAddress } from './addresses.ts';
import { addClient, sentBrand, sentClient, sentType } from './clients.changes.ts';
import { wholeClient } from './clients.nesting.ts';
import { clientRow, estimatesTotals, projectsOf } from './clients.rows.ts';
import { addContact, contactTexts } from './contacts.ts';
import { clients, contacts, type StoredClient } from './tables.ts';

/** All clients with the texts in which a search looks. It is a view, as a large list is searched at every keystroke. */
export const book: View<(StoredClient & { words: string })[]> = {
  from: [clients, contacts],
  // Reads just the two tables named in from. A text taken from another table would need that table
  // named there as well, or the view could miss its changes.
  compute(store) {
    // Groups all contacts in one pass, so that the store isn't asked for contacts once per client.
    // A client without contacts has no group and gets an empty list below.
    const people = Map.groupBy(store.list(contacts), ({ client }) => client);
    return store.list(clients).map((client) => {
      const { id, name, place } = client;
      const theirs = people.get(id)?.flatMap(contactTexts) ?? [];
      return {
        ...client,
        words: searchedText(name, place.address, place.city, place.zip, ...theirs),
      };
    });
  },
};

function list(request: CallRequest) {
  const { store, user, body } = request;
  // Comes before any reading of the filters: a user without the right to the client book is
  // refused with 403.
  checkBookAccess(user);
  const filters = objectOf(body.filters);
  const statuses = estimateStatuses(store);
  const taxes = listOf(filters.clients_taxes).map(objectOf);

  // A client must pass every filter that was sent; one that is empty or undefined doesn't narrow.
  // Brands and tags may come under two names each, and their values are joined, so a match with
  // either is enough. A tax is compared as one text such as "GST 5", where numberOf makes "5" and
  // 5 alike and the rate plays no part. A client without a tax matches none. The estimators are
  // those of the client's leads.
  const found = narrow(store.view(book), [
    anyOf([...idsOf(filters.brand_id), ...idsOf(filters.brands)], ({ brand }) => brand),
    anyOf(idsOf(filters.user_type), ({ type }): number => type),
    anyOf([...idsOf(filters.tags), ...tagsNamed(store, filters.tag_names)], ({ tags }) => tags),
    anyOf(
      taxes.map(({ name, value }) => `${text(name)} ${numberOf(value)}`),
      ({ tax }) => (tax ? `${tax.name} ${tax.value}` : []),
    ),
    inDays(filters.date_from, filters.date_to, ({ created }) => created),
    saying(filters.search, ({ words }) => words),
    anyOf(idsOf(filters.estimator_id), ({ id }) =>
      store.list(leads, { client: id }).flatMap(({ estimator }) => estimator ?? []),
    ),
    isOn(filters.is_confirmed)
      ? ({ id }) =>
          estimatesOfClient(store, id).some(({ status }) => statuses.is(status, 'confirmed'))
      : undefined,
    inRange(
      filters.total_from,
      filters.total_to,
      ({ id }) => estimatesTotals(store, projectsOf(store, id)).estimates_total,
    ),
  ]);
  // The rows are made only for the clients of the page, as each row adds up all estimates of its
  // client.
  return paged(request, found, (page) => page.map((client) => clientRow(store, client)));
}

function details(request: CallRequest) {
  // An unknown id gives undefined and so a reply without data, not a refusal.
  const client = request.store.get(clients, idOf(request.params.client_id));
  return client && wholeClient(request, client);
}

/** Adds the contacts of a new client. The form sends a list for each column, and empty rows are ignored. */
function addContacts(store: Store, client: StoredClient, body: Body): void {
  // flat lets a column be a list or a single value. A missing column becomes a list with one
  // undefined item, so the longest column has at least one row.
  const columns = [
    'client_name',
    'client_email',
    'client_phone',
    'client_title',
    'client_print',
  ].map((name) => [body[name]].flat());
  // Columns may differ in length, so the longest one sets the number of rows.
  for (let row = 0; row < Math.max(...columns.map(({ length }) => length)); row++) {
    const [name = '', email = '', phone = '', title = ''] = columns.map((column) =>
      text(column[row]).trim(),
    );
    // A title or a print mark alone doesn't make a contact.
    if (!name && !email && !phone) continue;
    // A row with only a phone or an e-mail address takes the client's name.
    const details = { title, name: name || client.name, email, phone };
    // The print mark is the last column, which the four names above leave out. For names in rows 0
    // and 2 with the mark on row 2, row 0 is primary at first, as the client's first contact, and
    // then row 2 takes over.
    addContact(store, client.id, details, isOn(columns.at(-1)?.[row]));
  }
}

function addFirstLead(request: CallRequest, client: StoredClient): StoredLead {
  const { store, user, body } = request;
  const place = sentPlace(body, {
    address: 'new_address',
    city: 'new_city',
    state: 'new_state',
    zip: 'new_zip',
    country: 'new_country',
    info: 'lead_add_info',
    lat: 'new_lat',
    lng: 'new_lon',
  });
  const tax = objectOf(body.lead_tax);
  // Without an address of its own, the lead is at the client's place, but keeps the note that was
  // sent for it. reff_id is passed both as a client and as a user, since the source tells which of
  // them it is. The tax may come in two fields or as an object, and the fields win.
  const lead = addLead(request, client, {
    description: sentDescription(body.new_client_lead),
    place: place.address ? place : { ...client.place, info: place.info || client.place.info },
    estimator: sentEstimator(store, body.lead_estimator),
    priority: sentPriority(body.new_lead_priority),
    call: sentCall(body.lead_call),
    tags: tagsFor(store, body.lead_tags),
    items: sentItems(store, body.est_services, body.est_products, body.est_bundles),
    referral: sentReferral(request, {
      source: body.reffered,
      client: body.reff_id,
      user: body.reff_id,
      other: body.other_comment,
    }),
    tax: sentTax(body.lead_tax_name, body.lead_tax_value) ?? sentTax(tax.name, tax.value),
  });
  // Has to follow addLead, as the files are tied to the id of the lead.
  claimFiles({ store, user }, body.pre_uploaded_files, {
    owner: { kind: 'lead', id: lead.id },
    client: client.id,
  });
  return lead;
}

function create(request: CallRequest): ChainReply {
  const { store, body } = request;
  // The id that the sender gave the client before the server knew it. It links a repeated request
  // to the client already made.
  const temporary = body.client_id ?? body.id;
  const known = store.get(clients, recall(request, 'client', temporary));
  // A repeat ends here with the same ids as the first time, before anything is added.
  if (known) return chainReply(store, known.id, known.firstLead ?? 0);

  const tax = objectOf(body.tax);
  const client = addClient(store, {
    name: text(body.new_client_name).trim(),
    type: sentType(body.new_client_type),
    place: sentPlace(body, {
      address: 'new_client_address',
      city: 'new_client_city',
      state: 'new_client_state',
      zip: 'new_client_zip',
      country: 'new_client_country',
      info: 'new_client_main_intersection',
      lat: 'new_client_lat',
      lng: 'new_client_lng',
    }),
    brand: sentBrand(store, body.client_brand_id),
    tags: tagsFor(store, body.tag_names),
    tax: sentTax(tax.name, tax.value),
    madeOffline: isOn(body.pending),
  });
  // The contacts go in before the lead, because the lead gets the client's primary contact.
  addContacts(store, client, body);
  const lead = addFirstLead(request, client);
  // Kept so that a repeated request can be answered with the id of this lead.
  store.change(clients, client.id, { firstLead: lead.id });
  // Later requests may still use the temporary ids, for example in the address of an update, and
  // these entries lead them to the real ones.
  remember(request, 'client', temporary, client.id);
  remember(request, 'lead', body.tmp_lead_id, lead.id);
  return chainReply(store, client.id, lead.id);
}

/**
 * The POST calls wrapped in reading change nothing; they use POST to take a body. The leads of a
 * client are listed in the reverse of the store's order.
 */
export const clientsDomain: Domain = {
  calls: {
    'POST /clients/get/:page': reading(list),
    'GET /clients/details/:client_id': forFieldWorkers(details),
    'POST /clients/details/:client_id': forFieldWorkers(reading(details)),
    'POST /clients/create': making(['client', 'lead'], create),

    'POST /clients/update/:client_id': ({ store, params, body }) => {
      const client = existing(store.get(clients, idOf(params.client_id)), 'client');
      // The change comes first, and the check looks at its result. A request without a name
      // passes, as the old name remains, while an empty one is refused. This relies on a refusal
      // undoing the changes of its request, which the test of the large book confirms.
      const { name, place } = store.change(clients, client.id, sentClient(store, body, client));
      if (!name) throw new Refusal(400, "The client's name is missing");
      noteAddress(store, client.id, place);
    },

    'POST /clients/get_client_leads': reading((request) =>
      request.store
        .list(leads, { client: idOf(request.body.client_id) })
        .reverse()
        .map((lead) => listedLead(request, lead)),
    ),
  },
};
