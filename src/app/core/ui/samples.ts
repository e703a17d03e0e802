// Part of the app's interface, not used by its screens.

// Sample data for screens under construction.

const letters = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789';

const entries: Record<string, (index: number) => unknown> = {
  number: (index) => index + 1,
  text: () => text(),
  date: (index) => new Date(Date.now() + index * 86_400_000),
};

/** Makes a list of sample values: numbers from 1, random texts or coming days; any other kind is repeated as it is. */
export function arr(count = 10, kind: unknown = 'number'): unknown[] {
  const entry = typeof kind === 'string' && Object.hasOwn(entries, kind) ? entries[kind] : null;
  return Array.from({ length: count }, (_, index) => (entry ? entry(index) : kind));
}

export function text(length = 10): string {
  const letter = () => letters[Math.floor(Math.random() * letters.length)];
  return Array.from({ length }, letter).join('');
}
