import type { SharedRecord } from './shared-record';
import type { MergeShape } from './three-way';

// Olivia and Marcus have both changed a price, and she is asked which one stays. The question has to name the value:
// "Price". These types are for the maps of such names, so that the compiler finds a member without a name. `Body` has
// the members that are compared; without it, it is what `read` returns. The record's `shape` has to be declared `as
// const`.

type Described = Pick<SharedRecord, 'kind' | 'read' | 'shape'>;

type ReadBy<Shared extends Described> = NonNullable<Awaited<ReturnType<Shared['read']>>>;

/** The members that a type names, without an index signature. */
type Named<Body> = Body extends unknown
  ? keyof { [Name in keyof Body as string extends Name ? never : Name]: Body[Name] }
  : never;

/** The members, or groups of members, in one of the lists of a shape. */
type Listed<Shape, List extends keyof MergeShape> = {
  [Name in List]: Shape extends Readonly<Record<Name, readonly (infer Member)[]>> ? Member : never;
}[List];

type Grouped<Shape> = Extract<Listed<Shape, 'groups'>, readonly unknown[]>;

/**
 * Members about which the user is never asked: they are sent as they are, or have both people's changes. In a decision
 * nothing is merged, so the user is asked about texts and sets too.
 */
type NeverAsked<Shared extends Described> =
  | Listed<Shared['shape'], 'fixed' | 'added'>
  | (Shared['kind'] extends 'decision' ? never : Listed<Shared['shape'], 'texts' | 'sets'>);

type AskedMember<Shared extends Described, Body> = Exclude<
  Named<Body>,
  'about' | NeverAsked<Shared>
>;

/** A name for each member about which the user may be asked. */
export type MemberNames<Shared extends Described, Body = ReadBy<Shared>> = Record<
  AskedMember<Shared, Body>,
  string
>;

/**
 * A name, or another description, for each member about which the user may be asked. A group is one question, so only
 * its first member has one.
 */
export type PartNames<Shared extends Described, Body = ReadBy<Shared>, Name = string> = Record<
  | Exclude<AskedMember<Shared, Body>, Grouped<Shared['shape']>[number]>
  | Grouped<Shared['shape']>[0],
  Name
>;
