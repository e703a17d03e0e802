import type { Domain } from '../core/domain.ts';
import { jobsDomain } from './jobs.ts';
import { staticObjectsDomain } from './static-objects.ts';
import { trackerDomain } from './tracker.ts';

export const fieldworkDomains: Domain[] = [jobsDomain, staticObjectsDomain, trackerDomain];
