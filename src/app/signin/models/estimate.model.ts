import type { DateTime, Email, Estimate, Html, Path, Url } from '../../../../server/records';
import type { ClientModel } from './client.model';
import type { FileModel } from './file.model';
import type { InvoiceModel } from './invoice.model';
import type { LeadModel } from './lead.model';
import type { PersonModel } from './person.model';
import type { Raw } from './raw';

export interface EstimateModel {
  _id?: number | null;
  no?: string | null;
  pw_certified_job_id?: number | null;
  dateCreated: DateTime;
  reviewDate?: DateTime | null;
  crewNotes?: Html | null;
  officeNotes?: Html | null;
  /** Shown to the client on the portal. */
  estimateClientNotes?: Html | null;
  brandId: number;
  clientPayments?: Raw<Estimate['client_payments']> | null;
  statusId: number;
  statusName?: string | null;
  statuses: { confirmed: string };
  reasonStatusId: number;
  portalUrl?: Url | null;
  /** Newest first. */
  lastEmail?: Raw<Email>[] | null;
  discount: DiscountModel;
  calculation: CalculationModel;
  tax: { name?: string | null; rate: number; value: number; total: number };
  estimator?: PersonModel;
  client?: ClientModel;
  lead?: LeadModel;
  invoices?: InvoiceModel[];
  files?: FileModel[] | null;
  /** The picture of the property scheme. */
  scheme?: Url;
  /** The files that the client's PDF shows. */
  estimatePdfFiles: Path[];
}

export interface DiscountModel {
  amount: number;
  comment?: string | null;
  isPercent: boolean;
  /** What of the discount no invoice has used yet. */
  free?: number | null;
  /** In money, also when it is given in percent. */
  total?: number | null;
}

export interface CalculationModel {
  total: number;
  totalPaid: number;
  totalServices: number;
  totalDue: number;
  totalInterests: number;
  /** Before the discount. */
  totalClearServices: number;
}
