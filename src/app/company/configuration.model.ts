/*
 * Describes the company's configuration and holds the values that apply before the server's
 * arrive. The type of the values is taken from `configurationDefaults` itself, so a member added
 * there, with its cast, is part of the type without a second declaration. `readConfiguration`
 * returns a partial object of that type, and `ConfigurationLookups` extends
 * `signalFields(configurationDefaults)` and reads members such as `taxes` and `brands` as signals.
 * The casts on empty lists and nulls matter, because they tell the compiler what may be stored
 * there later.
 */
import type { Flag } from '../../../server/core/records';
import type { Addon, CatalogueItem } from '../../../server/company/records';
import type { Priority } from '../../../server/leads/records';
import { PermissionCodes } from '../signin/user.model';

/**
 * The least that the shared look-up by id needs. It compares `id` strictly with `Number(id)`, so a
 * text such as "8" stored here would not be found. A negative id belongs to no entry of the
 * server: -1 stands for nothing found, and -8 for a name shown in place of the missing status 8.
 */
export interface Named {
  id: number;
  name: string;
}

/**
 * A lead counts as open when it is neither `estimated` nor `declined`. `default` marks the status
 * of new leads, which decides whether the usual names can be relied on in
 * `getDefaultLeadsStatuses`.
 */
export interface LeadStatus extends Named {
  estimated: boolean;
  declined: boolean;
  default: boolean;
}

export interface EstimateStatus extends Named {
  confirmed: boolean;
  declined: boolean;
  default: boolean;
  sent: boolean;
}

/**
 * `confirmed` counts in `getConfirmedStatusId` when no status has that name, and the first
 * `finished` one gives `workorder_status_done`.
 */
export interface WorkorderStatus extends Named {
  confirmed: boolean;
  finished: boolean;
  default: boolean;
}

/**
 * The first status with `completed` gives `invoice_status_done`.
 */
export interface InvoiceStatus extends Named {
  completed: boolean;
  overdue: boolean;
  overpaid: boolean;
  default: boolean;
  sent: boolean;
}

/** A tax of the company; `value` is in per cent. */
export interface TaxModel {
  /**
   * Not a key, since a company can have one name with several rates, such as VAT at 5 and at 20.
   */
  name: string;
  value: number;
  /**
   * Name and percentage together, such as "HST (13%)". The default tax is matched with the list by
   * this text.
   */
  title: string;
  /**
   * Absent from a tax that `getTax` makes from a name and a percentage.
   */
  rate?: number;
}

export interface BrandModel extends Named {
  logo: string;
  companyAddress: string;
  companyCity: string;
  companyState: string;
  companyZip: string;
  companyCountry: string;
  terms: string;
  /**
   * Chosen by `client_type` if `termsDependsClientType` is set and there is more than one entry;
   * otherwise the first entry applies to every client.
   */
  estimateTerms: { client_type: number; terms: string }[];
  termsDependsClientType: boolean;
  isDefaultBrand: boolean;
  contact: { email: string; phone: string };
  /**
   * The whole member is left out when the server sends no such address.
   */
  alternative_address?: {
    enable: number;
    address: string;
    city: string;
    country: string;
    state: string;
    zip: string;
  };
  /**
   * A brand with a date here stays in `brands`, where it can be found by its id, but not in
   * `notDeletedBrands`.
   */
  deletedAt: string | null;
}

/**
 * Has `_id` in place of `id`, so it doesn't fit `Named` and needs its own search in `crew`.
 */
export interface CrewType {
  _id: number;
  name: string;
  color: string;
  rate: number;
}

export interface ClassModel {
  _id: number;
  text: string;
  active: Flag;
  parentId: number;
  /**
   * Empty for a leaf, not undefined, because the search through the tree loops over it without a
   * check.
   */
  children: ClassModel[];
}

export interface TaskCategory extends Named {
  color: string;
  default: boolean;
  description: string;
}

export interface ClientReference extends Named {
  isClient: boolean;
  isEmployee: boolean;
  isComment: boolean;
}

export type ItemType = 'service' | 'product' | 'bundle';

export interface CatalogueEntry extends Named {
  type: ItemType;
  /**
   * Set for bundles: the services that the bundle consists of.
   */
  services?: Named[];
}

/** Minutes in a step of the crews' schedule, whose events begin and end with a step. */
export const SCHEDULE_STEP = 15;

/**
 * `as const` keeps each number as a literal type. The default method is cast to `number`, so that
 * it can hold another of them than `CreditCard`.
 */
export const PaymentMethod = { Cash: 1, CreditCard: 2, Cheque: 3, DebitCard: 4, ACH: 6 } as const;

