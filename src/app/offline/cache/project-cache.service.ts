import { Service } from '@angular/core';
import type { FileModel } from '../../company/models/file.model';
import type { ClientModel } from '../../company/models/client.model';
import type { EstimateModel } from '../../company/models/estimate.model';
import type { InvoiceModel } from '../../company/models/invoice.model';
import type { LeadModel } from '../../company/models/lead.model';
import type { PaymentModel } from '../../company/models/payment.model';
import type { WorkorderModel } from '../../company/models/workorder.model';
import { RecordCache } from './record-cache.store';

/** Cached records of a project. */
export interface CachedProject {
  client?: ClientModel;
  lead: LeadModel;
  estimate?: EstimateModel;
  workorder?: WorkorderModel;
  invoices?: InvoiceModel[];
  payments?: PaymentModel[];
  /** Files of the whole project; only those of its lead if the project was loaded with its client's profile. */
  files?: LeadModel['files'] | FileModel[];
}

/**
 * Cache of the projects that were opened last, by the ids of their leads. Change its records only by its own methods. Other
 * caches hold copies of the same leads and clients.
 */
@Service()
export class ProjectCache extends RecordCache<CachedProject> {
  constructor() {
    super('project', 100);
  }

  keep(...projects: CachedProject[]): Promise<void> {
    return this.put(projects, ({ lead }) => lead._id);
  }
}
