/*
 * Joins the calls for trees with the seed for them.
 */
import type { Domain } from '../core/domain.ts';
import { seedTrees } from './trees.seed.ts';
import { treesDomain } from './trees.ts';

export const treeInventoryDomains: Domain[] = [{ ...treesDomain, seed: seedTrees }];
