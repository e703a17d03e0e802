import type { Domain } from '../core/domain.ts';
import { mapsDomain } from './maps.ts';

export const mapsDomains: Domain[] = [mapsDomain];
