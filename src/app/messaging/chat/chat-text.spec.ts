/*
 * Checks the conversion of editor HTML into message text, its way back to HTML when shown, and the
 * plain text that is copied.
 */
import { messageHtml } from '../message';
import { toMessageText, toPlainText } from './chat-text';

const span = (text: string) => `<span style="text-decoration: underline;">${text}</span>`;

// In the third case the blanks inside `<strong> b </strong>` end up outside the signs, giving "a
// *b* c d".
it.each([
  ['<p><strong>oak</strong>&nbsp;now</p>', '*oak* now'],
  ['a<br><br><strong>b<br>c <em>d</em></strong><br>', 'a\n\n*b*\n*c ~d~*'],
  ['a<strong> b </strong>c<em> </em>d', 'a *b* c d'],
  ['<s>a</s> <u>b<br>c</u>', `_a_ ${span('b')}\n${span('c')}`],
  ['&lt;b onclick="x()"&gt; &amp;amp; 1 &lt; 2', '&lt;b onclick="x()"&gt; &amp;amp; 1 &lt; 2'],
  ['<br>', ''],
])('sends %j as %j', (html, text) => {
  expect(toMessageText(html)).toBe(text);
});

it('arrives as it was written', () => {
  const html = '<strong>a <em>b</em></strong>\n<u>c</u> &lt;i&gt; &amp;nbsp;';
  const message = toMessageText(html.replace('\n', '<br>'));
  expect(messageHtml({ message, type: 'text' }, { label: '', domain: '' })).toBe(html);
});

// With two links in a message, only the text of the first, "there", is copied; the words around it
// are dropped.
it.each([
  ['*oak* &lt;b&gt;\nnow', '*oak* <b>\nnow'],
  ['see <a href="https://a.b">there</a> and <a href="https://c.d">here</a>', 'there'],
])('copies of %j %j', (message, text) => {
  expect(toPlainText(message)).toBe(text);
});
