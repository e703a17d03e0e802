/** Notes about clients; the server itself adds one when something happens to a project. */
import { now } from '../core/clock.ts';
import type { Actor } from '../core/domain.ts';
import type { DateTime, Html } from '../core/records.ts';
import { type Row, table } from '../core/store.ts';
import type { StoredLead } from '../leads/tables.ts';
import type { Note } from './records.ts';

export interface StoredNote extends Row {
  client: number;
  /** Id of the project, which may have been deleted since, like the subject. */
  lead: number | null;
  kind: Note['log_name'];
  /** Id of the user who wrote the note, or whose action the server has noted. */
  causer: number;
  subject: { type: Exclude<Note['subject_type'], ''>; id: number } | null;
  text: Html;
  pinned: boolean;
  created: DateTime;
}

export const notes = table<StoredNote>('notes', { firstId: 90001, indexes: ['client'] });

type NewNote = Pick<StoredNote, 'client' | 'lead' | 'kind' | 'subject'> & { words: string };

/** Adds a note; `words` is plain text. */
export function addNote({ store, user }: Actor, { words, ...note }: NewNote): void {
  store.add(notes, {
    ...note,
    causer: user.id,
    text: words.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('\n', '<br />'),
    pinned: false,
    created: now(),
  });
}

/** Adds a note to a project. Without a subject the note is about the lead itself. */
export function noteOnProject(
  actor: Actor,
  lead: StoredLead,
  words: string,
  subject: StoredNote['subject'] = { type: 'Lead', id: lead.id },
): void {
  addNote(actor, { client: lead.client, lead: lead.id, kind: 'system', subject, words });
}
