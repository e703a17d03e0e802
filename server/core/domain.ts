/** What the server's domains (users, tags, leads …) are made of; each subject lists its own in domains.ts. */
import { createHash } from 'node:crypto';
import type { Context, Hono } from 'hono';
import { bodyLimit } from 'hono/body-limit';
import type { ContentfulStatusCode } from 'hono/utils/http-status';
import type { Sockets } from '../messaging/sockets.ts';
import type { User } from '../signin/users.ts';
import type { Flag, TextFlag } from './records.ts';
import type { Store } from './store.ts';

export interface Domain {
  /**
   * The calls of signed-in users, by method and path below /app: `'POST /leads/delete'`, `'GET /leads/fetch/:id'`. A
   * call runs in one transaction and returns the `data` of its reply, or a `Reply` when that has another shape. It is
   * for estimators only, unless it is wrapped in `forFieldWorkers` or `forEverybody` (access.ts).
   */
  calls?: Record<string, Call>;
  /** Adds addresses with rules of their own: without a token, or with pages and files instead of JSON. */
  routes?(app: Hono<Env>, server: Server): void;
  /** Adds this domain's records to the company that a new server starts with. */
  seed?(store: Store): void;
}

/** The records that the app can create without network, under a temporary id: see offline/temporary-ids.ts. */
export type Temporary = 'client' | 'lead' | 'estimate' | 'workorder' | 'invoice' | 'task';

export interface Call {
  (request: CallRequest): unknown;
  /** Whether a POST only reads. */
  reads?: boolean;
  /** Records that the call creates: it gets their temporary ids as they were sent. */
  makes?: Temporary[];
  /** Who may use the call besides estimators: see access.ts. */
  openTo?: 'field workers' | 'everybody';
}

export const reading = (call: Call): Call => Object.assign(call, { reads: true });
export const making = (makes: Temporary[], call: Call): Call => Object.assign(call, { makes });

/** The user who makes a change, and the store. */
export interface Actor {
  store: Store;
  user: User;
}

/** What the server needs to write a record into a reply: the store and the server's address. */
export interface Reader {
  store: Store;
  web: string;
}

export interface CallRequest extends Actor, Reader {
  sockets: Sockets;
  params: Record<string, string>;
  query: Record<string, string | undefined>;
  body: Body;
}

export interface Server {
  store: Store;
  sockets: Sockets;
  devAids: boolean;
  /** Resets the company to its seed; users stay signed in. */
  reset(): void;
  /** Address of another build of the app, if this company uses one. */
  otherBuildUrl?: string;
}

/** Variables of each request. `web` is this server's address as the asking device knows it, with a "/" at the end. */
export interface Env {
  Variables: { web: string };
}

export type Body = Record<string, unknown>;

/** A reply that isn't the usual `{ status: true, data }`. */
export class Reply {
  readonly body: object;

  constructor(body: object) {
    this.body = body;
  }
}

/**
 * Error that refuses a request; a call's changes are undone. The message is shown to the user. Status 200 is for
 * callers that read `status` in the body.
 */
export class Refusal extends Error {
  readonly status: ContentfulStatusCode;
  readonly more: object;

  constructor(status: number, message: string, more: object = {}) {
    super(message);
    this.status = status as ContentfulStatusCode;
    this.more = more;
  }
}

/** Converts any error into what the user is told. An unexpected one is logged. */
export function refusalOf(error: unknown): Refusal {
  if (error instanceof Refusal) return error;
  console.error(error);
  return new Refusal(500, 'The server has failed');
}

/** Returns the record that a request is about, or refuses the request if there is none. */
export function existing<T>(row: T | undefined, what: string, status = 404): T {
  if (!row) throw new Refusal(status, `There is no such ${what}`);
  return row;
}

/** Largest size of a request's body in bytes: from anybody, and from a signed-in user, who sends uploads and saves. */
export const BODY_LIMITS = { guest: 1024 * 1024, user: 100 * 1024 * 1024 };

/** Reads the JSON or form fields of a request. A body over the limit is refused before it is read completely. */
export async function bodyOf(c: Context, maxSize = BODY_LIMITS.guest): Promise<Body> {
  const { req } = c;
  if (!['POST', 'PUT'].includes(req.method)) return {};
  const onError = () => {
    throw new Refusal(413, 'This request is too large');
  };
  await bodyLimit({ maxSize, onError })(c, async () => undefined);
  const isForm = /^(multipart|application\/x-www)/.test(req.header('content-type') ?? '');
  try {
    const body = isForm
      ? await formBody(await req.formData())
      : JSON.parse((await req.text()) || '{}');
    if (body && typeof body === 'object') return body;
  } catch {
    // said below
  }
  throw new Refusal(400, 'This request cannot be read');
}

export interface SentFile {
  name: string;
  bytes: Uint8Array;
}

// no field can be called so
const FILES = Symbol('files');

/** The files of a form in the order sent, whatever their fields are called. */
export const sentFiles = (body: Body & { [FILES]?: SentFile[] }): SentFile[] => body[FILES] ?? [];

async function formBody(form: FormData): Promise<Body> {
  const fields: [string, string][] = [];
  const files: SentFile[] = [];
  for (const [name, value] of form) {
    if (typeof value === 'string') fields.push([name, value]);
    else if (value.name) files.push({ name: value.name, bytes: await value.bytes() });
  }
  return { ...Object.fromEntries(fields), [FILES]: files };
}

/** Reads a text; numbers are converted, everything else is "". */
export function text(value: unknown): string {
  return typeof value === 'string' || typeof value === 'number' ? String(value) : '';
}

/** Digest of something that was sent, by which a repetition is recognised without storing the whole. */
export const digestOf = (sent: unknown): string =>
  createHash('sha256')
    .update(JSON.stringify([sent]))
    .digest('base64');

export const flag = (on: boolean): Flag => (on ? 1 : 0);
export const textFlag = (on: boolean): TextFlag => (on ? '1' : '0');
