/*
 * Checks the notes, the attachments and the text messages of clients through the HTTP calls,
 * signed in as Olivia and on top of the seeded entries. Most tests read a feed, change something
 * and compare with the first reading, so they depend little on exact seed texts. What they do
 * assume is the spread of entries: several notes on one project, and for one client each kind of
 * note, a pinned one and six text messages.
 */
import assert from 'node:assert/strict';
import test from 'node:test';
import { start } from '../testing.ts';
import { png } from '../seeding.ts';
import type { Note } from './records.ts';

test("a project's communication notes come newest first, and without script", async () => {
  const olivia = await (await start()).as('olivia.hart');
  const project = { client_id: 10003, lead_id: 20003, log_name: 'client_info' };
  const read = async (): Promise<Note[]> =>
    (await olivia.post('/clientsNotes/getNotes', project)).body.notes.data;
  const before = await read();
  // With fewer than two notes the order could not be told from the comparison below.
  assert.ok(before.length > 1);

  // A stray "<" is escaped, the handler on the bold text is dropped, and the tag split by another
  // tag must not join up into a script: its remainder stays as harmless text.
  const description =
    '<b onclick="x()">Call</b> 5 < 6 <scr<b>ipt>alert(1)</script><img src=x onerror=x()>';
  const added: Note = await olivia.data('/clientsNotes/addNote', { ...project, description });
  assert.equal(added.description, '<b>Call</b> 5 &lt; 6 ipt>alert(1)');
  assert.deepEqual([added.user?.firstname, added.lead_id], ['Olivia', 20003]);
  assert.deepEqual(await read(), [added, ...before]);

  // These fields come after the valid ones and override them: first a blank text, then a lead that
  // does not go with the client.
  for (const wrong of [{ description: ' ' }, { description: 'x', lead_id: 20004 }]) {
    const reply = await olivia.post('/clientsNotes/addNote', { ...project, ...wrong });
    assert.equal(reply.status, 400);
  }
});

const colin = { client_id: 10017, page: 1 };

test("a client's feed has each kind of note, the pinned ones first", async () => {
  const olivia = await (await start()).as('olivia.hart');
  // The type "0" asks for all kinds; a test overrides it through the argument.
  const read = async (more: object): Promise<Note[]> =>
    (await olivia.post('/clientsNotes/getNotes', { ...colin, client_note_type: '0', ...more })).body
      .notes.data;
  const all = await read({ client_only: true });
  const pinned = all.filter(({ is_top }) => is_top);
  assert.deepEqual(all.slice(0, pinned.length), pinned);
  for (const kind of ['info', 'attachment', 'system', 'email']) {
    const found = await read({ client_only: true, client_note_type: kind });
    // The log name "client_info" counts as "info", so both come back under that filter.
    const isOfKind = ({ log_name }: Note) => log_name.replace('client_info', 'info') === kind;
    assert.ok(found.length, kind);
    assert.deepEqual(found, all.filter(isOfKind));
  }
  const invoice = all.find(({ subject_type }) => subject_type === 'Invoice');
  assert.equal(invoice?.subject?.invoice_no, '20017-I-1');

  const ofOther = await read({ client_only: false, lead_id: 20064 });
  assert.ok(ofOther.length < all.length);
  // Notes without a lead concern the client as a whole and stay in view for any project, while
  // those of another project drop out.
  assert.ok(ofOther.every(({ lead_id }) => !lead_id || lead_id === 20064));

  const { id } = all.at(-1)!;
  await olivia.data('/clientsNotes/setTopNote', { id, client_id: '10017', is_top: '1' });
  // The seed has one pinned note already, so the newly pinned one may stand first or second.
  assert.ok((await read({ client_only: true })).slice(0, 2).some((note) => note.id === id));
});

test('a note with a photo is kept once, however often it is sent; only safe links stay', async () => {
  const olivia = await (await start()).as('olivia.hart');
  const written = new Date(Date.now() - 2 * 24 * 3600_000);
  const links =
    '<a href="https://a.b/c" onclick="x()">a</a><a href="javascript:x()">b</a>' +
    '<a href="https://a.b&quot; onclick=x()">c</a>';
  // The request mark identifies the sending. Posting the same fields twice must give back the
  // first note, not a second one.
  const fields = {
    ...{ client_id: 10017, robot: 'no', description: links, request_mark: 'once' },
    client_note_date: `${written}`,
  };
  const photo = Uint8Array.from(png(1, 1, () => [0, 0, 0]));
  const send = () => olivia.upload('/clientsNotes/addNote', fields, [['Oak.png', photo]]);
  const first: Note = (await send()).body.data;
  const again: Note = (await send()).body.data;
  assert.equal(again.id, first.id);
  assert.equal(first.log_name, 'attachment');
  assert.equal(first.files[0]?.original_filename, 'Oak.png');
  // The date is sent as text, which has no milliseconds, so the expected time is rounded down to
  // the second.
  assert.equal(
    Math.round(Date.parse(first.created_at_timestamp) / 1000),
    Math.floor(+written / 1000),
  );
  // An address with a script, or with an encoded quote in it, loses its href; the link's text
  // remains.
  assert.equal(first.description, '<a href="https://a.b/c">a</a><a>b</a><a>c</a>');
});

test("a text message stands among the client's, wherever it was sent from", async () => {
  const olivia = await (await start()).as('olivia.hart');
  // The answer nests its messages under two levels of keys, which are flattened here to the bare
  // texts.
  const read = async () =>
    Object.values((await olivia.post('/clientsNotes/getSmsNotes', colin)).body.notes.notes)
      .flatMap((days) => Object.values(days as object).flat())
      .map(({ sms_body }) => sms_body);
  const before = await read();
  assert.equal(before.length, 6);
  // Written differently from the stored number but the same phone, so it has to be recognised as
  // Colin's. The next number is not his and must stay out.
  await olivia.data('/templates/sendSms', { number: ['(705) 555-0146'], message: 'See you at 8' });
  await olivia.data('/templates/sendSms', { number: ['(705) 555-0131'], message: 'Not for him' });
  assert.deepEqual((await read()).sort(), [...before, 'See you at 8'].sort());
});
