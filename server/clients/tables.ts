/** The tables of clients, their contacts and payment cards. */
import type { DateTime } from '../core/records.ts';
import { type Row, table } from '../core/store.ts';
import type { Place } from '../maps/places.ts';
import type { Tax } from '../company/records.ts';

export interface StoredClient extends Row {
  name: string;
  /** Type of client: residential, commercial, or municipal. */
  type: 1 | 2 | 3;
  place: Place;
  brand: number;
  tags: number[];
  tax: Tax | null;
  created: DateTime;
  /** Id of the lead that was created together with the client; it may be deleted by now. */
  firstLead: number | null;
  madeOffline: boolean;
}

export interface StoredContact extends Row {
  client: number;
  title: string;
  name: string;
  email: string;
  phone: string;
  /** Whether this is the client's primary contact. Exactly one contact is. */
  primary: boolean;
}

/** A client's payment card. Only the last four digits of its number are stored. */
export interface StoredCard extends Row {
  client: number;
  type: 'visa' | 'mastercard';
  species: 'DEBIT' | 'CREDIT';
  /** The month at whose end the card expires, such as "2026-09". */
  expires: string;
  name: string;
  number: string;
}

export const clients = table<StoredClient>('clients', { firstId: 10001 });
export const contacts = table<StoredContact>('contacts', { firstId: 15001, indexes: ['client'] });
export const cards = table<StoredCard>('cards', { indexes: ['client'] });
