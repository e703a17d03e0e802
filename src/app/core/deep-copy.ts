import { isRecord } from './records';

/**
 * Copies lists and records deeply, each part replaced by what `replace` returns for it. Texts are shared with the
 * original: `structuredClone` copies them, and in a form with photos that blocks a phone for a second.
 */
export function deepCopy<T>(original: T, replace = (part: unknown): unknown => part): T {
  const copied = (value: unknown): unknown => {
    const other = replace(value);
    if (other !== value) return other;
    if (Array.isArray(value)) return value.map(copied);
    if (!isRecord(value)) return value;
    return Object.fromEntries(Object.entries(value).map(([name, part]) => [name, copied(part)]));
  };
  return copied(original) as T;
}
