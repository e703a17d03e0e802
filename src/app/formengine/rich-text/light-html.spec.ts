/*
 * Checks the reduction to light HTML: one trailing break goes, even inside tags, and pairs left
 * empty go too, from the inside out.
 */
import { toLightHtml } from './light-html';

it.each([
  ['a <b>b</b><i>\nc</i>', 'a <strong>b</strong><em><br>c</em>'],
  ['<h1 style="color: red">a <a href="https://b.c">b</a></h1><img src="x" onerror="x()">', 'a b'],
  ['a&lt;b&gt; &amp;amp;', 'a&lt;b&gt; &amp;amp;'],
  ['a<br><br>', 'a<br>'],
  ['a<b>\n\n</b>', 'a<strong><br></strong>'],
  ['<b><i><br></i></b>', ''],
  ['a<b><u></u></b>', 'a'],
])('%j becomes %j', (html, light) => {
  expect(toLightHtml(html)).toBe(light);
});
