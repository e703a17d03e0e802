/** The length of a text as the server counts it: a line break is two. */
export const serverLength = (text: string): number => text.replace(/\r\n?|\n/g, '\r\n').length;

/** The longest beginning, of whole characters, that isn't too long for the server. */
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

/** A text after an edit. The caret stands behind what was inserted. */
interface Edited {
  text: string;
  caret: number;
}

/** Keeps as much of an insertion as fits. What stood before and behind it is never cut. */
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
