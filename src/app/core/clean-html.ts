import DOMPurify from 'dompurify';

/** The elements and attributes that `cleanHtml` keeps, for a caller that allows fewer than by default. */
export interface KeptHtml {
  elements?: readonly string[];
  /** Attributes to keep, which may include some that mean something only to the caller. */
  attributes?: readonly string[];
}

const ELEMENTS = (
  'a abbr b big blockquote br caption center code col colgroup dd del div dl dt em font ' +
  'h1 h2 h3 h4 h5 h6 hr i img ins li ol p pre s small span strike strong sub sup ' +
  'table tbody td tfoot th thead tr u ul'
).split(' ');

const ATTRIBUTES = (
  'align alt bgcolor border cellpadding cellspacing color colspan dir face height href lang rowspan ' +
  'size src start style title type valign width'
).split(' ');

/** The CSS properties that are kept: none that could lay an element over the app, or load a file. */
const STYLES = (
  'background-color color direction font-family font-size font-style font-weight list-style-type ' +
  'text-align text-decoration text-indent vertical-align white-space'
).split(' ');

const ADDRESSES = ['href', 'src'];
const ADDRESS = /^(https?:|mailto:|tel:)/i;

const purifier = DOMPurify(window);

purifier.addHook('uponSanitizeAttribute', (element, attribute) => {
  if (attribute.attrName !== 'style') return;
  const { style } = element as HTMLElement;
  attribute.attrValue = STYLES.map((name) => [name, style.getPropertyValue(name)])
    .filter(([, value]) => value)
    .map(([name, value]) => `${name}: ${value};`)
    .join(' ');
  attribute.keepAttr = !!attribute.attrValue;
});

purifier.addHook('afterSanitizeAttributes', (element) => {
  if (element.nodeName !== 'A') return;
  element.setAttribute('class', 'link');
  if (!/^http/i.test(element.getAttribute('href') ?? '')) return;
  element.setAttribute('target', '_blank');
  element.setAttribute('rel', 'noopener noreferrer');
});

const isElement = (name: string) =>
  /^[\w:-]+$/.test(name) &&
  (/[:-]|^(svg|math)$/i.test(name) ||
    !(document.createElement(name) instanceof HTMLUnknownElement));

const HAS_ATTRIBUTE = /[\s/][\w:-]+\s*=/;
/** Matches what follows a tag's name when it has no attributes, or only those without a value. */
const IS_BARE =
  /^(\s+(async|checked|compact|defer|disabled|hidden|nowrap|noshade|readonly|selected))*\s*\/?$/i;
/** Matches the elements whose end tag is often left out, and those whose name nobody writes as a word. */
const NEEDS_NO_END =
  /^(..?|col(group)?|div|font|head|html|img|script|span|style|t(body|foot|head)|wbr)$/i;

/**
 * Whether "<name" begins a tag, and isn't text that the user typed. `rest` is what follows the name in the brackets.
 */
function isMarkup(name: string, rest: string, isClosed: boolean): boolean {
  if (!isElement(name)) return false;
  if (HAS_ATTRIBUTE.test(rest)) return true;
  if (IS_BARE.test(rest)) return isClosed || rest.endsWith('/') || NEEDS_NO_END.test(name);
  return isClosed && /^(script|style)$/i.test(name);
}

/**
 * Escapes angle brackets that belong to typed text, as in "Ask for <Anna>. The gate has <code 4711>. Cut back limbs
 * <house height": a browser would take these for elements, and hide them with what follows.
 */
function withTypedMarks(html: string): string {
  const lastEnds = new Map(
    [...html.matchAll(/<\/([^\s/<>]+)/g)].map(({ 1: name, index }) => [name.toLowerCase(), index]),
  );
  return html.replace(
    /<(?=(\/?)([a-z][^\s/<>]*)(?:([^<>]*)>)?)/gi,
    (mark, slash: string, name: string, rest: string | undefined, at: number) => {
      const isClosed = !!slash || (lastEnds.get(name.toLowerCase()) ?? -1) > at;
      return rest !== undefined && isMarkup(name, rest, isClosed) ? mark : '&lt;';
    },
  );
}

/**
 * Cleans HTML from outside, so that it can only be read: no scripts, handlers, frames, forms, classes or ids. Links
 * lead to the web, an e-mail address or a phone number, and web pages open in a new window. Pictures and tables may
 * still be wider than the place that shows them.
 */
export function cleanHtml(html: unknown, kept: KeptHtml = {}): string {
  const text = String(html ?? '');
  if (!text.includes('<')) return text; // most are plain words
  const { elements = ELEMENTS, attributes = ATTRIBUTES } = kept;
  return purifier.sanitize(withTypedMarks(text), {
    ALLOWED_TAGS: elements.filter((name) => ELEMENTS.includes(name)),
    ALLOWED_ATTR: [...attributes],
    ADD_URI_SAFE_ATTR: attributes.filter((name) => !ADDRESSES.includes(name)),
    ALLOWED_URI_REGEXP: ADDRESS,
    ALLOW_ARIA_ATTR: false,
    ALLOW_DATA_ATTR: false,
  });
}
