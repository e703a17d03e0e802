import type { DateTime, Path, Url } from '../../../../server/core/records';
import type { Calculate, Estimate } from '../../../../server/estimates/records';
import { DateTz } from '../../core/dates';
import { newFileKey } from '../../core/files';
import type { ClientModel, RawClient } from './client.model';
import type { CrewModel } from './crew.model';
import { estimateFile, FileModel } from './file.model';
import type { InvoiceModel } from './invoice.model';
import type { LeadModel, RawLead } from './lead.model';
import type { Formatters } from './formatters.service';
import { estimatorModel, PersonModel } from './person.model';
import { isFlagSet, Raw, Renamed, renameFields } from './raw';
import type { ServiceModel } from './service.model';
import type { WorkorderModel } from './workorder.model';

const estimateNames = {
  _id: 'estimate_id',
  no: 'estimate_no',
  pw_certified_job_id: 'pw_certified_job_id',
  reviewDate: 'estimate_review_date',
  crewNotes: 'estimate_crew_notes',
  officeNotes: 'estimate_office_notes',
  /** Notes that the client sees on the portal. */
  estimateClientNotes: 'estimate_portal_client_notes',
  clientPayments: 'client_payments',
  portalUrl: 'portal_link',
  /** All e-mails that were sent, the newest first. */
  lastEmail: 'lastemail',
} as const;

export interface EstimateModel extends Renamed<Raw<Estimate>, typeof estimateNames> {
  _id: number;
  /** Time at which the estimate was created, as "YYYY-MM-DD HH:mm:ss". */
  dateCreated: string;
  brandId: number;
  statusId: number;
  statusName?: string | null;
  statuses: { confirmed: string };
  /** Time at which the client last signed the estimate. */
  signedAt?: DateTime;
  /** Id of the reason for which the estimate was declined. */
  reasonStatusId: number;
  discount: DiscountModel;
  calculation: CalculationModel;
  /** The estimate's tax; `isInclude` says whether the prices contain it. */
  tax: TaxSum & { name?: string | null; isInclude?: boolean; isAssumed?: boolean };
  estimator?: PersonModel;
  client?: ClientModel;
  lead?: LeadModel;
  workorder?: WorkorderModel;
  invoices?: InvoiceModel[];
  crews?: CrewModel[];
  items?: ServiceModel[];
  files: FileModel[];
  /** Address of the picture of the property scheme. */
  scheme?: Url;
  /** The files that are shown in the client's PDF. */
  estimatePdfFiles: Path[];
}

export interface DiscountModel {
  amount: number;
  comment?: string | null;
  isPercent: boolean;
  /** Part of the discount that no invoice has used yet. */
  free?: number | null;
  /** The discount as an amount of money, also when `amount` is in per cent. */
  total?: number | null;
}

export interface CalculationModel {
  total: number;
  totalPaid: number;
  /** Sum of the services after the discount. */
  totalServices: number;
  totalDue: number;
  totalInterests: number;
  /** Sum of the services before the discount. */
  totalClearServices: number;
}

export interface TaxSum {
  rate: number;
  value: number;
  total: number;
}

/** An estimate's sums, either in `calculate` or directly among the record's other fields. */
export type RawSums = Raw<Partial<Calculate>> & { calculate?: Raw<Calculate> | null };

export type RawEstimate = Omit<Raw<Estimate>, 'client' | 'lead'> &
  RawSums & {
    client?: RawClient | null;
    lead?: RawLead | null;
    estimate_tax_name?: string | null;
    estimate_tax_value?: number | null;
    estimate_tax_rate?: number | null;
  };

