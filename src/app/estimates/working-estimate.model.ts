import type { Path } from '../../../server/core/records';
import type { SerializedCanvas } from '../core/media-file';
import type { TaxModel } from '../company/configuration.model';
import type { ClientModel } from '../company/models/client.model';
import type { EstimateModel } from '../company/models/estimate.model';
import type { FileModel } from '../company/models/file.model';
import type { InvoiceModel } from '../company/models/invoice.model';
import type { LeadModel } from '../company/models/lead.model';
import type { PersonModel } from '../company/models/person.model';
import type { ServiceModel } from '../company/models/service.model';
import type { TagModel } from '../company/models/tag.model';
import type { WorkorderModel } from '../company/models/workorder.model';

/** The kind of record that a save creates. */
export type SaveType = 'estimate' | 'workorder' | 'invoice';

/** The estimate that is being edited: a draft, or a saved estimate that is changed. The device stores it as JSON. */
export interface WorkingEstimate {
  /** Id of the estimate: none before it is saved, and a temporary one when it was saved without network. */
  _id?: number;
  /** Id of the estimate's save from the first try on, by which the server knows a retry. */
  temporaryId?: number;
  /**
   * Whether the draft is known to be unsaved although its lead has an estimate, perhaps from the user's other device: the server has
   * refused it, or it was changed after that.
   */
  isRefused?: boolean;
  clientId: number;
  /** Id of the lead; temporary for one that was made without network. */
  leadId: number;
  client: ClientModel;
  lead: Omit<LeadModel, 'client'>;
  estimator?: PersonModel;
  brandId: number;
  items: ServiceModel[];

  /** The e-mail addresses that get the estimate. */
  emails: string[];
  phones: string[];
  isSendEmail?: boolean;
  isSendSms?: boolean;
  isCustomEmail?: boolean;
  isOpenSignPage?: boolean;

  officeNotes: string;
  crewNotes: string;
  estimateClientNotes?: string | null;
  lastEmail?: EstimateModel['lastEmail'];
  tags: TagModel[];

  /** When the draft was last changed on the device: "YYYY-MM-DD HH:mm", where the company is. */
  createdAt: string;
  /** When the estimate was made; only for a saved one. */
  dateCreated?: string | 0;
  /** The status of a saved estimate. */
  statusId?: number;
  /** When the client signed the estimate. */
  signedAt?: string;

  discount: EstimateDiscount;
  tax: EstimateTax;
  calculation: EstimateTotals;
  /** The work order of a saved estimate. */
  workorder?: Pick<WorkorderModel, '_id'> | null;
  /** The invoices of a saved estimate. */
  invoices?: Pick<InvoiceModel, '_id' | 'discount'>[];
  /** Whether the tax follows the job's address. Where there is no local one, it is the usual one. */
  taxByLocation: boolean;
  /** Seconds of driving from the office to the job and back. */
  travelTime: number;
  /** Hours of driving from the office to the job and back. */
  travelHrs: number;

  scheme: SchemeState;
  clientFiles: FileModel[];
  files?: FileModel[];
  /** The files that the client's PDF shows. */
  estimatePdfFiles: Path[];
  uploadedFiles?: unknown[];
  /** Pictures of the scheme that the next save deletes. */
  filesToRemoveOnEstUpdate?: { estimate_id?: number; file: Path }[];

  isWoCreating?: boolean;
  isInvoiceCreating?: boolean;
}

/** The cached record of a saved estimate. While its save is queued it is edited from here, so it holds more. */
export interface StoredEstimate extends EstimateModel {
  /** Id of the save from which the device has made the cached record. */
  temporaryId?: number;
  schemeState?: SchemeState;
}

export interface EstimateDiscount {
  /** The discount in money, or in percent with `isPercent`. */
  amount: number;
  isPercent: boolean;
  comment: string;
  /** The discount in money. */
  total: number;
}

export interface EstimateTax extends TaxModel {
  /** Whether the prices contain the tax. */
  isInclude: boolean;
  /** The tax in money. */
  total?: number;
  /** Whether it is the usual tax in place of the local one, which the device doesn't know yet. */
  isAssumed?: boolean;
}

export interface EstimateTotals {
  totalServices: number;
  totalDue: number;
  companyCost: number;
  companyProfit: number;
  /** The total of a saved estimate, as the server sums it. */
  total?: number;
  totalPaid?: number;
}

/** The property scheme: a picture of the client's property with what was drawn on it; empty without one. */
export interface SchemeState {
  id?: number | null;
  /** The objects that were drawn. The server sends them as JSON text. */
  elements?: SerializedCanvas | string;
  /** The picture without the drawing, as a data URL or an address. */
  original?: string;
  /** The server's address of the picture without the drawing. */
  originalUrl?: string;
  /** The picture with the drawing: a path or an address, or a data URL while only the device has it. */
  result?: string;
  /** The picture with the drawing as a data URL, for when there is no network. */
  dataUrl?: string;
  /** Digest of the version that the user drew on, to notice what others have drawn since; "" for none. */
  seen?: string;
}
