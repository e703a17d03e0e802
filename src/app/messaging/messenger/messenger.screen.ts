/*
 * Lists colleagues with the latest message of each chat. A copy kept on the device fills the list
 * until the server's answer replaces it, and that answer is kept in turn. The rows are derived
 * from this list, the unread counts, the search and the filter. A message that comes in by socket
 * changes its sender's row in place, or makes the whole list load again. Marking all as read goes
 * chat by chat, between two counts from the server.
 */
import {
  Component,
  computed,
  effect,
  inject,
  linkedSignal,
  signal,
  untracked,
  ViewEncapsulation,
  type WritableSignal,
} from '@angular/core';
import { takeUntilDestroyed, toSignal } from '@angular/core/rxjs-interop';
import { RouterLink } from '@angular/router';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import type { ChatUserRow } from '../../../../server/messaging/records';
import { DataStoreService } from '../../core/data-store.service';
import { DateTz } from '../../core/dates';
import { overRestart } from '../../core/over-restart';
import { AvatarComponent } from '../../core/ui/avatar.component';
import { IconComponent } from '../../core/ui/icon.component';
import { FrameService } from '../../core/frame.service';
import { ItemDirective } from '../../formengine/controls/list/item.directive';
import { listPlace } from '../../formengine/controls/list/list-place';
import { ListComponent } from '../../formengine/controls/list/list.component';
import { fileIcon } from '../../media/file-icon';
import { type Answer, AskService } from '../../offline/ask.service';
import { ConfigService } from '../../company/config.service';
import { DateFormatPipe } from '../../company/format/date-format.pipe';
import { UserService } from '../../signin/user.service';
import { CacheUrlPipe } from '../cache-url.pipe';
import { ChatCacheService } from '../chat-cache.service';
import { ChatSocketService } from '../chat-socket.service';
import type { ChatMessage, NewIncomeMessage } from '../chat.model';
import { MessagePipe } from '../message.pipe';
import { MessengerRow, messengerRows, timeMode, withMessage } from './messenger-rows';

/** HTML that is kept in a message's preview. The whole row is a link, so the preview can't contain any. */
const previewHtml = { elements: ['strong', 'em', 's', 'u'], attributes: [] };

/** The colleagues that the user can write to, with the latest message of each chat. */
@Component({
  selector: 'app-messenger',
  imports: [
    AvatarComponent,
    CacheUrlPipe,
    DateFormatPipe,
    IconComponent,
    ItemDirective,
    ListComponent,
    MessagePipe,
    RouterLink,
    TranslatePipe,
  ],
  templateUrl: './messenger.screen.html',
  styleUrl: './messenger.screen.css',
  encapsulation: ViewEncapsulation.None,
})
export class MessengerComponent {
  private readonly server = inject(AskService);
  private readonly store = inject(DataStoreService);
  private readonly cache = inject(ChatCacheService);
  private readonly users = inject(UserService);
  protected readonly config = inject(ConfigService);
  protected readonly chat = inject(ChatSocketService);

  /** The colleagues; null until the device or the server has sent them. */
  protected readonly list = signal<ChatUserRow[] | null>(null);
  protected readonly isLoading = signal(true);
  protected readonly failed = signal(false);
  /**
   * The type is written out because the initial value refers to `search` itself, which TypeScript
   * can't infer. For the same reason the callback may run only after the field has been set.
   */
  protected readonly search: WritableSignal<string> = signal(
    overRestart('messengerSearch', () => this.search()) ?? '',
  );
  private readonly hasUnread = computed(() => this.chat.unreadTotalCount() > 0);
  /** Whether only unread chats are shown. It turns off when everything has been read. */
  protected readonly isUnreadOnly = linkedSignal({
    source: this.hasUnread,
    // Runs when `hasUnread` changes, in either direction, and discards the user's choice. A total
    // that falls from 5 to 3 leaves the filter on, as the source stays true.
    computation: () => false,
  });
  protected readonly isMarking = signal(false);

  protected readonly rows = computed(() =>
    messengerRows(this.list() ?? [], this.chat.unreadCounts(), {
      search: this.search(),
      isUnreadOnly: this.isUnreadOnly(),
    }),
  );
  protected readonly place = computed(() =>
    listPlace('messenger', this.search(), this.isUnreadOnly()),
  );
  private readonly onlineIds = toSignal(this.chat.responseChatOnline, { initialValue: [] });
  protected readonly online = computed(() => new Set(this.onlineIds()));

