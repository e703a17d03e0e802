import { Service } from '@angular/core';
import type { SalesFigures } from '../../../../server/estimatorhome/records';
import { DocumentStore } from '../../offline/cache/document-store.base';

/** The cache of the user's sales figures, a single record with the id 1. */
@Service()
export class EstDashboardDocuments extends DocumentStore<SalesFigures & { id: number }> {
  constructor() {
    super('estDashboardData');
  }
}
