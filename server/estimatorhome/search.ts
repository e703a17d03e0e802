/** The search for clients, leads, estimates, work orders and invoices. */
import { book } from '../clients/clients.ts';
import { contactRow } from '../clients/clients.rows.ts';
import { contacts, type StoredClient } from '../clients/tables.ts';
import { instantOf } from '../core/clock.ts';
import { type CallRequest, type Domain, reading, text } from '../core/domain.ts';
import { checkBookAccess, searchedText, isListedFor, saying } from '../core/listing.ts';
import type { DateTime } from '../core/records.ts';
import type { Store } from '../core/store.ts';
import { shownStatus } from '../clients/invoices/invoices.rows.ts';
import { invoices } from '../clients/invoices/tables.ts';
import { estimates } from '../estimates/tables.ts';
import { leadTexts } from '../leads/leads.ts';
import { contactOf, estimateNo, invoiceNo, leadNo, workorderNo } from '../leads/project.ts';
import { leads, type StoredLead } from '../leads/tables.ts';
import { fullAddress } from '../maps/places.ts';
import {
  estimateStatuses,
  invoiceStatuses,
  leadStatuses,
  workorderStatuses,
} from '../company/statuses.ts';
import { workorders } from '../workorders/tables.ts';
import type { SearchResult } from './records.ts';

/**
 * Applies to each kind separately, so many matching invoices can't crowd out the clients. With
 * five kinds, a reply has at most 750 results.
 */
const MOST_OF_A_KIND = 150;
const SHORTEST_QUERY = 2;

/**
 * The common form of a match of any kind. It holds the stored client and lead, so that contact and
 * address are looked up only for matches that remain after the cut.
 */
interface Found {
  kind: SearchResult['item_module_name'];
  id: number;
  no: string;
  title: string;
  status: string;
  created: DateTime;
  client: StoredClient;
  /** The lead of the project; undefined for a client. */
  lead?: StoredLead;
}

/**
 * Contact and address come from the lead where there is one, otherwise from the client's primary
 * contact and own place. Without a contact, its fields are empty texts.
 */
function resultOf(store: Store, found: Found): SearchResult {
  const { kind, id, no, title, status, created, client, lead } = found;
  const primary = () => store.find(contacts, { client: client.id, primary: true });
  const person = lead ? contactOf(store, lead) : primary();
  const contact = person && contactRow(person);
  const place = lead?.place ?? client.place;
  return {
    item_module_name: kind,
    item_id: id,
    item_no: no,
    item_name: client.name,
    item_title: title,
    item_cc_name: contact?.cc_name ?? '',
    item_phone: contact?.cc_phone ?? '',
    item_email: contact?.cc_email ?? '',
    item_address: fullAddress({ ...place, country: '' }),
    item_add_info: place.info,
    item_status: status,
    item_date_created_timestamp: instantOf(created) / 1000,
    item_date_created: created,
  };
}

function search(request: CallRequest): SearchResult[] {
  const { store, user, body } = request;
  checkBookAccess(user);
  const query = text(body.query).trim();
  // Holds false for a query that is too short, otherwise the test that is applied to the words of
  // each record. The check below thus also lets the compiler treat it as a function.
  const fits = query.length >= SHORTEST_QUERY && saying<string>(query, (words) => words);
  if (!fits) return [];

  // Holds the clients of the whole book, not just the user's own, because the loop over leads
  // looks up each lead's client here before access is checked.
  const people = new Map(store.view(book).map((client) => [client.id, client]));
  const isOwn = ({ estimator }: { estimator: number | null }) => isListedFor(user, estimator);
  const ownProjects = store.list(leads).filter(isOwn);
  const ownClients = new Set(ownProjects.map(({ client }) => client));
  // Asks whether records without an estimator are listed for the user. If so, all clients are open
  // to the search; otherwise only those with a lead of the user's own.
  const seesAll = isListedFor(user, null);
  const found: Found[] = [];

  for (const client of people.values()) {
    if (!(seesAll || ownClients.has(client.id)) || !fits(client.words)) continue;
    const { id, name, created } = client;
    found.push({ kind: 'clients', id, no: `${id}`, title: name, status: '', created, client });
  }

  for (const lead of store.list(leads)) {
    const client = people.get(lead.client)!;
    // a result doesn't show the description, so nobody would see why it was found
    const words = searchedText(...leadTexts(store, { ...lead, description: '' }));
    // Tests the words of the lead together with the record's own number. A client's name therefore
    // finds every record of the project that the user may see, while a full number such as 20002-E
    // finds just the estimate.
    const add = (
      record: { id: number; created: DateTime },
      [kind, name, no, status]: [Found['kind'], string, string, string],
    ) => {
      if (!fits(`${words} ${searchedText(no)}`)) return;
      const { id, created } = record;
      found.push({ kind, id, no, title: `${name} ${no}`, status, created, client, lead });
    };

    // Guards only the lead itself. The estimates below are checked by their own estimator, so a
    // user can find an estimate whose lead belongs to somebody else. Work orders and invoices have
    // no check of their own and follow their estimate.
    if (isOwn(lead)) {
      add(lead, ['leads', 'Lead', leadNo(lead.id), leadStatuses(store).nameOf(lead.status)]);
    }
    for (const estimate of store.list(estimates, { lead: lead.id }).filter(isOwn)) {
      const status = estimateStatuses(store).nameOf(estimate.status);
      add(estimate, ['estimates', 'Estimate', estimateNo(lead.id), status]);
      for (const one of store.list(workorders, { estimate: estimate.id })) {
        const state = workorderStatuses(store).nameOf(one.status);
        add(one, ['workorders', 'Workorder', workorderNo(lead.id), state]);
      }
      for (const one of store.list(invoices, { estimate: estimate.id })) {
        const state = invoiceStatuses(store).nameOf(shownStatus(store, one));
        add(one, ['invoices', 'Invoice', invoiceNo(lead.id, one.part), state]);
      }
    }
  }

  // Each kind is sorted newest first before it is cut, so that the oldest matches are the ones
  // dropped; equal times are ordered by the higher id. The second sort then merges the kinds by
  // time.
  const kinds = Map.groupBy(found, ({ kind }) => kind);
  return [...kinds.values()]
    .flatMap((kind) =>
      kind
        .sort((one, other) => other.created.localeCompare(one.created) || other.id - one.id)
        .slice(0, MOST_OF_A_KIND),
    )
    .sort((one, other) => other.created.localeCompare(one.created))
    .map((one) => resultOf(store, one));
}

export const searchDomain: Domain = { calls: { 'POST /search': reading(search) } };
