/** The chat between colleagues. */
import { forEverybody } from '../core/access.ts';
import { now } from '../core/clock.ts';
import {
  type Actor,
  type CallRequest,
  type Domain,
  existing,
  Refusal,
  Reply,
  text,
} from '../core/domain.ts';
import { idOf } from '../core/fields.ts';
import type { DateTime } from '../core/records.ts';
import { type Row, table } from '../core/store.ts';
import { fileAt, type StoredFile } from '../media/files.ts';
import { takeFiles } from '../media/sent-files.ts';
import { type User, userRow, users } from '../signin/users.ts';
import { sendPush } from './push.ts';
import type { ChatMessage, ChatUserRow, UnreadMessages } from './records.ts';

interface StoredMessage extends Row {
  /** Key of the chat, made from the ids of both users: see `talkOf`. */
  talk: string;
  from: number;
  to: number;
  /** Text of the message, or the path of its file. */
  message: string;
  /**
   * Either "text" or one of the kinds from kindOfFile. It also tells how to read the message
   * field, as a text or as a path.
   */
  type: string;
  sent: DateTime;
  /**
   * Seen from the recipient's side; it is cleared when that user opens the talk.
   */
  unread: boolean;
}

/**
 * The two indexed fields are the ones by which messages are looked up: a talk for its history, and
 * the recipient for the unread ones.
 */
const messages = table<StoredMessage>('chat_messages', { indexes: ['talk', 'to'] });

const PAGE = 30;
const LONGEST = 20_000;

/**
 * Gives both users the same key, whoever asks: 10 and 2 make "2-10" either way. The sort has to be
 * numeric and the same everywhere, since stored rows are found by this text.
 */
const talkOf = (one: number, other: number) => [one, other].sort((a, b) => a - b).join('-');

export const chatDomain: Domain = {
  calls: {
    'POST /chat/getListUnreadMessages': forEverybody(
      (request) => new Reply({ status: true, ...unreadMessages(request) }),
    ),
    'GET /users/chat': forEverybody(chatUsers),
    'POST /chat/getHistoryRoom': forEverybody((request) => {
      return new Reply({ status: true, history: history(request) });
    }),
    'POST /chat/sendMessage': forEverybody(sendMessage),
    'POST /chat/attachment': forEverybody((request) => {
      // Checking the partner first means that a refused one stops the request before any file is
      // taken. The files then belong to the partner, which contentOf checks when the message is
      // sent.
      const partner = partnerOf(request);
      const rows = takeFiles(request, 0, { kind: 'chat', id: partner.id });
      // Rows without a type are passed on as they are; the others get the chat's kind in place of
      // their own type.
      return rows.map((row) => ('type' in row ? { ...row, type: kindOfFile(row) } : row));
    }),
  },
};

/**
 * A file's path is stored without the server's address, which is put in front here; a typed text
 * goes out untouched. The talk key and the unread flag stay on the server.
 */
function messageRow(
  { id, from, to, message, type, sent }: StoredMessage,
  web: string,
): ChatMessage {
  return { id, from, to, message: type === 'text' ? message : web + message, type, sent };
}

/** Adds a message with a text or a file. */
export function addMessage(
  { store, user }: Actor,
  to: number,
  content: string | StoredFile,
  unread = true,
): StoredMessage {
  // Nothing is checked here. sendMessage has the partner and the content checked beforehand, while
  // the seed calls this directly.
  const isText = typeof content === 'string';
  return store.add(messages, {
    talk: talkOf(user.id, to),
    from: user.id,
    to,
    message: isText ? content : content.path,
    type: isText ? 'text' : kindOfFile({ mime_type: content.type }),
    sent: now(),
    unread,
  });
}

/** Kind of a message's file. A recorder's WebM is audio. A text file is a document, as "text" means a typed message. */
function kindOfFile({ mime_type }: { mime_type: string }): string {
  // Has to come before the split, which would make "video" of it. Further on, "video/quicktime"
  // gives "video" and "text/plain" ends as "document".
  if (mime_type === 'video/webm') return 'audio';
  const [kind = ''] = mime_type.split('/');
  if (['image', 'video', 'audio'].includes(kind)) return kind;
  return mime_type === 'application/pdf' ? 'pdf' : 'document';
}

