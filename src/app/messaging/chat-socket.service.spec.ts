import { HttpTestingController } from '@angular/common/http/testing';
import { TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';
import { AlertService } from '../core/alert/alert.service';
import { AlertOptions } from '../core/alert/alert.model';
import { CoreService } from '../core/core.service';
import { HttpService } from '../core/http.service';
import { COMPANY, signedIn, startApp, tokenOf, userRow } from '../signin/session.testing';
import { UserService } from '../signin/user.service';
import { ChatSocketService, SOCKET_CLIENT } from './chat-socket.service';
import type { NewIncomeMessage } from './chat.model';

const UNREAD = `${COMPANY}/chat/getListUnreadMessages`;

/** Test double of the client's socket. */
class FakeSocket {
  active = true;
  readonly io = { opts: {} };
  readonly sent: unknown[][] = [];
  readonly connect = vi.fn(() => void this.tried.push(this.options.query));
  readonly disconnect = vi.fn(() => (this.active = false));
  readonly tried: object[] = [];
  private readonly listeners = new Map<string, (value?: unknown) => void>();

  constructor(
    readonly url: string,
    readonly options: { query: object },
  ) {
    this.tried.push(options.query);
  }

  on(event: string, listener: (value?: unknown) => void): void {
    this.listeners.set(event, listener);
  }

  emit(...event: unknown[]): void {
    this.sent.push(event);
  }

  hear(event: string, value?: unknown): void {
    this.listeners.get(event)!(value);
  }
}

describe('ChatSocketService', () => {
  let server: HttpTestingController;
  let chat: ChatSocketService;
  let sockets: FakeSocket[];
  let loadClient: () => Promise<unknown>;
  let questions: AlertOptions[];

  const settle = () => vi.advanceTimersByTimeAsync(0);
  const open = async (kept: Record<string, string> = signedIn()) => {
    const client = { provide: SOCKET_CLIENT, useFactory: () => () => loadClient() };
    server = startApp(kept, [client]);
    questions = [];
    vi.spyOn(TestBed.inject(AlertService), 'question').mockImplementation((alert) => {
      questions.push(alert as AlertOptions);
    });
    chat = TestBed.inject(ChatSocketService);
    await TestBed.inject(UserService).restored;
    TestBed.inject(UserService).susers.set([userRow(5), userRow(6), userRow(7)]);
  };
  const connect = async () => {
    chat.connectSocket('https://live.example', 'http://oak.example/');
    chat.connectSocket('https://live.example', 'http://oak.example/');
    await settle();
    return sockets[0];
  };
  const answer = async (senders: Record<number, number>) => {
    const unreadMessages = Object.entries(senders).map(([from, count]) => ({
      from,
      count,
      message: 'Hi',
    }));
    const totalCount = unreadMessages.reduce((sum, { count }) => sum + count, 0);
    server.match(UNREAD).at(-1)!.flush({ status: true, totalCount, unreadMessages });
    await settle();
  };

  beforeEach(() => {
    localStorage.clear();
    vi.useFakeTimers();
    vi.spyOn(console, 'error').mockReturnValue();
    sockets = [];
    const io = (url: string, options: { query: object }) => {
      sockets.push(new FakeSocket(url, options));
      return sockets.at(-1);
    };
    loadClient = async () => io;
  });
  afterEach(() => {
    vi.useRealTimers();
    vi.restoreAllMocks();
  });

  it('makes one connection, joins the rooms each time, and gives the present token', async () => {
    await open();
    const socket = await connect();
    expect([sockets.length, socket.url]).toEqual([1, 'https://live.example']);
    expect(socket.tried).toEqual([{ user_id: 7, chat: 'oak', jwt: tokenOf() }]);

    socket.hear('connect');
    socket.hear('connect');
    const joined = [['room', 'chat'], ['room', 'sms'], ['getChatOnline']];
    expect(socket.sent).toEqual([...joined, ...joined]);
    expect(chat.connections()).toBe(2);
  });

  it('comes back after a refusal, at once when the token has been renewed since it tried', async () => {
    await open();
    const socket = await connect();
    socket.hear('connect_error');
    server.expectNone(UNREAD); // the client tries again by itself

    socket.active = false;
    const jwt = tokenOf({ exp: 4_100_000_000 });
    TestBed.inject(HttpService).set('authorization', jwt);
    socket.hear('connect_error');
    await answer({});
    await vi.advanceTimersByTimeAsync(0);
    expect(socket.tried.at(-1)).toMatchObject({ jwt });

    socket.connect.mockClear();
    socket.hear('connect_error');
    await answer({});
    expect(socket.connect).not.toHaveBeenCalled();
    await vi.advanceTimersByTimeAsync(5000);
    expect(socket.connect).toHaveBeenCalledOnce();

    socket.hear('disconnect', 'io server disconnect');
    await answer({});
    TestBed.inject(CoreService).emit('logout');
    await vi.advanceTimersByTimeAsync(60_000);
    expect(socket.connect).toHaveBeenCalledOnce();
  });

  it('counts the unread messages of known senders, by the last answer', async () => {
    await open();
    void chat.getUnreadMessagesCount();
    const [late] = server.match(UNREAD);
    void chat.getUnreadMessagesCount();
    await answer({ 5: 3, 99: 4 });
    late.flush({ totalCount: 8, unreadMessages: [{ from: 6, count: 8, message: '' }] });
    await settle();
    expect([chat.unreadTotalCount(), chat.unreadCounts().get(5)]).toEqual([3, 3]);
  });

  it('tells of a new message, also when the unread ones are not to be had', async () => {
    await open();
    const heard: NewIncomeMessage[] = [];
    chat.newIncomeMessageEvent.subscribe((message) => heard.push(message));
    const socket = await connect();
    socket.hear('newIncomeMessage', { chat_id: 5, from: 5 });
    await answer({ 5: 1 });
    expect(heard).toMatchObject([{ socketData: { chat_id: 5 }, apiData: { totalCount: 1 } }]);
    socket.hear('newIncomeMessage', { chat_id: 5, from: 7 });
    server.expectOne(UNREAD).flush('', { status: 500, statusText: 'Broken' });
    await settle();
    expect(heard).toHaveLength(2);
  });

  it('asks once for each chat that is not shown, and opens it', async () => {
    await open();
    const router = TestBed.inject(Router);
    await router.navigateByUrl('/chat/12?tab=1');
    const socket = await connect();
    const message = (chat_id: number, from = chat_id) =>
      socket.hear('newIncomeMessage', { chat_id, from });
    message(12);
    message(5, 7); // sent by the user on another device
    expect(questions).toEqual([]);
    message(5);
    message(5);
    message(1);
    expect(questions.map(({ text }) => text)).toEqual(['a.talkWith First5 Last', 'a.talkWith']);
    const close = (questions[1].close = vi.fn());
    await router.navigateByUrl('/chat/1?tab=1');
    expect(close).toHaveBeenCalled();
    questions[0].onClose!();
    message(5);
    questions[2].buttons![0].callback!();
    await settle();
    expect([questions.length, router.url]).toEqual([3, '/chat/5?tab=1&getUnread=1']);
  });

  it('lists who is online as they come and go', async () => {
    await open();
    const socket = await connect();
    socket.hear('responseChatOnline', ['5', '6']);
    socket.hear('changeOnline', { user_id: 5, status: false });
    socket.hear('changeOnline', { user_id: 8, status: true });
    let online: string[] = [];
    chat.responseChatOnline.subscribe((ids) => (online = ids));
    expect(online).toEqual(['6', '8']);
  });

  it.each(['while the client loads', 'while it is connected'])(
    'a sign-out %s ends everything, and the next user starts anew',
    async (moment) => {
      await open();
      let deliver = () => undefined as void;
      const client = loadClient;
      if (moment.includes('loads')) {
        loadClient = () => new Promise((done) => (deliver = () => done(client())));
      }
      const socket = await connect();
      void chat.getUnreadMessagesCount();
      await answer({ 5: 1 });
      TestBed.inject(CoreService).emit('logout');
      deliver();
      await settle();
      expect(socket ? socket.disconnect.mock.calls.length : sockets.length).toBe(socket ? 1 : 0);
      expect(chat.unreadTotalCount()).toBe(0);

      loadClient = client;
      TestBed.inject(HttpService).set('authorization', tokenOf());
      await connect();
      expect(sockets).toHaveLength(socket ? 2 : 1);
    },
  );
});
