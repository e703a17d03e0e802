/*
 * Tests the conversion of the server's configuration and the look-ups in the converted values. The
 * first group sends small raw objects through `readConfiguration`, which reports the lists they
 * lack, and compares the members under test. The second group skips the conversion and sets the
 * signals of a new `ConfigurationLookups` by hand before it calls the look-ups. Its statuses
 * therefore have the app's shape, with numbers as ids and booleans as flags.
 */
import type { Configuration } from '../../../server/company/records';
import { readConfiguration } from './configuration';
import { ConfigurationLookups } from './configuration-lookups';
import { isEstimated, unsentLeadStatus } from './lead-statuses';

/** Reads a configuration that has only these members. */
const read = (raw: object) => readConfiguration(raw as Configuration, true);

describe('the company’s configuration', () => {
  // A raw object with one or two members lacks nearly every list, and each missing list is
  // reported. The mock keeps these messages out of the output and lets the last test of the group
  // check one of them.
  beforeEach(() => void vi.spyOn(console, 'error').mockReturnValue());
  afterEach(() => vi.restoreAllMocks());

  // `toMatchObject` ignores members that aren't named, so a row states just what it is about. The
  // rows show where a zero counts as a value: an office that opens at 0 keeps its 0, while a
  // payment method of 0 becomes 2, the credit card.
  it.each<[string, object, object]>([
    ['a payment method as text', { default_cc: '1' }, { defaultPaymentMethod: 1 }],
    ['no payment method', { default_cc: 0 }, { defaultPaymentMethod: 2 }],
    ['a date in numbers', { date_format: 'mm/dd/yyyy' }, { dateFormat: 'MM/DD/YYYY' }],
    [
      'a date with the month’s name',
      { date_format: 'MM dd, yyyy' },
      { dateFormat: 'MMM DD, YYYY' },
    ],
    ['12 hours as text', { time_format: '12' }, { timeFormat: 'hh:mm A' }],
    ['24 hours', { time_format: 24 }, { timeFormat: 'HH:mm' }],
    [
      'a currency of which only the symbol is sent',
      { currency_symbol: '€', currency_digit_separator: null },
      { currency: { symbol: '€', separator: ',', template: '{currency} {amount}' } },
    ],
    ['no lock date', { lock_financial_period_date: '' }, { lock_financial_period_date: undefined }],
    ['office hours from midnight', { office_schedule_start: 0 }, { officeScheduleStartTime: 0 }],
    ['no limit for the card fee', { cc_extra_fee: 3 }, { cc_extra_fee: 0 }],
    ['a card fee', { cc_extra_fee: 3, cc_fee_applies_on_above: 0 }, { cc_extra_fee: 3 }],
    ['text messages as number', { messenger: 1 }, { isSmsEnabled: true }],
    ['the largest file in bytes', { max_file_size: 10 }, { maxFileSize: 10240 }],
    ['a phone mask that is no JSON', { phone_mask: '(999' }, { phone: { mask: [] } }],
  ])('reads %s', (_, raw, values) => expect(read(raw)).toMatchObject(values));

  it('counts the crews’ day in quarters of an hour, by default until 16:00', () => {
    // From 420 to 540 minutes in steps of 15 gives nine entries, as the end is included.
    const steps = read({ crew_schedule_start: 7, crew_schedule_end: 9 }).timeSteps;
    expect(steps).toEqual([
      '07:00',
      '07:15',
      '07:30',
      '07:45',
      '08:00',
      '08:15',
      '08:30',
      '08:45',
      '09:00',
    ]);
    // A start may have minutes: 930, 945 and 960 are the steps up to the default end.
    expect(read({ crew_schedule_start: '15:30' }).timeSteps).toEqual(['15:30', '15:45', '16:00']);
  });

  it('takes the default tax from the list, or makes it', () => {
    const taxes = [{ name: 'HST', value: 13, rate: 1.13 }];
    const values = read({ taxes, default_tax: { name: 'HST', value: 13, rate: 0 } });
    // `toBe` asks for the list's own object. The raw default has the rate 0 instead of 1.13 and
    // still matches, because name and percentage are compared.
    expect(values.defaultTax).toBe(values.taxes?.[0]);
    // No tax of the list has the title "PST (7%)", so the raw one is converted and returned.
    expect(read({ taxes, default_tax: { name: 'PST', value: 7, rate: 1.07 } }).defaultTax).toEqual({
      name: 'PST',
      value: 7,
      rate: 1.07,
      title: 'PST (7%)',
    });
  });

  it('tells flags as numbers from flags as texts where the server means it', () => {
    // The same text "1" is used for both kinds of status: it sets the flag of an estimate status
    // but not that of a lead status, which must be the number 1.
    const estimate = { est_status_id: '2', est_status_name: 'Sent', est_status_sent: '1' };
    const values = read({
      lead_statuses: [{ lead_status_id: '1', lead_status_name: 'New', lead_status_default: '1' }],
      estimate_statuses: [estimate, { ...estimate, est_status_name: 'All Estimates' }],
    });
    expect(values.leadStatuses).toMatchObject([{ id: 1, name: 'New', default: false }]);
    // The expected list has one entry, which also proves that "All Estimates" has been dropped.
    expect(values.estimateStatuses).toMatchObject([{ id: 2, name: 'Sent', sent: true }]);
  });

  it('sorts the favourites into services, products and bundles', () => {
    const [service_id, service_name] = ['5', 'Pruning'];
    // Bundles carry their services as JSON text, with ids that are texts too.
    const bundle_records = JSON.stringify([{ service_id, service_name }]);
    const values = read({
      favourites: [
        { service_id: 1, service_name: 'Spring', is_bundle: '1', is_product: '0', bundle_records },
        { service_id: 2, service_name: 'Mulch', is_bundle: '0', is_product: '1' },
        { service_id, service_name, is_bundle: '0', is_product: '0' },
      ],
    });
    const pruning = { id: 5, name: 'Pruning' };
    expect(values.bundles).toEqual([
      { id: 1, name: 'Spring', type: 'bundle', services: [pruning] },
    ]);
    expect(values.products).toEqual([{ id: 2, name: 'Mulch', type: 'product' }]);
    // The item is listed as a service in its own right, apart from its place in the bundle.
    expect(values.services).toEqual([{ ...pruning, type: 'service' }]);
  });

  it('goes on without a list that is missing, and says so', () => {
    expect(read({ base_url: 'https://oak.example/' })).toMatchObject({
      url: 'https://oak.example/',
      brands: [],
      defaultBrand: {},
    });
    expect(console.error).toHaveBeenCalledWith('The configuration has no list "brands"');
  });
});

