import type { ServiceModel } from '../../signin/models/service.model';
import { linesOfNewBundle, setBundleQuantity } from './bundle';

type Fields = Partial<ServiceModel>;
const lines = (...fields: Fields[]) => fields as ServiceModel[];

it.each<[string, Fields[], Fields[]]>([
  [
    'a service three times',
    [
      { type: 'product', serviceId: 9, quantity: 4, price: 20 },
      { type: 'service', serviceId: 2, quantity: 3, price: 300 },
    ],
    [
      ...Array.from({ length: 3 }, () => ({ serviceId: 2, quantity: 1, price: 100 })),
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

it.each<[string, Fields, [number, Fields][]]>([
  [
    'a product keeps its quantity for one bundle',
    { type: 'product', quantity: 2, oldQuantity: 2 },
    [
      [3, { quantity: 6, oldQuantity: 2 }],
      [1, { quantity: 2, oldQuantity: 2 }],
    ],
  ],
  [
    'one that came without it too, whatever is typed on the way',
    { type: 'product', quantity: 6 },
    [
      [1, { quantity: 2, oldQuantity: 2 }],
      [12, { quantity: 24, oldQuantity: 2 }],
    ],
  ],
  [
    'a share of a piece isn’t rounded on the way',
    { type: 'product', quantity: 1, oldQuantity: 1 / 3 },
    [
      [1, { quantity: 0.33 }],
      [12, { quantity: 4 }],
    ],
  ],
  [
    'a service is done as often',
    { type: 'service', cost: 120, price: 120, quantity: 1 },
    [
      [3, { quantity: 3, price: 360 }],
      [2, { quantity: 2, price: 240 }],
    ],
  ],
  ['work without a price has none', { type: 'service' }, [[3, { quantity: 3, price: 0 }]]],
])('%s', (_, line, steps) => {
  const bundle = { quantity: 3, items: lines({ ...line }) } as ServiceModel;
  for (const [quantity, result] of steps) {
    setBundleQuantity(bundle, quantity);
    expect(bundle).toMatchObject({ quantity, items: [result] });
  }
});
