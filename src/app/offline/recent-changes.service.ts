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

interface Kept {
  owner: string;
  calls: OwnChange[];
}

/**
 * Remembers the user's latest changes, the oldest first, also those from before a restart of the app. A screen or a
 * cached record that is older than a change doesn't show it, and it must not be taken for a colleague's.
 */
@Service()
export class RecentChanges {
  private readonly http = inject(HttpService);
  private kept?: Kept;

  constructor() {
    inject(CoreService)
      .on('logout')
      .subscribe(() => {
        this.kept = undefined;
        localStorage.removeItem(KEY);
      });
  }

  all(): OwnChange[] {
    const owner = currentOwner(this.http);
    if (this.kept?.owner !== owner) this.kept = readKept(owner) ?? { owner, calls: [] };
    return this.kept.calls;
  }

  /**
   * Remembers a change. `seen`: the record before it, as far as the caller knows. Returns the function that corrects its
   * body, once it is known what has become of it.
   */
  add(path: string, body: Payload, seen?: Payload): (now: Payload) => void {
    const call: OwnChange = { path, body, typed: seen && typedIn(body, seen) };
    const calls = [...this.all().slice(1 - LATEST), call];
    this.kept = { ...this.kept!, calls };
    this.write();
    return (now) => {
      call.body = now;
      this.write();
    };
  }

  private write(): void {
    if (!this.kept) return; // the user has signed out meanwhile
    const isShort = ({ path, body }: Call) => JSON.stringify({ path, body }).length < LONG;
    const calls = this.kept.calls.filter(isShort);
    try {
      localStorage.setItem(KEY, JSON.stringify({ ...this.kept, calls }));
    } catch (error) {
      console.error(error); // storage full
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

function readKept(owner: string): Kept | undefined {
  const kept = JSON.parse(localStorage.getItem(KEY) ?? 'null') as Kept | null;
  return kept?.owner === owner ? kept : undefined;
}
