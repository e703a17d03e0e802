import { isWebAddress } from '../core/text';

/** Elements and attributes that a displayed chat message may contain. */
export const MESSAGE_HTML = {
  elements: ['div', 'span', 'strong', 'em', 's', 'u', 'br', 'a'],
  attributes:
    'class target href role tabindex fakehref routerLink partialInvoice jobData client'.split(' '),
};

/** Host of the company's own pages: `https://{label}.{domain}/…`. */
export interface CompanySite {
  label: string;
  domain: string;
}

const SHARED_LABELS = ['dev', 'staging', 'pilot'];

const recordKinds = { E: 'estimate', W: 'workorder', I: 'invoice', L: 'lead' };

interface RecordLink {
  text: string;
  route: string;
  attributes: Record<string, string>;
}

/** Finds the record that the path of a company page names; undefined if there is none. */
function recordAt(path: string): RecordLink | undefined {
  const project = '/estimator/client/project/';
  const [, number, letter, part, event] =
    /^(\d{4,5})(?:-([EWIL])(?:-(\d)|\/(\d{13,14}))?)?$/.exec(path) ?? [];
  if (!number) return undefined;
  if (!letter) {
    const route = `/estimator/client/profile/${number}`;
    return { text: `Client ${number}`, route, attributes: { client: number } };
  }
  if (event) {
    if (letter !== 'W') return undefined;
    const route = `${project}workorder/${event}`;
    return { text: `Job ${number}-W`, route, attributes: { jobData: path } };
  }
  if (part) {
    if (letter !== 'I') return undefined;
    const route = `${project}invoices/${number}`;
    const text = `Invoice ${number}-${part}`;
    return { text, route, attributes: { partialInvoice: path } };
  }
  const kind = recordKinds[letter as keyof typeof recordKinds];
  return {
    text: `${kind[0].toUpperCase()}${kind.slice(1)} ${path}`,
    route: `${project}${kind}/${number}`,
    attributes: letter === 'I' ? { partialInvoice: path } : {},
  };
}

const escapeText = (text: string) =>
  text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');

function anchor(attributes: Record<string, string>, text: string): string {
  const written = Object.entries(attributes).map(
    ([name, value]) => `${name}="${escapeText(value).replaceAll('"', '&quot;')}"`,
  );
  return `<a class="link" ${written.join(' ')}>${text}</a>`;
}

/**
 * Makes a link. One to a company's record shows the record's name and has no `href`: the chat opens it inside the app,
 * by its other attributes.
 */
function link(address: string, text: string, { label, domain }: CompanySite): string {
  const [, host, path] = /^https?:\/\/([^/]*)\/(.*)$/i.exec(address) ?? [];
  const [, siteLabel, siteDomain] = /^([^.]*)\.(.*?)(?::\d+)?$/.exec(host?.toLowerCase()) ?? [];
  const isOwn = siteLabel === label;
  const isCompanySite = siteDomain === domain && (isOwn || SHARED_LABELS.includes(siteLabel));
  const record = isCompanySite ? recordAt(path) : undefined;
  if (!record) return anchor({ target: '_blank', href: address }, text);
  const where: Record<string, string> = isOwn
    ? { routerLink: record.route }
    : { target: '_blank', routerLink: address };
  const focusable = { role: 'link', tabindex: '0' };
  return anchor({ fakehref: address, ...focusable, ...where, ...record.attributes }, record.text);
}

/**
 * Elements by the signs that mark them in a text. A pair of signs must be in the same line. One with a blank inside
 * both signs is a sum, as in "5 * 3 * 2".
 */
const marks = { '*': 'strong', '~': 'em', _: 's' };

const elements: Record<string, string> = {
  strong: 'strong',
  b: 'strong',
  em: 'em',
  i: 'em',
  s: 's',
  del: 's',
  strike: 's',
  u: 'u',
};

// finished markup stands in the text as its number between these two, which no text needs
const [OPEN, CLOSE] = ['\uE000', '\uE001'];
const ADDRESS = new RegExp(`(https?://[^\\s<>"${OPEN}${CLOSE}]+)`, 'i');

/** Cuts the punctuation and the closing signs off that follow an address. */
function withoutTail(address: string, before: string): string {
  const line = before.slice(before.lastIndexOf('\n') + 1);
  for (;;) {
    const last = address.at(-1)!;
    const isTail =
      last in marks
        ? line.split(last).length % 2 === 0
        : last === ')'
          ? !address.includes('(')
          : `.,:;!?']`.includes(last);
    if (!isTail) return address;
    address = address.slice(0, -1);
  }
}

/**
 * Converts a chat message into HTML: its formatting signs, web addresses as links, and new lines as they are. Of the
 * HTML that other programs send it keeps the emphasis and the links.
 */
export function messageHtml(
  { message, type }: { message?: string | null; type?: string },
  site: CompanySite,
): string {
  const finished: string[] = [];
  const hold = (markup: string) => `${OPEN}${finished.push(markup) - 1}${CLOSE}`;

  const read = (node: Node): string => {
    if (node.nodeType === Node.TEXT_NODE) return node.nodeValue!.replace(/[\uE000\uE001]/g, '');
    if (node.nodeType !== Node.ELEMENT_NODE) return '';
    const { localName: name } = node as Element;
    if (name === 'br') return '\n';
    if (name === 'script' || name === 'style') return '';
    const content = Array.from(node.childNodes, read).join('');
    if (name === 'p' || name === 'div') return `${content}\n`;
    if (name === 'a') {
      const address = (node as Element).getAttribute('href')?.replace(/\s/g, '') ?? '';
      return isWebAddress(address)
        ? hold(link(address, escapeText(node.textContent ?? ''), site))
        : content;
    }
    const isUnderlined =
      name === 'span' && /underline/.test((node as Element).getAttribute('style') ?? '');
    const element = isUnderlined ? 'u' : elements[name];
    return element ? hold(`<${element}>`) + content + hold(`</${element}>`) : content;
  };

  // most messages are plain text, and a talk has thousands
  const isPlain = !/[<&]/.test(message ?? '');
  let text = isPlain ? message! : read(new DOMParser().parseFromString(message!, 'text/html').body);
  text = text.trim().replaceAll('\u00A0', ' ');
  if (type !== 'file') {
    text = text.split(ADDRESS).reduce((done, part, index) => {
      const address = index % 2 ? withoutTail(part, done) : '';
      if (!isWebAddress(address)) return done + part;
      return done + hold(link(address, escapeText(address), site)) + part.slice(address.length);
    }, '');
  }
  text = escapeText(text);
  if (type === 'text') {
    for (const [mark, element] of Object.entries(marks)) {
      // between digits it belongs to the numbers, as in "2*3*4 m", and a low line within a word to an address or a file
      const near = mark === '_' ? '[\\p{L}\\d]' : '\\d';
      const sign = `(?:(?<!${near})[${mark}]|[${mark}](?!${near}))`;
      const content = `(?:[^${mark}\n]${mark === '_' ? `|(?<=${near})_(?=${near})` : ''})`;
      const pair = new RegExp(`${sign}(?! (?:${content}* )?${sign})(${content}+)${sign}`, 'gu');
      text = text.replace(pair, `<${element}>$1</${element}>`);
    }
  }
  return text.replace(/\uE000(\d+)\uE001/g, (_, index) => finished[index]);
}
