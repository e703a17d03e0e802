import { InjectionToken, type Type } from '@angular/core';
import type { ComparedKey } from '../calls';
import type { Payload } from '../queue/offline-request';
import type { Call } from '../queue/temporary-ids';
import { hasRefused, Refused } from '../replay/outcome';
import type { Clash, MergeShape, Versions } from './three-way';

/** A call that is merged with what the server has. */
export interface MergedCall extends Call {
  /** Whether it was sent before without an answer, so that the server may have carried it out. */
  isTried?: boolean;
}

/** Gets a reply of the company's server; with a `body` by POST. Fails as `Refused` or `Unanswered`. */
export type Read = <T>(path: string, body?: Payload) => Promise<T>;

/**
 * Lets a call fail whose record the server refuses to read, for `SharedRecord.read`. Without it the record counts as gone, and
 * the call leaves as it is.
 */
export function failIfGone(failure: unknown): never {
  throw hasRefused(failure) ? new Refused(failure.message, failure.reply) : failure;
}

/** A clash as the user reads it, in their language. If `mine` and `theirs` are empty, only the name is shown. */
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
  const textsIn = (body: Payload) =>
    members.map((member) => textOf(member, body[member])).join(' – ');
  return { name: members.map(nameOf).join(', '), mine: textsIn(mine), theirs: textsIn(theirs) };
}

/**
 * The parts of a record that can be changed, by their member, or the first one of a group: the key of the part's name,
 * and a function that gives its value in words.
 */
export type Parts = Record<string, [key: string, textOf: (record: Payload) => string]>;

/**
 * Describes a clash in one of the `parts` of a record. If a member isn't among them, its raw name is shown. `nameOf`
 * gives a key's text.
 */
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
  /**
   * For a "decision": whether `read` gives what the user saw if the server has carried out an earlier try. Then what the
   * user is asked about is still to be done, or a colleague has undone it since. When the user goes on, it needs a new
   * idempotency key, as the server answers a repeat without doing anything.
   */
  readonly knowsOwnTry?: true;
  /**
   * Names that other calls about the same record have for its members, by the names in this call. A task's text is
   * `description` in the call of its form, and `task_desc` in the one that changes its status.
   */
  readonly aliases?: Record<string, string>;
  /**
   * Reads the record as the server has it now, in the form of the call's body. Undefined when it is gone. `seen`: what the
   * user saw, which may also say where to look, such as the day of a job. The member `about` isn't compared: it tells the
   * user what a question is about, such as the client, or whose hours on which day.
   */
  read(call: MergedCall, read: Read, seen: Payload[]): Promise<Payload | undefined>;
  /**
   * Brings the body of a "whole" record into another form, in which it can be merged with the other `versions`. `shape` and
   * `describe` know the record in that form, and `complete` turns it back.
   */
  open?(body: Payload, versions?: Versions): Payload;
  /**
   * Works out anew what follows from other members of the merged record, such as sums. `seen`: the versions that the user
   * knew, as bodies of the call. Here a "decision" may also get what only `read` finds out, such as the company's text for
   * an e-mail.
   */
  complete?(merged: Payload, theirs: Payload, seen: Payload[]): Payload;
  /**
   * Finds what speaks against the change though nobody has changed the same value: Olivia lowers a price, and the client has
   * signed the old total since. She then goes on all the same, or gives the change up. `merged`: the record as it would be
   * saved; `theirs`: as it is now. When she goes on, `doubts` is called again, with `theirs` in place of `seen`.
   */
  doubts?(merged: Payload, theirs: Payload, seen: Payload[], call: Call): ClashText[];
  describe(clash: Clash, call: Call): ClashText;
  /**
   * Tells the user what follows from a call that has waited, once the server has taken it. `made`: what the server has answered.
   * `seen`: as in `read`.
   */
  tellAfterWait?(call: Call, made: Payload, seen: Payload[]): Promise<void>;
  /**
   * Says why the server has refused a value that no two records may share, such as the number of a tree: gives the values
   * that the other records have. Undefined if that wasn't the reason.
   */
  taken?(call: MergedCall, read: Read): Promise<string[] | undefined>;
}

export type SharedRecordLoaders = Record<ComparedKey, () => Promise<Type<SharedRecord>>>;

/** Gets the loaders of the `SharedRecord` services, by the keys of their calls. */
export const SHARED_RECORDS = new InjectionToken<() => Promise<Partial<SharedRecordLoaders>>>(
  'sharedRecords',
  { factory: () => () => Promise.resolve({}) },
);
