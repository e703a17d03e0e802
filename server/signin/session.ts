/** Sessions: signing in, renewing the token, signing out. */
import { randomBytes, randomInt, randomUUID } from 'node:crypto';
import { getConnInfo } from '@hono/node-server/conninfo';
import type { Context } from 'hono';
import { bodyOf, type Domain, type Env, Refusal, type Server, text } from '../core/domain.ts';
import { type Row, type Store, table } from '../core/store.ts';
import { sendEmail } from '../messaging/outbox.ts';
import { spendAnswer } from './captcha.ts';
import { endLinks } from './links.ts';
import type { TokenClaims } from './records.ts';
import { readToken, signToken } from './tokens.ts';
import { hasPassword, type User, userRow, users } from './users.ts';

/** A session lasts from a sign-in to the sign-out, with all tokens of one device. */
interface Session extends Row {
  user: number;
  device: string;
  pushToken: string;
  /** Time in milliseconds: all tokens that were issued until then have expired. */
  expired?: number;
}
interface Failure extends Row {
  username: string;
  address: string;
  time: number;
}
interface Passcode extends Row {
  ukey: string;
  code: string;
  user: number;
  time: number;
  tries: number;
}
interface Claims extends TokenClaims {
  session: number;
  issued: number; // ms
}

export const sessions = table<Session>('sessions', { purpose: 'session' });
const secrets = table<Row & { secret: string }>('secrets', { purpose: 'session' });
const failures = table<Failure>('failures', { purpose: 'traffic' });
const passcodes = table<Passcode>('passcodes', { purpose: 'traffic' });

const minute = 60_000;
const day = 24 * 60 * minute;

function secretOf(store: Store): string {
  const { secret } =
    store.list(secrets)[0] ?? store.add(secrets, { secret: randomBytes(32).toString('base64url') });
  return secret;
}

function tokenOf(store: Store, user: User, session: number, web: string) {
  const row = userRow(user, web);
  const claims: Claims = {
    exp: Math.floor(Date.now() / 1000) + 8 * 60 * 60,
    user_id: user.id,
    chatusername: row.full_name,
    user_pic: row.picture,
    firstname: row.firstname,
    lastname: row.lastname,
    user_email: row.user_email,
    emp_phone: row.emp_phone,
    color: row.color,
    emp_check_work_time: row.emp_check_work_time,
    emp_start_time: row.emp_start_time,
    permissions: user.permissions,
    roles: { estimator: user.estimator, fieldworker: user.fieldworker },
    session,
    issued: Date.now(),
  };
  return signToken(claims, secretOf(store));
}

function claimsOf(store: Store, token = ''): Claims {
  const claims = readToken<Claims>(token, secretOf(store));
  if (!claims) throw new Refusal(401, 'Incorrect Token');
  return claims;
}

const tokenIn = ({ req }: Context) => req.header('authorization');

/** Finds the session and the user of the request's token; an expired token is accepted for `grace` ms more. */
export const signedIn = (store: Store, c: Context, grace = 0) =>
  signedInWith(store, tokenIn(c), grace);

/** Finds the user of a request that is opened by its address alone, so that the token may be in the query. */
export const signedInByAddress = (store: Store, c: Context) =>
  signedInWith(store, tokenIn(c) || c.req.query('authorization'));

export function signedInWith(store: Store, token: string | undefined, grace = 0) {
  const claims = claimsOf(store, token);
  const session = store.get(sessions, claims.session);
  const user = session && store.get(users, session.user);
  if (!user) throw new Refusal(401, 'Unregistered Token');
  const { expired = 0 } = session;
  const end = claims.issued <= expired ? expired : claims.exp * 1000;
  if (Date.now() >= end + grace) {
    throw new Refusal(401, grace ? 'Unregistered Token' : 'Expired Token');
  }
  return { session, user };
}

/** Deactivates a user or activates them again. An inactive user can't sign in, and is signed out everywhere. */
export function setInactive(server: Server, user: number, inactive: boolean): void {
  server.store.change(users, user, { inactive });
  if (inactive) endSessions(server, user);
}

/** Lets all tokens expire that were issued so far; their sessions go on. */
export function expireTokens(store: Store): void {
  for (const { id } of store.list(sessions)) store.change(sessions, id, { expired: Date.now() });
}

export function endSessions(server: Server, user: number): void {
  for (const { id } of server.store.list(sessions, { user })) endSession(server, id);
}

function endSession({ store, sockets }: Server, session: number): void {
  store.remove(sessions, session);
  sockets.disconnect(session);
}

function recentFailures(store: Store, username: string, address: string): Failure[] {
  return store
    .list(failures)
    .filter((one) => one.username === username || one.address === address)
    .filter(({ time }) => Date.now() - time < 15 * minute);
}

