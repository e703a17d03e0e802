import type { Domain } from '../core/domain.ts';
import { seedEstimates } from './estimates.seed.ts';
import { estimatesDomain } from './estimates.ts';

export const estimatesDomains: Domain[] = [{ ...estimatesDomain, seed: seedEstimates }];
