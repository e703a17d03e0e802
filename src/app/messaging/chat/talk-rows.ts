import { extensionOfName, fileNameOf, fileType } from '../../core/files';
import type { GalleryItem } from '../../media/gallery/gallery-item';
import type { ChatMessage } from '../chat.model';

export interface TalkRow {
  message: ChatMessage;
  isOwn: boolean;
  /** Of what its writer has said in one go. */
  isLast: boolean;
  /** "2026-03-18", on the first message of that day. */
  newDay: string;
}

const dayOf = (message?: ChatMessage) => message?.sent.slice(0, 10) ?? '';

export function rowsOf(messages: ChatMessage[], me?: number): TalkRow[] {
  return messages.map((message, index) => {
    const [before, next] = [messages[index - 1], messages[index + 1] as ChatMessage | undefined];
    const day = dayOf(message);
    return {
      message,
      isOwn: Number(message.from) === me,
      isLast: Number(next?.from) !== Number(message.from) || dayOf(next) !== day,
      newDay: day === dayOf(before) ? '' : day,
    };
  });
}

/** The files that the viewer is given, in the order of the talk. */
export function galleryOf(messages: ChatMessage[]): GalleryItem[] {
  const kinds = ['audio', 'video', 'image', 'pdf', 'text', 'document'];
  return messages
    .filter(({ type, message }) => type !== 'text' && kinds.includes(fileType(message)))
    .map(({ message: url }) => {
      const name = fileNameOf(url);
      return { url, name, type: fileType(name), ext: extensionOfName(name) };
    });
}
