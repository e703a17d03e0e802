import type { Path } from '../../../server/core/records';
import type { SerializedCanvas } from '../core/media-file';
import type { TaxModel } from '../signin/configuration.model';
import type { ClientModel } from '../signin/models/client.model';
import type { EstimateModel } from '../signin/models/estimate.model';
import type { FileModel } from '../signin/models/file.model';
import type { InvoiceModel } from '../signin/models/invoice.model';
import type { LeadModel } from '../signin/models/lead.model';
import type { PersonModel } from '../signin/models/person.model';
import type { ServiceModel } from '../signin/models/service.model';
import type { TagModel } from '../signin/models/tag.model';

/** What a save creates. */
export type SaveType = 'estimate' | 'workorder' | 'invoice';

/** The estimate that is being edited: a draft, or a saved estimate that is changed. Kept on the device as JSON. */
export interface WorkingEstimate {
  /** None before it is saved; a temporary one when it was saved without network. */
  _id?: number;
  /** Of its save from the first try on: by it the server knows a repeat. */
  temporaryId?: number;
  clientId: number;
  /** Temporary for a lead that was made without network. */
  leadId: number;
  client: ClientModel;
  lead: Omit<LeadModel, 'client'>;
  estimator?: PersonModel;
  brandId: number;
  items: ServiceModel[];

  /** Who gets the estimate. */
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

  /** The last save on the device: "YYYY-MM-DD HH:mm", where the company is. */
  createdAt: string;
  /** Of a saved estimate. */
  dateCreated?: string | 0;
  /** When the client signed it. */
  signedAt?: string;

  discount: EstimateDiscount;
  tax: EstimateTax;
  calculation: EstimateTotals;
  /** Of a saved estimate. */
  invoices?: Pick<InvoiceModel, '_id' | 'discount'>[];
  /** The tax was looked up by the job's address. */
  taxByLocation: boolean;
  /** From the office to the job and back, in seconds. */
  travelTime: number;
  /** The same in hours. */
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

/** The device's copy of a saved estimate. One that was made by a save that waits is edited from here, so it holds more. */
export interface StoredEstimate extends EstimateModel {
  /** Of the save that waits. */
  temporaryId?: number;
  schemeState?: SchemeState;
}

export interface EstimateDiscount {
  /** Money, or a percentage with `isPercent`. */
  amount: number;
  isPercent: boolean;
  comment: string;
  /** In money. */
  total: number;
}

export interface EstimateTax extends TaxModel {
  /** The prices contain the tax. */
  isInclude: boolean;
  /** In money. */
  total?: number;
}

export interface EstimateTotals {
  totalServices: number;
  totalDue: number;
  companyCost: number;
  companyProfit: number;
  /** Of a saved estimate, as the server sums them. */
  total?: number;
  totalPaid?: number;
}

/** The property scheme: a picture of the client's property with what was drawn on it. Empty without one. */
export interface SchemeState {
  id?: number | null;
  /** What was drawn. The server sends it as JSON text. */
  elements?: SerializedCanvas | string;
  /** The picture without the drawing, as a data URL or an address. */
  original?: string;
  /** The address under which the server keeps it. */
  originalUrl?: string;
  /** The picture with the drawing: a path or an address, or a data URL while only the device has it. */
  result?: string;
  /** The shown picture, for when there is no network. */
  dataUrl?: string;
  /** Tells the scheme that the user drew on, or saw none of, from what others have drawn since. */
  seen?: string;
}
