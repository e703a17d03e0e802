/** Starts the company server: puts the domains together over one store. */
import type { AddressInfo } from 'node:net';
import { createAdaptorServer } from '@hono/node-server';
import { Hono } from 'hono';
import { cors } from 'hono/cors';
import { addressesDomain } from './addresses.ts';
import { answer } from './answer.ts';
import { calendarDomain } from './calendar.ts';
import { captchaDomain } from './captcha.ts';
import { seedCatalogue } from './catalogue.seed.ts';
import { catalogueDomain } from './catalogue.ts';
import { seedClients } from './clients.seed.ts';
import { clientsDomain } from './clients.ts';
import { companyDomain } from './company.ts';
import { contactsDomain } from './contacts.ts';
import { devDomain } from './dev.ts';
import { bodyOf, type Domain, type Env, Refusal, refusalOf, type Server } from './domain.ts';
import { seedEstimates } from './estimates.seed.ts';
import { estimatesDomain } from './estimates.ts';
import { filesDomain } from './files.ts';
import { mapsDomain } from './maps.ts';
import { seedLeads } from './leads.seed.ts';
import { leadsDomain } from './leads.ts';
import { paintDomain } from './paint.ts';
import { once } from './marks.ts';
import { passwordDomain } from './password.ts';
import { sessionDomain, signedIn } from './session.ts';
import { siteDomain } from './site.ts';
import { Store } from './store.ts';
import { syncDomain } from './sync.ts';
import { tagsDomain } from './tags.ts';
import { seedTasks } from './tasks.seed.ts';
import { tasksDomain } from './tasks.ts';
import { taxesDomain } from './taxes.ts';
import { trackerDomain } from './tracker.ts';
import { uploadsDomain } from './uploads.ts';
import { usersDomain } from './users.ts';
import { workordersDomain } from './workorders.ts';

/** In the order in which their seeds build on one another. */
const domains: Domain[] = [
  companyDomain,
  taxesDomain,
  usersDomain,
  trackerDomain,
  { ...catalogueDomain, seed: seedCatalogue },
  tagsDomain,
  filesDomain,
  { ...clientsDomain, seed: seedClients },
  contactsDomain,
  addressesDomain,
  { ...leadsDomain, seed: seedLeads },
  { ...estimatesDomain, seed: seedEstimates },
  workordersDomain,
  { ...tasksDomain, seed: seedTasks },
  uploadsDomain,
  paintDomain,
  syncDomain(() => domains),
  sessionDomain,
  passwordDomain,
  captchaDomain,
  calendarDomain,
  mapsDomain,
  siteDomain,
  devDomain,
];

export interface ServerOptions {
  /** Without a port, any free one. */
  port?: number;
  /** Without a host, only this machine is served. */
  host?: string;
  /** Folder to keep the data in; without one they are gone at the end. */
  data?: string;
  /** Serves /dev to this machine. */
  devAids?: boolean;
  /** The server's address from outside, where it differs from the one asked. */
  publicUrl?: string;
  otherBuildUrl?: string;
}

export async function startServer(
  options: ServerOptions = {},
): Promise<{ url: string; port: number; close(): Promise<void> }> {
  const store = new Store(options.data);
  const server: Server = {
    store,
    devAids: options.devAids ?? false,
    otherBuildUrl: options.otherBuildUrl,
    reset() {
      store.renew(() => domains.forEach((domain) => domain.seed?.(store)));
    },
  };
  // the seed's days are counted from today: a company that nobody has worked with follows the calendar
  if (!store.changed) server.reset();

  const http = createAdaptorServer({ fetch: appOf(server, options).fetch });
  await new Promise<void>((resolve, reject) => {
    http.once('error', reject).listen(options.port ?? 0, options.host ?? '127.0.0.1', resolve);
  });
  const { port } = http.address() as AddressInfo;

  let closing: Promise<void> | undefined;
  const close = () =>
    new Promise<void>((resolve) => {
      http.close(() => resolve());
      if ('closeAllConnections' in http) http.closeAllConnections();
    }).then(() => store.close());
  return { url: `http://localhost:${port}/`, port, close: () => (closing ??= close()) };
}

function appOf(server: Server, options: ServerOptions): Hono<Env> {
  const { store } = server;
  const app = new Hono<Env>({ strict: false }); // a "/" at the end makes no difference

  app.use(
    cors({
      origin: '*',
      allowMethods: ['GET', 'POST', 'PUT'],
      allowHeaders: [
        ...['authorization', 'version', 'role', 'firebase-token', 'device-id'],
        ...['content-type', 'x-jwt-token'],
      ],
      maxAge: 600,
    }),
  );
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
          user,
          web: c.var.web,
          params: c.req.param(),
          query: c.req.query(),
          body: await bodyOf(c),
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
