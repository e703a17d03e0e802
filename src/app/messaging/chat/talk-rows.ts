import { extensionOfName, fileNameOf, fileType } from '../../core/files';
import type { GalleryItem } from '../../media/gallery/gallery-item';
import type { ChatMessage } from '../chat.model';

/** Messages that are drawn together. A page stays the same object while others are added before and after it. */
export interface TalkPage {
  /** Key of the page: 0 for the one with which the chat was opened, less for older ones. */
  key: number;
  messages: ChatMessage[];
}

const PAGE_SIZE = 30;

export function pagesOf(messages: ChatMessage[], known: TalkPage[] = []): TalkPage[] {
  const opening = known.find(({ key }) => key === 0)?.messages[0];
  const start = opening ? Math.max(0, messages.indexOf(opening)) : 0;
  const pages: TalkPage[] = [];
  messages.forEach((message, index) => {
    const key = Math.floor((index - start) / PAGE_SIZE);
    if (pages.at(-1)?.key !== key) pages.push({ key, messages: [] });
    pages.at(-1)!.messages.push(message);
  });
  return pages.map((page) => {
    const same = known.find(({ key }) => key === page.key);
    const isSame =
      same?.messages.length === page.messages.length &&
      same.messages.every((message, index) => message === page.messages[index]);
    return isSame ? same : page;
  });
}

export interface TalkRow {
  message: ChatMessage;
  isOwn: boolean;
  /** Whether this is the last of several messages that one person wrote in a row. */
  isLast: boolean;
  /** The date, such as "2026-03-18", on the first message of that day. */
  newDay: string;
}

const dayOf = (message?: ChatMessage) => message?.sent.slice(0, 10) ?? '';

/** Makes the rows of a page. `before` and `after` are the neighbouring messages in the chat. */
export function rowsOf(
  messages: ChatMessage[],
  me?: number,
  before?: ChatMessage,
  after?: ChatMessage,
): TalkRow[] {
  return messages.map((message, index) => {
    const next = messages[index + 1] ?? after;
    const day = dayOf(message);
    return {
      message,
      isOwn: Number(message.from) === me,
      isLast: Number(next?.from) !== Number(message.from) || dayOf(next) !== day,
      newDay: day === dayOf(messages[index - 1] ?? before) ? '' : day,
    };
  });
}

/** The files of a chat for the viewer, in the order of the messages. */
export function galleryOf(messages: ChatMessage[]): GalleryItem[] {
  const kinds = ['audio', 'video', 'image', 'pdf', 'text', 'document'];
  return messages
    .filter(({ type, message }) => type !== 'text' && kinds.includes(fileType(message)))
    .map(({ message: url }) => {
      const name = fileNameOf(url);
      return { url, name, type: fileType(name), ext: extensionOfName(name) };
    });
}
