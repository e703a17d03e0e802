import DOMPurify from 'dompurify';

/** The players of these sites may stand in a form. */
const PLAYERS =
  /^https:\/\/(www\.youtube(-nocookie)?\.com\/embed|player\.vimeo\.com\/video)\/[\w-]+/;

/** Addresses that load something as soon as they stand in the page. */
const LOADING = ['src', 'srcset', 'poster', 'background', 'data', 'ping'];

/** What the renderer and the authors of forms set by a style. None of them can lay an element over the app. */
const STYLES =
  /^(width|height|min-width|max-width|text-align|color|background-color|font-(size|style|weight)|display|padding(-\w+)?|flex(-\w+)?|direction|vertical-align)$/;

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
    .filter((name) => STYLES.test(name) && !style.getPropertyValue(name).includes('('))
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
 * A choice of a list with nothing but its value and its text, which can do no harm. A form can have hundreds of them, and
 * the purifier would make a document for each one.
 */
const PLAIN_OPTION = /^<option\s+(selected="selected"\s+)?value="[^"]*"\s*>[^<]*<\/option>\s*$/;

/**
 * The markup of a form before it goes into the page: the renderer's own and what the form's author has written. No
 * scripts, no handlers, and nothing that loads from another server, except players of videos.
 */
export function cleanFormHtml(html: unknown): string {
  const text = String(html ?? '');
  return text.includes('<') && !PLAIN_OPTION.test(text) ? clean(text) : text; // most are plain words
}

/** What the form's author has written: without the names by which the renderer and the app's styles find elements. */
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
