/*
 * Gathers the messaging domains into one array. Where sample data lives in a module of its own, a
 * copy of the domain gets that function as its seed, and the imported domain object stays
 * unchanged.
 */
import type { Domain } from '../core/domain.ts';
import { seedChat } from './chat.seed.ts';
import { chatDomain } from './chat.ts';
import { seedClientNotes } from './client-notes.seed.ts';
import { clientNotesDomain } from './client-notes.ts';
import { seedEmails } from './emails.seed.ts';
import { mailDomain } from './mail.ts';
import { phoneNotesDomain } from './phone-notes.ts';
import { seedNotifications } from './push.seed.ts';
import { notificationsDomain } from './push.ts';
import { templatesDomain } from './templates.ts';

export const messagingDomains: Domain[] = [
  { ...chatDomain, seed: seedChat },
  { ...clientNotesDomain, seed: seedClientNotes },
  phoneNotesDomain,
  { ...mailDomain, seed: seedEmails },
  templatesDomain,
  { ...notificationsDomain, seed: seedNotifications },
];