describe('look-ups of the configuration', () => {
  let config: ConfigurationLookups;
  // Look-ups can add entries to a list, so each test needs its own object.
  beforeEach(() => (config = new ConfigurationLookups()));

  it('lists a status that the company lacks once, under the negative id', async () => {
    const status = { id: 1, name: 'New', estimated: false, declined: false, default: true };
    config.leadStatuses.set([status]);
    // Both unknown ids are looked up before the list changes, so each plans an addition. The
    // second one then finds the name already there and adds nothing, which is why 9 never appears.
    expect([config.leadStatus('1'), config.leadStatus(8), config.leadStatus(9)]).toEqual([
      status,
      { id: -1, name: 'Estimated' },
      { id: -1, name: 'Estimated' },
    ]);
    // An undefined id becomes NaN, which isn't above 0, so no entry is planned for it.
    expect(config.leadStatus(undefined).id).toBe(-1);
    // The additions were queued as microtasks before this await, so they have run when the test
    // goes on.
    await Promise.resolve();
    expect(config.leadStatuses()).toEqual([status, { id: -8, name: 'Estimated' }]);
  });

  const vat = (value: number) => ({ name: 'VAT', value, title: `VAT (${value}%)` });
  it.each([
    ['the one of that rate', [vat(0), vat(5), vat(20)], 20, 20],
    ['the only one of that name', [vat(20)], 17.5, 20],
    ['none if several share the name', [vat(0), vat(20)], 17.5, undefined],
  ])('finds a tax by name and rate: %s', (_, taxes, value, found) => {
    // The GST entry comes first and has the rate 20 as well, so a search by rate alone would
    // return the wrong tax.
    config.taxes.set([{ ...vat(20), name: 'GST' }, ...taxes]);
    expect(config.companyTax(vat(value))?.value).toBe(found);
  });

  it('begins with open leads and confirmed work orders, whatever the company calls them', () => {
    // The computed member comes last and so overrides the flag of that name.
    const lead = (id: number, name: string, flag = '') =>
      ({ id, name, estimated: false, declined: false, default: false, [flag]: true }) as const;
    const work = (id: number, name: string, confirmed = false) =>
      ({ id, name, confirmed, finished: false, default: false }) as const;
    // A function, as both results must be read again after each change of the lists.
    const first = () => [config.getDefaultLeadsStatuses(), config.getConfirmedStatusId()];

    const own = [lead(2, 'Quoted', 'estimated'), lead(3, 'Lost', 'declined')];
    const open = [lead(4, 'Visited'), lead(1, 'Enquiry', 'default')];
    // The entry with the id -9 has no flag set, like an open status; its name alone keeps it out
    // of the result.
    config.leadStatuses.set([...own, ...open, lead(-9, 'Estimated')]);
    config.workorderStatuses.set([work(5, 'Waiting'), work(6, 'Agreed', true)]);
    // No lead status is called "new" or "draft", so the flags decide, and the ids keep the order
    // of the list.
    expect(first()).toEqual([[4, 1], 6]);
    // "Draft" is a usual name, but the status of new leads isn't among the usual ones. Taking the
    // names alone would give [4] and hide new leads.
    config.leadStatuses.set([...own, lead(4, 'Draft'), lead(1, 'Enquiry', 'default')]);
    expect(first()[0]).toEqual([4, 1]); // only the name of new leads is its own
    expect(unsentLeadStatus(config)?.name).toBe('Enquiry');
    // The id 9 isn't in the list and counts as estimated, whereas 0 does not.
    expect([1, 2, 9, 0].map((id) => isEstimated(config, id))).toEqual([false, true, true, false]);

    config.leadStatuses.set([...own, lead(7, ' New')]);
    // The status named "CONFIRMED" wins over the flagged one before it, in whatever case it is
    // written.
    config.workorderStatuses.set([work(6, 'Agreed', true), work(8, 'CONFIRMED')]);
    expect(first()).toEqual([[7], 8]);
  });

  it('finds a class at any depth', () => {
    const leaf = { _id: 3, text: 'Oak', active: 1 as const, parentId: 2, children: [] };
    const branch = { ...leaf, _id: 2, text: 'Trees', parentId: 1, children: [leaf] };
    // The leaf hangs below both entries, and the search goes down into the first before it looks
    // at the second.
    config.classes.set([{ ...branch, _id: 1 }, branch]);
    expect(config.class('3')).toBe(leaf);
    expect(config.class(0)).toEqual({});
  });

  // Client type 9 has no terms of its own and gets an empty text, not the first entry. Without the
  // dependence on the type, the first entry is used and loses its page break.
  it.each([
    [true, 2, 'Firms'],
    [true, 9, ''],
    [false, 2, 'All of us'],
  ])('gives a brand’s terms (by client type: %s, %s)', (termsDependsClientType, type, terms) => {
    const estimateTerms = [
      { client_type: 1, terms: 'All of <pagebreak>us' },
      { client_type: 2, terms: 'Firms' },
    ];
    const brand = { id: 4, name: 'Oak', estimateTerms, termsDependsClientType };
    config.brands.set([brand as ReturnType<typeof config.brands>[number]]);
    expect(config.getBrandsTermsAndConditions(4, type)).toBe(terms);
    // A brand id given as text is turned down, although brand 4 exists.
    expect(config.getBrandsTermsAndConditions('4' as unknown as number, type)).toBe('');
  });

  // Built in local time, as the look-up does with the lock date, so the result doesn't depend on
  // the machine's time zone.
  const midnight = new Date(2024, 0, 31).getTime() / 1000;
  it.each<[number | string, boolean]>([
    ['2024-01-30T10:00:00Z', true],
    ['2024-01-31T10:00:00Z', false],
    ['2024.01.30', true],
    [midnight - 1, true],
    [midnight, false],
  ])('locks %s by the end of the closed period: %s', (date, isLocked) => {
    // Without a lock date no day is locked, so each row is checked before the date is set, too.
    expect(config.financialLocked(date)).toBe(false);
    config.lock_financial_period_date.set('2024.01.31');
    expect(config.financialLocked(date)).toBe(isLocked);
  });

  // Missing parts count as zero: "9" and "09:00:00" are both 32400 seconds. As texts, "9:59:59"
  // would come after "10"; as seconds, 35999 is below 36000.
  it.each([
    ['9:30', '9', 1],
    ['9', '09:00:00', 0],
    ['9:59:59', '10', -1],
  ])('compares %s with %s', (a, b, order) => expect(config.compareTimes(a, b)).toBe(order));
});
