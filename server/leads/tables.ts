/**
 * The table of leads. The chain of records is client → lead → one estimate with its lines → one work order → invoices.
 * A lead stands for a project, and the numbers of all following records contain its id. Each row refers to the one
 * above it. Nothing is stored twice: sums, numbers and counts are computed.
 */
import type { DateTime } from '../core/records.ts';
import { type Row, table } from '../core/store.ts';
import type { Place } from '../maps/places.ts';
import type { Tax } from '../company/records.ts';
import type { Priority } from './records.ts';

export interface StoredLead extends Row {
  client: number;
  /** Id of the lead's contact; null for the client's primary contact. */
  contact: number | null;
  description: string;
  place: Place;
  estimator: number | null;
  status: number;
  /** Id of the reason why the lead was declined. */
  reason: number | null;
  priority: Priority;
  /** How the client wants to be contacted: by e-mail, call, or text message. */
  call: 0 | 1 | 2;
  tags: number[];
  /** Ids of the catalogue items that the client asks for. */
  items: number[];
  /** How the client found the company: one of its sources, and details that depend on the source. */
  referral: { source: number; client: number | null; user: number | null; other: string } | null;
  tax: Tax | null;
  created: DateTime;
}

export const leads = table<StoredLead>('leads', { firstId: 20001, indexes: ['client'] });
