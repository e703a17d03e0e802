import type { Domain } from '../core/domain.ts';
import { seedTasks } from './tasks.seed.ts';
import { tasksDomain } from './tasks.ts';

export const estimatorHomeDomains: Domain[] = [{ ...tasksDomain, seed: seedTasks }];
