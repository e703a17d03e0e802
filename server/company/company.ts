/** The company itself: its settings, brands, taxes, and the lists that its records choose from. */
import { forEverybody } from '../core/access.ts';
import { timezone, today } from '../core/clock.ts';
import { type Domain, flag, Reply, textFlag } from '../core/domain.ts';
import type { DateTime, Day, Html } from '../core/records.ts';
import { type Row, type Store, table, type View } from '../core/store.ts';
import { addons, crewTypes, favourites } from './catalogue.ts';
import type { Configuration, Reason } from './records.ts';
import { tax } from './taxes.ts';

/** The stored part of the configuration. The logos are paths here. */
type Settings = Omit<
  Configuration,
  'base_url' | 'ws_server_url' | 'crews' | 'favourites' | 'addons'
>;

/**
 * Holds a single row, which `seed` adds. `company` and `changeSettings` both take the first row
 * they find, so a second one would go unread.
 */
const settings = table<Row & Settings>('settings');

// nearly every record asks for them
const current: View<Settings> = {
  from: [settings],
  // `from` names the one table that this function reads. The result is the row without its id, so
  // `configuration` can spread it into the reply without sending a stray `id`.
  compute(store) {
    // The cast promises a first row, which the compiler can't check. On an empty table the
    // destructuring throws a TypeError, so seeding has to come before anything that reads the
    // settings. `_` takes the id only to keep it out of `found`.
    const [{ id: _, ...found }] = store.list(settings) as [Row & Settings];
    return found;
  },
};

/**
 * Gives the settings as they are stored: logos are still paths, and crews, favourites and add-ons
 * are absent. `configuration` completes them for the client; code on the server, such as
 * `isBookClosed`, can use them as they are.
 */
export const company = (store: Store): Settings => store.view(current);

/**
 * The type keeps out fields that are worked out for each reply, such as `crews` or `base_url`.
 * `Partial` makes only the top level optional, so a nested value such as `brands` has to be passed
 * whole, not just the brand that differs.
 */
export function changeSettings(store: Store, changes: Partial<Settings>): void {
  // Reads the table instead of calling `company`, because the view drops the id that
  // `store.change` takes. If there is no row, this throws before anything is changed.
  const [{ id }] = store.list(settings) as [Row & Settings];
  store.change(settings, id, changes);
}

/** Whether a day lies in a closed accounting period, in which records can't be changed. */
export const isBookClosed = (store: Store, day: Day | DateTime): boolean =>
  day < company(store).lock_financial_period_date.replaceAll('.', '-');

/** Id of the brand that is used unless somebody chooses one. */
export const defaultBrand = ({ brands }: Settings): number =>
  brands.find(({ b_is_default }) => b_is_default === '1')?.b_id ?? 0;

/**
 * Keeps the demand on callers of `moneyText` small: an object with these three fields will do, and
 * so will the whole settings.
 */
type Currency = 'currency_symbol' | 'currency_template' | 'currency_digit_separator';

/** Formats an amount as the company writes it: "$ 1,250.00". */
export function moneyText(settings: Pick<Settings, Currency>, amount: number): string {
  // The locale is fixed whatever the company's own format is, so the next step knows what it gets:
  // commas between thousands, a point before the decimals and at least two decimals. 1234567.5
  // gives "1,234,567.50".
  const plain = amount.toLocaleString('en-CA', { minimumFractionDigits: 2 });
  // Done before the template is filled in, so that a comma in the template or the symbol stays as
  // it is. With a space as separator, "1,234,567.50" becomes "1 234 567.50"; the decimal point is
  // kept.
  const written = plain.replaceAll(',', settings.currency_digit_separator);
  // Each placeholder is filled once, where it first occurs. "{amount} {currency}" with "€" becomes
  // "{amount} €" and then "1 234 567.50 €". In the new text, `replace` treats "$" specially only
  // in front of certain characters, so a symbol that is just "$" comes out unchanged.
  return settings.currency_template
    .replace('{currency}', settings.currency_symbol)
    .replace('{amount}', written);
}

