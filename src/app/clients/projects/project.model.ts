import type { MediaFile, ProjectFileData } from '../../core/media-file';
import type { ClientModel } from '../../signin/models/client.model';
import type { EstimateModel } from '../../signin/models/estimate.model';
import type { InvoiceModel } from '../../signin/models/invoice.model';
import type { LeadModel } from '../../signin/models/lead.model';
import type { PaymentModel } from '../../signin/models/payment.model';
import type { WorkorderModel } from '../../signin/models/workorder.model';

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
