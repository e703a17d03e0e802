/**
 * Leads as they are stored. The chain of records is client → lead → one estimate with its lines → one
 * work order → invoices. A lead is a project, and its id numbers all that follows.
 * Each row points up the chain. Nothing is kept twice: sums, numbers and counts are computed.
 */
import type { DateTime } from '../core/records.ts';
import { type Row, table } from '../core/store.ts';
import type { Place } from '../maps/places.ts';
import type { Tax } from '../signin/company/records.ts';
import type { Priority } from './records.ts';

export interface StoredLead extends Row {
  client: number;
  /** Null: whoever is the client's primary one. */
  contact: number | null;
  description: string;
  place: Place;
  estimator: number | null;
  status: number;
  /** Why it was declined. */
  reason: number | null;
  priority: Priority;
  /** How the client wants to hear from us: e-mail, call, text message. */
  call: 0 | 1 | 2;
  tags: number[];
  /** What the client asks for, from the catalogue. */
  items: number[];
  /** One of the company's sources, and by its kind who or what it was. */
  referral: { source: number; client: number | null; user: number | null; other: string } | null;
  tax: Tax | null;
  created: DateTime;
}

export const leads = table<StoredLead>('leads', { firstId: 20001, indexes: ['client'] });
