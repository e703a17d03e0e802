import { cleanHtml } from '../../core/clean-html';

const LIGHT = { elements: ['b', 'strong', 'i', 'em', 'u', 'br'], attributes: [] };
const EMPTY_PAIR = /<(\w+)><\/\1>/g;

/** Reduces HTML from the browser's editor to bold, italic and underlined text with line breaks. */
export function toLightHtml(html: string): string {
  let light = cleanHtml(html, LIGHT)
    .replace(/<(\/?)b>/g, '<$1strong>')
    .replace(/<(\/?)i>/g, '<$1em>')
    .replace(/\r\n?|\n/g, '<br>')
    // browsers show an empty last line, and an emptied box, by one more break
    .replace(/<br>((<\/?(?!br)\w+>)*)$/, '$1');
  while (light !== (light = light.replace(EMPTY_PAIR, '')));
  return light;
}
