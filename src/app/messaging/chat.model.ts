import type { ChatMessage } from '../../../server/messaging/records';

export type { ChatMessage };

/** The reply of `/chat/getListUnreadMessages`. */
export interface UnreadMessages {
  totalCount: number;
  /** One entry for each sender; `message` is the latest. */
  unreadMessages: { from: number | string; count: number; message: string }[];
}

/** Event of a new message. `chat_id` is the partner in whose chat it stands, `from` is its writer. */
export interface IncomeMessageEvent {
  chat_id: number | string;
  from: number | string;
}

export interface NewIncomeMessage {
  socketData: IncomeMessageEvent;
  /** The unread messages, which were loaded because of the event. */
  apiData: UnreadMessages;
}

/** Event of a colleague who came online or went offline. */
export interface OnlineChange {
  user_id: number | string;
  status: boolean;
}

/** A file that is attached to an unsent message. `serverUrl` and `url` are set when it is uploaded. */
export interface DraftFile {
  uuid: string;
  ext: string;
  serverType?: string;
  serverUrl?: string;
  url?: string;
  /** See `SendAttempt.after`. A file may be sent more than once, always under the same address. */
  after?: number;
}

/** Text and files that the user has entered in a chat, and not sent yet. */
export interface ChatDraft {
  /** The text as the editor's HTML. */
  message: string;
  files: DraftFile[];
  /** The last try to send the text. The answer may have been lost, and the server may have the message. */
  attempt?: SendAttempt;
}

export interface SendAttempt {
  text: string;
  /** The editor's HTML when the text was sent. */
  html: string;
  /** Idempotency key of the request: the server accepts only one message with the same key. */
  mark: string;
  /**
   * Id of the latest message that was known when the text was sent: only a later one can be it. Undefined if the chat
   * may not have been up to date, as an older message with the same words would then be mistaken for it.
   */
  after?: number;
}
