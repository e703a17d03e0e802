import { InjectionToken, type Type } from '@angular/core';
import type { ComparedKey } from '../calls';
import type { Payload } from '../queue/offline-request';
import type { Call } from '../queue/temporary-ids';
import type { Clash, MergeShape, Versions } from './three-way';

/** A call that is merged. `isTried`: the server may have carried it out, and only its answer was lost. */
export interface MergedCall extends Call {
  isTried?: boolean;
}

/** Gets a reply of the company's server; with a `body` by POST. Fails as `Refused` or `Unanswered`. */
export type Read = <T>(path: string, body?: Payload) => Promise<T>;

/** A clash as the user reads it; all texts come translated. Without `mine` and `theirs` only the name is shown. */
export interface ClashText {
  /** Name of what both have changed, such as "Stump grinding: Price"; or a whole question. */
  name: string;
  mine: string;
  theirs: string;
}

/** A clash as the dialog "clashes" shows it. */
export type ClashRow = ClashText & Pick<Clash, 'key' | 'isClosed'>;

/** Describes a clash in members that each have a name and a text of their own. */
export function clashInMembers(
  { members, mine = {}, theirs = {} }: Clash,
  nameOf: (member: string) => string,
  textOf = (_member: string, value: unknown) => String(value ?? ''),
): ClashText {
  const textsIn = (body: Payload) => members.map((it) => textOf(it, body[it])).join(' – ');
  return { name: members.map(nameOf).join(', '), mine: textsIn(mine), theirs: textsIn(theirs) };
}

/** Names the parts of a record that can be changed, by the first member of their group, with their values in words. */
export type Parts = Record<string, [key: string, textOf: (record: Payload) => string]>;

/** Describes a clash in one of the `parts` of a record; a part without a row has its raw name. `nameOf` gives a key's text. */
export function clashInParts(
  { members: [member], mine = {}, theirs = {} }: Clash,
  { groups = [] }: MergeShape,
  parts: Parts,
  nameOf: (key: string) => string,
): ClashText {
  const [first = member] = groups.find((group) => group.includes(member)) ?? [];
  const asItIs = (record: Payload) => String(record[first] ?? '');
  const [key, textOf] = parts[first] ?? [first, asItIs];
  return { name: nameOf(key), mine: textOf(mine), theirs: textOf(theirs) };
}

/**
 * A kind of call that changes a record which a colleague may change at the same time. Implement it as a service, and
 * name that in `shell/shared-records.ts`.
 */
export interface SharedRecord {
  /**
   * - "changes": the server keeps what isn't sent, so only what the user has changed goes out.
   * - "whole": the server takes the whole record.
   * - "decision": nothing is merged. The call is right only while the record is what the user has seen.
   */
  readonly kind: 'changes' | 'whole' | 'decision';
  readonly shape: MergeShape;
  /** What other calls about the same record call its members, by the names that this call uses. */
  readonly aliases?: Record<string, string>;
  /**
   * The record as the server has it now, in the form of the call's body. Nothing when it is gone. `seen`: what the user
   * saw, which may also say where to look. The member `about` is no part of it: it tells the user what a question is about,
   * such as the client, or whose hours on which day.
   */
  read(call: MergedCall, read: Read, seen: Payload[]): Promise<Payload | undefined>;
  /**
   * Brings the body of a "whole" record into another form, in which it can be merged with the other `versions`; `shape` and
   * `describe` mean that one. `complete` turns it back.
   */
  open?(body: Payload, versions?: Versions): Payload;
  /**
   * Works out anew what follows from other members of the merged record, such as sums. `seen`: the versions that the user
   * knew, as bodies of the call. A "decision" may get here what is known only once the record has been read.
   */
  complete?(merged: Payload, theirs: Payload, seen: Payload[]): Payload;
  /**
   * What the change rests on and is no longer as the user saw it, though nobody has changed the same: the client has signed
   * the total, or a colleague has booked the crew. The user then goes on all the same or gives the change up. `merged`:
   * the record as it would be saved; `theirs`: as it is now. After "Go on all the same" this is asked once more, with
   * `theirs` as what the user has seen.
   */
  doubts?(merged: Payload, theirs: Payload, seen: Payload[], call: Call): ClashText[];
  describe(clash: Clash, call: Call): ClashText;
  /**
   * The values that others have now of what no two records may share, for a call that was refused. Undefined when that isn't
   * why, as the record itself has it.
   */
  taken?(call: MergedCall, read: Read): Promise<string[] | undefined>;
}

export type SharedRecordLoaders = Record<ComparedKey, () => Promise<Type<SharedRecord>>>;

/** Gets the loaders of the `SharedRecord` services, by the keys of their calls. */
export const SHARED_RECORDS = new InjectionToken<() => Promise<Partial<SharedRecordLoaders>>>(
  'sharedRecords',
  { factory: () => () => Promise.resolve({}) },
);
