/*
 * Builds the app's invoice from the server's record. Plain fields are renamed first, then the
 * computed ones are laid over them. Lead and estimate go through the shared `Formatters`, which
 * leave a missing record undefined; the client, and at times the estimator, are taken from the
 * finished estimate. `calculation` and `tax` are made only where the server sent `calculate`.
 */
import type { Path, Url } from '../../../../server/core/records';
import type { Invoice } from '../../../../server/clients/invoices/records';
import type { Email } from '../../../../server/messaging/records';
import type { ClientModel } from './client.model';
import {
  CalculationModel,
  DiscountModel,
  EstimateModel,
  RawEstimate,
  RawSums,
  sumOf,
  TaxSum,
} from './estimate.model';
import type { LeadModel, RawLead } from './lead.model';
import type { Formatters } from './formatters.service';
import { PersonModel, personModel } from './person.model';
import { isFlagSet, Raw, Renamed, renameFields } from './raw';
import type { ServiceModel } from './service.model';

/**
 * Model name to server name. Both the type and `renameFields` read this map, so an entry changes
 * the two together.
 */
const invoiceNames = {
  _id: 'id',
  no: 'invoice_no',
  dateCreated: 'date_created',
  overdueDate: 'due_date',
} as const;

export interface InvoiceModel extends Renamed<Invoice, typeof invoiceNames> {
  _id: number;
  statusId: number;
  totalDue: number;
  estimateId: number;
  /** All e-mails that were sent, the newest first. */
  lastEmail: Raw<Email>[];
  /**
   * Undefined for a numeric 0 too, as the value is tested for truth before conversion.
   */
  totalForList?: number;
  phoneForList?: string;
  portalUrl?: Url;
  lead?: LeadModel;
  client?: ClientModel;
  estimate?: EstimateModel;
  estimator?: PersonModel;
  items?: ServiceModel[];
  discount?: DiscountModel;
  calculation?: CalculationModel;
  tax?: TaxSum;
  /** The files that are shown in the client's PDF. */
  invoicePdfFiles: Path[];
}

export type RawInvoice = Omit<Raw<Invoice>, 'lead' | 'estimate'> &
  RawSums & { lead?: RawLead | null; estimate?: RawEstimate | null };

/**
 * `in` tells a null `user_id`, where empty names become "Not assigned", from an absent one, which
 * falls back to the estimate's estimator. `totalClearServices` adds the discount back: 180 with 15
 * in money gives 195. A percentage uses the discount's `total` instead, and a value that is not a
 * number counts as 0.
 */
export function getFormattedInvoice(raw: RawInvoice, models: Formatters): InvoiceModel {
  const { calculate } = raw;
  const discount = discountOf(raw);
  const estimate = models.getFormattedEstimate(raw.estimate);
  // The spread must come first, so that the numeric `_id` replaces the renamed raw one.
  return {
    ...renameFields(raw, invoiceNames),
    _id: Number(raw.id),
    statusId: Number(raw.in_status),
    totalDue: Number(raw.total_due) || 0,
    estimateId: Number(raw.estimate_id),
    lastEmail: raw.lastemail || [],
    totalForList: raw.total_with_tax ? Number(raw.total_with_tax) : undefined,
    phoneForList: raw.cc_phone ? String(raw.cc_phone) : undefined,
    portalUrl: raw.portal_link || undefined,
    lead: models.getFormattedLead(raw.lead),
    client: estimate?.client,
    estimate,
    estimator:
      'user_id' in raw
        ? personModel(raw.user_id, raw.user_firstname || 'Not', raw.user_lastname || 'assigned')
        : estimate?.estimator,
    items: raw.services?.map((line) =>
      models.getFormattedService(line, line.invoice_pdf_files ?? []),
    ),
    discount,
    calculation: calculate
      ? {
          total: Number(calculate.total_with_tax),
          totalPaid: Number(calculate.payments_total),
          totalServices: Number(calculate.sum_for_services),
          totalDue: Number(calculate.total_due),
          totalInterests: Number(calculate.interests_total),
          totalClearServices:
            Number(calculate.sum_for_services) +
            (Number(discount?.isPercent ? discount.total : discount?.amount) || 0),
        }
      : undefined,
    tax: calculate
      ? {
          rate: sumOf(raw, 'tax_rate'),
          value: sumOf(raw, 'tax_value'),
          total: sumOf(raw, 'total_tax'),
        }
      : undefined,
    invoicePdfFiles: raw.invoice_pdf_files || [],
  };
}

/**
 * An amount that is empty or a numeric 0 gives way to the invoice's `discount_total`, while
 * `total` comes from `calculate`.
 */
function discountOf({ discount, calculate, discount_total }: RawInvoice) {
  if (!discount) return undefined;
  return {
    amount: Number(discount.discount_amount || discount_total),
    isPercent: isFlagSet(discount.discount_percents),
    comment: calculate?.discount_comment || '',
    total: calculate?.discount_total,
  };
}
