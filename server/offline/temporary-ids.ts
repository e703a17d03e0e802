/**
 * Temporary ids. The app gives a record that it creates without network an id of its own, of 12 or more digits, and
 * goes on using it in what it queues. The server remembers for each user the real ids.
 */
import { type Actor, type Body, Refusal, type Temporary, text } from '../core/domain.ts';
import { idOf } from '../core/fields.ts';
import { type Row, table } from '../core/store.ts';
import { invoices } from '../clients/invoices/tables.ts';
import { workorders } from '../workorders/tables.ts';

const temporaryIds = table<
  Row & { user: number; kind: Temporary; temporary: string; real: number }
>('temporary_ids', { indexes: ['temporary'] });

export const isTemporary = (id: unknown): boolean => /^\d{12,}$/.test(text(id));

/** Reads a real id; 0 for a temporary one, and for anything else. */
export const ownId = (id: unknown): number => (isTemporary(id) ? 0 : idOf(id));

/** Remembers the real id for a temporary one; any other id is ignored. */
export function remember(actor: Actor, kind: Temporary, id: unknown, real: number): void {
  if (!isTemporary(id)) return;
  const { store, user } = actor;
  const key = { user: user.id, kind, temporary: text(id) };
  const known = store.find(temporaryIds, key);
  if (known) store.change(temporaryIds, known.id, { real });
  else store.add(temporaryIds, { ...key, real });
}

/** Finds the real id for a temporary one, even if its record has been deleted since; 0 while it is unknown. */
export function recall(actor: Actor, kind: Temporary, id: unknown): number {
  if (!isTemporary(id)) return 0;
  const { store, user } = actor;
  if (kind === 'workorder' || kind === 'invoice') {
    // on the device they bear the id of the estimate that they were saved with
    const estimate = recall(actor, 'estimate', id);
    const made: Row[] =
      kind === 'invoice'
        ? store.list(invoices, { estimate })
        : store.list(workorders, { estimate });
    return made.at(-1)?.id ?? 0;
  }
  return store.find(temporaryIds, { user: user.id, kind, temporary: text(id) })?.real ?? 0;
}

/** The refusal of a request with an unknown temporary id. The app keeps such a request, and sends it again. */
const unknownTemporaryId = () => new Refusal(409, 'Unknown temporary id');

/** Replaces a temporary id in a field that `withRealIds` doesn't know, such as `id`. Refuses an unknown one. */
export function realId(actor: Actor, kind: Temporary, id: unknown): number {
  if (!isTemporary(id)) return idOf(id);
  const real = recall(actor, kind, id);
  if (!real) throw unknownTemporaryId();
  return real;
}

/** Fields that contain a record's id; a call reads the first one. */
const members: [Temporary, ...string[]][] = [
  ['client', 'client_id', 'cc_client_id'],
  ['lead', 'lead_id', 'tmp_lead_id'],
  ['estimate', 'estimate_id'],
  ['workorder', 'workorder_id'],
  ['invoice', 'invoice_id'],
  ['task', 'task_id'],
];

/**
 * Replaces the temporary ids in the parts of a request (path, query, body) by real ones. A real id of the same record
 * in another field takes precedence. An unknown one is refused; a call that only `reads` gets it unchanged, and finds
 * nothing. The ids of records that the call `makes` stay unchanged.
 */
export function withRealIds<Parts extends Body[]>(
  actor: Actor,
  sent: [...Parts],
  { reads = false, makes = [] }: { reads?: boolean; makes?: Temporary[] } = {},
): Parts {
  const parts = sent.map((part): Body => (Array.isArray(part) ? part : { ...part }));
  for (const [kind, ...names] of members) {
    if (makes.includes(kind)) continue;
    const ids = parts.flatMap((part) => names.map((name) => part[name]));
    if (!ids.some(isTemporary)) continue;
    const real =
      ids.map(ownId).find(Boolean) ?? ids.map((id) => recall(actor, kind, id)).find(Boolean);
    if (!real && reads) continue;
    if (!real) throw unknownTemporaryId();
    for (const part of parts) {
      const named = names.filter((name) => isTemporary(part[name]));
      if (named.length) for (const name of [names[0]!, ...named]) part[name] = String(real);
    }
  }
  return parts as Parts;
}
