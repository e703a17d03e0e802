import { digest } from '../../core/digest';
import type { Note, Noted } from './waiting-work';

/** The notes of one version of a list, each with the digest of its entry. */
export type Notes = (Note & { of: string })[];

const digestOf = (item: unknown) => digest(JSON.stringify(item));

export const notesOf = (entries: Noted<unknown>[]): Notes =>
  entries.map(({ item, note }) => ({ ...note, of: digestOf(item) }));

export const isSameList = (a: Notes, b: Notes) =>
  a.length === b.length && a.every(({ of }, place) => of === b[place].of);

/**
 * Finds the note of each item. If one version of the notes fits the whole list, it is taken as it is. Otherwise each
 * item is matched with a note by its digest. Two equal items get different notes: first those of entries that aren't in
 * `sent`.
 */
export function matchNotes(
  items: unknown[],
  versions: Notes[],
  sent: Set<string>,
): (Note | undefined)[] {
  const digests = items.map(digestOf);
  const fitting = versions.find((notes) => String(notes.map(({ of }) => of)) === String(digests));
  if (fitting) return fitting;

  const notesByDigest = new Map<string, Note[]>();
  const sentLast = versions
    .flat()
    .sort((a, b) => Number(sent.has(a.mark)) - Number(sent.has(b.mark)));
  const added = new Set<string>();
  for (const note of sentLast) {
    if (added.has(note.mark + note.of)) continue;
    added.add(note.mark + note.of);
    notesByDigest.set(note.of, [...(notesByDigest.get(note.of) ?? []), note]);
  }
  return digests.map((of) => notesByDigest.get(of)?.shift());
}
