/** A plain record: not a list, a date or another built-in object. */
export function isRecord(value: unknown): value is Record<string, unknown> {
  if (!value || typeof value !== 'object') return false;
  const prototype = Object.getPrototypeOf(value);
  return prototype === Object.prototype || prototype === null;
}

/** Merges the source into the target, record by record; lists, dates and plain values replace. */
export function copy(source: object, target: object): void {
  const into = target as Record<string, unknown>;
  for (const [key, value] of Object.entries(source)) {
    if (key === '__proto__') continue;
    if (!isRecord(value)) into[key] = value;
    else {
      if (!isRecord(into[key])) into[key] = {};
      copy(value, into[key] as object);
    }
  }
}
