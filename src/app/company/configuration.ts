/*
 * Turns the server's raw configuration into the app's values: texts become numbers, flags become
 * booleans and records take the shapes of the model. `readConfiguration` converts the lists that
 * several members share first, then builds the result in one object with the help of the small
 * converters below it. A list that is missing or can't be read is reported on the console and
 * replaced by an empty one, so the other values still arrive. Nothing is stored here; the result
 * is the returned object.
 */
import type {
  CatalogueItem,
  ClassNode,
  Configuration,
  Reason,
} from '../../../server/company/records';
import {
  BrandModel,
  CatalogueEntry,
  ClassModel,
  configurationDefaults,
  ConfigurationValues,
  Named,
  PaymentMethod,
  SCHEDULE_STEP,
  TaxModel,
} from './configuration.model';
import { isFlagSet } from './models/raw';

/**
 * Names of the members that are lists, so that `list` can't be asked for a single value. Each
 * member is mapped to its own name or to `never`, and the index at the end joins the results, in
 * which `never` disappears.
 */
type ListName = {
  [Name in keyof Configuration]: Configuration[Name] extends unknown[] ? Name : never;
}[keyof Configuration];

/** Converts the server's configuration into the app's values. An undefined value means that the present one stays. */
export function readConfiguration(
  raw: Configuration,
  isNative: boolean,
): Partial<ConfigurationValues> {
  /** Reads a list of the configuration. A missing one counts as empty, so that the company can still work. */
  const list = <Name extends ListName>(name: Name): Configuration[Name] => {
    // The check also turns down null or an object in place of a list, on which `map` would fail.
    if (Array.isArray(raw[name])) return raw[name];
    console.error(`The configuration has no list "${name}"`);
    return [] as unknown as Configuration[Name];
  };

  // Supplies each part of the currency that the server leaves out, so a company that sends just
  // "€" keeps the default separator and template.
  const { currency } = configurationDefaults;
  // Converted before the result is built, because the default tax is searched for in this same
  // array and should be one of its objects.
  const taxes = list('taxes').map((tax) => taxModel(tax.name, tax.value, tax.rate));
  // Three members are taken from this array: all brands, those not deleted, and the default one.
  // They share the same objects.
  const brands = list('brands').map(brandOf);
  const addons = list('addons');
  const favourites = list('favourites');
  // Each favourite is converted once and then sorted by type into bundles, products and services.
  // The raw items are passed on as well, under `favourites`.
  const entries = favourites.map(catalogueEntry);
  // Needed ahead of the result, since `workorder_status_done` is the id of the first finished
  // status, or null without one.
  const workorderStatuses = list('workorder_statuses').map((status) => ({
    id: Number(status.wo_status_id),
    name: status.wo_status_name,
    confirmed: isFlagSet(status.is_confirm_by_client),
    finished: isFlagSet(status.is_finished),
    default: isFlagSet(status.is_default),
  }));
  // `invoice_status_done` is found in this array in the same way, by `completed`.
  const invoiceStatuses = list('invoice_statuses').map((status) => ({
    id: Number(status.invoice_status_id),
    name: status.invoice_status_name,
    completed: isFlagSet(status.completed),
    overdue: isFlagSet(status.is_overdue),
    overpaid: isFlagSet(status.is_overpaid),
    default: isFlagSet(status.default),
    sent: isFlagSet(status.is_sent),
  }));

  // The fallbacks differ in what they replace. `||` also replaces an empty text and 0: an empty
  // currency template gives the default one, and a `default_cc` of 0 gives the credit card. `??`
  // replaces null and undefined alone, so an empty digit separator is kept. The card fee needs a
  // readable limit: a fee of 3 stays 3 with the limit 0, but becomes 0 with no limit. The file
  // size is multiplied by 1024, so 10 becomes 10240 bytes. Flags of lead statuses must be the
  // number 1; a text "1" leaves them false.
  return {
    url: raw.base_url,
    ws_server_url: raw.ws_server_url,
    logo: raw.logo,
    supportEmail: raw.support_email,
    supportPhone: raw.support_phone,
    office: {
      address: raw.office_address,
      city: raw.office_city,
      country: raw.office_country,
      lat: raw.office_lat,
      lon: raw.office_lon,
      region: raw.office_region,
      state: raw.office_state,
      zip: raw.office_zip,
    },
    brands,
    notDeletedBrands: brands.filter((brand) => !brand.deletedAt),
    defaultBrand: brands.find((brand) => brand.isDefaultBrand) ?? {},
    countryCode: raw.country_code,
    autocompleteRestriction: raw.autocomplete_restriction,
    gmapsKeys: list('gmaps_keys'),
    updateAvailable: isNative && raw.update_available,
    formio_enabled: raw.formio_enabled,
    maxFileSize: (Number(raw.max_file_size) || 0) * 1024,

    timezone: raw.timezone,
    dateFormat: datePattern(raw.date_format),
    timeFormat: Number(raw.time_format) === 12 ? 'hh:mm A' : 'HH:mm',
    officeScheduleStartTime: numberOrNone(raw.office_schedule_start),
    officeScheduleEndTime: numberOrNone(raw.office_schedule_end),
    crewScheduleStartTime: numberOrNone(raw.crew_schedule_start),
    crewScheduleEndTime: numberOrNone(raw.crew_schedule_end),
    timeSteps: timeSteps(raw.crew_schedule_start, raw.crew_schedule_end),
    eventLength: numberOrNone(raw.appointment_task_length),
    lock_financial_period_date: raw.lock_financial_period_date || undefined,

    currency: {
      ...currency,
      template: raw.currency_template || currency.template,
      separator: raw.currency_digit_separator ?? currency.separator,
      symbol: raw.currency_symbol ?? currency.symbol,
    },
    taxes,
    defaultTax: raw.default_tax && defaultTax(raw.default_tax, taxes),
    auto_tax: Number(raw.auto_tax) || 0,
    isShowTaxInEstimate: raw.display_tax_in_estimate,
    overheadRate: Number(raw.overhead_rate) || 0,
    creditCardProcessing: !!raw.processing,
    paymentMethods: raw.payment_methods ?? {},
    defaultPaymentMethod: Number(raw.default_cc) || PaymentMethod.CreditCard,
    cc_extra_fee: Number.isNaN(parseFloat(String(raw.cc_fee_applies_on_above)))
      ? 0
      : raw.cc_extra_fee,
    cc_fee_applies_on_above: raw.cc_fee_applies_on_above,
    cc_fee_not_charge_debit_cards: raw.cc_fee_not_charge_debit_cards,
    allowTips: raw.allow_tips,
    accounts: list('accounts').map(({ id, text, code }) => ({ id, text, code: Number(code) })),

    phone: {
      ...configurationDefaults.phone,
      mask: parseList(raw.phone_mask),
      min: raw.phone_min_length,
      max: raw.phone_max_length,
      prefix: raw.phone_country_code,
      format: raw.phone_format,
    },
    isSmsEnabled: isFlagSet(raw.messenger),
    emailTemplates: list('email_templates').map((template) => ({
      _id: template.email_template_id,
      systemLabel: template.system_label,
      title: template.email_template_title,
    })),
    smsTemplates: list('sms_templates').map((template) => ({
      _id: template.sms_id,
      name: template.sms_name,
      systemLabel: template.system_label,
    })),
    clientReferences: list('client_references').map((reference) => ({
      id: reference.id,
      name: reference.name,
      isClient: !!reference.is_client_active,
      isEmployee: !!reference.is_user_active,
      isComment: !!reference.with_comment,
    })),
    defaultReferredBy: raw.referred_by_default ?? null,

    leadStatuses: list('lead_statuses').map((status) => ({
      id: Number(status.lead_status_id),
      name: status.lead_status_name,
      estimated: status.lead_status_estimated === 1,
      declined: status.lead_status_declined === 1,
      default: status.lead_status_default === 1,
    })),
    leadDeclinedReasons: list('lead_declined_reasons').map(reasonOf),
    estimateStatuses: list('estimate_statuses')
      .map((status) => ({
        id: Number(status.est_status_id),
        name: status.est_status_name,
        confirmed: isFlagSet(status.est_status_confirmed),
        declined: isFlagSet(status.est_status_declined),
        default: isFlagSet(status.est_status_default),
        sent: isFlagSet(status.est_status_sent),
      }))
      .filter(({ name }) => name !== 'All Estimates'),
    estimateDeclinedReasons: list('estimate_declined_reasons').map(reasonOf),
    estimateServiceStatuses: list('estimate_service_statuses').map((status) => ({
      id: status.services_status_id,
      name: status.services_status_name,
    })),
    workorderStatuses,
    workorder_status_done: workorderStatuses.find((status) => status.finished)?.id ?? null,
    invoiceStatuses,
    invoice_status_done: invoiceStatuses.find((status) => status.completed)?.id ?? null,
    taskCategories: list('task_categories').map((category) => ({
      id: Number(category.category_id),
      name: category.category_name,
      color: category.category_color,
      default: category.is_schedule_appointment === 1,
      description: category.default_description || '',
    })),

    favourites,
    bundles: entries.filter(({ type }) => type === 'bundle'),
    products: entries.filter(({ type }) => type === 'product'),
    services: entries.filter(({ type }) => type === 'service'),
    addons,
    addonTypeName: Object.fromEntries(addons.map(({ type }) => [type.id, type.name])),
    classes: list('classes').map(classOf),
    crewTypes: list('crews').map((crew) => ({
      _id: crew.crew_id,
      name: crew.crew_name,
      color: crew.crew_color,
      rate: 0,
    })),
    unitOfMeasurement: raw.unit_of_measurement,

    display_job_information:
      typeof raw.display_job_information === 'boolean' ? raw.display_job_information : true,
    show_crew_pdf_fieldworker: raw.show_crew_pdf_fieldworker,
    showWorkorderPdfAmounts: String(raw.show_workorder_pdf_amounts),
    payroll_pw_state: !!raw.payroll_pw_state,
    pw_certified_jobs: list('pw_certified_jobs'),
    pw_work_classifications: list('pw_work_classifications'),
  };
}

