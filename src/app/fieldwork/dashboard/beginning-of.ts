/** Shortens an HTML text to its first `length` visible characters and "...", with its elements intact. */
export function beginningOf(html: string, length = 500): string {
  const { body } = new DOMParser().parseFromString(html, 'text/html');
  if ((body.textContent ?? '').length <= length) return html;
  keepStart(body, length);
  return body.innerHTML;
}

/** Removes what exceeds `length` characters, and returns how many characters are left for the next nodes. */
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
