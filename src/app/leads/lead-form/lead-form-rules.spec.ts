/*
 * Checks how a lead is prepared for the form and when it may be saved. Plain records go into the
 * functions of the rules module, and the results are compared with `toMatchObject` where only some
 * fields matter. The cases cover a new lead, a copied one, what a client hands over, completeness
 * and the referral of a returning client. Nothing is mocked; where the company's tax is needed, a
 * small function stands in as the lookup.
 */
import type { ClientReference } from '../../company/configuration.model';
import type { ClientModel } from '../../company/models/client.model';
import type { LeadFormRecord } from '../lead-form.model';
import { returningReferral } from '../referral/referral';
import {
  fromClient,
  isComplete,
  LeadRequirements,
  startLead,
  taxOfClient,
} from './lead-form-rules';

const hst = { name: 'HST', value: 13, title: 'HST (13%)' };
/**
 * Starts with all three kinds switched off, so a case names just the one that it turns on.
 */
const source = (id: number, kind: Partial<ClientReference> = {}) =>
  ({ id, name: '', isClient: false, isEmployee: false, isComment: false, ...kind }) as const;

describe('a lead in the form', () => {
  const defaults = { estimatorId: 2, tax: hst, refferedBy: 5 };

  // The second lead has no `_id` and gets the default tax, but its estimator 0 is not nullish: it
  // misses the default 2 and ends as 99999. The third has an `_id`, so its empty tax stays empty,
  // and `isCallClient: 0` is not replaced by 1.
  it.each<[LeadFormRecord | null, LeadFormRecord]>([
    [null, { estimatorId: 2, tax: hst, refferedBy: 5, priority: 'Regular', isCallClient: 1 }],
    [
      { estimatorId: 0, refferedBy: 1 },
      { estimatorId: 99999, tax: hst, refferedBy: 1 },
    ],
    [
      { _id: 7, isCallClient: 0, tax: {} },
      { isCallClient: 0, tax: {}, estimatorId: 99999 },
    ],
  ])('%j begins as %j', (given, expected) => {
    expect(startLead(given, defaults)).toMatchObject(expected);
  });

  // The array of files is new while its entries stay the same objects, hence `toBe` for the entry
  // and a comparison of the arrays themselves.
  it('is a copy that keeps its own address and its picked files', () => {
    const given = { _id: 7, address: '1 Elm', city: 'Ayr', files: [{ uuid: 'a' }], tags: [] };
    const lead = startLead(given, defaults);
    expect(lead.addressInfo).toMatchObject({ address: '1 Elm', fullAddress: '1 Elm, Ayr' });
    expect(lead.files![0]).toBe(given.files[0]);
    expect([lead.files === given.files, lead.tags === given.tags]).toEqual([false, false]);
  });

  // The tax as the company has it now wins over the client's copy: 13 instead of 12. The copy
  // serves when the lookup finds nothing, and a tax without a name counts as none.
  it('takes the contact, the address and the tax of its client', () => {
    const contacts = [{ _id: 3 }, { _id: 4 }];
    expect(fromClient({ contacts, city: 'Ayr', latitude: 43 })).toMatchObject({
      projectContactId: 3,
      projectContact: contacts[0],
      addressInfo: { city: 'Ayr', latitude: 43 },
    });
    const own = { ...hst, value: 12 };
    const client = { tax: own } as ClientModel;
    expect(taxOfClient(client, () => hst)).toEqual(hst);
    expect(taxOfClient(client, () => undefined)).toEqual(own);
    expect(taxOfClient({ tax: { ...own, name: '' } } as ClientModel, () => hst)).toBeUndefined();
  });

  const [address, all] = [{ address: '1 Elm', city: 'Ayr', state: 'ON' }, { client: true }];
  const client = { client: { _id: 1 } as ClientModel, projectContact: {} };
  // Each row starts with nothing required and adds its needs. A city of one blank fails as an
  // empty one does, and the zip is missed only when it is needed. A lead with an `_id` passes
  // without a source.
  it.each<[boolean, LeadFormRecord, Partial<LeadRequirements>]>([
    [true, {}, {}],
    [false, {}, { source: true }],
    [true, { _id: 4 }, { source: true }],
    [false, { client: client.client }, all],
    [false, { projectContact: {} }, all],
    [true, client, all],
    [false, { isDifferentAddress: true, addressInfo: { ...address, city: ' ' } }, {}],
    [true, { isDifferentAddress: true, addressInfo: address }, {}],
    [false, { isDifferentAddress: true, addressInfo: address }, { zip: true }],
    [false, { address: '1 Elm', addressInfo: { address: '' } }, {}],
    [false, { reference: source(1, { isClient: true }) }, {}],
    [false, { reference: source(1, { isEmployee: true }), refferedClientId: 4 }, {}],
    [true, { reference: source(1, { isComment: true }) }, {}],
  ])('is complete: %j, as %j where %j is needed', (expected, lead, needs) => {
    const required = { client: false, source: false, zip: false, ...needs };
    expect(isComplete(lead, required)).toBe(expected);
  });

  it('is referred by its client when they have had leads before', () => {
    const ofClient = source(3, { isClient: true });
    const client = { _id: 7, leads: [{}] } as ClientModel;
    expect(returningReferral(client, ofClient)).toMatchObject({
      refferedBy: 3,
      refferedClientId: 7,
    });
    expect(returningReferral({ ...client, leads: [] }, ofClient)).toBeUndefined();
    expect(returningReferral(client, undefined)).toBeUndefined();
  });
});