/** Makes a tax. Value and rate may be texts: "13.000" is 13. */
export function taxModel(name: string, value: unknown, rate: unknown): TaxModel {
  // Converted before the title is made, so that "13.000" and 13 both give "HST (13%)".
  // `defaultTax` relies on equal titles for equal taxes.
  const percent = Number(value);
  return { name, value: percent, rate: Number(rate), title: `${name} (${percent}%)` };
}

/**
 * Zero must survive, as it is a valid hour (midnight), so the empty values are named one by one
 * instead of testing for a falsy value. `parseInt` stops at the first character that isn't a
 * digit: "15:30" gives 15. The schedule's steps are therefore made from the raw times, which still
 * have their minutes.
 */
const numberOrNone = (value: unknown) =>
  value === '' || value === null || value === undefined ? undefined : parseInt(String(value), 10);

/**
 * Shared by the reasons for declined leads and for declined estimates, which the server sends in
 * the same shape.
 */
const reasonOf = (reason: Reason): Named => ({
  id: Number(reason.reason_id),
  name: reason.reason_name,
});

/** Converts the company's date pattern into the letters that the app's formatter uses. */
function datePattern(format: string | undefined): string {
  // The order matters: in the server's pattern "MM" is the month's name and "mm" its number. If
  // "mm" were replaced first, the "MM" it gives would then become "MMM". As written, "mm/dd/yyyy"
  // gives "MM/DD/YYYY" and "MM dd, yyyy" gives "MMM DD, YYYY". Each call replaces the first
  // occurrence only. Without a pattern the result is an empty text.
  return (format ?? '')
    .replace('MM', 'MMM')
    .replace('mm', 'MM')
    .replace('dd', 'DD')
    .replace('yyyy', 'YYYY');
}

