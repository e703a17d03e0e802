/*
 * Compares the whole HTML string that `messageHtml` returns, so even the order of attributes
 * counts. The cases go from formatting signs and pasted markup through file names to addresses of
 * company pages. They share one site, `oak.trees.example`, against which own and other companies'
 * links are told apart.
 */
import { messageHtml } from './message';

const site = { label: 'oak', domain: 'trees.example' };
const shown = (message: string, type = 'text') => messageHtml({ message, type }, site);
const link = (href: string, text = href) =>
  `<a class="link" target="_blank" href="${href}">${text}</a>`;

// In `*a\nb *c&nbsp;d*` the first sign finds no partner in its line and stays as typed, while the
// hard blank between c and d comes out as an ordinary one.
it.each([
  [
    '*a* ~b~ _c_ ** <span style="text-decoration: underline;">d</span>',
    '<strong>a</strong> <em>b</em> <s>c</s> ** <u>d</u>',
  ],
  ['*a\nb *c&nbsp;d*', '*a\nb <strong>c d</strong>'],
  ['5 * 3 * 2 5*3*2 *a*b *c *', '5 * 3 * 2 5*3*2 <strong>a</strong>b <strong>c </strong>'],
  [
    'nia_b_brooks@example.com, plan_2_b.pdf _old_ _a_b_',
    'nia_b_brooks@example.com, plan_2_b.pdf <s>old</s> <s>a_b</s>',
  ],
  ['a &lt;b&gt;x&lt;/b&gt; &amp; \uE0000\uE001', 'a &lt;b&gt;x&lt;/b&gt; &amp; 0'],
  ['<p>a</p><p>b<br>c</p>', 'a\nb\nc'],
  ['see https://a.b/x_1_y*2*z.', `see ${link('https://a.b/x_1_y*2*z')}.`],
  [
    '*_see https://a.b/c_d_* (https://e.f)',
    `<strong><s>see ${link('https://a.b/c_d')}</s></strong> (${link('https://e.f')})`,
  ],
  ['&lt;https://a.b?x=1&amp;copy=2&gt;', `&lt;${link('https://a.b?x=1&amp;copy=2')}&gt;`],
  ['https://a.b/"onclick="x', `${link('https://a.b/')}"onclick="x`],
  ['<a href="https://a.b" onclick="x" client="1">c</a>', link('https://a.b', 'c')],
  ['<a href="javascript:alert(1)">a</a><script>b</script><img src=x onerror=c>d', 'ad'],
])('shows %j as %j', (message, html) => expect(shown(message)).toBe(html));

// Addresses aren't searched for in type `file`, and signs count only in type `text`, so this
// string comes back unchanged.
it('draws neither marks nor links in the name of a file', () => {
  expect(shown('https://a.b/c_d_e.png', 'file')).toBe('https://a.b/c_d_e.png');
});

const project = '/estimator/client/project';
// The suffix picks the route: `-I-2` leads to `invoices` instead of `invoice`, and a job is routed
// by the digits after the slash, not by its number.
it.each([
  ['20001-E', 'Estimate 20001-E', `${project}/estimate/20001`, ''],
  ['20001-I', 'Invoice 20001-I', `${project}/invoice/20001`, ' partialInvoice="20001-I"'],
  ['20001-I-2', 'Invoice 20001-2', `${project}/invoices/20001`, ' partialInvoice="20001-I-2"'],
  ['10001', 'Client 10001', '/estimator/client/profile/10001', ' client="10001"'],
  [
    '20001-W/1700000000000',
    'Job 20001-W',
    `${project}/workorder/1700000000000`,
    ' jobData="20001-W/1700000000000"',
  ],
])('names the record of the company link …/%s', (path, text, route, attributes) => {
  const address = `https://oak.trees.example/${path}`;
  const html = `<a class="link" fakehref="${address}" role="link" tabindex="0" routerLink="${route}"${attributes}>${text}</a>`;
  expect(shown(address)).toBe(html);
  // A link's own words give way to the record's name.
  expect(shown(`<a href="${address}">there</a>`)).toBe(html);
});

it('leads to other companies only by the whole address', () => {
  // `staging` is a shared label: the record is named, but `routerLink` holds the whole address.
  const staging = 'https://staging.trees.example/10001';
  expect(shown(staging)).toBe(
    `<a class="link" fakehref="${staging}" role="link" tabindex="0" target="_blank" routerLink="${staging}" client="10001">Client 10001</a>`,
  );
  // These stay plain links: a foreign label, a company host that is only part of a path, a part
  // number on an estimate, and an event on something other than a job.
  for (const other of [
    'https://elm.trees.example/10001',
    'https://a.b/oak.trees.example/10001',
    'https://oak.trees.example/20001-E-1',
    'https://oak.trees.example/20001-E/1700000000000',
  ])
    expect(shown(other)).toBe(link(other));
});
