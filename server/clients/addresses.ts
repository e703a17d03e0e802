/** The places of a client: his own, and wherever his leads stand. */
import { type Domain, reading, Reply } from '../core/domain.ts';
import { idOf } from '../core/fields.ts';
import { folded } from '../core/listing.ts';
import { type Row, type Store, table } from '../core/store.ts';
import { leadNo } from '../leads/project.ts';
import { leads } from '../leads/tables.ts';
import { fullAddress, type Place } from '../maps/places.ts';
import type { ClientAddress } from './records.ts';
import { clients, type StoredClient } from './tables.ts';

/** Gives a place the id and the name that stay, whichever leads stand there. */
const addresses = table<Row & { client: number; key: string; name: string }>('addresses', {
  indexes: ['client'],
});

const keyOf = ({ address, city }: Place) => folded(`${address}, ${city}`).replace(/\s+/g, ' ');

/** For every place that a client or one of his leads gets. */
export function noteAddress(store: Store, client: number, place: Place): void {
  const key = keyOf(place);
  if (!store.find(addresses, { client, key })) store.add(addresses, { client, key, name: '' });
}

function addressRows(store: Store, client: StoredClient): ClientAddress[] {
  const known = store.list(addresses, { client: client.id });
  const leadsAt = Map.groupBy(store.list(leads, { client: client.id }), (lead) =>
    keyOf(lead.place),
  );
  const own = keyOf(client.place);
  return [...new Set([own, ...leadsAt.keys()])].map((key) => {
    const { id, name } = known.find((address) => address.key === key)!;
    const here = leadsAt.get(key) ?? [];
    const place = key === own ? client.place : here[0]!.place;
    return {
      id,
      client_id: client.id,
      name,
      full_address: fullAddress(place),
      address: place.address,
      city: place.city,
      state: place.state,
      zip: place.zip,
      country: place.country,
      latitude: place.lat,
      longitude: place.lng,
      leads: here.map((lead) => ({ lead_id: lead.id, lead_no: leadNo(lead.id) })),
    };
  });
}

export const addressesDomain: Domain = {
  calls: {
    'POST /leads/addresses': reading(({ store, body }) => {
      const client = store.get(clients, idOf(body.client_id));
      return new Reply({ status: true, addresses: client ? addressRows(store, client) : [] });
    }),
  },
};
