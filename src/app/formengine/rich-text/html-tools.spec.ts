/*
 * Checks how a mail's HTML is split around its body, and which typed addresses become links.
 */
import { linkAddress, splitHtml } from './html-tools';

// Without a head or an opening body tag nothing is cut off, so the first case keeps its `</body>`.
it.each([
  ['<p>a</p></body>', '<p>a</p></body>'],
  ['<style>p {}</style><p>a</p>', '<style>p {}</style><p>a</p>'],
  ['<html>\n<BODY class="a">b</BODY>\n</html>\n', 'b'],
  ['<head><title>a</title></head>b</html>', 'b'],
])('of %j the editor changes %j', (html, body) => {
  const parts = splitHtml(html);
  expect(parts.body).toBe(body);
  expect(parts.before + parts.body + parts.after).toBe(html);
});

// The colon before the first dot keeps `data:text/html,a.b` from passing as a host name.
it.each([
  [' example.com/a?b=1 ', 'https://example.com/a?b=1'],
  ['https://localhost:3000', 'https://localhost:3000'],
  ['p.ellis@example.com', 'mailto:p.ellis@example.com'],
  ['tel:+17055550100', 'tel:+17055550100'],
  ['javascript:alert(1)', ''],
  ['data:text/html,a.b', ''],
  ['the oak', ''],
])('%j links to %j', (typed, address) => {
  expect(linkAddress(typed)).toBe(address);
});
