/** Changes of clients, shared by all calls that make them. */
import { now } from '../core/clock.ts';
import { type Body, Refusal, text } from '../core/domain.ts';
import { idOf, ifSent } from '../core/fields.ts';
import type { Store } from '../core/store.ts';
import { nowhere, sentPlace } from '../maps/places.ts';
import { company, defaultBrand } from '../company/company.ts';
import { tagsFor } from '../company/tags.ts';
import { sentTax } from '../company/taxes.ts';
import { noteAddress } from './addresses.ts';
import { clients, type StoredClient } from './tables.ts';

/**
 * The id, the creation time and the first lead are left out, so a request's details can't set
 * them.
 */
export type ClientDetails = Partial<Omit<StoredClient, 'id' | 'created' | 'firstLead'>>;

export function addClient(store: Store, details: ClientDetails): StoredClient {
  // An empty name is refused like a missing one. As sentClient() trims names, one made only of
  // spaces ends here too.
  if (!details.name) throw new Refusal(400, "The client's name is missing");
  const client = store.add(clients, {
    name: details.name,
    type: details.type ?? 1,
    place: details.place ?? nowhere,
    brand: details.brand ?? defaultBrand(company(store)),
    tags: details.tags ?? [],
    tax: details.tax ?? null,
    created: now(),
    firstLead: null,
    madeOffline: details.madeOffline ?? false,
  });
  // The address list is built from noted addresses, so the client's own must be noted as well.
  // This needs the id that the store has just given.
  noteAddress(store, client.id, client.place);
  return client;
}

/**
 * Gives undefined for anything but the three known types, and addClient() then falls back to 1.
 */
export const sentType = (sent: unknown) => ([1, 2, 3] as const).find((type) => type === idOf(sent));

/**
 * Only a brand of this company is accepted; an unknown id reads as if none had been sent.
 */
export const sentBrand = (store: Store, sent: unknown): number | undefined =>
  company(store).brands.find(({ b_id }) => b_id === idOf(sent))?.b_id;

/**
 * Reads the details of a client from a request, in which the fields have the same names as in replies. Fields that
 * weren't sent are undefined.
 */
export function sentClient(store: Store, body: Body, before?: StoredClient): ClientDetails {
  // The tax is one value made from two fields, so sending either of them counts as a change of the
  // whole.
  const hasTax = 'client_tax_name' in body || 'client_tax_value' in body;
  // A default applies only to a field that wasn't sent. A value alone, say 5, keeps the earlier
  // name, while a value of null clears it. A name alone keeps the earlier value, while an empty
  // name sets it to 0.
  const {
    client_tax_name = body.client_tax_value == null ? '' : before?.tax?.name,
    client_tax_value = body.client_tax_name ? before?.tax?.value : 0,
  } = body;
  return {
    name: ifSent(body.client_name, (name) => text(name).trim()),
    type: sentType(body.client_type),
    place: sentPlace(
      body,
      {
        address: 'client_address',
        city: 'client_city',
        state: 'client_state',
        zip: 'client_zip',
        country: 'client_country',
        info: 'client_main_intersection',
        lat: 'client_lat',
        lng: 'client_lng',
      },
      before?.place,
    ),
    brand: sentBrand(store, body.client_brand_id),
    tags: ifSent(body.client_tags, (names) => tagsFor(store, names)),
    tax: hasTax ? sentTax(client_tax_name, client_tax_value) : undefined,
  };
}
