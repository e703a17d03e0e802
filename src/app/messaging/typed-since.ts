/** Yields the characters and line breaks of the HTML, each with its position. */
function* charactersIn(body: HTMLElement): Generator<[sign: string, node: Node, offset: number]> {
  const walker = body.ownerDocument.createTreeWalker(body);
  for (let node = walker.nextNode(); node; node = walker.nextNode()) {
    if (node.nodeName === 'BR') yield ['\n', node, 0];
    if (node.nodeType !== Node.TEXT_NODE) continue;
    const text = node.nodeValue!.replaceAll('\u00A0', ' ');
    for (let offset = 0; offset < text.length; offset++) yield [text[offset], node, offset];
  }
}

const parse = (html: string) => new DOMParser().parseFromString(html, 'text/html').body;

/**
 * Returns what the user has typed while `sent` was being sent, as the editor holds both until then. If they have
 * changed the sent text itself, returns all of the editor's text.
 */
export function typedSince(html: string, sent: string): string {
  const box = parse(html);
  const rest = charactersIn(box);
  for (const [sign] of charactersIn(parse(sent))) if (rest.next().value?.[0] !== sign) return html;
  let next = rest.next().value;
  while (next && !next[0].trim()) next = rest.next().value;
  if (!next) return '';
  const [, node, offset] = next;
  const before = box.ownerDocument.createRange();
  before.setStart(box, 0);
  before.setEnd(node, offset);
  before.deleteContents();
  return box.innerHTML;
}
