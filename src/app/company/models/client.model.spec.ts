/*
 * Checks how raw client records and client addresses are turned into models. Each table starts
 * from one sample record; a case gives a title, the fields that differ from the sample and the
 * part of the model that must come out. The cases go through the formatters and not straight to
 * the functions, so the nested leads and tasks are read as well. Most of them are about the
 * different shapes in which contacts and taxes arrive.
 */
import { cases, exactly } from './formatters.testing';
import { address, client, contact, lead, task } from './records.testing';

/**
 * Takes away the sample's list and primary contact, so that a case sees only the source that it
 * adds itself. With nothing added, the `cc_` fields of the client record are what is left.
 */
const noContact = { contacts: undefined, primary_contact: null, primary_contact_id: null };
/**
 * Sums come as texts here: "13.000" has to become 13, and the title "HST (13%)".
 */
const ownTax = { client_tax_name: 'HST', client_tax_value: '13.000', client_tax_rate: '1.13' };

describe('Clients', () => {
  // An empty list must stay empty and not fall back to the `cc_` fields, and the id then stays
  // null. A tax value of 0 with a rate of 1 is a tax of its own, while nulls mean none.
  cases(client, (models, raw) => models.getFormattedClient(raw), [
    [
      'a profile',
      { leads: [lead], tasks: [task] },
      {
        _id: 10001,
        name: 'O’Neill & Sons',
        additionalInfo: 'Side gate',
        tax: undefined,
        contacts: [
          { _id: 15002, isPrimary: 0, cc_email_check: 1 },
          { _id: 15001, isPrimary: 1 },
        ],
        primaryContact: { _id: 15001, phone: '7055550101', phoneLocal: '(705) 555-0101' },
        totalEstimates: { estimates: 900, confirmed: 180, inProgress: 500, declined: 220 },
        totalSales: { total: 197.55, paid: 50, inProgress: 147.55, paidPercent: 25 },
        leads: [{ _id: 20001 }],
        tasks: [{ _id: 70001 }],
      },
    ],
    [
      'texts for numbers',
      { id: '10001', client_type: '3', brand_id: '1' },
      { _id: 10001, type: 3, brandId: 1 },
    ],
    [
      'no contact',
      { ...noContact, contacts: [] },
      { contacts: [], primaryContact: undefined, primaryContactId: null },
    ],
    [
      'one contact in place of the list',
      { ...noContact, contacts: contact },
      { contacts: [{ _id: 15001 }], primaryContact: { _id: 15001 }, primaryContactId: 15001 },
    ],
    [
      'a contact that the app has made',
      { ...noContact, contact: { name: 'Ida', phone: '555' } },
      { contacts: undefined, primaryContact: { name: 'Ida', phone: '555' } },
    ],
    [
      'a change that waits for the network',
      { ...noContact, id: undefined, client_id: undefined, clientId: 7 },
      {
        _id: 7,
        contacts: [{ name: contact.cc_name }],
        primaryContact: exactly({
          name: contact.cc_name,
          phone: contact.cc_phone,
          email: contact.cc_email,
        }),
      },
    ],
    ['an own tax', ownTax, { tax: { name: 'HST', value: 13, rate: 1.13, title: 'HST (13%)' } }],
    [
      'exempt from tax',
      { client_tax_name: 'No tax', client_tax_value: 0, client_tax_rate: 1 },
      { tax: { title: 'No tax (0%)' } },
    ],
    ['a tax without a rate', { ...ownTax, client_tax_rate: undefined }, { tax: undefined }],
    [
      'a tax of nulls',
      { client_tax_name: null, client_tax_value: null, client_tax_rate: null },
      { tax: undefined },
    ],
  ]);
});

// An address without projects gets an empty list, not undefined.
describe('Addresses of a client', () => {
  cases(address, (models, raw) => models.getFormattedClientAddress(raw), [
    [
      'with a project',
      {},
      { _id: 7, street: '9 Lake Road', leads: [{ _id: 20001, no: '20001-L' }] },
    ],
    ['without', { leads: undefined }, { leads: [] }],
  ]);
});
