/*
 * Checks how a lead is read from the several shapes it arrives in: from the server, in a list, or
 * as the app has kept it. The table covers fallbacks between fields, and the tests after it cover
 * what a table row can't set, namely files passed beside the lead and the current time.
 */
import { cases, exactly, formatters } from './formatters.testing';
import { client, estimate, hiddenPhoto, item, lead, photo } from './records.testing';

describe('Leads', () => {
  // One test sets the clock; without this the set date would stay in force for later tests.
  afterEach(() => vi.useRealTimers());

  // `lead_id` wins over `id`, so '42' beside 7 gives 42. A null estimator keeps its key and yields
  // the translated placeholder, while an undefined one is dropped by the JSON copy in `cases` and
  // yields an empty object. A client without an id takes the lead's `clientId`, here 7, and files
  // that are plain paths pass through unchanged.
  cases(lead, (models, raw) => models.getFormattedLead(raw), [
    [
      'in a list',
      {
        client,
        estimate: { estimate_id: 30001, status: 6, estimate_status: estimate.estimate_status },
      },
      {
        _id: 20001,
        latitude: '44.36',
        statusId: 3,
        isCallClient: 0,
        tax: exactly({}),
        locationTax: undefined,
        estimator: { _id: 1, fullName: 'Olivia Hart', initials: 'OH', color: '#2f9bd6' },
        tags: [{ id: 3, name: 'Storm' }],
        projectContactId: 15002,
        projectContact: { name: 'Ravi Menon' },
        services: [{ serviceId: 101 }],
        client: { _id: 10001 },
        estimate: { _id: 30001, statuses: { confirmed: '1' } },
        files: [{ file: photo.full_path, name: 'Oak.north.jpg', fileName: 'oak.north.jpg' }],
      },
    ],
    [
      'texts for numbers',
      { lead_id: '42', id: 7, lead_estimator: '2' },
      { _id: 42, estimatorId: 2 },
    ],
    [
      'nobody’s',
      { estimator: null, lead_estimator: null },
      {
        estimatorId: 0,
        estimator: { _id: null, fullName: 'Non attribué', lastName: '', initials: 'N' },
      },
    ],
    [
      'no position, no contact',
      { latitude: 0, longitude: 0, contact: null, lead_contact: null, client_contact: null },
      { latitude: '', longitude: '', projectContact: undefined, projectContactId: undefined },
    ],
    ['line breaks', { body: 'Oak<br />Ash<br />\r\nElm' }, { description: 'Oak\nAsh\nElm' }],
    [
      'taxes',
      {
        tax: { rate: 1.13, value: '13.000' },
        lead_tax_name: 'County',
        lead_tax_value: '8.250',
        lead_tax_rate: '1.0825',
      },
      {
        tax: { value: 13, title: 'Your local tax (13%)' },
        locationTax: { value: 8.25, rate: 1.0825, title: 'County (8.25%)' },
      },
    ],
    [
      'referred by a client',
      { lead_reffered_by: 2, reffered_client: { client_id: '10002' } },
      { refferedBy: 2, refferedClientId: 10002, refferedEmployeeId: null, refferedComment: null },
    ],
    ['services by their ids', { services: { 101: item } }, { services: [{ serviceId: 101 }] }],
    [
      'as the app has kept it',
      {
        client_id: undefined,
        clientId: 7,
        client: { name: 'Ida' },
        estimator: undefined,
        files: ['uploads/a.jpg'],
      },
      {
        clientId: 7,
        client: { _id: 7, name: 'Ida' },
        estimator: exactly({}),
        files: ['uploads/a.jpg'],
      },
    ],
  ]);

  // A list with entries replaces the lead's own files, and each file is tied to the lead's id.
  it('takes the files that come beside it', () => {
    expect(formatters().getFormattedLead(lead, [hiddenPhoto]).files).toMatchObject([
      { id: hiddenPhoto.id, projectFileData: { entityType: 'lead', entityId: 20001 } },
    ]);
  });

  // Toronto is four hours behind UTC in May, so 03:59Z is still 23:59 on the 4th, day 0, and
  // 04:00Z is midnight of the 5th, day 1. The November row proves that the extra hour leaves no
  // fraction: 4 May to 4 November is exactly 184 days.
  it.each([
    ['2026-05-05T03:59:00Z', 0],
    ['2026-05-05T04:00:00Z', 1],
    ['2026-11-04T12:00:00Z', 184], // the clocks were put back
  ])('counts days by the company’s calendar: at %s it is %i', (now, days) => {
    vi.setSystemTime(now);
    expect(formatters().getFormattedLead(lead).daysFromCreation).toBe(days);
  });
});