/**
 * Joins the stored settings with what the catalogue holds at the time of the call. `web` is the
 * server's address under the host that the client asked for, and it ends in a slash. Logo paths
 * are appended to it directly, so a stored path should not begin with a slash.
 */
function configuration(store: Store, web: string): Configuration {
  // `kept` is spread first so that the fields after it win: `logo` and `brands` replace their
  // stored forms. `&&` leaves an empty path empty, where joining would turn it into the bare
  // server address. Brands are copied, not altered, because the address belongs to this request
  // and not to the settings. Brands with a `deleted_at` are sent too.
  const kept = company(store);
  return {
    ...kept,
    base_url: web,
    ws_server_url: web,
    logo: kept.logo && web + kept.logo,
    brands: kept.brands.map((brand) => ({
      ...brand,
      main_logo: brand.main_logo && web + brand.main_logo,
    })),
    crews: store
      .list(crewTypes)
      .map(({ id, crew_name, crew_color }) => ({ crew_id: id, crew_name, crew_color })),
    favourites: favourites(store),
    addons: addons(store),
  };
}

/**
 * `Reply` makes the configuration the whole body of the answer. The tests read it straight from
 * `body`, whereas they find the plain objects that the catalogue's calls return under `data`, so
 * clients depend on the wrapper.
 */
export const companyDomain: Domain = {
  calls: {
    'GET /configurations': forEverybody(({ store, web }) => new Reply(configuration(store, web))),
  },
  // `firstSettings` runs when the store is seeded, so the start of the open period is worked out
  // then and stored. It doesn't move on by itself as months pass. `void` drops whatever `add`
  // returns.
  seed: (store) => void store.add(settings, firstSettings()),
};

/** First day of the open accounting period, as "YYYY.MM.DD". Two whole months before this one are open. */
function lockedUntil(): string {
  // The day of the month is ignored, since the period moves by whole months. `month` counts from 1
  // here, so any day in June gives 6.
  const [year = 0, month = 0] = today().split('-').map(Number);
  // `Date.UTC` counts months from 0, so `month - 3` is two months back: June gives 3, which is
  // April, and April and May stay open. A negative month rolls into the year before: January gives
  // -2, which is November. Building and printing are both in UTC, so the server's time zone can't
  // shift the result to the day before. `isBookClosed` turns the dots into hyphens and tests for
  // earlier days, so the day returned here is itself open.
  return new Date(Date.UTC(year, month - 3, 1)).toISOString().slice(0, 10).replaceAll('-', '.');
}

/**
 * Built once because `taxes` and `default_tax` both use it, which keeps the default equal to an
 * entry of the list.
 */
const hst = tax('HST', 13);

/** The reasons why a lead or an estimate is declined. One for estimates alone needs a second list. */
const declinedReasons: Reason[] = [
  { reason_id: 1, reason_name: 'Price' },
  { reason_id: 2, reason_name: 'No answer' },
  { reason_id: 3, reason_name: 'Chose someone else' },
  { reason_id: 4, reason_name: 'Out of our area' },
];

/**
 * Shared by the first two brands: it is the general text of both, and in the second one also the
 * text for client type 1 and the beginning of that for type 2. An edit here changes all of these.
 * Line breaks inside the backticks are part of the value.
 */
const terms: Html = `<p>This estimate holds for 30 days. Work is planned once you have accepted it; we call you the day before the crew comes.</p>
<p>Please keep the drive and the work area free of cars, toys and garden furniture. Tell us about buried lines, sprinklers and septic beds: we cannot see them.</p>
<p>Unless the estimate says otherwise, we take away all brush and wood, rake the lawn and leave stumps cut close to the ground.</p>
<p>Payment is due within 30 days of the invoice. We are insured for liability up to $5,000,000 and covered by WSIB.</p>`;

/**
 * Used only for client type 3 of the second brand, where it replaces the general terms instead of
 * adding to them. The pagebreak element is not standard HTML, so it has a meaning only to a
 * renderer that knows it.
 */
