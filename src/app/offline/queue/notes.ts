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
 * Finds the note of each item: in the version that fits the list, or else one by one. Then equal items never share a
 * note, and get that of an entry in `sent` only when no other is left.
 */
export function matchNotes(
  items: unknown[],
  versions: Notes[],
  sent: Set<string>,
): (Note | undefined)[] {
  const digests = items.map(digestOf);
  const fitting = versions.find((notes) => String(notes.map(({ of }) => of)) === String(digests));
  if (fitting) return fitting;

  const free = new Map<string, Note[]>();
  const notes = versions.flat();
  const seen = new Set<string>();
  for (const note of notes.sort((a, b) => Number(sent.has(a.mark)) - Number(sent.has(b.mark)))) {
    if (seen.has(note.mark + note.of)) continue;
    seen.add(note.mark + note.of);
    free.set(note.of, [...(free.get(note.of) ?? []), note]);
  }
  return digests.map((of) => free.get(of)?.shift());
}
