import type { Domain } from '../core/domain.ts';
import { dashboardDomain } from './dashboard.ts';
import { expensesDomain } from './expenses.ts';
import { formServiceDomain } from './forms/form-service.ts';
import { formsDomain } from './forms/forms.ts';
import { jobsDomain } from './jobs.ts';
import { payrollDomain } from './payroll.ts';
import { staticObjectsDomain } from './static-objects.ts';
import { trackerDomain } from './tracker.ts';

export const fieldworkDomains: Domain[] = [
  formsDomain,
  formServiceDomain,
  jobsDomain,
  dashboardDomain,
  expensesDomain,
  payrollDomain,
  staticObjectsDomain,
  trackerDomain,
];
