import type { Domain } from '../core/domain.ts';
import { seedCatalogue } from './catalogue.seed.ts';
import { catalogueDomain } from './catalogue.ts';
import { companyDomain } from './company.ts';
import { tagsDomain } from './tags.ts';
import { taxesDomain } from './taxes.ts';

/** The domains of this folder, in the order in which their seeds build on one another. */
export const companyDomains: Domain[] = [
  companyDomain,
  taxesDomain,
  { ...catalogueDomain, seed: seedCatalogue },
  tagsDomain,
];
