import DOMPurify from 'dompurify';

/** What a caller keeps of the HTML, where that is less than what is kept by default. */
export interface KeptHtml {
  elements?: readonly string[];
  /** They may include attributes that mean something only to the caller. */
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

/** Nothing that could lay an element over the app, or load a file. */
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

/**
 * "Ask for <Anna>. Cut back limbs <house height, <a third of the crown": a browser would take these for elements, and hide
 * them with what follows.
 */
const withTypedMarks = (html: string) =>
  html.replace(/<(?=\/?([a-z][^\s/<>]*)([^<>]*>)?)/gi, (mark, name: string, end?: string) =>
    end && isElement(name) ? mark : '&lt;',
  );

/**
 * HTML from outside, reduced to what can only be read: no scripts, handlers, frames, forms, classes or ids. Links lead
 * to the web, an e-mail address or a phone number, and web pages open in a new window. Pictures and tables may still be
 * wider than the place that shows them.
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
