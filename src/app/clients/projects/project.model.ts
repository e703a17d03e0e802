import type { MediaFile, ProjectFileData } from '../../core/media-file';
import type { ClientModel } from '../../company/models/client.model';
import type { EstimateModel } from '../../company/models/estimate.model';
import type { InvoiceModel } from '../../company/models/invoice.model';
import type { LeadModel } from '../../company/models/lead.model';
import type { PaymentModel } from '../../company/models/payment.model';
import type { WorkorderModel } from '../../company/models/workorder.model';

export type ProjectTab =
  'lead' | 'estimate' | 'workorder' | 'invoice' | 'invoices' | 'payments' | 'notes';

/** The records that a project consists of, each made from the one before it. */
export type ProjectStage = 'lead' | 'estimate' | 'workorder' | 'invoice';

/** A project: everything that was made from one lead, whose id is the project's. */
export interface Project {
  client?: ClientModel;
  lead: LeadModel;
  estimate?: EstimateModel;
  workorder?: WorkorderModel;
  invoices: InvoiceModel[];
  payments: PaymentModel[];
  /** The files of all records, in the order of the stages. */
  files: ProjectFile[];
}

export interface ProjectFile extends MediaFile {
  projectFileData: ProjectFileData & { entityType: ProjectStage };
}

/** The type of the record of each stage. */
export interface StageRecords {
  lead: LeadModel;
  estimate: EstimateModel;
  workorder: WorkorderModel;
  invoice: InvoiceModel;
}
