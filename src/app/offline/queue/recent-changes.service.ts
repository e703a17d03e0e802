import { inject, Service } from '@angular/core';
import { CoreService } from '../../core/core.service';
import { HttpService } from '../../core/http.service';
import { saysSame } from '../merge/three-way';
import type { Payload } from './offline-request';
import { currentOwner } from '../cache/own-records';
import type { Call } from './temporary-ids';

const KEY = 'quorvin_recent_changes';
/** How many changes are remembered. */
const LATEST = 50;
/** Characters beyond which a call, such as the save of an estimate, is forgotten when the app ends. */
const LONG = 2000;

/** A change that the user has made of a record. */
export interface OwnChange extends Call {
  /** The old values of what the user has changed. Without it, all members of the body count as changed. */
  former?: Payload;
  /** The changed texts as the user has typed them. In `body` they may be joined with a colleague's words by now. */
  typed?: Payload;
}

interface Remembered extends OwnChange {
  /** When the change was made, in milliseconds. No other change has the same time, so this is also its id. */
  at: number;
}

/**
 * Remembers the user's latest changes, the oldest first, also those of other tabs and from before a restart of the app.
 * Olivia sets a price from 100 to 200, and then opens a list that still shows 100. If she changes it there, the 200 on the
 * server must not be taken for a colleague's.
 */
@Service()
export class RecentChanges {
  private readonly http = inject(HttpService);
  /** Changes that the device hasn't stored, or has stored with an older body. */
  private unstored: Remembered[] = [];

  constructor() {
    inject(CoreService)
      .on('logout')
      .subscribe(() => {
        this.unstored = [];
        localStorage.removeItem(KEY);
      });
  }

  all(): Remembered[] {
    const isOutdated = ({ at }: Remembered) => this.unstored.some((change) => change.at === at);
    const stored = readStored(currentOwner(this.http)).filter((change) => !isOutdated(change));
    return [...stored, ...this.unstored].sort((a, b) => a.at - b.at);
  }

  /**
   * Remembers a change. `seen`: the record before the change, as far as the caller knows. Returns a function that replaces
   * the change's body: call it with what was saved, or with `{}` if nothing was.
   */
  add(path: string, body: Payload, seen?: Payload): (saved: Payload) => void {
    const others = this.all();
    const at = Math.max(Date.now(), (others.at(-1)?.at ?? 0) + 1);
    const former = seen && formerOf(body, seen);
    this.store([...others, { path, body, at, former, typed: former && typedIn(body, former) }]);
    return (saved) => {
      const changes = this.all();
      const change = changes.find((remembered) => remembered.at === at);
      if (!change) return; // forgotten, or the user has signed out meanwhile
      change.body = saved;
      this.store(changes);
    };
  }

  private store(changes: Remembered[]): void {
    const latest = changes.slice(-LATEST);
    const isShort = ({ path, body }: Call) => JSON.stringify({ path, body }).length < LONG;
    const calls = latest.filter(isShort);
    this.unstored = latest.filter((change) => !calls.includes(change));
    try {
      localStorage.setItem(KEY, JSON.stringify({ owner: currentOwner(this.http), calls }));
    } catch (error) {
      console.error(error); // storage full: what it has already stays there, for other tabs and the next start
      this.unstored = latest;
    }
  }
}

/** The old values of the members that `body` changes. */
function formerOf(body: Payload, seen: Payload): Payload {
  const isChanged = (name: string) => body[name] !== undefined && !saysSame(body[name], seen[name]);
  // JSON leaves out a member that is undefined
  const former = (name: string) => [name, seen[name] ?? null];
  return Object.fromEntries(Object.keys(body).filter(isChanged).map(former));
}

/** The texts among the changed members of `body`. */
const typedIn = (body: Payload, former: Payload): Payload =>
  Object.fromEntries(
    Object.keys(former).flatMap((name) =>
      typeof body[name] === 'string' ? [[name, body[name]]] : [],
    ),
  );

function readStored(owner: string): Remembered[] {
  const stored = JSON.parse(localStorage.getItem(KEY) ?? 'null') as {
    owner: string;
    calls: Remembered[];
  } | null;
  return stored?.owner === owner ? stored.calls : [];
}
