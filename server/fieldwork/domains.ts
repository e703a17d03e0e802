/*
 * Collects the field worker domains in one array, so that code which needs them has a single
 * import. Every entry brings its own calls, routes or seed data; the array adds no behaviour and
 * keeps no state.
 */
import type { Domain } from '../core/domain.ts';
import { dashboardDomain } from './dashboard.ts';
import { expensesDomain } from './expenses.ts';
import { formServiceDomain } from './forms/form-service.ts';
import { formsDomain } from './forms/forms.ts';
import { jobFilesDomain } from './job-files.ts';
import { jobsDomain } from './jobs.ts';
import { payrollDomain } from './payroll.ts';
import { reportsDomain } from './reports.ts';
import { staticObjectsDomain } from './static-objects.ts';
import { trackerDomain } from './tracker.ts';

export const fieldworkDomains: Domain[] = [
  formsDomain,
  formServiceDomain,
  jobsDomain,
  jobFilesDomain,
  dashboardDomain,
  expensesDomain,
  payrollDomain,
  reportsDomain,
  staticObjectsDomain,
  trackerDomain,
];
