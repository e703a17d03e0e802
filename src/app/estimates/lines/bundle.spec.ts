/*
 * Checks how lines are gathered into a new bundle and how they follow a change of its quantity.
 * The second table applies its steps in turn to one bundle, so each step starts from what the
 * previous one left. The lines are priced after each step, because the expected prices come from
 * both functions together.
 */
import type { ServiceModel } from '../../company/models/service.model';
import { priceLine, type Rates } from '../pricing/line-price';
import { linesOfNewBundle, setBundleQuantity } from './bundle';

type Fields = Partial<ServiceModel>;
/**
 * Without overhead, crews or tools, nothing but the line's own figures enters the price.
 */
const noRates: Rates = { overheadRate: () => 0, crew: () => undefined, tools: () => ({}) };
const lines = (...fields: Fields[]) => fields as ServiceModel[];

// A service done 3 times for 100 becomes three lines whose cents still add up to 100. A quantity
// of 2.5 can't be split this way and stays one line. The result is ordered by id as a number, 9
// before 10.
it.each<[string, Fields[], Fields[]]>([
  [
    'a service three times',
    [
      { type: 'product', serviceId: 9, quantity: 4, price: 20 },
      { type: 'service', serviceId: 2, quantity: 3, price: 100 },
    ],
    [
      ...[33.33, 33.34, 33.33].map((price) => ({ serviceId: 2, quantity: 1, price })),
      { serviceId: 9, quantity: 4, price: 20 },
    ],
  ],
  [
    'what can’t be parted, by id',
    [
      { type: 'service', serviceId: 10, quantity: 2.5, price: 50 },
      { type: 'service', serviceId: 9 },
    ],
    [{ serviceId: 9 }, { serviceId: 10, quantity: 2.5, price: 50 }],
  ],
])('a new bundle holds %s', (_, items, result) => {
  expect(linesOfNewBundle(lines(...items))).toMatchObject(result);
});

// One product shared by 3 bundles shows 0.33 for a single one, yet 12 bundles give 4 and not 3.96:
// the share must be kept unrounded. Likewise, work at 220 for 3 bundles comes to 146.67 for 2 and
// 440 for 6.
it.each<[string, Fields, [number, Fields][]]>([
  [
    'a product keeps its quantity for one bundle, whatever is typed on the way',
    { type: 'product', quantity: 6, oldQuantity: 2 },
    [
      [1, { quantity: 2, oldQuantity: 2 }],
      [12, { quantity: 24, oldQuantity: 2 }],
    ],
  ],
  [
    'one that was added later counts for all three',
    { type: 'product', quantity: 1, oldQuantity: 1 },
    [
      [1, { quantity: 0.33 }],
      [12, { quantity: 4 }],
    ],
  ],
  [
    'work is done as often, and its price comes back to the cent',
    { type: 'service', cost: 100 / 3, price: 100, quantity: 3 },
    [
      [2, { quantity: 2, price: 66.67 }],
      [3, { quantity: 3, price: 100 }],
    ],
  ],
  [
    'work that was added later was priced for all three',
    { type: 'service', cost: 220, price: 220, quantity: 1 },
    [
      [2, { quantity: 2, price: 146.67 }],
      [6, { quantity: 6, price: 440 }],
    ],
  ],
  ['work without a price has none', { type: 'service' }, [[2, { quantity: 2, price: 0 }]]],
])('%s', (_, line, steps) => {
  // The line is copied because the functions write into it, and the table's own object should stay
  // as given.
  const bundle = { quantity: 3, items: lines({ ...line }) } as ServiceModel;
  for (const [quantity, result] of steps) {
    setBundleQuantity(bundle, quantity);
    for (const own of bundle.items!) priceLine(own, noRates);
    expect(bundle).toMatchObject({ quantity, items: [result] });
  }
});
