/** What is noted on a client; the server itself notes what happens to a project. */
import { now } from '../core/clock.ts';
import type { Actor } from '../core/domain.ts';
import type { DateTime, Html } from '../core/records.ts';
import { type Row, table } from '../core/store.ts';
import type { StoredLead } from '../leads/tables.ts';
import type { Note } from './records.ts';

export interface StoredNote extends Row {
  client: number;
  /** The project; it may be deleted since, like the subject. */
  lead: number | null;
  kind: Note['log_name'];
  /** Who wrote it, or whose doing the server noted. */
  causer: number;
  subject: { type: Exclude<Note['subject_type'], ''>; id: number } | null;
  text: Html;
  pinned: boolean;
  created: DateTime;
}

export const notes = table<StoredNote>('notes', { firstId: 90001, indexes: ['client'] });

type NewNote = Pick<StoredNote, 'client' | 'lead' | 'kind' | 'subject'> & { words: string };

/** `words` is plain text. */
export function addNote({ store, user }: Actor, { words, ...note }: NewNote): void {
  store.add(notes, {
    ...note,
    causer: user.id,
    text: words.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('\n', '<br />'),
    pinned: false,
    created: now(),
  });
}

/** Without a subject the note is about the lead itself. */
export function noteOnProject(
  actor: Actor,
  lead: StoredLead,
  words: string,
  subject: StoredNote['subject'] = { type: 'Lead', id: lead.id },
): void {
  addNote(actor, { client: lead.client, lead: lead.id, kind: 'system', subject, words });
}
