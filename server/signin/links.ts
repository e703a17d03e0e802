/** Links that let a user do one thing without signing in. Each is valid for one use within an hour. */
import { randomUUID } from 'node:crypto';
import { type Row, type Store, table } from '../core/store.ts';
import { type User, users } from './users.ts';

type Purpose = 'password' | 'calendar';

const links = table<Row & { code: string; purpose: Purpose; user: number; time: number }>('links', {
  purpose: 'traffic',
});

/** Creates a link for one purpose, and returns the code that its address contains. */
export function linkCode(store: Store, purpose: Purpose, user: User): string {
  const code = randomUUID();
  store.add(links, { code, purpose, user: user.id, time: Date.now() });
  return code;
}

/** Finds the user for whom a link was made; undefined when it has expired. */
export function linkOwner(store: Store, purpose: Purpose, code: string): User | undefined {
  const link = store.find(links, { code, purpose });
  const user = link && Date.now() - link.time < 60 * 60_000 && store.get(users, link.user);
  return user && !user.inactive ? user : undefined;
}

/** Ends all of a user's links for a purpose, once one of them has been used. */
export function endLinks(store: Store, purpose: Purpose, user: User): void {
  for (const { id } of store.list(links, { purpose, user: user.id })) store.remove(links, id);
}
