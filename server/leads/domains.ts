/*
 * Joins the domain of leads with `seedLeads`, which replaces any other `seed`.
 */
import type { Domain } from '../core/domain.ts';
import { seedLeads } from './leads.seed.ts';
import { leadsDomain } from './leads.ts';

export const leadsDomains: Domain[] = [{ ...leadsDomain, seed: seedLeads }];
