import { createServer, type IncomingMessage, request, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { buffer } from 'node:stream/consumers';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Dice } from './dice.ts';

const MISHAPS = {
  none: 68,
  'lost on the way': 4,
  'gateway without server': 2,
  refused: 6,
  'answer lost': 10,
  // the browser sends such a request again by itself
  'connection broken': 2,
  late: 4,
  hangs: 1,
  'answer hangs': 1,
  // it reaches the server when the app has given it up
  'arrives too late': 2,
};

/** Milliseconds until a single request that hangs is broken off, so that a run doesn't wait out the time limits. */
const HANG_TIME = 3000;

/** Weights of the mishaps while a user edits with network. */
const WHILE_EDITING = { none: 40, hangs: 4, 'answer hangs': 4, 'arrives too late': 8 };
const WHILE_SWALLOWING = { hangs: 1, 'answer hangs': 1, 'arrives too late': 1 };

/** Milliseconds without a request after which the connection counts as quiet. */
const QUIET_TIME = 150;

/** Whether a request may arrive after the app has given it up: only one with a mark that nothing newer replaces. */
const mayArriveLate = (path: string, body: Buffer) =>
  !/sync|save|create_force|upload|submission\/./.test(path) && body.includes('request_mark');

/** Weights for paths that get few requests, so that a short run sees the mishaps that they are weakest against. */
const SOONER: Record<string, Partial<typeof MISHAPS>> = {
  '/app/sync': { none: 30, refused: 40 },
  '/app/tasks/create_task': { none: 20, 'answer lost': 40 },
};

/** Matches the requests of a replay, and none of the others that the app makes. */
const REPLAYED =
  /^POST \/app\/(sync|clients|contacts|leads|tasks|estimates|workorder|schedule|paint|jobs|tracker|formio|safety|equipment\/repairs|treeinventory)|^\w+ \/forms\/|^GET \/(uploads\/|app\/\w+\/(fetch|details)\/|app\/token)/;

/** A request that has reached the server. */
export interface Passage {
  user: number;
  path: string;
  /** The body's bytes, a character for each. */
  body: string;
  reply: string;
  mishap: keyof typeof MISHAPS;
}

/** A proxy between the browser and the company's server that lets things go wrong. */
export class Road {
  /** Chooses the mishaps; without it nothing goes wrong. */
  dice?: Dice;
  /** Awaited for each request of a replay: before the server gets it, and before the browser gets the answer. */
  onTheWay?: () => Promise<void>;
  isEditing = false;
  /** False while an edit that was made with network may be on its first try: the story doesn't expect it to be refused. */
  mayRefuse = true;
  readonly passages: Passage[] = [];
  readonly mishaps: Record<string, number> = {};
  /** Paths of requests that have brought the company's token to the form service, which mustn't get it. */
  readonly leaks: string[] = [];

