/** How the formatting of the editor travels in a message. The marks of a pair stand in one line. */
const MARKS: Record<string, [opening: string, closing: string]> = {
  strong: ['*', '*'],
  em: ['~', '~'],
  s: ['_', '_'],
  u: ['<span style="text-decoration: underline;">', '</span>'],
};

/** What the editor holds, as the text of a message: with marks and new lines, and typed signs as no markup. */
export function toMessageText(html: string): string {
  let text = '';
  let open: string[] = [];
  /** Not written yet: they stay outside the marks that end or begin beside them, as "* now *" isn't bold. */
  let blanks = '';
  /** Closes and opens marks until exactly these are open, in the order of their nesting. */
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

/** What is copied of a message: the text of its first link, or all that can be read. */
export function toPlainText(message: string): string {
  const { body } = new DOMParser().parseFromString(message, 'text/html');
  return (body.querySelector('a') ?? body).textContent ?? '';
}
