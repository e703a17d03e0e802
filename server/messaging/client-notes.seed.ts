/** Notes about clients. One of the clients has entries of every kind, also calls and text messages. */
import type { Html } from '../core/records.ts';
import type { Store } from '../core/store.ts';
import { estimates } from '../estimates/tables.ts';
import { invoices } from '../clients/invoices/tables.ts';
import { invoiceNo } from '../leads/project.ts';
import { leads } from '../leads/tables.ts';
import { addFile, storedPath } from '../media/files.ts';
import { pdf } from '../media/pdf.ts';
import { acting, addPhoto, daysAgo, ines, marcus, olivia, recording, sana } from '../seeding.ts';
import { textMessages } from './mail.ts';
import { notes, type StoredNote } from './notes.ts';
import { calls } from './phone-notes.ts';

/** Colin MacRae, whose wife Fiona is his second contact, and his project with an invoice. */
const [colin, colinsLead] = [10017, 20017];
/**
 * Text messages are stored with a number and no client, so these numbers are what ties them to
 * Colin's feed. They have to equal the phones of his two contacts.
 */
const [colinsPhone, fionasPhone, companyPhone] = ['+17055550146', '+12495550116', '+17055550100'];

const longNote = `<p><strong>Walk around the property with both of them.</strong></p>
<p>The silver maple behind the garage leans towards the neighbour's shed. Colin wants it gone before winter; Fiona would rather keep the lower part as a seat for the children. We agreed on a cut at 60 cm, level, with the bark left on.</p>
<ul><li>The neighbour, Mrs. Tran, has to be told two days ahead.</li><li>The septic tank lies under the flower bed: no truck beyond the driveway.</li><li>Chips stay, in a heap beside the compost.</li><li>The swing comes down first and is put on the porch.</li></ul>
<p>They would like a second opinion on the spruce at the road. It drops needles on one side only, which may be nothing but the salt. Look at it again in May, before the new growth has hardened, and take a picture from the same place by the mailbox.</p>`;

/**
 * What a seeded note may state for itself. Days and text are required; the rest falls back to the
 * defaults in addWritten.
 */
type Written = Partial<Pick<StoredNote, 'client' | 'lead' | 'kind' | 'subject' | 'pinned'>> & {
  days: number;
  text: Html;
  by?: number;
};

/**
 * The defaults stand before the spread, so a note can replace them: without further details it is
 * an unpinned "info" note on Colin, by Olivia. The author, text and time come after it and cannot
 * be replaced that way. The second number for the time is the length of the text, which makes it
 * the same at each seeding.
 */
function addWritten(store: Store, { days, text, by = olivia, ...note }: Written): StoredNote {
  return store.add(notes, {
    client: colin,
    lead: null,
    kind: 'info',
    subject: null,
    pinned: false,
    ...note,
    causer: by,
    text,
    created: daysAgo(days, text.length),
  });
}

/**
 * The client is left out, because seedClientNotes takes it from the lead. Lead 20003 has several
 * entries on purpose of order: a test adds a note there and expects it in front of at least two
 * older ones.
 */