  #line: 'alive' | 'swallows' | 'resets' = 'alive';
  #revived = Promise.withResolvers<void>();
  /** Ids of the users, by their tokens for the form service. */
  readonly #formTokens = new Map<unknown, number>();
  readonly #underWay = new Set<Promise<unknown>>();
  #lastPassage = 0;
  readonly #serverPort: number;
  readonly #http = createServer((asked, answer) => {
    const passing = this.#pass(asked, answer)
      .catch(() => answer.destroy())
      .finally(() => {
        this.#underWay.delete(passing);
        this.#lastPassage = performance.now();
      });
    // the chat's long polling never ends
    if (!asked.url?.startsWith('/socket.io')) this.#underWay.add(passing);
  });

  constructor(serverPort: number) {
    this.#serverPort = serverPort;
  }

  /** Opens the proxy, and gives its port. */
  async open(): Promise<number> {
    await new Promise<void>((resolve) => this.#http.listen(0, '127.0.0.1', resolve));
    return (this.#http.address() as AddressInfo).port;
  }

  close(): void {
    this.#http.close();
    this.#http.closeAllConnections();
  }

  /** Sets the state of the connection. A dead one takes every request, while the device says that it is online. */
  set line(line: 'alive' | 'swallows' | 'resets') {
    this.#line = line;
    this.#revived.resolve();
    this.#revived = Promise.withResolvers();
  }

  /** Whether there was no request for a moment, so that the app isn't between reading a record and saving it. */
  get isQuiet(): boolean {
    return !this.#underWay.size && performance.now() - this.#lastPassage > QUIET_TIME;
  }

  /** Waits until all requests that are under way have arrived or are lost. */
  async emptied(): Promise<void> {
    await Promise.all(this.#underWay);
  }

  async #pass(asked: IncomingMessage, answer: ServerResponse): Promise<void> {
    const { method, url: path = '', headers } = asked;
    let body = await buffer(asked);
    if (path.startsWith('/forms/') && headers.authorization) this.leaks.push(path);
    const isReplayed = REPLAYED.test(`${method} ${path}`);
    if (this.#line === 'resets') return void answer.destroy();
    const isSwallowed = this.#line === 'swallows';
    const odds = {
      ...MISHAPS,
      ...SOONER[path],
      ...(this.isEditing && WHILE_EDITING),
      ...(!this.mayRefuse && { refused: 0 }),
    };
    let mishap: Passage['mishap'] = (isReplayed && this.dice?.weighed(odds)) || 'none';
    if (isSwallowed) mishap = (isReplayed && this.dice?.weighed(WHILE_SWALLOWING)) || 'hangs';
    if (mishap === 'arrives too late' && !mayArriveLate(path, body)) mishap = 'hangs';
    const givenUp = new Promise((resolve) => answer.once('close', resolve));
    const over = isSwallowed ? this.#revived.promise : undefined;
    if (isReplayed) {
      this.mishaps[mishap] = (this.mishaps[mishap] ?? 0) + 1;
      await this.onTheWay?.();
    }
    const own = { 'access-control-allow-origin': '*', 'content-type': 'application/json' };
    const breakOff = () =>
      answer.writeHead(200, { ...own, 'content-length': 99 }).write('{', () => answer.destroy());
    const hang = async () => {
      await Promise.race([givenUp, over ?? sleep(HANG_TIME)]);
      breakOff();
    };
    if (mishap === 'hangs') return hang();
    if (mishap === 'arrives too late') await hang().then(() => sleep(this.dice?.below(1500)));
    if (mishap === 'lost on the way') return void breakOff();
    if (mishap === 'gateway without server') return void answer.writeHead(502, own).end();

    // `/sync` refuses its entries one by one
    let refused: { id: number } | undefined;
    if (mishap === 'refused' && path === '/app/sync') {
      const queue = JSON.parse(body.toString());
      refused = queue.requests.pop();
      body = Buffer.from(JSON.stringify(queue));
    } else if (mishap === 'refused') {
      const status = this.dice?.of([200, 409, 500]) ?? 500;
      const reply = JSON.stringify({ status: false, message: 'Not now' });
      // a server that refuses to read a record says that it is gone
      const isRead = method === 'GET' || path === '/app/paint/source';
      return void answer.writeHead(isRead ? 500 : status, own).end(reply);
    }

    const reply = await new Promise<IncomingMessage>((resolve, reject) => {
      const sent = { ...headers, 'content-length': body.length };
      request({ host: '127.0.0.1', port: this.#serverPort, method, path, headers: sent }, resolve)
        .on('error', reject)
        .end(body);
    });
    let content = await buffer(reply);
    if (path === '/app/formio_config' && reply.statusCode === 200)
      this.#formTokens.set(JSON.parse(`${content}`).token, userOf(headers.authorization));
    if (refused && reply.statusCode === 200) {
      const { data } = JSON.parse(content.toString());
      const not_accepted = { ...data.not_accepted, [refused.id]: 'Not now' };
      content = Buffer.from(JSON.stringify({ status: true, data: { not_accepted } }));
    }
    if (isReplayed) {
      if (method !== 'GET') {
        const user = path.startsWith('/forms/')
          ? this.#formTokens.get(headers['x-jwt-token'])!
          : userOf(headers.authorization);
        this.passages.push({
          user,
          path,
          body: body.toString('latin1'),
          reply: `${content}`,
          mishap,
        });
      }
      await this.onTheWay?.();
    }
    if (mishap === 'arrives too late') return;
    if (mishap === 'answer hangs') return hang();
    if (mishap === 'answer lost') return void breakOff();
    if (mishap === 'connection broken') return void answer.destroy();
    if (mishap === 'late') await sleep(400);
    const { 'transfer-encoding': _, ...given } = reply.headers;
    answer
      .writeHead(reply.statusCode!, { ...given, 'content-length': content.length })
      .end(content);
  }
}

export function userOf(token = ''): number {
  return JSON.parse(`${Buffer.from(token.split('.')[1] ?? '', 'base64url')}` || '{}').user_id;
}
