import type { Domain } from '../core/domain.ts';
import { workordersDomain } from './workorders.ts';

export const workordersDomains: Domain[] = [workordersDomain];
