/** Signs that stand for the editor's formatting in a message. A pair of them must be in the same line. */
const MARKS: Record<string, [opening: string, closing: string]> = {
  strong: ['*', '*'],
  em: ['~', '~'],
  s: ['_', '_'],
  u: ['<span style="text-decoration: underline;">', '</span>'],
};

/**
 * Converts the editor's HTML into the text of a message: with signs for the formatting and with new lines. Typed markup
 * stays text.
 */
export function toMessageText(html: string): string {
  let text = '';
  let open: string[] = [];
  /**
   * Blanks that aren't written yet: they stay outside the signs that end or begin beside them, as "* now *" isn't bold.
   */
  let blanks = '';
  /** Closes and opens signs until exactly the wanted formats are open, in the order of their nesting. */
  const mark = (wanted: string[]) => {
    let staying = 0;
    while (staying < open.length && open[staying] === wanted[staying]) staying++;
    for (const name of open.slice(staying).reverse()) text += MARKS[name][1];
    text += blanks;
    blanks = '';
    for (const name of wanted.slice(staying)) text += MARKS[name][0];
    open = wanted;
  };
  const read = (node: Node, marks: string[]) => {
    const name = node.nodeName.toLowerCase();
    if (name === 'br') {
      mark([]);
      text += '\n';
    } else if (node.nodeType === Node.TEXT_NODE) {
      for (const part of node.nodeValue!.replaceAll('\u00A0', ' ').split(/(\s+)/)) {
        if (part.trim()) {
          mark(marks);
          text += part.replace(/[&<>]/g, (sign) => SIGNS[sign]);
        } else blanks += part;
      }
    }
    const inner = name in MARKS ? [...marks, name] : marks;
    node.childNodes.forEach((child) => read(child, inner));
  };
  read(new DOMParser().parseFromString(html, 'text/html').body, []);
  mark([]);
  return text.trim();
}

const SIGNS: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;' };

/** Returns the text that is copied from a message: that of its first link, or all readable text. */
export function toPlainText(message: string): string {
  const { body } = new DOMParser().parseFromString(message, 'text/html');
  return (body.querySelector('a') ?? body).textContent ?? '';
}
