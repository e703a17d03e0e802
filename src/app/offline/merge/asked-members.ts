import type { SharedRecord } from './shared-record';
import type { MergeShape } from './three-way';

// Who is asked whose value stays has to read what the value is. These types are for maps of such names: a name that is left
// out is an error of the compiler. `Body` has the members that are compared; without it, it is what `read` returns. The
// record's `shape` has to be declared `as const`.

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

/** Members that are sent as they are, or in which both people's changes are kept. A decision keeps nobody's changes. */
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

/** A name, or another description, for each such member; only for the first one of a group, as that is one question. */
export type PartNames<Shared extends Described, Body = ReadBy<Shared>, Name = string> = Record<
  | Exclude<AskedMember<Shared, Body>, Grouped<Shared['shape']>[number]>
  | Grouped<Shared['shape']>[0],
  Name
>;