  protected readonly idOf = ({ id }: MessengerRow) => id;
  /**
   * Templates reach only members of the class, so the imported function, the constant and the
   * global `Infinity` are repeated as fields.
   */
  protected readonly fileIcon = fileIcon;
  protected readonly previewHtml = previewHtml;
  protected readonly Infinity = Infinity;
  /**
   * Number of the latest request, by which `load` recognises an answer that a newer request has
   * overtaken.
   */
  private lastLoad = 0;

  constructor() {
    const { pageTitle } = inject(FrameService);
    inject(TranslateService)
      .stream('m.messengerTitle')
      .pipe(takeUntilDestroyed())
      .subscribe((title) => pageTitle.set(title));
    void this.restore();
    void this.chat.getUnreadMessagesCount(); // no event tells what has been read on another device
    // again after a break, in which messages may have been missed
    effect(() => {
      // Read only for the dependency: a change of its value runs the effect again, as does a
      // change of `online`.
      this.chat.connections();
      // Without `untracked`, signals that `load` reads before its first `await` would become
      // dependencies too and could start further loads.
      if (this.config.online()) untracked(() => void this.load());
    });
    this.chat.newIncomeMessageEvent
      .pipe(takeUntilDestroyed())
      .subscribe((message) => this.receive(message));
  }

  protected timeMode(sent: string) {
    return timeMode(sent, DateTz.getDateInTz(this.config.timezone()));
  }

  /**
   * The user's id is part of the key, so that several users of one device don't get each other's
   * lists.
   */
  private get key(): string {
    return `messenger_user${this.users.UserId()}`;
  }

  private async restore(): Promise<void> {
    const kept = await this.store.getJsonAsync<ChatUserRow[]>(this.key);
    // The server may have answered while the device was still reading. Its list is the newer one,
    // so the kept copy fills in only for null, and only if it is an array.
    if (!this.list() && Array.isArray(kept)) this.list.set(kept);
    // Offline the effect starts no `load`, which would otherwise end the loading state.
    if (!this.config.online()) this.isLoading.set(false);
  }

  protected async load(): Promise<void> {
    const load = ++this.lastLoad;
    this.isLoading.set(true);
    const { data, failure } = await this.server.get<ChatUserRow[]>('/users/chat');
    // If request 2 starts before the answer to 1 arrives, that answer is dropped here, and
    // `isLoading` stays on for request 2.
    if (load !== this.lastLoad || failure === 'left') return;
    this.isLoading.set(false);
    this.failed.set(!data);
    // After a failure the list on screen and the copy on the device both stay as they were.
    if (!data) return;
    this.list.set(data);
    void this.store.setJson(this.key, data);
  }

  private receive({ socketData, apiData }: NewIncomeMessage): void {
    const from = Number(socketData.from);
    const latest = apiData.unreadMessages.find((entry) => Number(entry.from) === from);
    // one that the user has sent, or read, on another device; or the list on its way may be older than the message
    if (!latest || this.isLoading()) return void this.load();
    // The row gets the time of receipt in the company's time zone, not a time taken from the
    // message.
    const sent = DateTz.getDateTimeInTz(this.config.timezone());
    const companyUrl = this.config.url();
    // The list can still be null here, after a first load that failed, and then it stays null.
    this.list.update((users) => users && withMessage(users, latest, { sent, companyUrl }));
  }

  protected async markAllAsReadHandler(): Promise<void> {
    this.isMarking.set(true);
    // Counts first, so that the senders below come from the server's present state.
    await this.chat.getUnreadMessagesCount();
    const colleagues = this.users._susers();
    // Chats whose sender isn't among the known colleagues are left out and keep their count.
    const senders = [...this.chat.unreadCounts().keys()].filter((id) => colleagues.has(id));
    const answers = await Promise.all(senders.map((id) => this.markAsRead(id)));
    // The chats are handled at the same time, and one refusal doesn't hold up the others. Only the
    // first is told to the user; `left` isn't reported.
    const refusal = answers.find(({ failure }) => failure && failure !== 'left');
    if (refusal) this.server.tell(refusal);
    await this.chat.getUnreadMessagesCount();
    // other tabs hear of it, and count anew
    if (this.list()) void this.store.setJson(this.key, this.list());
    this.isMarking.set(false);
  }

  /** Marks a chat as read by loading its messages, which is what the server counts. */
  private async markAsRead(to: number): Promise<Answer<unknown>> {
    // The last message in the cache gives the id to send; with an empty cache it is undefined.
    const message_id = (await this.cache.read(to)).at(-1)?.id;
    const answer = await this.server.post('/chat/getHistoryRoom', { to, message_id });
    // An answer without `reply` gives no history, so the cache stays as it is and the caller
    // learns of the failure from the returned answer.
    const { history } = (answer.reply ?? {}) as { history?: ChatMessage[] };
    if (history?.length) void this.cache.add(to, history);
    return answer;
  }
}
