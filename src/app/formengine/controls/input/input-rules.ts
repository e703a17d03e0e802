export const WInputType = {
  PASSWORD: 'password',
  CHECKBOX: 'checkbox',
  NUMBER: 'number',
  EMAIL: 'email',
  RADIO: 'radio',
  DATE: 'date',
  TIME: 'time',
  TEXT: 'text',
  TEL: 'tel',
} as const;
export type WInputType = (typeof WInputType)[keyof typeof WInputType];

const LARGEST_NUMBER = 1_000_000;

/** The name of an item: the item itself if it is a text, otherwise its field `field`, or else `name`. */
export function itemName(item: unknown, field: string): string {
  if (!item || typeof item !== 'object') return String(item ?? '');
  const record = item as Record<string, unknown>;
  return String(record[field] ?? record['name'] ?? '');
}

/** Finds the first item with this name, ignoring case. */
export function findItem(items: readonly unknown[], field: string, name: string): unknown {
  return items.find((item) => itemName(item, field).toLowerCase() === name.toLowerCase());
}

export function capNumber(text: string, max?: number | string | null): string {
  const limit = Number(max) || LARGEST_NUMBER;
  return parseFloat(text) > limit ? String(limit) : text;
}
