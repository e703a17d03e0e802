/*
 * Runs the two rules for filling in a lead against tables of cases, where each row that expects an
 * estimate has one reason for it, so a broken reason shows up by its name.
 */
import type { LeadModel } from '../../company/models/lead.model';
import { hasEstimate, isAddressComplete } from './fill-rules';

const lead = (fields: object) => ({ _id: 5, statusId: 1, ...fields }) as LeadModel;

it.each<[boolean, string, LeadModel]>([
  [false, 'a new lead', lead({ estimate: {} })],
  [true, 'its status', lead({ statusId: 2 })],
  [true, 'its estimate', lead({ estimate: { _id: 7 } })],
  [true, 'an estimate that was made without network', lead({ _id: 9 })],
])('says %s for %s', (has, _, one) => {
  // Status 2 and lead 9 count as estimated here, so the plain lead with id 5 and status 1 has
  // none.
  const isEstimated = (id: number) => id === 2;
  expect(hasEstimate(one, { isEstimated, leadEstimated: ({ _id }) => _id === 9 })).toBe(has);
});

it.each([
  ['12 Elm Street', 'Ayr', 'ON', '', false, true],
  ['12 Elm Street', 'Ayr', 'ON', '', true, false],
  ['12 Elm Street', ' ', 'ON', 'N0B 1E0', true, false],
])(
  '%s, %s, %s %s (zip mandatory: %s) is complete: %s',
  (address, city, state, zip, needsZip, is) => {
    expect(isAddressComplete({ address, city, state, zip }, needsZip)).toBe(is);
  },
);
