/*
 * Gathers the domains around estimates into one list, with starting data for estimates and drafts.
 */
import type { Domain } from '../core/domain.ts';
import { documentsDomain } from './documents.ts';
import { seedDrafts } from './drafts.seed.ts';
import { draftsDomain } from './drafts.ts';
import { seedEstimates } from './estimates.seed.ts';
import { estimatesDomain } from './estimates.ts';
import { invoicesDomain } from '../clients/invoices/invoices.ts';
import { paymentsDomain } from '../clients/payments/payments.ts';
import { schemeDomain } from './scheme.ts';

/**
 * The spread makes a copy that has `seed`, so the imported domain objects stay unchanged.
 */
export const estimatesDomains: Domain[] = [
  { ...estimatesDomain, seed: seedEstimates },
  documentsDomain,
  { ...draftsDomain, seed: seedDrafts },
  schemeDomain,
  invoicesDomain,
  paymentsDomain,
];
