import { Service } from '@angular/core';
import type { SalesFigures } from '../../../../server/estimatorhome/records';
import { DocumentStore } from '../../offline/document-store.base';

/** The user's sales figures as the server sent them last: one record, with the id 1. */
@Service()
export class EstDashboardDocuments extends DocumentStore<SalesFigures & { id: number }> {
  constructor() {
    super('estDashboardData');
  }
}