function partnerOf({ store, user, body }: CallRequest): User {
  const partner = store.get(users, idOf(body.to));
  // An unknown id passes this test as undefined and is refused by the last line instead, also with
  // status 400.
  if (partner?.inactive || partner?.id === user.id)
    throw new Refusal(400, 'You cannot write to this user');
  return existing(partner, 'user', 400);
}

/**
 * Groups the user's unread messages by sender. A sender appears here through at least one message,
 * so the last one of a group exists.
 */
function unreadMessages({ store, user, web }: CallRequest): UnreadMessages {
  const unread = store.list(messages, { to: user.id, unread: true });
  const senders = Map.groupBy(unread, ({ from }) => from);
  return {
    totalCount: unread.length,
    unreadMessages: [...senders].map(([from, own]) => ({
      from,
      count: own.length,
      message: messageRow(own.at(-1)!, web).message,
    })),
  };
}

/**
 * Ids stand in for time: the colleague with the highest latest id comes first. Those without any
 * message count as 0, land at the end and are sorted by name.
 */
function chatUsers({ store, user, web }: CallRequest): ChatUserRow[] {
  return store
    .list(users, { inactive: false })
    .filter(({ id }) => id !== user.id)
    .map((colleague) => ({
      row: userRow(colleague, web),
      latest: store.list(messages, { talk: talkOf(user.id, colleague.id) }).at(-1),
    }))
    .sort(
      (a, b) =>
        (b.latest?.id ?? 0) - (a.latest?.id ?? 0) || a.row.full_name.localeCompare(b.row.full_name),
    )
    .map(({ row, latest }) => {
      if (!latest) return row;
      const { message, type, sent } = messageRow(latest, web);
      return { ...row, message, type, sent };
    });
}

function history({ store, user, web, body }: CallRequest): ChatMessage[] {
  const partner = idOf(body.to);
  const talk = store.list(messages, { talk: talkOf(user.id, partner) });
  // Marks the whole talk as read, also messages that are not on the page asked for. What the user
  // wrote stays unread until the partner opens the talk.
  for (const { id, to, unread } of talk) {
    if (unread && to === user.id) store.change(messages, id, { unread: false });
  }
  // With "message_id" all later messages are returned, without a limit, and "to_id" is ignored.
  // Otherwise the answer is the newest 30, or the 30 just before "to_id": before the 41st message
  // of a talk these are the 11th to the 40th.
  const [before, after] = [idOf(body.to_id), idOf(body.message_id)];
  const asked = after
    ? talk.filter(({ id }) => id > after)
    : talk.filter(({ id }) => !before || id < before).slice(-PAGE);
  return asked.map((message) => messageRow(message, web));
}

function sendMessage(request: CallRequest): ChatMessage {
  const { store, sockets, user, web } = request;
  const to = partnerOf(request).id;
  // contentOf runs before addMessage and throws on bad content, so a refused message leaves no row
  // and tells nobody.
  const message = addMessage(request, to, contentOf(request, to));
  sockets.tellOfMessage(user.id, to);
  if (!sockets.isOnline(to)) {
    // For a file the message is a path, which would mean nothing in a notification. A long text is
    // cut to 200 characters there; the stored one stays whole.
    const words = message.type === 'text' ? message.message : 'New file';
    sendPush(store, to, {
      action: 'Chat/message',
      message: { body: `${user.firstname} ${user.lastname}: ${words.slice(0, 200)}` },
      params: { from: user.id },
    });
  }
  return messageRow(message, web);
}

function contentOf(request: CallRequest, to: number): string | StoredFile {
  const { user, body } = request;
  if (body.path) {
    const file = fileAt(request, body.path);
    // All three must hold: a chat file, meant for this recipient, uploaded by this sender.
    // Otherwise the file is treated as if it did not exist. A path takes precedence over any text
    // in the request.
    const isOwn = file?.ownerKind === 'chat' && file.ownerId === to && file.uploader === user.id;
    return existing(isOwn ? file : undefined, 'file', 400);
  }
  const message = text(body.message);
  // Trimming serves the test for emptiness alone; the message keeps its outer spaces and line
  // breaks.
  if (!message.trim()) throw new Refusal(400, 'This message is empty');
  if (message.length > LONGEST) throw new Refusal(400, 'This message is too long');
  return message;
}