/** The configuration's values until the server has sent the company's. */
export const configurationDefaults = {
  permissions: {
    CL: 1,
    GPS: 1,
    FWSS: 0,
    FWI: 0,
    TLCSTE: 0,
    RVCRO: 0,
    ATCPI: 1,
    ALCS: 1,
    isADPC: 1,
    CHNGESTS: 1,
    fwAdditionalWork: 0,
    SCPI: 1,
  } as PermissionCodes,

  // the company
  /** Web address of the company's server, with a "/" at the end. */
  url: '',
  ws_server_url: '',
  logo: '',
  supportEmail: '',
  supportPhone: '',
  office: {
    address: '',
    city: '',
    country: '',
    lat: 0,
    lon: 0,
    region: '',
    state: '',
    zip: '',
  },
  brands: [] as BrandModel[],
  notDeletedBrands: [] as BrandModel[],
  defaultBrand: {} as Partial<BrandModel>,
  countryCode: 'CA',
  autocompleteRestriction: '',
  gmapsKeys: [] as string[],
  gmapLanguage: 'en',
  updateAvailable: false,
  formio_enabled: false,
  maxFileSize: 0,

  // times
  timezone: 'America/Toronto',
  dateFormat: '',
  timeFormat: '',
  officeScheduleStartTime: 1,
  officeScheduleEndTime: 24,
  crewScheduleStartTime: 1,
  crewScheduleEndTime: 4,
  timeSteps: [] as string[],
  eventLength: 15,
  /** First day of the open accounting period, as "YYYY.MM.DD". Earlier records can't be changed. */
  lock_financial_period_date: '',

  // money
  currency: {
    template: '{currency} {amount}',
    separator: ',',
    symbol: '$',
    prefix: '$',
    suffix: '',
  },
  taxes: [] as TaxModel[],
  defaultTax: null as TaxModel | null,
  auto_tax: 0,
  isShowTaxInEstimate: 0 as Flag,
  overheadRate: 0,
  creditCardProcessing: false,
  paymentMethods: {} as Record<string, string>,
  defaultPaymentMethod: PaymentMethod.CreditCard as number,
  cc_extra_fee: 0,
  cc_fee_applies_on_above: 0,
  cc_fee_not_charge_debit_cards: false,
  allowTips: false,
  accounts: [] as { id: number; text: string; code: number }[],
  ACH_AccountTypes: [
    { name: 'Checking', value: 'checking' },
    { name: 'Savings', value: 'savings' },
  ],

  // clients and messages
  phone: {
    mask: [] as string[],
    min: 10,
    max: 10,
    prefix: '',
    length: 10,
    format: '(000) 000-0000',
    inputPrefix: '0',
    specialCharacter: ['(', ')', 'E', 'x', 't', '.', '-', ' '],
  },
  isZipCodeMandatory: false,
  isSmsEnabled: false,
  emailTemplates: [] as { _id: number; systemLabel: string | null; title: string }[],
  smsTemplates: [] as { _id: number; name: string; systemLabel: string | null }[],
  clientReferences: [] as ClientReference[],
  defaultReferredBy: null as number | null,
  callOptions: [
    { name: 'Call', value: 1 },
    { name: 'SMS', value: 2 },
    { name: 'Email', value: 0 },
  ],

  // leads, estimates, work orders, invoices, tasks
  leadStatuses: [] as LeadStatus[],
  leadDeclinedReasons: [] as Named[],
  leadPriorities: ['Regular', 'Priority', 'Emergency'] as Priority[],
  defaultLeadStatusesFilters: ['new', 'draft'],
  estimateStatuses: [] as EstimateStatus[],
  estimateDeclinedReasons: [] as Named[],
  estimateServiceStatuses: [] as Named[],
  /** Names of the line statuses by their number. */
  serviceStatuses: ['New', 'Declined', 'Completed'],
  workorderStatuses: [] as WorkorderStatus[],
  workorder_status_done: null as number | null,
  invoiceStatuses: [] as InvoiceStatus[],
  invoice_status_done: null as number | null,
  taskCategories: [] as TaskCategory[],
  taskStatuses: [
    { id: 'new', name: 'New' },
    { id: 'cancelled', name: 'Cancelled' },
    { id: 'done', name: 'Done' },
  ],

  // catalogue and crews
  /** Favourite items as the server sends them; the catalogue converts them into lines. */
  favourites: [] as CatalogueItem[],
  bundles: [] as CatalogueEntry[],
  products: [] as CatalogueEntry[],
  services: [] as CatalogueEntry[],
  addons: [] as Addon[],
  addonTypeName: {} as Record<number, string>,
  classes: [] as ClassModel[],
  crewTypes: [] as CrewType[],
  unitOfMeasurement: 'sq.f',

  // field work
  display_job_information: true,
  show_crew_pdf_fieldworker: 0 as Flag,
  /** Who sees the amounts of a work order: "0" nobody, "1" crew leaders, "2" everybody. */
  showWorkorderPdfAmounts: '1',
  payroll_pw_state: false,
  pw_certified_jobs: [] as Named[],
  pw_work_classifications: [] as Named[],
};

export type ConfigurationValues = typeof configurationDefaults;
