/*
 * Gathers the domains for clients, contacts, addresses and cards in one list; the spread attaches
 * the seeding of clients to a copy of `clientsDomain`.
 */
import type { Domain } from '../core/domain.ts';
import { addressesDomain } from './addresses.ts';
import { cardPageDomain } from './card-page.ts';
import { cardsDomain } from './cards.ts';
import { seedClients } from './clients.seed.ts';
import { clientsDomain } from './clients.ts';
import { contactsDomain } from './contacts.ts';

export const clientsDomains: Domain[] = [
  { ...clientsDomain, seed: seedClients },
  contactsDomain,
  addressesDomain,
  cardsDomain,
  cardPageDomain,
];
