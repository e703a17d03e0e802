import type { FileRow } from '../../../../server/media/records';
import type { Note } from '../../../../server/messaging/records';
import type { Person } from '../../../../server/signin/records';
import { FileKind, fileType } from '../../core/files';
import { toArray, Raw, Renamed, renameFields } from './raw';

const noteNames = {
  text: 'description',
  date: 'create_at_origin',
  dateTimestamp: 'created_at_timestamp',
  type: 'log_name',
  isTop: 'is_top',
} as const;

const fileNames = { url: 'full_path', name: 'original_filename', ext: 'extension' } as const;

const authorNames = {
  _id: 'id',
  firstName: 'firstname',
  lastName: 'lastname',
  fullName: 'full_name',
  initials: 'initials',
} as const;

/** Kinds of records that a note can be about. The first one whose name occurs in the server's type counts. */
const subjects = ['Lead', 'Estimate', 'Workorder', 'Invoice'] as const;

/** An entry of a client's history: a note, a call, a text message, an e-mail, or what the system has recorded. */
export interface NoteModel extends Renamed<Note, typeof noteNames> {
  _id: number;
  clientId: number;
  leadId: number;
  authorId: number;
  /** Id of the lead, estimate, work order or invoice that the note is about. */
  subjectId: number;
  subjectType: Lowercase<(typeof subjects)[number]> | '';
  invoiceNo?: string | null;
  files: NoteFile[];
  /** Whether the reader has expanded the note. */
  showMore: boolean;
  user?: Renamed<Person, typeof authorNames>;
}

export interface NoteFile extends Renamed<FileRow, typeof fileNames> {
  type: FileKind;
}

export function getFormattedNote(raw: Raw<Note>): NoteModel {
  const subject = subjects.find((name) => raw.subject_type?.includes(name)) ?? '';
  return {
    _id: Number(raw.id),
    clientId: Number(raw.client_id),
    leadId: Number(raw.lead_id),
    authorId: Number(raw.causer_id),
    subjectId: Number(raw.subject_id),
    subjectType: subject.toLowerCase() as NoteModel['subjectType'],
    invoiceNo: raw.subject?.invoice_no,
    ...renameFields(raw, noteNames),
    files: toArray(raw.files).map(getFormattedFile),
    showMore: false,
    user: raw.user ? renameFields(raw.user, authorNames) : undefined,
  };
}

export function getFormattedFile(raw: Raw<FileRow>): NoteFile {
  return { type: fileType(raw.extension), ...renameFields(raw, fileNames) };
}
