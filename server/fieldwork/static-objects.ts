/** Places of the company that its crews see on every map, such as the yard. */
import { forFieldWorkers } from '../core/access.ts';
import type { Domain } from '../core/domain.ts';
import { type Row, table } from '../core/store.ts';
import { house } from '../maps/town.ts';
import type { StaticObject } from './records.ts';

/**
 * Rows have an `id` besides the fields of `StaticObject`. The call below takes it off again, so a
 * reply holds just those fields.
 */
const staticObjects = table<Row & StaticObject>('static_objects');

export const staticObjectsDomain: Domain = {
  calls: {
    'GET /jobs/staticObjects': forFieldWorkers(({ store }): StaticObject[] =>
      store.list(staticObjects).map(({ id: _, ...row }) => row),
    ),
  },

  seed(store) {
    const add = (name: string, [number, street]: [number, string], color: string, desc: string) => {
      // Address, city and coordinates come from one lookup, so the pin on the map and the written
      // address can't disagree. A new place therefore needs a house number and a street that
      // `house` can resolve.
      const { address, city, lat, lng } = house(number, street);
      store.add(staticObjects, {
        object_name: name,
        object_street: address,
        object_city: city,
        object_latitude: lat,
        object_longitude: lng,
        object_color: color,
        object_desc: desc,
      });
    };
    add('Fernhollow yard', [14, 'Millrace Road'], '#2e7d4f', 'Trucks and tools. Code at the gate.');
    add(
      'Quarry Hill green waste and compost site',
      [120, 'Quarry Hill Road'],
      '#b8912f',
      'Takes chips and brush until 17:00, no stumps.',
    );
    add('Firewood lot', [40, 'Old Ferry Road'], '#c7672c', 'Logs over 12 inches only.');
  },
};
