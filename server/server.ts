/** Starts the company server: puts the domains together over one store. */
import type { Server as HttpServer } from 'node:http';
import type { AddressInfo, Socket } from 'node:net';
import { createAdaptorServer } from '@hono/node-server';
import { Hono } from 'hono';
import { cors } from 'hono/cors';
import { clientsDomains } from './clients/domains.ts';
import { companyDomains } from './company/domains.ts';
import {
  BODY_LIMITS,
  bodyOf,
  type Domain,
  type Env,
  Refusal,
  refusalOf,
  type Server,
} from './core/domain.ts';
import { Store } from './core/store.ts';
import { devDomain } from './dev/dev.ts';
import { estimatesDomains } from './estimates/domains.ts';
import { estimatorHomeDomains } from './estimatorhome/domains.ts';
import { fieldworkDomains } from './fieldwork/domains.ts';
import { leadsDomains } from './leads/domains.ts';
import { mapsDomains } from './maps/domains.ts';
import { mediaDomains } from './media/domains.ts';
import { messagingDomains } from './messaging/domains.ts';
import { Sockets } from './messaging/sockets.ts';
import { answer } from './offline/answer.ts';
import { once } from './offline/marks.ts';
import { syncDomain } from './offline/sync.ts';
import { signinDomains } from './signin/domains.ts';
import { signedIn } from './signin/session.ts';
import { treeInventoryDomains } from './treeinventory/domains.ts';
import { workordersDomains } from './workorders/domains.ts';

/** The subjects, in the order in which their seeds build on one another. */
const domains: Domain[] = [
  ...companyDomains,
  ...signinDomains,
  ...mediaDomains,
  ...mapsDomains,
  ...clientsDomains,
  ...leadsDomains,
  ...estimatesDomains,
  ...workordersDomains,
  ...fieldworkDomains,
  ...estimatorHomeDomains,
  ...treeInventoryDomains,
  ...messagingDomains,
  syncDomain(() => domains),
  devDomain,
];

export interface ServerOptions {
  /** The port to listen on; by default any free one. */
  port?: number;
  /** The address to listen on; by default only this machine is served. */
  host?: string;
  /** The folder to keep the data in; without one the data are lost when the server ends. */
  data?: string;
  /** Serves /dev to this machine. */
  devAids?: boolean;
  /** The server's address from outside, where it differs from the one asked. */
  publicUrl?: string;
  otherBuildUrl?: string;
}

interface RunningServer {
  url: string;
  port: number;
  /** Whether a user has a live connection. */
  isOnline(user: number): boolean;
  close(): Promise<void>;
}

export async function startServer(options: ServerOptions = {}): Promise<RunningServer> {
  const store = new Store(options.data);
  const sockets = new Sockets(store);
  const server: Server = {
    store,
    sockets,
    devAids: options.devAids ?? false,
    otherBuildUrl: options.otherBuildUrl,
    reset() {
      store.renew(() => domains.forEach((domain) => domain.seed?.(store)));
    },
  };
  // the seed's days are counted from today: a company that nobody has worked with follows the calendar
  if (!store.changed) server.reset();

  const http = createAdaptorServer({ fetch: appOf(server, options).fetch }) as HttpServer;
  sockets.attach(http);
  const connections = new Set<Socket>();
  http.on('connection', (connection) => {
    connections.add(connection);
    connection.once('close', () => connections.delete(connection));
  });
  await new Promise<void>((resolve, reject) => {
    http.once('error', reject).listen(options.port ?? 0, options.host ?? '127.0.0.1', resolve);
  });
  const { port } = http.address() as AddressInfo;

  let closing: Promise<void> | undefined;
  const close = async () => {
    // `closeAllConnections` passes over those that have become sockets
    for (const connection of connections) connection.destroy();
    await sockets.close();
    store.close();
  };
  return {
    url: `http://localhost:${port}/`,
    port,
    isOnline: (user) => sockets.isOnline(user),
    close: () => (closing ??= close()),
  };
}

function appOf(server: Server, options: ServerOptions): Hono<Env> {
  const { store, sockets } = server;
  const app = new Hono<Env>({ strict: false }); // a "/" at the end makes no difference

  const allowAnyOrigin = cors({
    origin: '*',
    allowMethods: ['GET', 'POST', 'PUT'],
    allowHeaders: [
      ...['authorization', 'version', 'role', 'firebase-token', 'device-id'],
      ...['content-type', 'x-jwt-token'],
    ],
    maxAge: 600,
  });
  // no web page may read the outbox, with its passcodes and reset links
  app.use((c, next) => (c.req.path.startsWith('/dev/') ? next() : allowAnyOrigin(c, next)));
  app.use((c, next) => {
    const web = options.publicUrl ?? new URL('/', c.req.url).href;
    c.set('web', web.endsWith('/') ? web : `${web}/`);
    return next();
  });

  for (const { calls = {}, routes } of domains) {
    for (const [name, call] of Object.entries(calls)) {
      const [method = '', path] = name.split(' ');
      app.on(method, `/app${path}`, async (c) => {
        const { user } = signedIn(store, c);
        const request = {
          store,
          sockets,
          user,
          web: c.var.web,
          params: c.req.param(),
          query: c.req.query(),
          body: await bodyOf(c, BODY_LIMITS.user),
        };
        return c.json(once(request, c.req.path, () => answer(method, call, request)));
      });
    }
    routes?.(app, server);
  }

  app.notFound(() => {
    throw new Refusal(404, 'There is nothing at this address');
  });
  app.onError((error, c) => {
    const { status, message, more } = refusalOf(error);
    return c.json({ status: false, message, error: message, ...more }, status);
  });
  return app;
}