/** Lists the schedule's steps from start to end, each given as an hour or as "HH:mm". */
function timeSteps(start: unknown, end: unknown): string[] {
  // Gives the minutes since midnight: 7 is 420 and "15:30" is 930. A missing time is read as the
  // text "undefined" and gives NaN.
  const minutes = (time: unknown) => {
    const [hours, rest = 0] = String(time).split(':').map(Number);
    return hours * 60 + rest;
  };
  const steps = [];
  // The end is a step itself, if the steps meet it: 7 to 9 gives nine, from "07:00" to "09:00".
  // With an end of "07:20" the last step would be "07:15". An end that is missing, empty or 0
  // counts as 16:00. Comparisons with NaN are false, so without a start the list is empty, as it
  // is when the end comes before the start.
  for (let time = minutes(start); time <= minutes(end || '16:00'); time += SCHEDULE_STEP) {
    // The hours arrive as a fraction: 930 / 60 is 15.5, which is cut to 15, and the remainder 30
    // makes "15:30". Two digits keep the texts in the order of the times.
    const part = (value: number) => String(Math.floor(value)).padStart(2, '0');
    steps.push(`${part(time / 60)}:${part(time % 60)}`);
  }
  return steps;
}

/**
 * Reads a list that comes as JSON text or as a list already. The entries are not checked against
 * `T`, so the caller must know their shape.
 */
