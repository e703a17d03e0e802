import DOMPurify from 'dompurify';

/** URLs of video players that a form may embed. */
const PLAYERS =
  /^https:\/\/(www\.youtube(-nocookie)?\.com\/embed|player\.vimeo\.com\/video)\/[\w-]+/;

/** Attributes whose URL is loaded as soon as the element is in the page. */
const LOADING = ['src', 'srcset', 'poster', 'background', 'data', 'ping'];

/** CSS properties that the renderer and the authors of forms may set. None of them can lay an element over the app. */
const STYLES =
  /^(width|height|min-width|max-width|text-align|color|background-color|font-(size|style|weight)|display|padding(-\w+)?|flex(-\w+)?|direction|vertical-align)$/;

/** A value that loads nothing: without a function, or a colour as browsers write it. */
const HARMLESS = /^([^(]*|rgba?\([\d\s.,%/]+\))$/;

const purifier = DOMPurify(window);

purifier.addHook('uponSanitizeAttribute', (element, attribute) => {
  const { attrName, attrValue } = attribute;
  if (LOADING.includes(attrName)) {
    const isPlayer = element.nodeName === 'IFRAME' && attrName === 'src' && PLAYERS.test(attrValue);
    const isPicture = element.nodeName === 'IMG' && /^(data:image\/|blob:)/.test(attrValue);
    attribute.keepAttr = isPlayer || isPicture;
  }
  if (attrName !== 'style') return;
  const { style } = element as HTMLElement;
  attribute.attrValue = [...style]
    .filter((name) => STYLES.test(name) && HARMLESS.test(style.getPropertyValue(name)))
    .map((name) => `${name}: ${style.getPropertyValue(name)};`)
    .join(' ');
  attribute.keepAttr = !!attribute.attrValue;
});

purifier.addHook('afterSanitizeAttributes', (element) => {
  if (element.nodeName === 'IFRAME' && !element.hasAttribute('src')) element.remove();
  if (element.nodeName !== 'A' || !element.hasAttribute('href')) return;
  element.setAttribute('target', '_blank');
  element.setAttribute('rel', 'noopener noreferrer');
});

/**
 * An `option` element with only a value and a text, which is harmless. It skips the purifier, which would create a
 * document for each of a form's hundreds of options.
 */
const PLAIN_OPTION = /^<option\s+(selected="selected"\s+)?value="[^"]*"\s*>[^<]*<\/option>\s*$/;

/**
 * Sanitizes a form's markup, from the renderer or the form's author. It removes scripts, event handlers, and all that
 * loads from other servers except video players.
 */
export function cleanFormHtml(html: unknown): string {
  const text = String(html ?? '');
  return text.includes('<') && !PLAIN_OPTION.test(text) ? clean(text) : text; // most are plain words
}

/**
 * Sanitizes markup by the form's author, and removes names by which the renderer and the app's styles find elements.
 */
export const cleanAuthorHtml = (html: string): string =>
  html.includes('<') ? clean(html, ['class', 'id', 'name', 'ref', 'for']) : html;

const clean = (html: string, FORBID_ATTR: string[] = []): string =>
  purifier.sanitize(html, {
    FORBID_ATTR,
    USE_PROFILES: { html: true },
    ADD_TAGS: ['iframe', 'oembed'],
    ADD_ATTR: ['ref', 'target', 'allow', 'allowfullscreen', 'frameborder', 'data-oembed-url'],
    FORBID_TAGS: ['style', 'form', 'audio', 'video', 'source', 'track', 'picture'],
  });
