/** The feed of a client: notes by users and by the server, e-mails, and what was said about a project. */
import { clients } from '../clients/tables.ts';
import { companyTime, instantOf, now } from '../core/clock.ts';
import {
  type CallRequest,
  type Domain,
  existing,
  flag,
  type Reader,
  reading,
  Refusal,
  Reply,
  sentFiles,
  text,
} from '../core/domain.ts';
import { idOf, isOn } from '../core/fields.ts';
import type { DateTime, Html } from '../core/records.ts';
import type { Store, Table } from '../core/store.ts';
import { invoices } from '../clients/invoices/tables.ts';
import { estimates } from '../estimates/tables.ts';
import { invoiceNo } from '../leads/project.ts';
import { leads } from '../leads/tables.ts';
import { addFile, fileRows } from '../media/files.ts';
import { checkSize } from '../media/sent-files.ts';
import { personRow } from '../signin/users.ts';
import { workorders } from '../workorders/tables.ts';
import { notes, type StoredNote } from './notes.ts';
import type { Note } from './records.ts';

/**
 * Notes on one page of the mixed feed: page 2 is the slice from 100 up to 200. The list of kind
 * client_info isn't divided into pages.
 */
const PAGE = 100;
/** Number of days that a note may have waited on a device before it was sent. */
const LATEST_DAYS = 30;

/** Cleans HTML: only the tags that format a text stay, and links to the web, an address or a number. */
const cleaned = (html: string): Html =>
  html.replace(
    /<(?:(\/?)([a-z!?][^\s/>]*)([^>]*)>?)?/gi,
    (_, slash: string, name?: string, attributes = '') => {
      // The part of the pattern after "<" is optional, so a "<" that begins no tag is matched
      // alone and escaped: "5 < 6" becomes "5 &lt; 6".
      if (!name) return '&lt;';
      // A link is built anew with nothing but its address. If addressIn finds none, the bare tag
      // stays, so that its closing tag still has a partner.
      if (/^a$/i.test(name)) return slash ? '</a>' : `<a${addressIn(attributes)}>`;
      // Another tag is dropped but the text inside it stays. Because the closing ">" is optional,
      // a tag that is never closed is taken up to the end of the text.
      return /^(b|i|u|em|strong|p|br|ul|ol|li)$/i.test(name) ? `<${slash}${name}>` : '';
    },
  );

/**
 * Takes the address only from a quoted href that starts with one of the listed schemes; a relative
 * link gives an empty string. The pattern excludes quotes and angle brackets, so the address can't
 * end the attribute it is put back into.
 */
