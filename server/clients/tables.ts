/** Clients and their contacts, as they are stored. */
import type { DateTime } from '../core/records.ts';
import { type Row, table } from '../core/store.ts';
import type { Place } from '../maps/places.ts';
import type { Tax } from '../signin/company/records.ts';

export interface StoredClient extends Row {
  name: string;
  /** Residential, commercial, municipal. */
  type: 1 | 2 | 3;
  place: Place;
  brand: number;
  tags: number[];
  tax: Tax | null;
  created: DateTime;
  /** The lead that the client came with; it may be gone since. */
  firstLead: number | null;
  madeOffline: boolean;
}

export interface StoredContact extends Row {
  client: number;
  title: string;
  name: string;
  email: string;
  phone: string;
  /** Exactly one of a client's contacts is. */
  primary: boolean;
}

/** A payment card. Only the last four digits of its number are known. */
export interface StoredCard extends Row {
  client: number;
  type: 'visa' | 'mastercard';
  species: 'DEBIT' | 'CREDIT';
  /** Its last day is that of this month: "2026-09". */
  expires: string;
  name: string;
  number: string;
}

export const clients = table<StoredClient>('clients', { firstId: 10001 });
export const contacts = table<StoredContact>('contacts', { firstId: 15001, indexes: ['client'] });
export const cards = table<StoredCard>('cards', { indexes: ['client'] });
