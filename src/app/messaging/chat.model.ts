import type { ChatMessage } from '../../../server/messaging/records';

export type { ChatMessage };

/** The answer of `/chat/getListUnreadMessages`. */
export interface UnreadMessages {
  totalCount: number;
  /** One entry for each sender; `message` is the latest. */
  unreadMessages: { from: number | string; count: number; message: string }[];
}

/** What the socket tells of a new message. `chat_id` is the partner in whose chat it stands, `from` who wrote it. */
export interface IncomeMessageEvent {
  chat_id: number | string;
  from: number | string;
}

export interface NewIncomeMessage {
  socketData: IncomeMessageEvent;
  /** The unread messages that were fetched because of it. */
  apiData: UnreadMessages;
}

/** A colleague came online or went offline. */
export interface OnlineChange {
  user_id: number | string;
  status: boolean;
}

/** A file that is attached to an unsent message. `serverUrl` and `url` come with the end of its upload. */
export interface DraftFile {
  uuid: string;
  ext: string;
  serverType?: string;
  serverUrl?: string;
  url?: string;
}

/** What was typed and attached in a chat, and not sent yet. */
export interface ChatDraft {
  /** HTML of the editor. */
  message: string;
  files: DraftFile[];
  /** The last try to send its text. The answer may have been lost, and the server may have the message. */
  attempt?: SendAttempt;
}

export interface SendAttempt {
  text: string;
  /** What stood in the editor then. */
  html: string;
  /** The request's mark: under the same one the server takes the message only once. */
  mark: string;
  /**
   * The latest message that the server had told by then: only a later one can be this. Nothing while the talk was perhaps
   * not up to date: an older message with the same words would pass for it.
   */
  after?: number;
}
