import type { Domain } from '../core/domain.ts';
import { seedChat } from './chat.seed.ts';
import { chatDomain } from './chat.ts';
import { communicationNotesDomain } from './communication-notes.ts';
import { seedEmails } from './emails.seed.ts';
import { mailDomain } from './mail.ts';
import { seedNotifications } from './push.seed.ts';
import { notificationsDomain } from './push.ts';
import { templatesDomain } from './templates.ts';

export const messagingDomains: Domain[] = [
  { ...chatDomain, seed: seedChat },
  communicationNotesDomain,
  { ...mailDomain, seed: seedEmails },
  templatesDomain,
  { ...notificationsDomain, seed: seedNotifications },
];
