import { computed, inject, InjectionToken, Service, signal } from '@angular/core';
import { NavigationEnd, Router } from '@angular/router';
import { TranslateService } from '@ngx-translate/core';
import { filter, merge, ReplaySubject, skip, Subject } from 'rxjs';
import type { Socket } from 'socket.io-client';
import type { AlertOptions } from '../core/alert/alert.model';
import { AlertService } from '../core/alert/alert.service';
import { CoreService } from '../core/core.service';
import { DataStoreService } from '../core/data-store.service';
import { firstScreenShown } from '../core/first-screen';
import { HttpService } from '../core/http.service';
import { IS_ASKED } from '../core/leaving';
import { ModalService } from '../core/modal/modal.service';
import { PlatformService } from '../core/platform.service';
import { hasUnsavedWork } from '../core/unsaved';
import { AskService } from '../offline/ask.service';
import { ConfigService } from '../company/config.service';
import { UserService } from '../signin/user.service';
import type {
  IncomeMessageEvent,
  NewIncomeMessage,
  OnlineChange,
  UnreadMessages,
} from './chat.model';
import { companyLabel } from './company-label';

export const SocketEvents = {
  CONNECT: 'connect',
  TRACKER_STARTED: 'trackerStarted',
  TRACKER_STOPPED: 'trackerStopped',
  NEW_INCOME_MESSAGE: 'newIncomeMessage',
  CHANGE_ONLINE: 'changeOnline',
  RESPONSE_CHAT_ONLINE: 'responseChatOnline',
  NEW_TRACKING_DATA: 'newTrackingData',
} as const;

/** Loads the socket client, which isn't in the main bundle. */
export const SOCKET_CLIENT = new InjectionToken('socket client', {
  factory: () => async () => {
    await firstScreenShown();
    return (await import('socket.io-client')).io;
  },
});

/** Milliseconds before the next try when the server has refused the connection or ended it. */
const RETRY_DELAY = 5000;
const NOTHING_UNREAD: UnreadMessages = { totalCount: 0, unreadMessages: [] };

/**
 * The user's live connection to the company's server, from the company's configuration to sign-out. It reports chat
 * messages, colleagues who come and go, and the time tracker and positions. Events are lost while it is broken, and
 * while the app is in the background: the server sends a push only to a user who has no connection.
 */
@Service()
export class ChatSocketService {
  private readonly core = inject(CoreService);
  private readonly http = inject(HttpService);
  private readonly server = inject(AskService);
  private readonly alert = inject(AlertService);
  private readonly modal = inject(ModalService);
  private readonly translate = inject(TranslateService);
  private readonly router = inject(Router);
  private readonly config = inject(ConfigService);
  private readonly users = inject(UserService);
  private readonly loadClient = inject(SOCKET_CLIENT);
  private readonly isAppActive$ = inject(PlatformService).isAppActive$;

  readonly trackerStartedEvent = new Subject<unknown>();
  readonly trackerStoppedEvent = new Subject<unknown>();
  readonly newIncomeMessageEvent = new Subject<NewIncomeMessage>();
  readonly changeOnlineEvent = new Subject<OnlineChange>();
  /** Emits the ids of the users who are online, again after each change. */
  readonly responseChatOnline = new ReplaySubject<string[]>(1);
  readonly newTrackingData = new Subject<unknown>();

  /**
   * Number of connections so far. Events before the latest one may have been missed, so load again what must be up to
   * date when this grows.
   */
  readonly connections = signal(0);
  readonly isConnected = signal(false);

  private readonly unread = signal(NOTHING_UNREAD);
  /** Number of unread messages by their sender's id. */
  readonly unreadCounts = computed(
    () => new Map(this.unread().unreadMessages.map(({ from, count }) => [Number(from), count])),
  );
  /**
   * Number of unread messages, without those of senders who aren't among the company's active users: no list shows
   * these.
   */
  readonly unreadTotalCount = computed(() => {
    const known = this.users._susers();
    return [...this.unreadCounts()].reduce(
      (total, [id, count]) => (known.has(id) ? total : total - count),
      this.unread().totalCount,
    );
  });

  private socket?: Socket;
  /** Identifies the present connection; events of an earlier one are ignored. */
  private wanted?: object;
  private retry?: ReturnType<typeof setTimeout>;
  private online = new Set<string>();
  /** The questions whether to open a chat in which a message has come, by the chat's id. */
  private readonly asked = new Map<string, AlertOptions>();
  private lastRequest = 0;
  private lastAnswer = 0;

  constructor() {
    const connect = () => this.connectSocket(this.config.ws_server_url(), this.config.url());
    // the second one tries again after the client couldn't be fetched
    merge(this.core.on('config'), this.core.on('online').pipe(filter(Boolean))).subscribe(connect);
    connect();
    this.core.on('logout').subscribe(() => this.disconnectSocket());
    // another tab has got the messages of a talk, which counts them as read, or those of all talks
    inject(DataStoreService)
      .writtenElsewhere$.pipe(filter((key) => /^(chat_\d+_messages|messenger_user\d+)$/.test(key)))
      .subscribe(() => void this.getUnreadMessagesCount());
    // the user may open the chat without the question, which would cover its top
    this.router.events.pipe(filter((event) => event instanceof NavigationEnd)).subscribe(() => {
      for (const [id, question] of this.asked) {
        if (this.isOpen(id) && this.asked.delete(id)) question.close?.();
      }
    });
    this.isAppActive$.pipe(skip(1)).subscribe((isActive) => {
      if (!isActive) return void this.socket?.disconnect();
      this.socket?.connect();
      void this.getUnreadMessagesCount();
    });
  }

  // ── connection ──