function addressIn(attributes: string): string {
  const [, , address] =
    /\shref\s*=\s*(["'])((?:https?:|mailto:|tel:)[^"'<>\s]*)\1/i.exec(attributes) ?? [];
  return address ? ` href="${address}"` : '';
}

/**
 * The type demands a table for every subject type except the empty one, so a new type doesn't
 * compile until it is entered here.
 */
const tables: Record<Exclude<Note['subject_type'], ''>, Table<{ id: number }>> = {
  Lead: leads,
  Estimate: estimates,
  Workorder: workorders,
  Invoice: invoices,
};

/** Finds the record that a note is about; empty if that is deleted. */
function subjectOf(
  store: Store,
  { subject, lead }: StoredNote,
): Pick<Note, 'subject_type' | 'subject_id' | 'subject'> {
  // A note that never had a subject and one whose record is gone get the same empty fields, and
  // the note itself still appears in the feed.
  if (!subject || !store.get(tables[subject.type], subject.id)) {
    return { subject_type: '', subject_id: null, subject: null };
  }
  // False for other types, whose subject then stays null. The number is made from the note's lead
  // and the invoice's part, so a note about an invoice must be stored with a lead.
  const invoice = subject.type === 'Invoice' && store.need(invoices, subject.id);
  return {
    subject_type: subject.type,
    subject_id: subject.id,
    subject: invoice ? { invoice_no: invoiceNo(lead!, invoice.part) } : null,
  };
}

function noteRow(reader: Reader, note: StoredNote): Note {
  const { store, web } = reader;
  // System notes are reported with causer 0, whatever causer is stored, and the person is looked
  // up with that same 0.
  const causer = note.kind === 'system' ? 0 : note.causer;
  return {
    id: note.id,
    client_id: note.client,
    lead_id: note.lead,
    causer_id: causer,
    user: personRow(reader, causer),
    log_name: note.kind,
    ...subjectOf(store, note),
    description: note.text,
    create_at_origin: note.created,
    created_at_timestamp: new Date(instantOf(note.created)).toISOString(),
    is_top: flag(note.pinned),
    files: fileRows(store, { kind: 'note', id: note.id }, web),
  };
}

/** Whether a note is of the requested kind: "0" means all kinds, and what was said about a project counts as "info". */
const isAskedFor = (asked: string, { kind }: StoredNote) =>
  asked === '0' || asked === (kind === 'client_info' ? 'info' : kind);

/**
 * Times are compared as text. Notes of the same time fall back on the id: 7 and 9 come as 9, 7.
 */
const latestFirst = (a: StoredNote, b: StoredNote) =>
  b.created.localeCompare(a.created) || b.id - a.id;

/** Time at which a note was written, as the app sends it, unless that is in the future or too long ago. */
function writtenAt(named: string): DateTime {
  // Drops everything from the first bracket on, such as the name of a time zone that a device puts
  // after the date.
  const instant = Date.parse(named.replace(/\(.*/, ''));
  const age = Date.now() - instant;
  // A text that can't be read as a date gives NaN, which fails both comparisons, so the note gets
  // the present time.
  return age > 0 && age < LATEST_DAYS * 24 * 3600_000 ? companyTime(instant) : now();
}

function addNote(request: CallRequest): Note {
  const { store, user, body } = request;
  const client = existing(store.get(clients, idOf(body.client_id)), 'client');
  const isCommunication = body.log_name === 'client_info';
  const files = sentFiles(body);
  // A communication note must have a lead, so even a missing id is looked up and checked. For
  // other notes the lead may be left out, but an id that is given has to exist.
  const lead =
    idOf(body.lead_id) || isCommunication
      ? existing(store.get(leads, idOf(body.lead_id)), 'lead')
      : undefined;
  if (lead && lead.client !== client.id) {
    throw new Refusal(400, 'This lead belongs to another client');
  }
  const html = cleaned(text(body.description));
  // Judged after cleaning, without tags, blanks and "&nbsp;": "<p>&nbsp;</p>" counts as empty, and
  // is accepted only together with a file.
  const isEmpty = !html.replace(/<[^>]*>|&nbsp;|\s/g, '');
  if (isEmpty && !files.length) throw new Refusal(400, 'The note is empty');

  const note = store.add(notes, {
    client: client.id,
    lead: lead?.id ?? null,
    kind: isCommunication ? 'client_info' : files.length ? 'attachment' : 'info',
    causer: user.id,
    subject: null,
    text: html,
    pinned: false,
    created: writtenAt(text(body.client_note_date)),
  });
  // A file is owned by its note, so the note has to be stored first to have an id. The row is made
  // after this loop because it reads the files from the store.
  for (const sent of files) {
    checkSize(store, sent);
    const owner = { kind: 'note', id: note.id } as const;
    addFile(store, { ...sent, uploader: user.id, client: client.id, owner });
  }
  return noteRow(request, note);
}

export const clientNotesDomain: Domain = {
  calls: {
    'POST /clientsNotes/getNotes': reading((request) => {
      const { store, body } = request;
      // With client_only the lead becomes 0, which switches off the filter below.
      const lead = isOn(body.client_only) ? 0 : idOf(body.lead_id);
      // Notes without a lead belong to the client as a whole and show at each project. For lead
      // 20003, those of 20003 and those with null pass, those of 20004 don't.
      const all = store
        .list(notes, { client: idOf(body.client_id) })
        .filter((note) => !lead || !note.lead || note.lead === lead);
      // This list ignores the page, the requested note type and the pins.
      if (body.log_name === 'client_info') {
        const said = all.filter(({ kind }) => kind === 'client_info').sort(latestFirst);
        const data = said.map((note) => noteRow(request, note));
        return new Reply({ status: true, notes: { data } });
      }
      const page = idOf(body.page) || 1;
      // Filtering and sorting come before the slice, so pinned notes lead the whole feed and not
      // each page. Rows are built only for the notes of the page.
      const data = all
        .filter((note) => isAskedFor(text(body.client_note_type) || '0', note))
        .sort((a, b) => Number(b.pinned) - Number(a.pinned) || latestFirst(a, b))
        .slice((page - 1) * PAGE, page * PAGE)
        .map((note) => noteRow(request, note));
      return new Reply({ status: true, notes: { data } });
    }),

    'POST /clientsNotes/addNote': addNote,

    'POST /clientsNotes/setTopNote': ({ store, body }) => {
      const note = existing(store.get(notes, idOf(body.id)), 'note');
      if (note.client !== idOf(body.client_id)) {
        throw new Refusal(400, 'This note belongs to another client');
      }
      // Other notes keep their pins, so a client can have several.
      store.change(notes, note.id, { pinned: isOn(body.is_top) });
    },
  },
};
