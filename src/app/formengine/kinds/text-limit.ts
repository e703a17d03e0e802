/** Length of a text as the server counts it, with two characters for a line break. */
export const serverLength = (text: string): number => text.replace(/\r\n?|\n/g, '\r\n').length;

/** Cuts a text to the server's limit, but never inside a character. */
function cutToLimit(text: string, limit: number): string {
  let kept = '';
  let length = 0;
  for (const character of text) {
    length += serverLength(character);
    if (length > limit) break;
    kept += character;
  }
  return kept;
}

/** A text after an edit, with the caret after the inserted part. */
interface Edited {
  text: string;
  caret: number;
}

/** Shortens an insertion so that the whole text fits the limit. The existing text is never cut. */
export function fitEdit(before: string, edited: Edited, limit: number): Edited {
  const { text, caret } = edited;
  if (serverLength(text) <= Math.max(limit, serverLength(before))) return edited;
  const tail = text.slice(caret);
  let start = 0;
  while (start < before.length - tail.length && before[start] === text[start]) start++;
  const head = text.slice(0, start);
  const inserted = cutToLimit(text.slice(start, caret), limit - serverLength(head + tail));
  return { text: head + inserted + tail, caret: start + inserted.length };
}
