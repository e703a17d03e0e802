/*
 * Checks the request bodies made from a lead's record, for creations and for updates, and that
 * nothing is lost between them. Some tests compare a body with expected members. Others take a
 * longer path: a queued creation is read back, edited and written again, or turned into an update
 * that must say the same as a direct one. `form` supplies a filled record and `company` the
 * office, sources and catalogue. `startLists` has to run before each test, since the formatted
 * records come from an injected service.
 */
import { TestBed } from '@angular/core/testing';
import { clientCreationPayload } from '../clients/client-payload';
import { changedMembers } from '../offline/merge/three-way';
import { laterChanges } from '../offline/replay/later-changes';
import { SyncEndpoints } from '../offline/queue/sync-endpoints';
import { startLists } from '../offline/lists/lists.testing';
import { snapshot } from '../offline/queue/offline-request';
import type { ClientReference } from '../company/configuration.model';
import type { MediaFile } from '../core/media-file';
import { client, lead } from '../company/models/records.testing';
import type { ServiceModel } from '../company/models/service.model';
import { NOT_ASSIGNED } from '../signin/user.model';
import { UxService } from '../company/ux.service';
import { addressOf, startLead } from './lead-form/lead-form-rules';
import type { LeadFormRecord } from './lead-form.model';
import {
  convertLeadToPartialLeadCreatePayload,
  creationPayload,
  LeadCompany,
  updatePayload,
} from './lead-payload';
import { leadShape, shownPayload } from './shown-lead';

/**
 * Source 1 asks for nothing more, and each of the others for one kind of detail: a client, an
 * employee or a comment.
 */
const references: Partial<ClientReference>[] = [
  { id: 1 },
  { id: 2, isClient: true },
  { id: 3, isEmployee: true },
  { id: 4, isComment: true },
];
const company: LeadCompany = {
  // This position shows up in a body wherever a new address has none of its own.
  office: () => ({ lat: 44, lon: -79 }),
  getReference: (id) => references.find((reference) => reference.id === id) ?? {},
  // Finds an item for any id, so no lookup in the catalogue fails in these tests.
  service: (serviceId) => ({ serviceId, name: `Item ${serviceId}` }) as ServiceModel,
};

const place = {
  ...{ address: '9 Lake Road', city: 'Fernhollow', state: 'ON', zip: 'L0M 1B0', country: '' },
  ...{ latitude: '44.1', longitude: '-79.2' },
};
const addressInfo = { address: '9 Lake Road', city: 'Fernhollow', state: 'ON', fullAddress: 'All' };
/**
 * Call it only inside a test, because it injects a service. The tables are built before
 * `beforeEach` runs, so their rows hold just the members that differ, and `more` replaces the
 * defaults.
 */
const form = (more: LeadFormRecord = {}): LeadFormRecord => ({
  client: TestBed.inject(UxService).getFormattedClient(client),
  servicesId: [1, 2],
  productsId: [5],
  bundlesId: [9],
  estimatorId: 7,
  ...more,
});

beforeEach(() => void startLists());

describe('a creation', () => {
  // The ids are joined in the order services, products, bundles: [1, 2], [5] and [9] give
  // "1|2|5|9". At the client's address the place fields are sent as null, even though
  // `addressInfo` is filled; only `isDifferentAddress` makes them count.
  it.each<[string, LeadFormRecord, object]>([
    ['an estimator', {}, { lead_estimator: 7, est_services: '1|2|5|9', client_id: 10001 }],
    ['nobody', { estimatorId: NOT_ASSIGNED }, { lead_estimator: null }],
    [
      "the client's address",
      { addressInfo },
      { new_add: 0, full_address: null, new_address: null, new_lat: null, lead_country: null },
    ],
    [
      'an address of its own, without a position',
      { addressInfo, isDifferentAddress: true },
      { new_add: 1, full_address: 'All', new_address: '9 Lake Road', new_lat: 44, new_lon: -79 },
    ],
  ])('with %s', (_, more, expected) => {
    expect(creationPayload(form(more), company)).toMatchObject(expected);
  });

  it('names the files that the server has by their paths, and those that wait by their keys', () => {
    const serverUrl = 'https://company.test/uploads/1/a.png';
    // The first URL yields the path "uploads/1/a.png". The second is a blob on the device and
    // yields none, so that file is named by its `uuid` and `fileName`.
    const files: Partial<MediaFile>[] = [
      { uuid: 'a', serverUrl, fileName: 'a.png' },
      { uuid: 'b', serverUrl: 'blob:https://app/1', fileName: 'b.png' },
    ];
    expect(creationPayload(form({ files }), company)).toMatchObject({
      pre_uploaded_files: [
        { filepath: 'uploads/1/a.png', url: serverUrl, original_filename: 'a.png' },
        { uuid: 'b', fileName: 'b.png' },
      ],
    });
  });
});

