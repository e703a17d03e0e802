import { deepEqual } from '../../core/records';
import type { Payload } from '../queue/offline-request';
import type { OwnChange } from '../queue/recent-changes.service';
import { briefVersions } from '../queue/waiting-work';
import { rewritten } from './join-texts';
import type { SharedRecord } from './shared-record';
import { changedMembers, isText, type MergeShape, saysSame } from './three-way';

type Value = [name: string, value: unknown];

/**
 * Gives the versions of a record that the server may have without a colleague's doing, for `mergeThree`. `shown`: the record
 * as a screen showed it when the user began with their change `body`. `earlier`: what they had changed in it before, the
 * oldest first, maybe on another screen. `replaced`: the record as they saw it before changes that are still queued.
 */
export function ownVersions(
  { aliases = {}, shape = {} }: Partial<Pick<SharedRecord, 'aliases' | 'shape'>>,
  body: Payload,
  shown: Payload,
  earlier: OwnChange[],
  replaced: Payload[],
): Payload[] {
  const rename = (version: Payload) => withAliases(version, aliases);
  const changes = earlier.map(({ body, former, typed }) => ({
    body: rename(body),
    former: former && rename(former),
    typed: typed && rename(typed),
  }));
  const changed = changedMembers(shown, body, shape);
  const texts = changed.filter((name) => isText(name, shape));
  const latest = withValues(shown, [
    ...changed
      .filter((name) => !isJoined(name, shape))
      .map((name): Value => [name, latestValue(name, shown[name], changes)]),
    ...texts.map((name): Value => [name, latestText(name, shown[name], changes)]),
  ]);
  // Olivia's change of a text from "Oak" to "Elm" is still queued, or was refused at first. Until the server takes it,
  // the server has "Oak", which is no colleague's text.
  const older = replaced.map(rename).map((version) => {
    const known = texts.filter((name) => name in version);
    return withValues(
      shown,
      known.map((name): Value => [name, version[name]]),
    );
  });
  const others = older.filter(
    (version, place) =>
      version !== shown && older.findIndex((first) => deepEqual(first, version)) === place,
  );
  if (others.length) return [shown, ...briefVersions(others), latest];
  return latest === shown ? [shown] : [shown, latest];
}

/** A version with the names by which the present call knows its members. Another call may name them otherwise. */
const withAliases = (version: Payload, aliases: Record<string, string>): Payload => ({
  ...Object.fromEntries(
    Object.entries(aliases).flatMap(([name, alias]) =>
      alias in version ? [[name, version[alias]]] : [],
    ),
  ),
  ...version,
});

/** A version with other values; the version itself if it says all of them already. */
function withValues(version: Payload, values: Value[]): Payload {
  const others = values.filter(([name, value]) => !saysSame(value, version[name]));
  return others.length ? { ...version, ...Object.fromEntries(others) } : version;
}

/** Whether a member is merged item by item or line by line, so that its latest value may have a colleague's words too. */
const isJoined = (name: string, shape: MergeShape) =>
  isText(name, shape) || [shape.sets, shape.added].some((names) => names?.includes(name));

/**
 * The value that a member has after the user's latest change, unless the screen is newer than that. Olivia has changed a
 * price from 100 to 200 on another screen. If this one still shows 100, the server may have her 200. If it shows 180, that
 * has come from Marcus since.
 *
 * Only the latest change counts: if she has gone on from 200 to 250, a 200 on the server is Marcus's, who has set it back.
 */
function latestValue(name: string, shown: unknown, changes: Omit<OwnChange, 'path'>[]): unknown {
  // a body may be the whole record, while `former` names only what the user has changed in it
  const own = changes.filter(({ body, former = body }) => name in body && name in former);
  const isScreenOlder = own.some(
    ({ body, former }) => !former || saysSame(former[name], shown) || saysSame(body[name], shown),
  );
  return isScreenOlder ? own.at(-1)!.body[name] : shown;
}

/** A text with the lines that the user has rewritten since the screen showed it. */
function latestText(name: string, shown: unknown, changes: Omit<OwnChange, 'path'>[]): string {
  const rewordings = changes.flatMap(({ body, former = {}, typed = {} }): [unknown, unknown][] =>
    [typed, former, body].every((version) => name in version) ? [[former[name], typed[name]]] : [],
  );
  return rewritten(shown, rewordings);
}
