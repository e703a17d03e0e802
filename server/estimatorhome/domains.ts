/*
 * Gathers the task, sales and search domains into one list, attaching the seed to the tasks alone.
 */
import type { Domain } from '../core/domain.ts';
import { figuresDomain } from './figures.ts';
import { searchDomain } from './search.ts';
import { seedTasks } from './tasks.seed.ts';
import { tasksDomain } from './tasks.ts';

export const estimatorHomeDomains: Domain[] = [
  { ...tasksDomain, seed: seedTasks },
  figuresDomain,
  searchDomain,
];
