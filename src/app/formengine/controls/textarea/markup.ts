/**
 * HTML elements by their markers in notes and descriptions: *bold*, ~italic~, _underlined_. A pair stays within a line.
 */
const elements = { '*': 'strong', '~': 'i', _: 'u' };

export type Marker = keyof typeof elements;

const isBlank = (character = ' ') => /\s/.test(character);

/** Puts markers around the selected text or the word at the caret; elsewhere it inserts an empty pair to type into. */
export function mark(
  text: string,
  start: number,
  end: number,
  marker: Marker,
): { text: string; caret: number } {
  let wrapped = marker + marker;
  if (start === end && !isBlank(text[start - 1]) && !isBlank(text[end])) {
    while (!isBlank(text[start - 1])) start--;
    while (!isBlank(text[end])) end++;
  }
  if (start < end) {
    const selected = text.slice(start, end);
    if (!selected.trim()) return { text, caret: end };
    end = start + selected.trimEnd().length;
    start = end - selected.trim().length;
    // each line gets a pair of its own
    wrapped = selected.trim().replace(/\S(.*\S)?/g, (line) => marker + line + marker);
  }
  return {
    text: text.slice(0, start) + wrapped + text.slice(end),
    caret: start + wrapped.length - 1,
  };
}

const ADDRESS = /(\b|[_~])(https?:\/\/[-\w+&@#/%?=~|!:,.;]*[-\w+&@#/%=~|])/gi;
const LONGEST_ADDRESS = 79;

const escapeBrackets = (text: string) => text.replaceAll('<', '&lt;').replaceAll('>', '&gt;');

function link(address: string): string {
  const shown =
    address.length > LONGEST_ADDRESS ? `${address.slice(0, 50)}...${address.slice(-20)}` : address;
  // "&copy=1" must not become a "©"
  const [href, text] = [address, shown].map((part) => part.replaceAll('&', '&amp;'));
  return `<a class="link" href="${href}" target="_blank" rel="noopener">${text}</a>`;
}

/** Converts a text with markers to HTML, with web addresses as links. */
export function toMarkup(value: unknown): string {
  const links: string[] = [];
  // links are replaced by "<0>" until the markers are converted; the text's own brackets are escaped by then
  let markup = String(value || '')
    .split(/([<>])/)
    .map((part) =>
      escapeBrackets(part).replace(ADDRESS, (_, opening: string, address: string) => {
        const closing = opening && address.endsWith(opening) ? opening : '';
        links.push(link(closing ? address.slice(0, -1) : address));
        return `${opening}<${links.length - 1}>${closing}`;
      }),
    )
    .join('');
  for (const [marker, element] of Object.entries(elements)) {
    // between digits it belongs to the numbers, as in "2*3*4 m" or "3~4"
    const sign = `(?:(?<!\\d)[${marker}]|[${marker}](?!\\d))`;
    const pair = new RegExp(`${sign}(.*?)${sign}`, 'g');
    markup = markup.replace(pair, `<${element}>$1</${element}>`);
  }
  return markup.replace(/\r\n?|\n/g, '<br>').replace(/<(\d+)>/g, (_, at) => links[at]);
}