const municipalTerms: Html = `<p>Work follows the town's traffic control plan. A lane closure is booked by us and paid by the town.</p>
<pagebreak>
<p>Each tree is tagged and photographed before and after the work. The pictures are part of the invoice.</p>`;

/**
 * A function, because the locked period depends on the day it is called. `companyDomain` can
 * mention it further up since `seed` runs later; calling it there while the module loads would
 * throw. Statuses are written as short rows whose optional third word sets the flags: a row
 * without one, such as "On hold", gets none, and "default" on a work order also sets
 * `is_confirm_by_client`. Status ids are written out and may have gaps, as from 6 to 9. Template
 * ids come from the position, so a template inserted in the middle renumbers those after it; add
 * new ones at the end.
 */
const firstSettings = (): Settings => ({
  gmaps_keys: ['fernhollow-maps'],
  logo: '',
  support_email: 'office@example.com',
  support_phone: '7055550100',

  timezone,
  date_format: 'mm/dd/yyyy',
  time_format: 12,
  currency_symbol: '$',
  currency_template: '{currency} {amount}',
  currency_digit_separator: ',',
  unit_of_measurement: 'sq.f',
  country_code: 'CA',
  autocomplete_restriction: 'ca',
  phone_mask: JSON.stringify(['(999) 999-9999[ #99999]', '999-9999']),
  phone_min_length: 10,
  phone_max_length: 10,
  phone_country_code: '+1',
  phone_format: '1',

  office_schedule_start: 8,
  office_schedule_end: 18,
  crew_schedule_start: 7,
  crew_schedule_end: 17,
  appointment_task_length: 60,
  lock_financial_period_date: lockedUntil(),

  office_address: '12 Millrace Road',
  office_city: 'Fernhollow',
  office_state: 'ON',
  office_zip: 'L9F 2H4',
  office_country: 'Canada',
  office_region: 'Ontario',
  office_lat: 44.352,
  office_lon: -79.547,

  processing: true,
  update_available: false,
  formio_enabled: true,
  display_job_information: true,
  display_tax_in_estimate: 1,
  show_crew_pdf_fieldworker: 1,
  show_workorder_pdf_amounts: '1',
  payroll_pw_state: 1,
  allow_tips: true,
  messenger: 1,

  auto_tax: 0,
  overhead_rate: 12,
  taxes: [hst, tax('GST', 5), tax('No tax', 0)],
  default_tax: hst,
  payment_methods: { 1: 'Cash', 2: 'Credit card', 3: 'Cheque', 4: 'Debit card', 6: 'ACH' },
  default_cc: 2,
  cc_extra_fee: 2.5,
  cc_fee_applies_on_above: 100,
  cc_fee_not_charge_debit_cards: true,
  // the app keeps the code on a line, and finds its account by the id
  accounts: [
    { id: 4000, text: 'Tree services', code: 4000 },
    { id: 4100, text: 'Goods sold', code: 4100 },
  ],
  max_file_size: 20480,

  brands: [
    {
      b_id: 1,
      b_name: 'Fernhollow Tree Care',
      main_logo: '',
      b_company_address: '12 Millrace Road',
      b_company_city: 'Fernhollow',
      b_company_state: 'ON',
      b_company_zip: 'L9F 2H4',
      b_company_country: 'Canada',
      b_estimate_ters: terms,
      estimate_terms: [],
      b_estimate_terms_by_type: 0,
      b_is_default: '1',
      contact: { bc_email: 'office@example.com', bc_phone: '7055550100' },
      deleted_at: null,
    },
    {
      b_id: 2,
      b_name: 'Millrace Plant Health',
      main_logo: '',
      b_company_address: '12 Millrace Road',
      b_company_city: 'Fernhollow',
      b_company_state: 'ON',
      b_company_zip: 'L9F 2H4',
      b_company_country: 'Canada',
      b_estimate_ters: terms,
      estimate_terms: [
        { client_type: 1, terms },
        { client_type: 2, terms: `${terms}\n<p>Work outside office hours is charged extra.</p>` },
        { client_type: 3, terms: municipalTerms },
      ],
      b_estimate_terms_by_type: 1,
      b_is_default: '0',
      contact: { bc_email: 'plants@example.com', bc_phone: '7055550101' },
      alternative_address: {
        b_alternative_address_enable: 1,
        b_alternative_company_address: '3 Nursery Lane',
        b_alternative_company_city: 'Fernhollow',
        b_alternative_company_state: 'ON',
        b_alternative_company_zip: 'L9F 1K7',
        b_alternative_company_country: 'Canada',
      },
      deleted_at: null,
    },
    {
      b_id: 3,
      b_name: 'Hollow Firewood',
      main_logo: '',
      b_company_address: '12 Millrace Road',
      b_company_city: 'Fernhollow',
      b_company_state: 'ON',
      b_company_zip: 'L9F 2H4',
      b_company_country: 'Canada',
      b_estimate_ters: '<p>Prices are for a face cord, delivered to your drive.</p>',
      estimate_terms: [],
      b_estimate_terms_by_type: 0,
      b_is_default: '0',
      contact: { bc_email: 'firewood@example.com', bc_phone: '7055550102' },
      deleted_at: '2023-10-31 16:20:00',
    },
  ],

  classes: [
    {
      id: 1,
      text: 'Tree care',
      active: 1,
      parent: 0,
      children: [
        { id: 2, text: 'Residential', active: 1, parent: 1, children: [] },
        { id: 3, text: 'Commercial and municipal', active: 1, parent: 1, children: [] },
      ],
    },
    { id: 4, text: 'Plant health', active: 1, parent: 0, children: [] },
    { id: 5, text: 'Sales', active: 1, parent: 0, children: [] },
    { id: 6, text: 'Snow removal', active: 0, parent: 0, children: [] },
  ],

  client_references: [
    { id: 1, name: 'Website', is_client_active: 0, is_user_active: 0, with_comment: 0 },
    { id: 2, name: 'Client', is_client_active: 1, is_user_active: 0, with_comment: 0 },
    { id: 3, name: 'Employee', is_client_active: 0, is_user_active: 1, with_comment: 0 },
    { id: 4, name: 'Other', is_client_active: 0, is_user_active: 0, with_comment: 1 },
  ],
  referred_by_default: null,

  task_categories: [
    [0, 'Busy', '#8a8f98', ''] as const,
    [1, 'Appointment', '#2e7d4f', 'Meet the client and look at the trees together.'] as const,
    [2, 'Call back', '#2f6db5', ''] as const,
    [
      3,
      'Site check',
      '#c7672c',
      'Check access, power lines and where the chipper can stand.',
    ] as const,
    [4, 'Office', '#8e44ad', ''] as const,
  ].map(([category_id, category_name, category_color, default_description]) => ({
    category_id,
    category_name,
    category_color,
    is_schedule_appointment: flag(category_id === 1),
    default_description,
  })),

  email_templates: [
    ['tree_services_schedule', 'Your tree work at [ADDRESS] is planned'],
    ['stump_grinding_schedule', 'Stump grinding at [ADDRESS] is planned'],
    ['tree_work_reschedule', 'New date for your tree work at [ADDRESS]'],
    ['firewood_delivery_for', 'Your firewood for [ADDRESS] is on its way'],
    ['invoice_for_tree_services', 'Invoice for the tree work at [ADDRESS]'],
    ['invoice_paid_thanks', 'Thank you for your payment'],
    ['new_estimate_for', 'Your estimate for [ADDRESS]'],
    ['confirmed_estimate', 'You have accepted our estimate'],
    ['client_schedule_appointment', 'Our appointment at [ADDRESS]'],
    ['estimator_schedule_appointment', 'New appointment at [ADDRESS]'],
    [null, 'Watering a young tree in its first summer'],
    [null, 'Permit needed before we can start at [ADDRESS]'],
    [null, 'Our crew is on its way to [ADDRESS]'],
  ].map(([system_label = null, email_template_title], index) => ({
    email_template_id: index + 1,
    system_label,
    email_template_title: email_template_title ?? '',
  })),

  sms_templates: [
    ['tree_services_schedule_sms', 'Tree work planned'],
    ['stump_grinding_schedule_sms', 'Stump grinding planned'],
    ['tree_work_reschedule_sms', 'New date for tree work'],
    ['crews_on_the_way_sms', 'Crew on the way'],
    ['firewood_delivery_sms', 'Firewood on its way'],
    ['new_invoice_sms', 'New invoice'],
    ['new_estimate_sms', 'New estimate'],
    ['client_schedule_appointment', 'Appointment, to the client'],
    ['estimator_schedule_appointment', 'Appointment, to the estimator'],
  ].map(([system_label = null, sms_name = ''], index) => ({
    sms_id: index + 1,
    sms_name,
    system_label,
  })),

  pw_certified_jobs: [
    { id: 1, name: 'Town of Fernhollow, street trees' },
    { id: 2, name: 'Province of Ontario, highway corridor' },
  ],
  pw_work_classifications: [
    { id: 1, name: 'Climber' },
    { id: 2, name: 'Ground worker' },
    { id: 3, name: 'Operator' },
  ],

  lead_statuses: [
    [0, 'Draft'] as const, // what leads made offline show
    [1, 'New', 'default'] as const,
    [2, 'Follow up'] as const,
    [3, 'Estimated', 'estimated'] as const,
    [4, 'No go', 'declined'] as const,
  ].map(([id, name, meaning]) => ({
    lead_status_id: id,
    lead_status_name: name,
    lead_status_estimated: flag(meaning === 'estimated'),
    lead_status_declined: flag(meaning === 'declined'),
    lead_status_default: flag(meaning === 'default'),
  })),
  lead_declined_reasons: declinedReasons,

  estimate_statuses: [
    [1, 'New', 'default'] as const,
    [2, 'Sent', 'sent'] as const,
    [3, 'Follow up'] as const,
    [4, 'Declined', 'declined'] as const,
    [5, 'On hold'] as const,
    [6, 'Confirmed', 'confirmed'] as const,
    [9, 'All Estimates'] as const,
  ].map(([id, name, meaning]) => ({
    est_status_id: id,
    est_status_name: name,
    est_status_confirmed: textFlag(meaning === 'confirmed'),
    est_status_declined: textFlag(meaning === 'declined'),
    est_status_default: textFlag(meaning === 'default'),
    est_status_sent: textFlag(meaning === 'sent'),
  })),
  estimate_declined_reasons: declinedReasons,

  workorder_statuses: [
    [1, 'Pending'] as const,
    [2, 'Confirmed', 'default'] as const,
    [3, 'On hold'] as const,
    [4, 'Waiting for permit'] as const,
    [5, 'Finished', 'finished'] as const,
  ].map(([id, name, meaning]) => ({
    wo_status_id: id,
    wo_status_name: name,
    is_confirm_by_client: textFlag(meaning === 'default'),
    is_finished: textFlag(meaning === 'finished'),
    is_default: textFlag(meaning === 'default'),
  })),

  invoice_statuses: [
    [1, 'New', 'default'] as const,
    [2, 'Sent', 'sent'] as const,
    [3, 'Overdue', 'overdue'] as const,
    [4, 'Paid', 'completed'] as const,
    [5, 'Overpaid', 'overpaid'] as const,
  ].map(([id, name, meaning]) => ({
    invoice_status_id: id,
    invoice_status_name: name,
    completed: textFlag(meaning === 'completed'),
    is_overdue: textFlag(meaning === 'overdue'),
    is_overpaid: textFlag(meaning === 'overpaid'),
    default: textFlag(meaning === 'default'),
    is_sent: flag(meaning === 'sent'),
  })),

  estimate_service_statuses: [
    { services_status_id: 0, services_status_name: 'New' },
    { services_status_id: 1, services_status_name: 'Declined' },
    { services_status_id: 2, services_status_name: 'Completed' },
  ],
});