  connectSocket(wsServerUrl: string, baseUrl: string): void {
    if (this.wanted || !wsServerUrl || !this.http.header('authorization')) return;
    const wanted = (this.wanted = {});
    this.open(wsServerUrl, baseUrl, wanted).catch((error) => {
      console.error('Error while loading the socket client', error);
      if (this.wanted === wanted) this.wanted = undefined;
    });
  }

  disconnectSocket(): void {
    this.wanted = undefined;
    clearTimeout(this.retry);
    this.socket?.disconnect();
    this.socket = undefined;
    this.isConnected.set(false);
    this.setOnline([]);
    this.asked.clear();
    this.unread.set(NOTHING_UNREAD);
  }

  private async open(wsServerUrl: string, baseUrl: string, wanted: object): Promise<void> {
    const [io] = await Promise.all([this.loadClient(), this.users.restored]);
    if (this.wanted !== wanted) return;
    const { http, users } = this;
    /** Token with which the latest connection was tried. */
    let token: string | undefined;
    const socket = (this.socket = io(wsServerUrl, {
      autoConnect: this.isAppActive$.value,
      forceNew: true, // the client would go on with the options of the last user's connection
      // The client's default starts with polling: five more requests, which hold up those of the page on a slow network.
      transports: ['websocket'],
      // read for each connection, as the token may be a new one
      get query() {
        token = http.header('authorization');
        return { user_id: users.UserId(), chat: companyLabel(baseUrl), jwt: token };
      },
    }));

    socket.on(SocketEvents.CONNECT, () => {
      this.isConnected.set(true);
      socket.emit('room', 'chat');
      socket.emit('room', 'sms');
      socket.emit('getChatOnline');
      this.connections.update((count) => count + 1);
      void this.getUnreadMessagesCount();
    });
    // The client itself only comes back after a broken connection, not after a refused one.
    const comeBack = async () => {
      // renews an expired token, and tells `NetworkService` when the server is away
      await this.getUnreadMessagesCount();
      if (this.wanted !== wanted || socket.active || !this.isAppActive$.value) return;
      const delay = token === http.header('authorization') ? RETRY_DELAY : 0;
      clearTimeout(this.retry);
      this.retry = setTimeout(() => this.isAppActive$.value && socket.connect(), delay);
    };
    socket.on('connect_error', () => {
      // some networks block WebSockets, or let them wait for ever
      socket.io.opts.transports = ['polling', 'websocket'];
      if (!socket.active) void comeBack();
    });
    socket.on('disconnect', () => {
      if (this.wanted !== wanted) return;
      this.isConnected.set(false);
      void comeBack();
    });

    socket.on(SocketEvents.TRACKER_STARTED, (event) => this.trackerStartedEvent.next(event));
    socket.on(SocketEvents.TRACKER_STOPPED, (event) => this.trackerStoppedEvent.next(event));
    socket.on(SocketEvents.NEW_TRACKING_DATA, (event) => this.newTrackingData.next(event));
    socket.on(SocketEvents.NEW_INCOME_MESSAGE, (event) => void this.receive(event));
    socket.on(SocketEvents.RESPONSE_CHAT_ONLINE, (ids: unknown[]) => this.setOnline(ids));
    socket.on(SocketEvents.CHANGE_ONLINE, (change: OnlineChange) => {
      const id = String(change.user_id);
      const others = [...this.online].filter((other) => other !== id);
      this.setOnline(change.status ? [...others, id] : others);
      this.changeOnlineEvent.next(change);
    });
  }

  private setOnline(ids: unknown[]): void {
    this.online = new Set(ids.map(String));
    this.responseChatOnline.next([...this.online]);
  }

  // ── messages ──

  /**
   * Loads the unread messages, which `unreadCounts` and `unreadTotalCount` count. Call it after the user has read a chat.
   */
  async getUnreadMessagesCount(): Promise<void> {
    const request = ++this.lastRequest;
    const { reply } = await this.server.post('/chat/getListUnreadMessages', null);
    const unread = reply as UnreadMessages | undefined;
    if (!Array.isArray(unread?.unreadMessages) || request < this.lastAnswer) return;
    this.lastAnswer = request;
    this.unread.set(unread);
  }

  private async receive(socketData: IncomeMessageEvent): Promise<void> {
    const { wanted } = this;
    if (Number(socketData.from) !== this.users.UserId()) this.askToOpen(socketData.chat_id);
    await this.getUnreadMessagesCount();
    if (this.wanted === wanted)
      this.newIncomeMessageEvent.next({ socketData, apiData: this.unread() });
  }

  private askToOpen(chatId: number | string): void {
    const id = String(chatId);
    if (this.asked.has(id) || this.isOpen(id)) return;
    const { firstname = '', lastname = '' } = this.users._susers().get(Number(id)) ?? {};
    const open = async () => {
      // a recording, or a photo in the editor, would be gone
      const question: string = this.translate.instant('x.leaveWithoutSaving');
      const info = hasUnsavedWork() ? IS_ASKED : undefined;
      if (info && !(await this.alert.confirm(question))) return;
      this.modal.destroy();
      await this.router.navigate(['/chat', id], {
        queryParams: { getUnread: 1 }, // not read by the screen: see `pushTarget`
        queryParamsHandling: 'merge',
        info,
      });
    };
    const question: AlertOptions = {
      text: `${this.translate.instant('a.talkWith')} ${firstname} ${lastname}`.trim(),
      buttons: [{ text: this.translate.instant('c.go'), callback: () => void open() }],
      position: 'topCenter', // the foot of the screen is where the user sends, records and saves
      onClose: () => this.asked.delete(id),
    };
    this.asked.set(id, question);
    this.alert.question(question);
  }

  private isOpen(chatId: string): boolean {
    return this.router.url.split('?')[0] === `/chat/${chatId}`;
  }
}