const said: [lead: number, days: number, user: number, text: Html][] = [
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

/**
 * Eight texts that are handed out in turn to the other clients' notes, so a change in their number
 * shifts which client gets which.
 */
const remarks: Html[] = [
  'Rang back. Any weekday suits, but not before 9.',
  'The key is under the blue pot by the side door.',
  'Would like a price for the hedge as well.',
  '<b>Park on the street</b>: the driveway is new.',
  'Met at the property. Very happy with the last job.',
  'Asked for the same crew as last year.',
  'Wants the wood cut to 40 cm for the stove.',
  'A cat lives under the porch, so no blower there.',
];

// made once: tests go back to the seed all the time
let contents: Record<'plan' | 'call', Buffer> | undefined;

/**
 * Needs the estimate and the invoice of Colin's project in the store already, as both are looked
 * up and used without a check. It also reads "contents", which seedClientNotes fills before
 * calling it.
 */
function seedColinsNotes(store: Store): void {
  const estimate = store.find(estimates, { lead: colinsLead })!;
  const invoice = store.find(invoices, { estimate: estimate.id })!;
  // Shared by the note and the e-mail about the invoice, so that both point to the same lead and
  // subject. The number built from it is 20017-I-1, which a test looks for in the feed.
  const about = { lead: colinsLead, subject: { type: 'Invoice', id: invoice.id } } as const;
  const no = invoiceNo(colinsLead, invoice.part);
  // Covers the kinds "info", "email" and "system"; the attachments follow below. A test asks for
  // each kind and fails when it finds none. Exactly one entry is pinned here, and the same test
  // counts on finding a pinned note among the first two after it pins another.
  const written: Written[] = [
    { days: 40, text: longNote, lead: colinsLead, by: marcus },
    { days: 31, text: 'Call Fiona first, Colin works nights.', pinned: true },
    {
      days: 12,
      text: `Colin has a question about the tax on ${no}. Told him how it adds up.`,
      ...about,
    },
    {
      days: 11,
      text: `To colin.macrae@example.com: Invoice ${no}<br /><br />Dear Colin, here is your invoice. Thank you!`,
      kind: 'email',
      ...about,
    },
    {
      days: 8,
      text: 'Species and ages: <a href="https://example.com/trees/maple">our page on maples</a>',
    },
    {
      days: 2,
      text: 'New task: look at the spruce again in May',
      kind: 'system',
      lead: colinsLead,
      subject: { type: 'Lead', id: colinsLead },
    },
  ];
  for (const note of written) addWritten(store, note);

  const actor = acting(store, marcus);
  // The note has to be stored before its photo, because the photo names the note's id as its
  // owner.
  const photo = addWritten(store, {
    days: 5,
    text: 'The crack, seen from the road.',
    kind: 'attachment',
    by: marcus,
  });
  addPhoto(actor, { kind: 'note', id: photo.id }, colin, 'Silver maple');
  // A note can be nothing but its file, so this one has no text. Its length of 0 then goes into
  // the time.
  const plan = addWritten(store, { days: 7, text: '', kind: 'attachment', by: sana });
  const owner = { kind: 'note', id: plan.id } as const;
  addFile(store, {
    name: 'Septic tank.pdf',
    bytes: contents!.plan,
    uploader: sana,
    client: colin,
    owner,
  });
}

function seedPhone(store: Store): void {
  // One path serves twice: the sound is stored under it here, and the call of 13 days ago names it
  // as its recording. The two have to stay equal for the call to be playable.
  const path = storedPath('calls', colin, 1, 'Call.wav');
  store.setContents(path, contents!.call);
  // Common fields of the calls, spread first in each entry so that the entry can override them:
  // the last call turns "in" into "out", and another one goes to "Front desk". Fiona's calls are
  // filed under Colin too, as he is the client.
  const incoming = { client: colin, type: 'in', to: companyPhone, recording: '' } as const;
  for (const [days, call] of [
    [
      33,
      {
        ...incoming,
        user: ines,
        from: fionasPhone,
        text: 'First call, about the maple',
        duration: 312,
      },
    ],
    [
      13,
      {
        ...incoming,
        user: olivia,
        from: colinsPhone,
        text: 'The tax on the invoice',
        duration: 95,
        recording: path,
      },
    ],
    [10, { ...incoming, user: olivia, from: colinsPhone, to: 'Front desk', text: '', duration: 0 }],
    [
      4,
      {
        ...incoming,
        user: marcus,
        type: 'out',
        from: companyPhone,
        to: fionasPhone,
        text: '',
        duration: 41,
      },
    ],
  ] as const) {
    // The duration also goes into the time of the call, so a seeding repeats the same offsets.
    store.add(calls, { ...call, created: daysAgo(days, call.duration) });
  }
  // Two messages to Colin's number and four to Fiona's. A test expects all six in the client's
  // feed, so the messages to the second contact count as well.
  for (const [days, number, user, message] of [
    [
      32,
      fionasPhone,
      olivia,
      'Hello Fiona, Marcus comes by on Thursday at 10 to look at the maple.',
    ],
    [20, fionasPhone, marcus, 'Your estimate is ready. You find it in your e-mail.'],
    [15, colinsPhone, olivia, 'The crew is on its way to you.'],
    [15, fionasPhone, olivia, 'The crew is on its way to you.'],
    [12, colinsPhone, olivia, 'Thank you for your call. The invoice is in your e-mail again.'],
    [4, fionasPhone, marcus, 'The swing is on the porch. All the best, Marcus'],
  ] as const) {
    store.add(textMessages, { number, message, user, created: daysAgo(days, message.length) });
  }
}

/**
 * Leads, estimates and invoices must be seeded first. The file contents are made at the top
 * because the two functions called further down read them without checking.
 */
export function seedClientNotes(store: Store): void {
  contents ??= {
    plan: pdf('Fernhollow Tree Care', [
      { title: 'Septic tank', blocks: ['It lies under the flower bed, 4 m from the porch.'] },
    ]),
    call: recording(3, [0, 0.4, 1.5, 1.9]),
  };
  for (const [lead, days, by, text] of said) {
    // Taking the client from the lead keeps the two consistent in the note.
    const { client } = store.need(leads, lead);
    addWritten(store, { client, lead, kind: 'client_info', days, by, text });
  }
  seedColinsNotes(store);
  seedPhone(store);
  // Colin is left out so that his feed holds just the entries written for him above.
  const others = store.list(leads).filter(({ client }) => client !== colin);
  // Up to 48 notes, varied by cycles of different length: every third is by Marcus, every second
  // belongs to a lead, and the ages run from 1 to 25 days before they repeat. Index 9, for
  // example, takes the second remark, by Marcus, on the lead, 10 days old.
  others.slice(0, 48).forEach(({ id, client }, index) => {
    const text = remarks[index % remarks.length]!;
    const by = index % 3 ? olivia : marcus;
    addWritten(store, { client, lead: index % 2 ? id : null, days: 1 + (index % 25), by, text });
  });
}
