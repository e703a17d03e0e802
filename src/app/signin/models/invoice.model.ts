/*
 * Gives the shape of an invoice in the app. These are types only, so nothing here checks or
 * converts a value: status, due sum and estimate id are required, while the linked records are
 * optional and have to be checked before use.
 */
import type { DateTime, Day, Email, Path, Url } from '../../../../server/records';
import type { ClientModel } from './client.model';
import type { CalculationModel, DiscountModel, EstimateModel } from './estimate.model';
import type { LeadModel } from './lead.model';
import type { PersonModel } from './person.model';
import type { Raw } from './raw';

export interface InvoiceModel {
  _id?: number | null;
  no?: string | null;
  dateCreated?: DateTime | null;
  overdueDate?: Day | null;
  statusId: number;
  totalDue: number;
  estimateId: number;
  /** Newest first. */
  lastEmail: Raw<Email>[];
  totalForList?: number;
  phoneForList?: string;
  portalUrl?: Url;
  lead?: LeadModel;
  client?: ClientModel;
  estimate?: EstimateModel;
  estimator?: PersonModel;
  discount?: DiscountModel;
  calculation?: CalculationModel;
  /**
   * Either absent or complete, as its three numbers are all required.
   */
  tax?: { rate: number; value: number; total: number };
  /** The files that the client's PDF shows. */
  invoicePdfFiles: Path[];
}
