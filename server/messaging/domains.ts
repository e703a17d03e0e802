import type { Domain } from '../core/domain.ts';
import { seedChat } from './chat.seed.ts';
import { chatDomain } from './chat.ts';
import { seedNotifications } from './push.seed.ts';
import { notificationsDomain } from './push.ts';

export const messagingDomains: Domain[] = [
  { ...chatDomain, seed: seedChat },
  { ...notificationsDomain, seed: seedNotifications },
];