/** Finds the passcode that belongs to a key, while it is still valid. */
function passcodeOf(store: Store, user: User | undefined, ukey: string): Passcode | undefined {
  const found = user && store.find(passcodes, { user: user.id, ukey });
  return found && found.tries < 5 && Date.now() - found.time < 10 * minute ? found : undefined;
}

function sendPasscode(store: Store, user: User): Passcode {
  for (const { id } of store.list(passcodes, { user: user.id })) store.remove(passcodes, id);
  const letters = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789'; // none that look alike
  const code = Array.from({ length: 6 }, () => letters[randomInt(letters.length)]).join('');
  sendEmail(
    store,
    user.email,
    'Your passcode',
    `Your passcode is ${code}. It holds for 10 minutes.`,
  );
  return store.add(passcodes, {
    ukey: randomUUID(),
    code,
    user: user.id,
    time: Date.now(),
    tries: 0,
  });
}

/** Refuses a sign-in until the user has entered the passcode from their e-mail. */
function checkPasscode(store: Store, user: User, sent: Passcode | undefined, key: string): void {
  if (sent && key === sent.code) return store.remove(passcodes, sent.id);
  if (sent && key) store.change(passcodes, sent.id, { tries: ++sent.tries });
  const { ukey } = sent && sent.tries < 5 ? sent : sendPasscode(store, user);
  const message = key ? 'This passcode is not valid' : 'Enter the passcode from your e-mail';
  throw new Refusal(419, message, { data: { ukey } });
}

function signIn(store: Store, body: Record<string, unknown>, address: string, web: string) {
  const username = text(body.username).trim().toLowerCase();
  const user = store.find(users, { email: username });
  const passcode = passcodeOf(store, user, text(body.ukey));

  // a user who has come as far as the passcode has answered the captcha
  const failed = recentFailures(store, username, address);
  const answer = text(body['g-recaptcha-response']);
  if (failed.length >= 3 && !passcode && !spendAnswer(store, answer)) {
    throw new Refusal(422, 'Captcha required');
  }
  if (!hasPassword(user, text(body.password)) || !user || user.inactive) {
    store.add(failures, { username, address, time: Date.now() });
    throw new Refusal(401, 'Incorrect Credentials');
  }
  if (user.passcode) {
    checkPasscode(store, user, passcode, text(body.mfa_key).trim().toUpperCase());
  }
  for (const { id } of failed) store.remove(failures, id);
  const session = store.add(sessions, { user: user.id, device: '', pushToken: '' });
  return { Token: tokenOf(store, user, session.id, web) };
}

const addressOf = (c: Context<Env>) => getConnInfo(c).remote.address ?? '';

export const sessionDomain: Domain = {
  routes(app, server) {
    const { store, otherBuildUrl } = server;

    // asked before the sign-in: whether this is the address of the company that was typed
    app.get('/app/settings/online', (c) => {
      const { hostname } = new URL(c.req.url);
      const named = hostname !== 'localhost' && !/^[\d.]+$|^\[/.test(hostname); // no IP address
      if (named && hostname.split('.')[0] !== 'fernhollow')
        throw new Refusal(404, 'Unknown company');
      // the app goes there itself: with a `Location` the browser would follow unasked
      if (otherBuildUrl) return c.json({ url: otherBuildUrl }, 301);
      return c.json({ status: true });
    });

    app.post('/app/auth', async (c) => {
      const data = signIn(store, await bodyOf(c), addressOf(c), c.var.web);
      return c.json({ status: true, data });
    });

    app.get('/app/token/refresh', (c) => {
      const { session, user } = signedIn(store, c, 30 * day);
      const data = { Token: tokenOf(store, user, session.id, c.var.web) };
      return c.json({ status: true, data });
    });

    app.get('/app/auth/logout', (c) => {
      const { session, user_id } = claimsOf(store, tokenIn(c));
      store.transaction(() => {
        // A browser may leave the calendar's window open for whoever uses it next.
        if (store.get(sessions, session)) endLinks(store, 'calendar', store.need(users, user_id));
        endSession(server, session);
      });
      return c.json({ status: true });
    });

    app.get('/app/auth/device/:pushToken', (c) => {
      const { session } = signedIn(store, c);
      const pushToken = c.req.param('pushToken');
      const device = c.req.header('device-id') ?? '';
      // the phone's former user gets no more messages on it, even if they never signed out
      for (const other of [
        ...store.list(sessions, { pushToken }),
        ...(device ? store.list(sessions, { device }) : []),
      ]) {
        store.change(sessions, other.id, { pushToken: '' });
      }
      store.change(sessions, session.id, { pushToken, device });
      return c.json({ status: true });
    });
  },
};
