import type { Domain } from '../core/domain.ts';
import { calendarDomain } from './calendar.ts';
import { captchaDomain } from './captcha.ts';
import { seedCatalogue } from '../company/catalogue.seed.ts';
import { catalogueDomain } from '../company/catalogue.ts';
import { companyDomain } from '../company/company.ts';
import { tagsDomain } from '../company/tags.ts';
import { taxesDomain } from '../company/taxes.ts';
import { passwordDomain } from './password.ts';
import { sessionDomain } from './session.ts';
import { siteDomain } from './site.ts';
import { usersDomain } from './users.ts';

/** The domains of this folder, in the order in which their seeds build on one another. */
export const signinDomains: Domain[] = [
  companyDomain,
  taxesDomain,
  usersDomain,
  { ...catalogueDomain, seed: seedCatalogue },
  tagsDomain,
  sessionDomain,
  passwordDomain,
  captchaDomain,
  calendarDomain,
  siteDomain,
];