/**
 * `fullAddress` must equal the text composed of the parts, because reading a queued creation drops
 * it and writing composes it again. The zeros stand for a missing position; they are kept, since
 * only null or undefined is replaced by the office's position.
 */
const typedAddress = {
  ...{ ...addressInfo, zip: 'L0M 1B0', country: 'Canada', additionalInfo: 'Gate 5' },
  ...{ fullAddress: '9 Lake Road, Fernhollow, ON, L0M 1B0', latitude: 0, longitude: 0 },
};
/**
 * Reading a queued lead needs a time zone for its creation date and a lookup for its estimator.
 */
const people = { timezone: () => 'UTC', person: () => ({}) };
it.each<[string, LeadFormRecord]>([
  ["at the client's address", {}],
  [
    'at a typed address, without a position',
    { addressInfo: typedAddress, isDifferentAddress: true },
  ],
])('an edit of a queued creation %s changes nothing else', (_, more) => {
  // Fills many optional fields, so that one lost in reading or writing back shows up as a
  // difference.
  const said: LeadFormRecord = {
    ...{ description: 'Oak', priority: 'Priority', isCallClient: 2, isDraft: true },
    ...{ refferedBy: 4, refferedComment: 'A friend', tax: { name: 'HST', value: 13 } },
    tags: [{ id: 3, name: 'Urgent' }],
    files: [{ uuid: 'b', fileName: 'b.png' }],
  };
  const lead = form({ ...said, ...more });
  lead.projectContact = { ...lead.client!.contacts![0], email: 'ravi@example.com' };
  // The lead's id is read back from `tmp_lead_id`, which therefore has to be in the queued body.
  const queued = snapshot({ ...creationPayload(lead, company), tmp_lead_id: 1709629200002 });
  const edited = { _id: 1709629200002, estimatorId: 9 };
  const changed = convertLeadToPartialLeadCreatePayload(queued, edited, { ...company, ...people });
  // The whole body is compared: the estimator goes from 7 to 9, and everything that `edited`
  // doesn't name must come out as it was queued.
  expect(snapshot(changed)).toEqual({ ...queued, lead_estimator: 9 });
});

it("a queued lead at the client's address may get another country only", () => {
  const lead = form();
  const queued = snapshot({ ...creationPayload(lead, company), tmp_lead_id: 1709629200002 });
  // All parts but the country equal the client's. One differing part is enough to make the address
  // the lead's own, which turns `new_add` to 1.
  const edited = { addressInfo: { ...addressOf(lead.client), country: 'France' } };
  const changed = convertLeadToPartialLeadCreatePayload(queued, edited, { ...company, ...people });
  expect(changed).toMatchObject({ new_add: 1, lead_country: 'France' });
});

