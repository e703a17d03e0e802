/*
 * Exercises the chat through its HTTP calls as three signed-in users, against the talks that the
 * seed has written. The small helpers post a request and reduce the answer to what the assertions
 * compare. Fetching a history also marks that talk as read, so the order of calls within a test
 * matters: unread counts have to be taken before the history is opened.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { start } from '../testing.ts';
import type { ChatMessage, ChatUserRow } from './records.ts';

const [olivia, marcus, diego, hugo] = [1, 2, 4, 9];

async function company() {
  const server = await start();
  return {
    server,
    olivia: await server.as('olivia.hart'),
    diego: await server.as('diego.ramos'),
    hugo: await server.as('hugo.berg'),
  };
}
type User = Awaited<ReturnType<typeof company>>['olivia'];

const history = async (user: User, to: number, more = {}): Promise<ChatMessage[]> =>
  (await user.post('/chat/getHistoryRoom', { to, ...more })).body.history;
/**
 * Turns each sender's entry into a bare list of sender, count and latest text. This relies on the
 * order of the keys in the answer, so reordering them in unreadMessages breaks the comparisons.
 */
const unread = async (user: User) => {
  const { totalCount, unreadMessages } = (await user.post('/chat/getListUnreadMessages')).body;
  return [totalCount, ...unreadMessages.map(Object.values)];
};

test('a talk is read page by page, which leaves nothing of that partner unread', async () => {
  const users = await company();
  assert.deepEqual(await unread(users.olivia), [
    4,
    [diego, 3, 'The gate code is 4471.'],
    [marcus, 1, 'I have sent them the estimate. Fingers crossed!'],
  ]);

  let all = await history(users.olivia, diego);
  const newest = all.at(-1)!;
  // Each round asks for what lies before the oldest message so far and puts it in front. The pages
  // hold 30, 30 and 10 messages, and the empty fourth one ends the loop.
  for (let page = all; page.length; all = [...page, ...all]) {
    assert.ok(page.length <= 30);
    page = await history(users.olivia, diego, { to_id: all[0]!.id });
  }
  assert.equal(all.length, 70);
  // Asking for messages after a given one is not cut to a page, so Diego gets all 69 later ones at
  // once.
  assert.deepEqual(all.slice(1), await history(users.diego, olivia, { message_id: all[0]!.id }));
  assert.deepEqual(await history(users.olivia, diego, { message_id: newest.id }), []);
  // Three of the four unread messages were Diego's; the one from Marcus stays.
  assert.deepEqual((await unread(users.olivia))[0], 1);
});

test('a message is stored as it was sent, and brings its talk to the top', async () => {
  const { olivia: writer, hugo: reader } = await company();
  // Markup, a line break, an ampersand and a trailing space must all come back unchanged.
  const message = `<b onclick="x">It's</b>\n*5* & 6 ' `;
  const sent = await writer.data('/chat/sendMessage', { to: hugo, message, type: 'text' });
  assert.partialDeepStrictEqual(sent, { from: olivia, to: hugo, message, type: 'text' });
  assert.deepEqual(await unread(reader), [1, [olivia, 1, message]]);
  assert.deepEqual(await history(reader, olivia), [sent]);

  const colleagues: ChatUserRow[] = await writer.data('/users/chat');
  assert.partialDeepStrictEqual(colleagues[0], { id: hugo, message, type: 'text' });
  // Hugo has the newest message, then come Marcus and Diego from yesterday and Sana from six days
  // ago. The other four share no message with Olivia and follow by name.
  assert.deepEqual(
    colleagues.map(({ firstname }) => firstname),
    ['Hugo', 'Marcus', 'Diego', 'Sana', 'Amir', 'Lea', 'Nia', 'Tomasz'],
  );

  for (const refused of [
    { to: hugo, message: ' ' },
    { to: hugo, message: 'x'.repeat(20_001) },
    { to: olivia, message: 'To myself' },
    { to: 10, message: 'To somebody who has left' },
    { to: 77, message: 'To nobody' },
  ]) {
    assert.equal((await writer.post('/chat/sendMessage', refused)).status, 400);
  }
});

test('a file is sent to the partner for whom it was uploaded, by its uploader', async () => {
  const users = await company();
  // Latin-1 makes one byte of each character, so the escapes below reach the server as exactly
  // those bytes.
  const bytes = (content: string) => Buffer.from(content, 'latin1');
  const upload = async (name: string, content: string) =>
    (await users.hugo.upload('/chat/attachment', { to: olivia }, [[name, bytes(content)]])).body
      .data[0];
  const cases = [
    ['oak.png', '\xff\xd8\xff\xe0', 'image'],
    ['voice.webm', '\x1aE\xdf\xa3\x01', 'audio'],
    ['clip.mov', '\0\0\0\x14ftypqt  ', 'video'],
    ['plan.pdf', '%PDF-1.7\0', 'pdf'],
    ['notes.txt', 'Oak', 'document'],
    ['letter.doc', '\xd0\xcf\x11\xe0\xa1\xb1\x1a\xe1', 'document'],
  ] as const;
  for (const [name, content, kind] of cases) {
    const { type, filepath, url } = await upload(name, content);
    assert.equal(type, kind);
    const file = { to: olivia, path: url, type, message: '' };
    const { id } = await users.hugo.data('/chat/sendMessage', file);
    // Asks for what came after the preceding id, which leaves just the new message.
    const [received] = await history(users.olivia, hugo, { message_id: id - 1 });
    assert.partialDeepStrictEqual(received, { type, message: url });

    // Olivia did not upload the file, and Hugo uploaded it for Olivia, so neither may send it to
    // Diego.
    const forward = { to: diego, path: filepath, type, message: '' };
    assert.equal((await users.olivia.post('/chat/sendMessage', forward)).status, 400);
    assert.equal((await users.hugo.post('/chat/sendMessage', forward)).status, 400);
  }
});
