import type { Domain } from '../core/domain.ts';
import { mapsDomain } from './maps.ts';
import { positionsDomain } from './positions.ts';

export const mapsDomains: Domain[] = [positionsDomain, mapsDomain];
