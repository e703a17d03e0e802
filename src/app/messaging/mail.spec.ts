/*
 * Checks the pure functions that turn templates, mails and server replies into the shapes that the
 * messaging code works with, mostly with incomplete or odd input.
 */
import { contentOf, emailPayload, isBlank, smsResults, trim } from './mail';

it('reads a filled template', () => {
  const template = {
    email_template_title: 'Your invoice',
    email_template_text: '<p>Hello</p>',
    email_from: 'office@example.com',
    email_static_sender: '',
    email_static_cc: '',
    email_static_bcc: 'a@example.com, b@example.com,',
    attach_pdf: 1 as const,
    add_like_block: false,
  };
  // An empty `cc` splits into one empty text, and the comma at the end of `bcc` adds another;
  // `trim` leaves both out.
  expect(contentOf(template)).toEqual({
    subject: 'Your invoice',
    text: '<p>Hello</p>',
    from: 'office@example.com',
    cc: [],
    bcc: ['a@example.com', 'b@example.com'],
    isAttachPDF: true,
    isAddLikeBlock: false,
  });
});

it('sends with a mail all but its text a second time, and what leads back to its record', () => {
  const mail = {
    entityType: 'job' as const,
    entityId: '1742390400000',
    leaderId: undefined,
    emails: ['ada@example.com'],
    from: ['crew@example.com'],
    subject: 'Tomorrow',
    text: '<p>At eight</p>',
  };
  // `callback` is passed on, but `from` loses to the mail's own sender, as the mail's fields are
  // spread after these.
  const more = { callback: 'set_wo_pending', from: 'gives way' };
  const { app_data, body, ...fields } = emailPayload(mail, 'tree_services_schedule', more);
  // The round trip through JSON drops undefined fields such as `client_id`, as a request's body
  // would.
  expect(JSON.parse(JSON.stringify(fields))).toEqual({
    callback: 'set_wo_pending',
    from: 'crew@example.com',
    to: ['ada@example.com'],
    cc: [],
    bcc: [],
    subject: 'Tomorrow',
    id: 1742390400000,
    system_label: 'tree_services_schedule',
  });
  expect(body).toBe('<p>At eight</p>');
  expect(app_data).toEqual({
    ...fields,
    mail: { entityType: 'job', entityId: '1742390400000' },
  });
  // Neither `invoiceId` nor `entityId` is set, so the number is NaN, which becomes null.
  expect(emailPayload({ _id: 10001 }).id).toBeNull();
});

it('takes any reply and any list', () => {
  expect(smsResults({ errors: [{ error: 'No' }, null] })).toEqual([{ error: 'No' }]);
  expect([null, { errors: 'No' }].map(smsResults)).toEqual([[], []]);
  expect(trim([' a@b.c ', '', null, 5])).toEqual(['a@b.c']);
});

// Tags, spaces and `&nbsp;` count as nothing, but an image shows something without any text.
it.each([
  ['<p>&nbsp;<br></p>', true],
  [undefined, true],
  ['<img src="a">', false],
  ['<b>a</b>', false],
])('%j is blank: %s', (html, isEmpty) => {
  expect(isBlank(html)).toBe(isEmpty);
});
