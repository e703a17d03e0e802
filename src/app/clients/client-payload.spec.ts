/*
 * Checks the body that creates a client with the first lead, and that the wishes in such a body
 * can be read back. Only the named keys are compared, so each row of the table states just what
 * its case is about.
 */
import type { LeadFormRecord } from '../leads/lead-form.model';
import { convertFullLeadPayloadToLead, type LeadCompany } from '../leads/lead-payload';
import type { ServiceModel } from '../company/models/service.model';
import { NOT_ASSIGNED } from '../signin/user.model';
import { clientCreationPayload, ClientFormRecord } from './client-payload';

/**
 * Reference 2 is a client and 3 an employee. With `refferedBy` 3 the body therefore gets the
 * employee's id 7, not the client's 5. The office's position serves an address that has none.
 */
const company: LeadCompany = {
  office: () => ({ lat: 44, lon: -79 }),
  getReference: (id) => ({ id, isClient: id === 2, isEmployee: id === 3 }),
  service: () => undefined,
};
const contacts: ClientFormRecord['contacts'] = [
  { name: 'Ann', title: 'Owner', phone: '7055550100' },
  { name: 'Bo', title: 'Gardener', email: 'bo@example.test' },
];

it.each<[string, ClientFormRecord, LeadFormRecord, object]>([
  [
    'no marked contact: the first is the primary one',
    { contacts },
    {},
    {
      cc_title: 'Owner',
      cc_phone: '7055550100',
      client_print: ['1', '0'],
      client_email: [null, 'bo@example.test'],
    },
  ],
  [
    'a marked contact',
    { contacts: [contacts[0], { ...contacts[1], isPrimary: 1 }] },
    {},
    { cc_email: 'bo@example.test', cc_phone: null, client_print: ['0', '1'] },
  ],
  [
    'no position, nobody assigned',
    { addressInfo: { address: '1 Elm Street' } },
    { estimatorId: NOT_ASSIGNED, servicesId: [1, 2] },
    { new_client_lat: 44, new_lon: -79, lead_estimator: null, est_services: '1|2' },
  ],
  [
    'an employee who has referred them',
    {},
    { refferedBy: 3, refferedClientId: 5, refferedEmployeeId: 7 },
    { reff_id: 7 },
  ],
])('makes a client and the first lead with %s', (_, client, lead, expected) => {
  // The last argument is the creation's id, from which the contacts count up: 5 for the first and
  // 6 for the second.
  expect(clientCreationPayload(client, lead, company, 5)).toMatchObject(expected);
});

it('tells what the client asks for while the creation waits', () => {
  // The ids travel as joined text such as '1|2' and have to come back as numbers, each in its own
  // list.
  const wishes = { servicesId: [1, 2], productsId: [5], bundlesId: [9] };
  const { services, products, bundles } = convertFullLeadPayloadToLead(
    clientCreationPayload({ contacts }, wishes, company, 5),
    {
      timezone: () => 'UTC',
      person: () => ({}),
      service: (serviceId) => ({ serviceId }) as ServiceModel,
    },
  );
  const ids = [services, products, bundles].map((items) => items.map((item) => item.serviceId));
  expect(ids).toEqual([[1, 2], [5], [9]]);
});
