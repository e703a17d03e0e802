import { isRecord } from '../../core/records';

/** The messages that the page for a new card posts to the window around its frame. */
export type CardFormMessage =
  | { type: 'size'; height?: number }
  | { type: 'saved' }
  | { type: 'cancelled' }
  | { type: 'errors'; texts: string[] };

const isText = (value: unknown) => typeof value === 'string' && !!value;

/** Reads a message of the card's page; undefined when it says nothing. Reports of errors are those without `pay`. */
export function readCardFormMessage(data: unknown): CardFormMessage | undefined {
  if (!isRecord(data)) return undefined;
  const { pay, height, cancel, success, error } = data;
  if (pay === true) {
    if (cancel === true) return { type: 'cancelled' };
    if (success === true) return { type: 'saved' };
    return { type: 'size', height: Number(height) > 0 ? Number(height) : undefined };
  }
  if (success === true) return undefined;
  // each field has a text or a list of texts
  const fields = isRecord(error) ? Object.values(error) : [error];
  const texts = fields.map((field) => [field].flat().filter(isText).join(' '));
  return { type: 'errors', texts: texts.filter(Boolean) };
}
