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

/** A text is its own name; a record has it in that field, or else in `name`. */
export function itemName(item: unknown, field: string): string {
  if (!item || typeof item !== 'object') return String(item ?? '');
  const record = item as Record<string, unknown>;
  return String(record[field] ?? record['name'] ?? '');
}

/** The first item of that name, in capitals or not. */
export function findItem(items: readonly unknown[], field: string, name: string): unknown {
  return items.find((item) => itemName(item, field).toLowerCase() === name.toLowerCase());
}

export function capNumber(text: string, max?: number | string | null): string {
  const limit = Number(max) || LARGEST_NUMBER;
  return parseFloat(text) > limit ? String(limit) : text;
}
