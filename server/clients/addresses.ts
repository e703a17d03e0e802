/** The addresses of clients: their own, and those of their current and former leads. */
import { type Domain, existing, reading, Refusal, Reply, text } from '../core/domain.ts';
import { idOf } from '../core/fields.ts';
import { plain } from '../../src/app/core/text.ts';
import { type Row, type Store, table } from '../core/store.ts';
import { leadNo } from '../leads/project.ts';
import { leads } from '../leads/tables.ts';
import { fullAddress, type Place } from '../maps/places.ts';
import type { ClientAddress } from './records.ts';
import { clients, type StoredClient } from './tables.ts';

interface StoredAddress extends Row {
  client: number;
  /** Normalised address, by which two spellings of the same place are recognised. */
  key: string;
  name: string;
  /** The place as it was last written. */
  place: Place;
  /** Whether a lead has had this address. It stays in the list after the lead is deleted. */
  hadLead: boolean;
}

const addresses = table<StoredAddress>('addresses', { indexes: ['client'] });

const MAX_NAME_LENGTH = 50;

const keyOf = ({ address, city }: Place) => plain(`${address}, ${city}`).replace(/\s+/g, ' ');

/** Remembers a place that a client or one of their leads gets. Without a position it keeps the one that is known. */
export function noteAddress(
  store: Store,
  client: number,
  place: Place,
  isOfLead = false,
): StoredAddress {
  const key = keyOf(place);
  const known = store.find(addresses, { client, key });
  if (!known) return store.add(addresses, { client, key, name: '', place, hadLead: isOfLead });
  const { lat, lng } = place.lat || place.lng ? place : known.place;
  return store.change(addresses, known.id, {
    place: { ...place, lat, lng },
    hadLead: known.hadLead || isOfLead,
  });
}

export function nameAddress(store: Store, id: number, name: string): void {
  store.change(addresses, id, { name: name.slice(0, MAX_NAME_LENGTH) });
}

const leadsAt = (store: Store, { client, key }: StoredAddress) =>
  store.list(leads, { client }).filter(({ place }) => keyOf(place) === key);

/** The client's addresses for a reply, their own first. */
function addressRows(store: Store, client: StoredClient): ClientAddress[] {
  const isOwn = ({ key }: StoredAddress) => key === keyOf(client.place);
  const known = store.list(addresses, { client: client.id });
  const others = known.filter((address) => address.hadLead && !isOwn(address));
  return [...known.filter(isOwn), ...others].map((address) => ({
    id: address.id,
    client_id: client.id,
    name: address.name,
    full_address: fullAddress(address.place),
    address: address.place.address,
    city: address.place.city,
    state: address.place.state,
    zip: address.place.zip,
    country: address.place.country,
    latitude: address.place.lat,
    longitude: address.place.lng,
    leads: leadsAt(store, address).map(({ id }) => ({ lead_id: id, lead_no: leadNo(id) })),
  }));
}

export const addressesDomain: Domain = {
  calls: {
    'POST /leads/addresses': reading(({ store, body }) => {
      const client = store.get(clients, idOf(body.client_id));
      return new Reply({ status: true, addresses: client ? addressRows(store, client) : [] });
    }),

    'POST /leads/addresses/update': ({ store, body }) => {
      const address = existing(store.get(addresses, idOf(body.id)), 'address');
      nameAddress(store, address.id, text(body.name));
    },

    'POST /leads/addresses/delete': ({ store, body }) => {
      const address = store.get(addresses, idOf(body.id));
      if (!address) return;
      if (address.key === keyOf(store.need(clients, address.client).place)) {
        throw new Refusal(409, "The client's own address cannot be deleted");
      }
      if (leadsAt(store, address).length) {
        throw new Refusal(409, 'An address with projects cannot be deleted');
      }
      store.remove(addresses, address.id);
    },
  },
};
