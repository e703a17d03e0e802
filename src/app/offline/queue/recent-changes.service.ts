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

export interface OwnChange extends Call {
  /** What the members that the user has changed were before. Without it, all members of the body count as changed. */
  former?: Payload;
  /** The texts that they have changed, as they have typed them: the server may have joined a colleague's words with them. */
  typed?: Payload;
}

interface Remembered extends OwnChange {
  /** When it was made. It differs from that of every other change, and so names it. */
  at: number;
}

/**
 * Remembers the user's latest changes, the oldest first, also those of other tabs and from before a restart of the app. A
 * screen or a cached record that is older than a change doesn't show it, and it must not be taken for a colleague's.
 */
@Service()
export class RecentChanges {
  private readonly http = inject(HttpService);
  /** Changes that aren't stored, or not as they are now. */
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
    const isNewer = ({ at }: Remembered) => this.unstored.some((call) => call.at === at);
    const stored = readStored(currentOwner(this.http)).filter((call) => !isNewer(call));
    return [...stored, ...this.unstored].sort((a, b) => a.at - b.at);
  }

  /**
   * Remembers a change. `seen`: the record before it, as far as the caller knows. Returns the function that corrects its
   * body, once it is known what has become of it.
   */
  add(path: string, body: Payload, seen?: Payload): (now: Payload) => void {
    const others = this.all();
    const at = Math.max(Date.now(), (others.at(-1)?.at ?? 0) + 1);
    const former = seen && formerOf(body, seen);
    this.store([...others, { path, body, at, former, typed: former && typedIn(body, former) }]);
    return (now) => {
      const calls = this.all();
      const call = calls.find((it) => it.at === at);
      if (!call) return; // forgotten, or the user has signed out meanwhile
      call.body = now;
      this.store(calls);
    };
  }

  private store(all: Remembered[]): void {
    const latest = all.slice(-LATEST);
    const isShort = ({ path, body }: Call) => JSON.stringify({ path, body }).length < LONG;
    const calls = latest.filter(isShort);
    this.unstored = latest.filter((call) => !calls.includes(call));
    try {
      localStorage.setItem(KEY, JSON.stringify({ owner: currentOwner(this.http), calls }));
    } catch (error) {
      console.error(error); // storage full: what it has already stays there, for other tabs and the next start
      this.unstored = latest;
    }
  }
}

function formerOf(body: Payload, seen: Payload): Payload {
  const isChanged = (name: string) => body[name] !== undefined && !saysSame(body[name], seen[name]);
  // an undefined one wouldn't be stored
  const former = (name: string) => [name, seen[name] ?? null];
  return Object.fromEntries(Object.keys(body).filter(isChanged).map(former));
}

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
