import type { Domain } from '../core/domain.ts';
import { trackerDomain } from './tracker.ts';

export const fieldworkDomains: Domain[] = [trackerDomain];
