/*
 * Checks both directions of the marker syntax: `mark`, which edits the raw text, and `toMarkup`,
 * which turns it into HTML. The second table also covers escaped brackets, digits next to markers
 * and the limits of a web address.
 */
import { mark, toMarkup } from './markup';

// "[" and "]" stand for the selection, "|" for the caret
it.each([
  ['[]', '*|*'],
  ['old[] oak', 'old*|* oak'],
  ['old\noa[]k tree', 'old\n*oak|* tree'],
  ['old[ oak tree\n]now', 'old *oak tree|*\nnow'],
  ['old[ \n ]oak', 'old \n |oak'],
  ['[old oak \n\na]', '*old oak* \n\n*a|*'],
])('bold makes of %j %j', (before, after) => {
  // The "]" counts one less because the "[" before it is removed as well: "old[] oak" gives 3 and
  // 3.
  const [start, end] = [before.indexOf('['), before.indexOf(']') - 1];
  const { text, caret } = mark(before.replace(/[[\]]/g, ''), start, end, '*');
  expect(`${text.slice(0, caret)}|${text.slice(caret)}`).toBe(after);
});

const link = (href: string, text = href) =>
  `<a class="link" href="${href}" target="_blank" rel="noopener">${text}</a>`;
/**
 * Builds an address of exactly the given length. The final "z" shows that the end survives
 * shortening: 79 characters stay whole, 80 become the first 50, dots and the last 20.
 */
const long = (length: number) => 'https://a.example/'.padEnd(length - 1, 'x') + 'z';

it.each([
  [0, ''],
  ['*a* ~b~ _c_ **', '<strong>a</strong> <i>b</i> <u>c</u> <strong></strong>'],
  ['*a* *b\r\nc*', '<strong>a</strong> *b<br>c*'],
  ['2*3*4 m, 3~4 or 5~6, *2*3*', '2*3*4 m, 3~4 or 5~6, <strong>2*3</strong>'],
  ['<img src=x onerror=alert(1)> <0>', '&lt;img src=x onerror=alert(1)&gt; &lt;0&gt;'],
  ['javascript:alert(1)', 'javascript:alert(1)'],
  ['http://a.b/"onclick="x', `${link('http://a.b/')}"onclick="x`],
  ['<https://a.b>.', `&lt;${link('https://a.b')}&gt;.`],
  [
    'https://a.b/x_1~, HTTP://c.d/y_2~3.',
    `${link('https://a.b/x_1~')}, ${link('HTTP://c.d/y_2~3')}.`,
  ],
  ['https://a.b?x=1&copy=2', link('https://a.b?x=1&amp;copy=2')],
  [
    '*https://a.b* _https://a.b_',
    `<strong>${link('https://a.b')}</strong> <u>${link('https://a.b')}</u>`,
  ],
  [long(79), link(long(79))],
  [long(80), link(long(80), `${long(80).slice(0, 50)}...${'x'.repeat(19)}z`)],
])('%j is shown as %j', (text, markup) => {
  expect(toMarkup(text)).toBe(markup);
});
