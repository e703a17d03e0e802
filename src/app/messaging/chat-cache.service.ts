import { inject, Service } from '@angular/core';
import { CoreService } from '../core/core.service';
import { DataStoreService } from '../core/data-store.service';
import type { ChatMessage } from './chat.model';
import { joinMessages } from './talk';

const IDS = 'cached_chats';
const keyOf = (chatId: number) => `chat_${chatId}_messages`;

const MOST_CHATS = 50;
/** Number of messages that the device stores for each chat. */
const MOST_MESSAGES = 200;

/** The latest messages of a chat, which the device stores. */
export const latestOf = (messages: ChatMessage[]) => messages.slice(-MOST_MESSAGES);

/** Cache of the chats by the partner's id, to be read without network. Sign-out removes them. */
@Service()
export class ChatCacheService {
  private readonly store = inject(DataStoreService);
  /** The last write. Writes run one after the other, because each changes the list of the cached chats. */
  private writes: Promise<unknown> = Promise.resolve();
  private session = {};

  constructor() {
    inject(CoreService)
      .on('logout')
      .subscribe(() => (this.session = {}));
  }

  /** Reads a cached chat; empty when there is none. */
  async read(chatId: number): Promise<ChatMessage[]> {
    return joinMessages([], await this.readList<ChatMessage>(keyOf(chatId)));
  }

  keep(chatId: number, messages: ChatMessage[]): Promise<void> {
    return this.write(chatId, async () => messages);
  }

  /** Adds new messages to a cached chat. If the chat isn't cached, nothing is stored: it would have gaps. */
  add(chatId: number, messages: ChatMessage[]): Promise<void> {
    return this.write(chatId, async () => {
      const known = await this.read(chatId);
      return known.length ? joinMessages(known, messages) : [];
    });
  }

  private write(chatId: number, read: () => Promise<ChatMessage[]>): Promise<void> {
    const { session } = this;
    const written = this.writes.then(async () => {
      const [messages, ids] = await Promise.all([read(), this.readList<number>(IDS)]);
      if (!messages.length || session !== this.session) return;
      const kept = [...ids.filter((id) => id !== chatId), chatId];
      const dropped = kept.splice(0, kept.length - MOST_CHATS);
      await Promise.all([
        this.store.setJson(IDS, kept),
        this.store.setJson(keyOf(chatId), latestOf(messages)),
        dropped.length && this.store.removeMany(dropped.map(keyOf)),
      ]);
    });
    return (this.writes = written.catch(console.error)) as Promise<void>;
  }

  private async readList<T>(key: string): Promise<T[]> {
    const list = await this.store.getJsonAsync<unknown>(key);
    return Array.isArray(list) ? (list as T[]) : [];
  }
}
