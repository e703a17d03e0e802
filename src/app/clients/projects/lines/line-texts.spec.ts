/*
 * Checks the texts that describe a line's equipment and add-ons, and the spreading of a status
 * through a project's lines. The records are cut down to the fields under test, hence the casts.
 */
import type { EquipmentSet } from '../../../company/models/service-equipment';
import type { ServiceModel } from '../../../company/models/service.model';
import type { Project } from '../project.model';
import { withStatus } from './line-changes';
import { addonsText, equipmentText } from './line-texts';

const truck = { name: 'Bucket truck', options: ['55 ft', '60 ft'] };
const chipper = { name: 'Chipper', options: [] };

it.each<[EquipmentSet, string]>([
  [{ vehicle: truck, trailer: chipper }, 'Bucket truck (55 ft, 60 ft): Chipper'],
  [{ trailer: chipper, tools: { 3: ['20 in'], 4: ['Heavy'] } }, 'Chipper + 20 in, Heavy'],
  [{ tools: { 3: ['20 in'] } }, '20 in'],
])('names what a crew takes along: %j', (set, text) => {
  expect(equipmentText(set)).toBe(text);
});

it('writes as much of an add-on as there is', () => {
  // Covers a fraction cut to eight decimals, a quantity that arrives as text and gets a thousands
  // separator, and zero, which must still be written.
  const addons = [1 / 3, '1200', 0].map((qty) => ({ qty, addon: { name: 'Mulch', unit: 'yd' } }));
  expect(addonsText({ addons } as unknown as ServiceModel, ',')).toBe(
    'Mulch (0.33333333 yd), Mulch (1,200 yd), Mulch (0 yd)',
  );
});

it("gives a bundle's status to its lines, wherever the project has them", () => {
  const items = [
    { _id: 1, statusId: 0 },
    { _id: 2, statusId: 0, items: [{ _id: 3, statusId: 0 }] },
  ];
  // The second invoice has no `items`, which `withStatus` has to pass over without throwing.
  const project = { estimate: { items }, invoices: [{ items }, {}] } as unknown as Project;
  const { estimate, invoices } = withStatus(project, 2, 1);
  const changed = [items[0], { _id: 2, statusId: 1, items: [{ _id: 3, statusId: 1 }] }];
  expect([estimate?.items, invoices[0].items]).toEqual([changed, changed]);
  // The source line must keep its status: the change is made on copies, not in place.
  expect(items[1].statusId).toBe(0);
});