it('a creation that was changed on its way is followed by an update that says the same', () => {
  const record = form({
    description: 'Oak',
    priority: 'Priority',
    isCallClient: 2,
    estimatorId: NOT_ASSIGNED,
    tags: [{ id: 3, name: 'Urgent' }],
    tax: { name: 'HST', value: 13 },
    refferedBy: 4,
    refferedComment: 'A friend',
    addressInfo: typedAddress,
    isDifferentAddress: true,
  });
  // A lead can be created by itself or together with its client; both bodies have to lead to the
  // same update.
  const calls = [
    { path: SyncEndpoints.lead.create, body: creationPayload(record, company) },
    {
      path: SyncEndpoints.clients.create,
      body: clientCreationPayload(record.client!, record, company, 1709629200002),
    },
  ];
  // `client_id` is left out of the comparison. The id 20001 is the one that the calls below
  // receive as the server's answer.
  const { client_id: _, ...update } = updatePayload({ ...record, _id: 20001 }, company);
  for (const call of calls) {
    const [{ body }] = laterChanges(snapshot(call), [], { lead_id: 20001 }, []);
    // An empty list means that the derived update and the direct one agree in every member that
    // `leadShape` compares.
    expect(changedMembers(body, update, leadShape)).toEqual([]);
  }
});

describe('an update', () => {
  it('keeps the items of a lead that comes from the server, and changes those that the form chose', () => {
    const shown = TestBed.inject(UxService).getFormattedLead(lead);
    // Without `servicesId` the ids come from the lead's own items. An empty list gives an empty
    // text, which says that there are none, unlike a member that is left out.
    expect(updatePayload(shown, company)).toMatchObject({
      lead_id: 20001,
      est_services: '101',
      est_products: '',
      lead_address: '9 Lake Road',
      lead_contact_id: 15002,
    });
    // Ids chosen in the form win over the lead's items, and an update joins them with a comma. It
    // also sends `NOT_ASSIGNED` as it stands, where a creation sends null.
    const chosen = { ...shown, servicesId: [1, 2], addressInfo };
    expect(updatePayload({ ...chosen, estimatorId: NOT_ASSIGNED }, company)).toMatchObject({
      est_services: '1,2',
      full_address: 'All',
      lead_estimator: NOT_ASSIGNED,
    });
  });

  it.each([
    [1, null, null, null],
    [2, '10002', null, null],
    [3, null, '8', null],
    [4, null, null, 'A friend'],
  ])('keeps of source %i only what it asks for', (refferedBy, client, user, other) => {
    // Its id is 2, so for sources 1, 3 and 4 it doesn't match `refferedBy` and the source is
    // looked up anew. Trusting it would keep the client's id for the wrong source.
    const reference = references[1]; // of the former source
    const said = { refferedClientId: 10002, refferedEmployeeId: 8, refferedComment: 'A friend' };
    // All three details are given each time, so the nulls prove that those the source doesn't ask
    // for are cleared.
    expect(updatePayload({ _id: 1, refferedBy, reference, ...said }, company)).toMatchObject({
      reffered: String(refferedBy),
      lead_reffered_client: client,
      lead_reffered_user: user,
      lead_reffered_other: other,
    });
  });

  // The last row also changes `fullAddress`, yet only the additional information may be named.
  it.each<[string, LeadFormRecord, string[]]>([
    ['nothing', {}, []],
    ['the priority', { priority: 'Emergency' }, ['lead_priority']],
    [
      'the additional information',
      { addressInfo: { ...addressOf(place), additionalInfo: 'Gate 5', fullAddress: 'New' } },
      ['lead_add_info'],
    ],
  ])('names %s when the user has changed that', (_, change, names) => {
    const shown = { ...TestBed.inject(UxService).getFormattedLead(lead), ...place, estimatorId: 0 };
    // the form's fields write the items again
    const form = { ...startLead(shown, { tax: null, refferedBy: null }), servicesId: [101] };
    const body = snapshot(updatePayload({ ...form, ...change }, company));
    // Compares what the user was shown with what would be sent, so a field that the form merely
    // rewrites with the same value must not be named.
    expect(changedMembers(shownPayload(shown, company), body, leadShape)).toEqual(names);
  });

  it('leaves alone what the record does not tell', () => {
    // JSON leaves out undefined members, so the comparison sees just what a request would carry:
    // no items, address or source.
    const sent = JSON.parse(
      JSON.stringify(updatePayload({ _id: 1, priority: 'Regular' }, company)),
    );
    expect(sent).toEqual({ lead_id: 1, lead_priority: 'Regular' });
  });
});
