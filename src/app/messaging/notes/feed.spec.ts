/*
 * Checks how raw call and message records become feed entries, and how a note's HTML gets its
 * links, is judged blank or leads to a record. The functions are called directly with small
 * literals, so no component or server takes part, but `withLinks` and `isBlank` need a DOM.
 */
import { callNote, isBlank, leadsSomewhere, smsNotes, withLinks } from './feed';

/**
 * Both arguments go into the pattern unescaped, so a row escapes `?` and `+` itself. Other
 * attributes may surround `href`.
 */
const link = (address: string, text = address) =>
  expect.stringMatching(new RegExp(`^<p><a [^>]*href="${address}"[^>]*>${text}</a></p>$`));

it.each([
  ['<p>https://a.b/c?d=1</p>', link('https://a.b/c\\?d=1')],
  ['<p><a href="https://a.b/c">the <b>oak</b></a></p>', link('https://a.b/c')],
  ['<p><a href="tel:+1705">call</a></p>', link('tel:\\+1705', 'call')],
  ['See (https://a.b).', 'See (<a href="https://a.b">https://a.b</a>).'],
  ['<a href="javascript:x()">a <b>b</b></a><script>x()</script>', 'a <b>b</b>'],
  ['5 &lt; 6 &lt;img src=https://a.b&gt;', expect.stringMatching(/^5 &lt; 6 &lt;img src=<a /)],
  ['ftp://a.b javascript://a.b', 'ftp://a.b javascript://a.b'],
])('the links of %j', (html, shown) => {
  expect(withLinks(html)).toEqual(shown);
});

it('reads calls and nested text messages, with the numbers as the company dials them', () => {
  // Without `call_duration`, `Number(undefined)` is NaN, which isn't above 0, so the call counts
  // as unanswered.
  const call = callNote({ call_from: '+17055550146', call_to: 'Front desk' }, '+1').call;
  expect(call).toEqual({
    ...{ call_from: '7055550146', call_to: 'Front desk', callToIsName: true },
    ...{ call_voice: '', answered: false },
  });

  const message = (sms_id: number) => ({ sms_id, sms_body: '5 < 6', sms_number: '+17055550146' });
  // Objects without `sms_id` are descended into at any depth. The key 7 is enumerated first, but
  // its empty list adds nothing.
  const nested = { a: { monday: [message(1), message(2)] }, b: { friday: [message(3)] }, 7: [] };
  const notes = smsNotes(nested, '+1');
  expect(notes.map(({ _id }) => _id)).toEqual([1, 2, 3]);
  expect(notes[0]).toMatchObject({ text: '5 &lt; 6', sms_number: '7055550146' });
  expect(smsNotes([], '+1')).toEqual([]);
});

// A missing `subjectId` blocks only notes whose text mentions a task.
it.each([
  [{ subjectType: 'invoice', leadId: 1, subjectId: 2 }, true],
  [{ subjectType: 'lead', leadId: 1, subjectId: 0 }, true],
  [{ subjectType: 'lead', leadId: 1, subjectId: 0, text: 'a new task' }, false],
  [{ subjectType: 'invoice', leadId: 0, subjectId: 2 }, false],
  [{ subjectType: '', leadId: 1, subjectId: 2 }, false],
])('%j leads to a record: %j', (note, leads) => {
  expect(leadsSomewhere({ text: '', ...note } as never)).toBe(leads);
});

it('markup and spaces alone are no note', () => {
  expect(isBlank('<strong>&nbsp; <br></strong>')).toBe(true);
  expect(isBlank('<strong>a</strong>')).toBe(false);
});