function parseList<T>(json: unknown): T[] {
  try {
    // A text that isn't JSON, such as "(999", throws here. Other values pass unchanged to the
    // check below.
    const value: unknown = typeof json === 'string' ? JSON.parse(json) : json;
    if (Array.isArray(value)) return value as T[];
  } catch {
    // told below
  }
  // Reached in two ways: after a failed parse, and with a value that was read but is no list, such
  // as null or an object.
  console.error('The configuration has a list that cannot be read', json);
  return [];
}

function defaultTax({ name, value, rate }: Configuration['default_tax'], taxes: TaxModel[]) {
  // The raw tax is converted first, since its title can be compared with the list only in the
  // converted form.
  const own = taxModel(name, value, rate);
  // Name and percentage decide, not the rate: a default of "HST", 13 and rate 0 gives the list's
  // tax with its rate of 1.13. Returning the list's own object lets a comparison by identity
  // succeed. A default that the list lacks is used as converted.
  return taxes.find(({ title }) => title === own.title) ?? own;
}

/**
 * Converts a class with everything below it. A node without `children` gets an empty list, which
 * ends the recursion and lets the search for a class loop over any node.
 */
function classOf(node: ClassNode): ClassModel {
  return {
    _id: node.id,
    text: node.text,
    active: node.active,
    parentId: node.parent,
    children: (node.children ?? []).map(classOf),
  };
}

function catalogueEntry(item: CatalogueItem): CatalogueEntry {
  // The server numbers and names all three kinds of item with the fields of a service.
  const entry = { id: Number(item.service_id), name: item.service_name };
  // Asked before the product flag, so an item with both flags set counts as a bundle.
  if (isFlagSet(item.is_bundle)) {
    // The records are read down to id and name. If they can't be read, the bundle remains, with no
    // services, and the console gets a message.
    const services = parseList<CatalogueItem>(item.bundle_records).map((service) => ({
      id: Number(service.service_id),
      name: service.service_name,
    }));
    return { ...entry, type: 'bundle', services };
  }
  // An item with neither flag is a service. Products and services get no `services` member.
  return { ...entry, type: isFlagSet(item.is_product) ? 'product' : 'service' };
}

/**
 * Converts a brand, deleted or not; the caller filters by `deletedAt` afterwards. The contact is
 * an object even if the server sends none, with undefined members, so that screens can read
 * `contact.email` without a check. The alternative address is different: spreading an undefined
 * value adds nothing, so the member is absent and has to be checked before use.
 */
function brandOf(brand: Configuration['brands'][number]): BrandModel {
  const other = brand.alternative_address;
  return {
    id: Number(brand.b_id),
    name: brand.b_name,
    logo: brand.main_logo,
    companyAddress: brand.b_company_address,
    companyCity: brand.b_company_city,
    companyState: brand.b_company_state,
    companyZip: brand.b_company_zip,
    companyCountry: brand.b_company_country,
    terms: brand.b_estimate_ters,
    estimateTerms: brand.estimate_terms,
    termsDependsClientType: !!brand.b_estimate_terms_by_type,
    isDefaultBrand: isFlagSet(brand.b_is_default),
    contact: { email: brand.contact?.bc_email, phone: brand.contact?.bc_phone },
    ...(other && {
      alternative_address: {
        enable: Number(other.b_alternative_address_enable),
        address: other.b_alternative_company_address,
        city: other.b_alternative_company_city,
        country: other.b_alternative_company_country,
        state: other.b_alternative_company_state,
        zip: other.b_alternative_company_zip,
      },
    }),
    deletedAt: brand.deleted_at,
  };
}
