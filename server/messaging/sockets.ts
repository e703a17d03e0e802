/** The devices that are connected at present, and the events that are sent to them. */
import type { Server as HttpServer } from 'node:http';
import { type DefaultEventsMap, Server } from 'socket.io';
import { Refusal, refusalOf, text } from '../core/domain.ts';
import { idOf } from '../core/fields.ts';
import type { Store } from '../core/store.ts';
import { signedInWith } from '../signin/session.ts';
import type { User } from '../signin/users.ts';

interface Device {
  user: User;
  session: number;
}

// rooms
const ESTIMATORS = 'estimators';
const ofUser = (user: number) => `user ${user}`;
const ofSession = (session: number) => `session ${session}`;
const chatOf = (user: number) => `chat ${user}`;

/** Milliseconds between two events about a user's position, as open maps load all positions after each. */
const POSITION_PAUSE = 5000;

export class Sockets {
  /** Users whose position was reported within the pause, and whether they have moved since. */
  readonly #moved = new Map<number, boolean>();
  readonly #io = new Server<DefaultEventsMap, DefaultEventsMap, DefaultEventsMap, Device>({
    serveClient: false,
    cors: { origin: '*' },
  });

  constructor(store: Store) {
    this.#io.use((socket, next) => {
      try {
        const { jwt, user_id } = socket.handshake.query;
        const { user, session } = signedInWith(store, text(jwt));
        if (user.id !== idOf(user_id)) throw new Refusal(401, 'Incorrect Token');
        socket.data = { user, session: session.id };
        next();
      } catch (error) {
        next(refusalOf(error));
      }
    });

    this.#io.on('connection', (socket) => {
      const { user, session } = socket.data;
      const tellAll = (status: boolean) =>
        this.#io.emit('changeOnline', { user_id: user.id, status });

      if (!this.isOnline(user.id)) tellAll(true);
      void socket.join([ofUser(user.id), ofSession(session)]);
      if (user.estimator) void socket.join(ESTIMATORS);
      socket.on('disconnect', () => {
        if (!this.isOnline(user.id)) tellAll(false);
      });

      // a device hears of messages only after it has asked for them
      socket.on('room', (name: unknown) => {
        if (name === 'chat') void socket.join(chatOf(user.id));
      });
      socket.on('getChatOnline', () => socket.emit('responseChatOnline', this.#usersOnline()));
    });
  }

  attach(http: HttpServer): void {
    this.#io.attach(http);
  }

  isOnline(user: number): boolean {
    return this.#io.sockets.adapter.rooms.has(ofUser(user));
  }

  /** Tells all devices of a user that their time tracker was started or stopped. */
  tellOfTracker(user: number, event: 'trackerStarted' | 'trackerStopped'): void {
    this.#io.to(ofUser(user)).emit(event, { user_id: user });
  }

  /** Tells all estimators that a user has moved. Further moves are reported together, after a pause. */
  tellOfPosition(user: number): void {
    const isPause = this.#moved.has(user);
    this.#moved.set(user, isPause);
    if (isPause) return;
    this.#io.to(ESTIMATORS).emit('newTrackingData', { user_id: user });
    setTimeout(() => {
      const hasMoved = this.#moved.get(user);
      this.#moved.delete(user);
      if (hasMoved) this.tellOfPosition(user);
    }, POSITION_PAUSE).unref();
  }

  /** Tells all devices of both users about a new message: for each of them it is in the chat with the other. */
  tellOfMessage(from: number, to: number): void {
    this.#io.to(chatOf(to)).emit('newIncomeMessage', { chat_id: from, from });
    this.#io.to(chatOf(from)).emit('newIncomeMessage', { chat_id: to, from });
  }

  /** Disconnects the devices of a session that has ended. */
  disconnect(session: number): void {
    this.#io.in(ofSession(session)).disconnectSockets(true);
  }

  /** Closes all connections, and the HTTP server too. */
  close(): Promise<void> {
    return this.#io.close();
  }

  #usersOnline(): string[] {
    const ids = [...this.#io.sockets.sockets.values()].map(({ data }) => `${data.user.id}`);
    return [...new Set(ids)];
  }
}
