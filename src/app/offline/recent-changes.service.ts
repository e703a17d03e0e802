import { inject, Service } from '@angular/core';
import { CoreService } from '../core/core.service';
import { HttpService } from '../core/http.service';
import { paragraphsOf } from './merge/three-way';
import type { Payload } from './offline-request';
import { currentOwner } from './own-records';
import type { Call } from './temporary-ids';

const KEY = 'quorvin_recent_changes';
/** How many changes are remembered. */
const LATEST = 50;
/** Characters beyond which a call, such as the save of an estimate, is forgotten when the app ends. */
const LONG = 2000;

export interface OwnChange extends Call {
  /** Of each text in the body, the paragraphs that the user has typed. */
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
  /** Changes that aren't stored. */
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
    const stored = readStored(currentOwner(this.http));
    return [...stored, ...this.unstored].sort((a, b) => a.at - b.at);
  }

  /**
   * Remembers a change. `seen`: the record before it, as far as the caller knows. Returns the function that corrects its
   * body, once it is known what has become of it.
   */
  add(path: string, body: Payload, seen?: Payload): (now: Payload) => void {
    const others = this.all();
    const at = Math.max(Date.now(), (others.at(-1)?.at ?? 0) + 1);
    this.store([...others, { path, body, at, typed: seen && typedIn(body, seen) }]);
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
      console.error(error); // storage full
      localStorage.removeItem(KEY);
      this.unstored = latest;
    }
  }
}

function typedIn(body: Payload, seen: Payload): Payload {
  return Object.fromEntries(
    Object.entries(body).flatMap(([name, text]) => {
      if (typeof text !== 'string' || text === seen[name]) return [];
      const known = paragraphsOf(seen[name]);
      return [
        [
          name,
          paragraphsOf(text)
            .filter((it) => !known.includes(it))
            .join('\n'),
        ],
      ];
    }),
  );
}

function readStored(owner: string): Remembered[] {
  const stored = JSON.parse(localStorage.getItem(KEY) ?? 'null') as {
    owner: string;
    calls: Remembered[];
  } | null;
  return stored?.owner === owner ? stored.calls : [];
}
