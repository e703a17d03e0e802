import type { SharedRecord } from './shared-record';
import type { MergeShape } from './three-way';

// Who is asked whose value stays has to read what the value is. These types are for maps of such names: a name that is left
// out is an error of the compiler. `Body` has the members that are compared; without it, it is what `read` returns. The
// record's `shape` has to be declared `as const`.

type Described = Pick<SharedRecord, 'kind' | 'read' | 'shape'>;

type ReadBy<Record extends Described> = NonNullable<Awaited<ReturnType<Record['read']>>>;

/** The members that a type names, without an index signature. */
type Named<Body> = Body extends unknown
  ? keyof { [Name in keyof Body as string extends Name ? never : Name]: unknown }
  : never;

/** The members, or groups of members, in one of the lists of a shape. */
type Listed<Shape, List extends keyof MergeShape> = {
  [Name in List]: Shape extends { readonly [_ in Name]: readonly (infer Member)[] }
    ? Member
    : never;
}[List];

type Grouped<Shape> = Extract<Listed<Shape, 'groups'>, readonly unknown[]>;

/** Members that are sent as they are, or in which both people's changes are kept. A decision keeps nobody's changes. */
type NeverAsked<Record extends Described> =
  | Listed<Record['shape'], 'fixed' | 'added'>
  | (Record['kind'] extends 'decision' ? never : Listed<Record['shape'], 'texts' | 'sets'>);

type AskedMember<Record extends Described, Body> = Exclude<
  Named<Body>,
  'about' | NeverAsked<Record>
>;

/** A name for each member about which the user may be asked. */
export type MemberNames<Record extends Described, Body = ReadBy<Record>> = {
  [Member in AskedMember<Record, Body>]: string;
};

/** A name, or another description, for each such member; only for the first one of a group, as that is one question. */
export type PartNames<Record extends Described, Body = ReadBy<Record>, Name = string> = {
  [
    Member in
      | Exclude<AskedMember<Record, Body>, Grouped<Record['shape']>[number]>
      | Grouped<Record['shape']>[0]
  ]: Name;
};
