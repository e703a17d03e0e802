/**
 * A stored drawing may have been written by anybody in the company. The canvas library trusts what it is given: it
 * downloads the address of an image or a pattern, and copies every field onto its objects, over their methods too.
 * So only the types and fields that the editor writes are read back, and only as much as a phone can draw.
 */
import { isRecord } from '../../core/records';

const TYPES = /^(group|path|circle|rect|i-?text|textbox)$/i;

const isNumber = (value: unknown) => typeof value === 'number' && Math.abs(value) <= 100_000;
const isWord = (value: unknown) => typeof value === 'string' && value.length <= 100;

const FIELDS: [isSound: (value: unknown) => boolean, names: string][] = [
  [isNumber, 'left top width height scaleX scaleY skewX skewY angle opacity radius rx ry'],
  [isNumber, 'strokeWidth strokeMiterLimit fontSize lineHeight'],
  [isWord, 'type name originX originY strokeLineCap strokeLineJoin fillRule paintFirst'],
  [isWord, 'fontFamily fontWeight textAlign direction'],
  [(value) => value === null || isWord(value), 'fill stroke'],
  [(value) => typeof value === 'boolean', 'flipX flipY underline'],
];

/** Cost of drawing, counted in segments of a path. Objects beyond the budget are left out. */
const COST = { object: 50, letter: 20, budget: 300_000 };

/** Count of numbers after each command of a serialised path. */
const COMMANDS: Partial<Record<string, number>> = { M: 2, L: 2, Q: 4, C: 6, Z: 0 };

const isSegment = (segment: unknown) =>
  Array.isArray(segment) &&
  typeof segment[0] === 'string' &&
  COMMANDS[segment[0]] === segment.length - 1 &&
  segment.slice(1).every(isNumber);

/** Reads the objects of a stored drawing that are safe to rebuild. */
export function safeObjects(stored: unknown): object[] {
  let budget = COST.budget;
  const affords = (cost: number) => (budget -= cost) >= 0;

  const readList = (list: unknown, isInGroup: boolean): object[] =>
    Array.isArray(list) ? list.flatMap((object) => read(object, isInGroup) ?? []) : [];

  function read(object: unknown, isInGroup: boolean): object | undefined {
    if (!isRecord(object)) return undefined;
    const { type, text, path, objects } = object;
    if (typeof type !== 'string' || !TYPES.test(type) || !affords(COST.object)) return undefined;
    const fields = soundFields(object);
    if (/group/i.test(type)) {
      const members = isInGroup ? [] : readList(objects, true);
      return members.length ? { ...fields, objects: members } : undefined;
    }
    if (/text/i.test(type)) {
      const isSound = typeof text === 'string' && affords(text.length * COST.letter);
      return isSound ? { ...fields, text } : undefined;
    }
    if (/path/i.test(type)) {
      const isSound = Array.isArray(path) && affords(path.length) && path.every(isSegment);
      return isSound ? { ...fields, path } : undefined;
    }
    return fields;
  }

  return readList(stored, false);
}

function soundFields(object: Record<string, unknown>): object {
  const names = FIELDS.flatMap(([isSound, names]) =>
    names.split(' ').filter((name) => isSound(object[name])),
  );
  return Object.fromEntries(names.map((name) => [name, object[name]]));
}
