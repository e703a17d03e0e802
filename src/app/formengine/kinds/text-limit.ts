/** The length of a text as the server counts it: a line break is two. */
export const serverLength = (text: string): number => text.replace(/\r\n?|\n/g, '\r\n').length;

/** The longest beginning, of whole characters, that isn't too long for the server. */
export function cutToLimit(text: string, limit: number): string {
  let kept = '';
  let length = 0;
  for (const character of text) {
    length += serverLength(character);
    if (length > limit) break;
    kept += character;
  }
  return kept;
}
