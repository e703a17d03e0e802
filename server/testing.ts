/** What the server's tests share: a server of their own, asked over HTTP as the app does. */
import assert from 'node:assert/strict';
import { request } from 'node:http';
import { text } from 'node:stream/consumers';
import { after } from 'node:test';
import type { Message } from './messaging/outbox.ts';
import { type ServerOptions, startServer } from './server.ts';

export async function start(options: ServerOptions = {}) {
  const server = await startServer({ devAids: true, ...options });
  after(() => server.close());

  /** Sends a request with any headers. `fetch` sets the header `host` itself. */
  async function ask(method: string, path: string, headers = {}, body?: string | Buffer) {
    const reply = await new Promise<import('node:http').IncomingMessage>((resolve, reject) =>
      request(`http://127.0.0.1:${server.port}/${path}`, { method, headers }, resolve)
        .on('error', reject)
        .end(body),
    );
    const content = await text(reply);
    const isJson = reply.headers['content-type']?.includes('json');
    return {
      status: reply.statusCode,
      headers: reply.headers,
      // eslint-disable-next-line @typescript-eslint/no-explicit-any -- a test reads what it expects
      body: (isJson ? JSON.parse(content) : content) as any,
    };
  }

  const get = (path: string, authorization = '', headers = {}) =>
    ask('GET', path, { authorization, ...headers });

  const post = (path: string, body: object = {}, authorization = '') =>
    ask('POST', path, { authorization, 'content-type': 'application/json' }, JSON.stringify(body));

  const signIn = (username: string, more: object = {}) =>
    post('app/auth', { username: `${username}@example.com`, password: 'fernhollow', ...more });

  const tokenOf = async (username: string): Promise<string> =>
    (await signIn(username)).body.data.Token;

  /** The calls below /app, as a user who has signed in. */
  async function as(username: string) {
    const token = await tokenOf(username);
    return {
      get: (path: string) => get(`app${path}`, token),
      post: (path: string, body?: object) => post(`app${path}`, body, token),
      /** Sends files, as name and content, beside plain fields. */
      async upload(path: string, fields: object, files: [string, Uint8Array<ArrayBuffer>][]) {
        const form = new FormData();
        for (const [name, bytes] of files) form.append('files', new Blob([bytes]), name);
        for (const [name, value] of Object.entries(fields)) form.append(name, String(value));
        const packed = new Response(form);
        const headers = { authorization: token, ...Object.fromEntries(packed.headers) };
        return ask('POST', `app${path}`, headers, Buffer.from(await packed.arrayBuffer()));
      },
      /** The `data` of a call that must go well; without a body it is a GET. */
      async data(path: string, body?: object) {
        const reply = await (body ? this.post(path, body) : this.get(path));
        assert.equal(reply.body.status, true, `${path}: ${JSON.stringify(reply.body)}`);
        return reply.body.data;
      },
    };
  }

  return {
    ...server,
    as,
    ask,
    get,
    post,
    signIn,
    /** Signs a user in and gives their token. */
    tokenOf,
    outbox: async (): Promise<Message[]> =>
      (await get('dev/outbox', '', { accept: 'application/json' })).body,
  };
}
