/** The first characters that an HTML text shows, with "..." for what is left out. Its elements stay whole. */
export function beginningOf(html: string, length = 500): string {
  const { body } = new DOMParser().parseFromString(html, 'text/html');
  if ((body.textContent ?? '').length <= length) return html;
  keepStart(body, length);
  return body.innerHTML;
}

/** Gives the characters that are left for what follows. */
function keepStart(element: Node, length: number): number {
  let left = length;
  for (const node of [...element.childNodes]) {
    if (!left) node.remove();
    else if (node.nodeType !== Node.TEXT_NODE) left = keepStart(node, left);
    else {
      const text = node.textContent ?? '';
      if (text.length >= left) node.textContent = `${text.slice(0, left)}...`;
      left = Math.max(0, left - text.length);
    }
  }
  return left;
}
