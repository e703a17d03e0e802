/*
 * Checks `cleanHtml` by its exact output, so the order of attributes counts too. Angle brackets
 * that a user typed must survive as text, while real markup is cut down to the allowed elements,
 * attributes, styles and addresses.
 */
import { cleanHtml } from './clean-html';

// The name alone doesn't decide what is text: `<Mark>` has no end tag and is escaped, but
// `<mark>a</mark>` has one, so it counts as markup and only its content stays. A typed `>` becomes
// `&gt;` where a tag is left to parse; in the third case none is left.
it.each([
  [null, ''],
  [
    'Ask for <Anna>. Limbs <house height <b>oak</b>',
    'Ask for &lt;Anna&gt;. Limbs &lt;house height <b>oak</b>',
  ],
  ['<a.lee@b.ca>, <a third', '&lt;a.lee@b.ca>, &lt;a third'],
  [
    'Ask <Mark>, <code 4711>, <video attached>, <a big oak>, <b>oak</b>, <https://a.b/?c=1>',
    'Ask &lt;Mark&gt;, &lt;code 4711&gt;, &lt;video attached&gt;, &lt;a big oak&gt;, <b>oak</b>, &lt;https://a.b/?c=1&gt;',
  ],
  [
    '<mark>a</mark><td nowrap>b<o:p/><script x>x()</script><style x>*{}</style><b/onclick=x()>c',
    'ab<b>c</b>',
  ],
  ['a &lt;b&gt; <b onclick="x()">oak</b><script>x()</script>', 'a &lt;b&gt; <b>oak</b>'],
  ['<img src=x onerror=x()><svg onload=x()></svg><iframe src="https://a.b"></iframe>', '<img>'],
  ['<style>*{display:none}</style><form><input name=a>sum</form>', 'sum'],
  ['<a href="java\nscript:x()">a</a>', '<a class="link">a</a>'],
  ['<a href="/sign-out" id="b" class="modal">a</a>', '<a class="link">a</a>'],
  ['<a href="tel:+1705">a</a>', '<a href="tel:+1705" class="link">a</a>'],
  [
    '<a href="https://a.b" target="_top">a</a>',
    '<a href="https://a.b" class="link" target="_blank" rel="noopener noreferrer">a</a>',
  ],
  [
    '<p style="position: fixed; inset: 0; color: red; background-image: url(https://a.b)">a</p>',
    '<p style="color: red;">a</p>',
  ],
  ['<td>loose</td><p style="margin: -9px">a', 'loose<p>a</p>'],
])('of %j stays %j', (html, clean) => {
  expect(cleanHtml(html)).toBe(clean);
});

it('keeps less for a caller, and its own attributes', () => {
  // `script` is asked for in vain, as a caller can only narrow the default elements. Attributes
  // may go beyond the defaults.
  const kept = { elements: ['a', 'b', 'script'], attributes: ['href', 'routerLink'] };
  const html = '<p>a <b style="color: red">b</b></p><script>x()</script>';
  // `/chat/1` stays because only `href` and `src` have to match the allowed addresses. The link
  // gets no `target`, as it has no web address left.
  expect(cleanHtml(html + '<a href="javascript:x()" routerlink="/chat/1">c</a>', kept)).toBe(
    'a <b>b</b><a routerlink="/chat/1" class="link">c</a>',
  );
});