export function getFormattedEstimate(raw: RawEstimate, models: Formatters): EstimateModel {
  const { calculate, discount, estimate_status } = raw;
  const due = sumOf(raw, 'total_due');
  return {
    ...renameFields(raw, estimateNames),
    _id: Number(raw.estimate_id),
    dateCreated: raw.date_created || DateTz.getDateTime(),
    brandId: Number(raw.estimate_brand_id),
    statusId: Number(raw.status),
    statusName: estimate_status?.est_status_name,
    statuses: { confirmed: estimate_status?.est_status_confirmed || '0' },
    signedAt: signedAt(raw),
    reasonStatusId: Number(raw.estimate_reason_decline),
    discount: {
      amount: Number(discount?.discount_amount || raw.discount_total),
      comment: discount?.discount_comment || raw.discount_comment,
      isPercent: isFlagSet(discount?.discount_percents),
      free: raw.free_discount,
      total: Number(calculate?.discount_total || raw.discount_total),
    },
    calculation: {
      total: sumOf(raw, 'total_with_tax'),
      totalPaid: sumOf(raw, 'payments_total'),
      totalServices: sumOf(raw, 'sum_for_services'),
      // a cent is what rounding left over
      totalDue: Math.abs(due) === 0.01 ? 0 : due,
      totalInterests: sumOf(raw, 'interests_total'),
      totalClearServices:
        Number(calculate?.sum_taxable || 0) + Number(calculate?.sum_non_taxable || 0),
    },
    tax: {
      rate: sumOf(raw, 'tax_rate', raw.estimate_tax_rate),
      value: sumOf(raw, 'tax_value', raw.estimate_tax_value),
      total: sumOf(raw, 'total_tax'),
      name: raw.tax_name ?? raw.estimate_tax_name,
      isInclude: Number(raw.estimate_hst_disabled) === 2,
    },
    estimator: 'user' in raw ? estimatorModel(raw.user, models) : undefined,
    client: models.getFormattedClient(clientOf(raw)),
    lead: models.getFormattedLead(raw.lead),
    workorder: models.getFormattedWorkorder(raw.workorder),
    invoices: raw.invoices?.map((invoice) => models.getFormattedInvoice(invoice)),
    crews: raw.estimates_services_crew?.map(models.getFormattedCrew),
    items: raw.estimates_service?.map((line) =>
      models.getFormattedService(line, raw.estimate_pdf_files ?? undefined),
    ),
    ...filesOf(raw, models),
  };
}

export function sumOf(raw: RawSums, name: keyof Calculate, otherwise?: unknown): number {
  return Number(raw.calculate?.[name] ?? raw[name] ?? otherwise);
}

/** Completes a client that comes without contacts by the lead's contact and the primary one. */
function clientOf({ client, lead }: RawEstimate): RawClient | null | undefined {
  const contact = lead?.lead_contact;
  if (!client || !contact || [client.contacts ?? []].flat().length) return client;
  const primary = client.primary_contact;
  const others = primary && primary.cc_id !== contact.cc_id ? [primary] : [];
  return { ...client, contacts: [contact, ...others] };
}

/** Whether a file of an estimate is a client's signature. */
export const isSignature = (path: string) => /signature[^/]*\.png$/.test(path);

/** Time of the client's last signature, which is a picture among the files. */
const signedAt = ({ client_files }: RawEstimate) =>
  client_files
    ?.flatMap(({ filepath, created_at }) => (isSignature(filepath ?? '') ? (created_at ?? []) : []))
    .sort()
    .at(-1);

/** Reads an estimate's files, and the property scheme apart from them. */
function filesOf(
  raw: RawEstimate,
  models: Formatters,
): Pick<EstimateModel, 'files' | 'scheme' | 'estimatePdfFiles'> {
  const shown = raw.estimate_pdf_files;
  const scheme = models.getSchemePathIfExist(shown) ?? models.getSchemePathIfExist(raw.files);
  // the records tell more than the paths
  const records = raw.client_files?.length
    ? raw.client_files
    : !raw.files && raw.client_files_entity;
  return {
    files: records
      ? records.filter(({ name }) => !isScheme(name)).map(estimateFile)
      : (raw.files ?? [])
          .filter((path) => !isScheme(path))
          .map((file) => ({ uuid: newFileKey(), file, show_client: shown?.includes(file) })),
    // the time makes the browser fetch a picture that was drawn anew
    scheme: scheme && `${scheme}?${Date.now()}`,
    estimatePdfFiles: shown ?? [],
  };
}

/** Finds the picture of the property scheme among an estimate's files. `removed` lists addresses that don't count. */
export function getSchemePathIfExist(
  paths: Path[] | null | undefined,
  removed: string[],
): Path | undefined {
  return paths?.find(
    (path) =>
      isScheme(path) && !/tmp/i.test(path) && !removed.some((address) => address.endsWith(path)),
  );
}

export const isScheme = (path: string | null | undefined) => /scheme/i.test(path ?? '');
