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
   * What signed-in users ask for, by method and path below /app: `'POST /leads/delete'`, `'GET /leads/fetch/:id'`.
   * A call runs in one transaction and gives the `data` of its reply, or a `Reply` when that has another shape.
   * It is for estimators only, unless it is wrapped in `forFieldWorkers` or `forEverybody` (access.ts).
   */
  calls?: Record<string, Call>;
  /** Addresses with rules of their own: without a token, or with pages and files instead of JSON. */
  routes?(app: Hono<Env>, server: Server): void;
  /** This domain's share of the company that a new server starts with. */
  seed?(store: Store): void;
}

/** The records that the app can make without network, under an id of its own: see offline/temporary-ids.ts. */
export type Temporary = 'client' | 'lead' | 'estimate' | 'workorder' | 'invoice' | 'task';

export interface Call {
  (request: CallRequest): unknown;
  /** A POST that only reads. */
  reads?: boolean;
  /** The temporary ids of these records reach the call as they were sent. */
  makes?: Temporary[];
  /** Who may use the call besides estimators: see access.ts. */
  openTo?: 'field workers' | 'everybody';
}

export const reading = (call: Call): Call => Object.assign(call, { reads: true });
export const making = (makes: Temporary[], call: Call): Call => Object.assign(call, { makes });

/** Who changes something. */
export interface Actor {
  store: Store;
  user: User;
}

/** What a record is written out with. */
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
  /** Back to the seed; who is signed in stays so. */
  reset(): void;
  /** Where this company's app lives, if it isn't the one that asks. */
  otherBuildUrl?: string;
}

/** `web`: this server's address as the asking device knows it; ends in "/". */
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
 * Thrown to refuse a request; a call's changes are undone. The message is shown to the user.
 * With status 200 for callers that read `status` in the body.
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

/** What the user is told of an error; one that nobody meant is logged. */
export function refusalOf(error: unknown): Refusal {
  if (error instanceof Refusal) return error;
  console.error(error);
  return new Refusal(500, 'The server has failed');
}

/** The record that a request is about. */
export function existing<T>(row: T | undefined, what: string, status = 404): T {
  if (!row) throw new Refusal(status, `There is no such ${what}`);
  return row;
}

/** The largest bodies, in bytes: from anybody, and from a signed-in user, who sends uploads and saves. */
export const BODY_LIMITS = { guest: 1024 * 1024, user: 100 * 1024 * 1024 };

/** The JSON or form fields of a request. A body over the limit is refused before it is read whole. */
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

/** A member that should be a text; numbers count, everything else is "". */
export function text(value: unknown): string {
  return typeof value === 'string' || typeof value === 'number' ? String(value) : '';
}

/** Tells whether something has come before, without keeping it. */
export const digestOf = (sent: unknown): string =>
  createHash('sha256')
    .update(JSON.stringify([sent]))
    .digest('base64');

export const flag = (on: boolean): Flag => (on ? 1 : 0);
export const textFlag = (on: boolean): TextFlag => (on ? '1' : '0');
