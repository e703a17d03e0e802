/*
 * Gathers the domains for positions, map services and map styles into one list.
 */
import type { Domain } from '../core/domain.ts';
import { mapsDomain } from './maps.ts';
import { positionsDomain } from './positions.ts';
import { stylesDomain } from './styles.ts';

export const mapsDomains: Domain[] = [positionsDomain, mapsDomain, stylesDomain];
