/*
 * Collects the domains of this directory into one list, giving the schedule domain its seed
 * through a copy.
 */
import type { Domain } from '../core/domain.ts';
import { overviewDomain } from './overview.ts';
import { seedSchedule } from './schedule.seed.ts';
import { scheduleDomain } from './schedule.ts';
import { workordersDomain } from './workorders.ts';

export const workordersDomains: Domain[] = [
  workordersDomain,
  { ...scheduleDomain, seed: seedSchedule },
  overviewDomain,
];
