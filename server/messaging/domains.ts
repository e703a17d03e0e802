import type { Domain } from '../core/domain.ts';
import { seedChat } from './chat.seed.ts';
import { chatDomain } from './chat.ts';

export const messagingDomains: Domain[] = [{ ...chatDomain, seed: seedChat }];
