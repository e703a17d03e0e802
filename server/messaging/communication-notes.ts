/** What was said with a client about a project. */
import { clients } from '../clients/tables.ts';
import { at, instantOf, now } from '../core/clock.ts';
import {
  type Domain,
  existing,
  flag,
  type Reader,
  reading,
  Refusal,
  Reply,
  text,
} from '../core/domain.ts';
import { idOf } from '../core/fields.ts';
import type { Html } from '../core/records.ts';
import type { Store } from '../core/store.ts';
import { leads } from '../leads/tables.ts';
import { daysAgo, marcus, olivia } from '../seeding.ts';
import { personRow } from '../signin/users.ts';
import { notes, type StoredNote } from './notes.ts';
import type { Note } from './records.ts';

/**
 * The one kind handled here: both calls refuse another log_name, and addNote gives it to each note
 * it stores.
 */
const kind = 'client_info';

/** Of the tags only those that format a text stay, without attributes. */
const cleaned = (html: string): Html =>
  html.replace(/<(?:(\/?)([a-z!?][^\s/>]*)[^>]*>?)?/gi, (_, slash: string, name?: string) => {
    if (!name) return '&lt;';
    // Only the slash and the name are put back: '<b onclick="x()">' becomes "<b>". A link loses
    // its tag and keeps its words.
    return /^(b|i|u|em|strong|p|br|ul|ol|li)$/i.test(name) ? `<${slash}${name}>` : '';
  });

/**
 * Subject and files are constant because addNote stores no subject and takes no files.
 */
function noteRow(reader: Reader, note: StoredNote): Note {
  return {
    id: note.id,
    client_id: note.client,
    lead_id: note.lead,
    causer_id: note.causer,
    user: personRow(reader, note.causer),
    log_name: note.kind,
    subject_type: '',
    subject_id: null,
    subject: null,
    description: note.text,
    create_at_origin: note.created,
    created_at_timestamp: new Date(instantOf(note.created)).toISOString(),
    is_top: flag(note.pinned),
    files: [],
  };
}

/**
 * Shared by the call and the seed, so both kinds of text are cleaned on the way into the store.
 * The time comes from now(), which lets the seed date its notes by running this inside `at`.
 */
function addNote(store: Store, user: number, lead: number, client: number, html: Html): StoredNote {
  return store.add(notes, {
    ...{ client, lead, kind, subject: null, pinned: false },
    causer: user,
    text: cleaned(html),
    created: now(),
  });
}

export const communicationNotesDomain: Domain = {
  calls: {
    'POST /clientsNotes/getNotes': reading((request) => {
      const { store, body } = request;
      if (body.log_name !== kind) throw new Refusal(400, 'There are no notes of this kind');
      const lead = idOf(body.lead_id);
      // Notes without a lead stay in the list of each project, and lead 0 lets all of the client's
      // notes through. Of two notes with the same time, the one with the higher id comes first.
      const found = store
        .list(notes, { client: idOf(body.client_id), kind })
        .filter((note) => !lead || !note.lead || note.lead === lead)
        .sort((a, b) => b.created.localeCompare(a.created) || b.id - a.id);
      const data = found.map((note) => noteRow(request, note));
      return new Reply({ status: true, notes: { data } });
    }),

    'POST /clientsNotes/addNote': (request) => {
      const { store, user, body } = request;
      // All checks come before the store is changed, so a refused request leaves no note behind.
      if (body.log_name !== kind) throw new Refusal(400, 'There are no notes of this kind');
      const client = existing(store.get(clients, idOf(body.client_id)), 'client');
      const lead = existing(store.get(leads, idOf(body.lead_id)), 'lead');
      // Both ids come from the app and could each exist without belonging together; the note
      // stores both.
      if (lead.client !== client.id) throw new Refusal(400, 'This lead belongs to another client');
      if (!text(body.description).trim()) throw new Refusal(400, 'The note is empty');
      return noteRow(request, addNote(store, user.id, lead.id, client.id, text(body.description)));
    },
  },

  seed(store) {
    // The days count back from today, so the list stays recent whenever the data is seeded.
    const written: [lead: number, days: number, user: number, text: Html][] = [
      [
        20003,
        9,
        olivia,
        'Called about the date. He would like the work done <b>before the holidays</b>.',
      ],
      [20003, 6, marcus, 'Asked whether the chips can stay.<br>Told him yes, behind the shed.'],
      [20003, 1, olivia, 'Left a message: the crew comes between 8 and 9.'],
      [20017, 3, olivia, 'Prefers to be reached by e-mail.'],
    ];
    for (const [id, days, user, html] of written) {
      // The client is taken from the lead, so the two ids of a seeded note agree, as the call
      // demands of a sent one.
      const { client } = store.need(leads, id);
      at(daysAgo(days, id), () => addNote(store, user, id, client, html));
    }
  },
};
