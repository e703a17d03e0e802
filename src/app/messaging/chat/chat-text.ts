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
  /** Closes and opens marks until exactly these are open, in the order of their nesting. */
  const mark = (wanted: string[]) => {
    let staying = 0;
    while (staying < open.length && open[staying] === wanted[staying]) staying++;
    for (const name of open.slice(staying).reverse()) text += MARKS[name][1];
    for (const name of wanted.slice(staying)) text += MARKS[name][0];
    open = wanted;
  };
  const read = (node: Node, marks: string[]) => {
    const name = node.nodeName.toLowerCase();
    if (name === 'br') {
      mark([]);
      text += '\n';
    } else if (node.nodeType === Node.TEXT_NODE) {
      mark(marks);
      text += node.nodeValue!.replaceAll('\u00A0', ' ').replace(/[&<>]/g, (sign) => SIGNS[sign]);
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
