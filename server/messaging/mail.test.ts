/*
 * Sends e-mails and text messages and fills templates through a started server, then checks what
 * each call leaves behind at the estimates and invoices, in the outbox and among the
 * notifications. Each test calls `company` for its own server and signed-in user, so changes such
 * as deleted records don't reach the next test. The request bodies build on one complete mail, of
 * which a test overrides only the fields it is about.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Client } from '../clients/records.ts';
import type { Estimate } from '../estimates/records.ts';
import { start } from '../testing.ts';
import type { EmailTemplate } from './records.ts';

async function company() {
  const server = await start();
  const olivia = await server.as('olivia.hart');
  const estimate = async (id: number): Promise<Estimate> =>
    (await olivia.get(`/estimates/fetch/${id}`)).body.data;
  const template = (body: object): Promise<EmailTemplate> =>
    olivia.data('/templates/getEmailTemplate', body);
  // Gives the whole body, also of a refusal, so that a test can read the status and the errors.
  // The constant `mail` stands further down, which works because it is read only when a test sends
  // something.
  const send = async (body: object) =>
    (await olivia.post('/templates/sendEmail', { ...mail, ...body })).body;
  return { server, olivia, estimate, template, send };
}

/**
 * The body has an attribute, an "&nbsp;", a block and a link, so that the HTML sent as typed and
 * the plain text made from it differ visibly.
 */
const mail = {
  from: 'olivia.hart@example.com',
  to: ['ada@example.com'],
  cc: [],
  bcc: ['archive@example.com'],
  subject: 'Your estimate',
  body: '<p onclick="x()">Hello&nbsp;Ada,</p>it is <b>ready</b>. <a href="http://localhost/1">See it online</a>',
};
/**
 * The first still has status 1 and no e-mail, so a mail can move it on; the second already has an
 * invoice.
 */
const [newEstimate, confirmedEstimate] = [30046, 30017];

test('a mail about an estimate goes out as typed, stands at the estimate and makes it sent', async () => {
  const { server, estimate, send } = await company();
  assert.equal((await estimate(newEstimate)).status, 1);
  // The id goes as a string here and as a number in other tests; both must lead to the same
  // estimate.
  const about = { entityType: 'estimate', entityId: String(newEstimate), clientId: 10001 };
  assert.equal((await send({ id: newEstimate, app_data: { mail: about } })).status, true);

  const { status, lastemail } = await estimate(newEstimate);
  assert.equal(status, 2);
  assert.partialDeepStrictEqual(lastemail, [
    { email_status: 'accepted', email_subject: mail.subject, email_to: mail.to },
  ]);
  const [sent] = await server.outbox();
  // The closing paragraph tag became the line break and "&nbsp;" a blank. The opening tag adds no
  // line because nothing stands before it.
  assert.equal(sent?.text, 'Hello Ada,\nit is ready. See it online');
  assert.match(String((await server.get('dev/outbox')).body), /<a href="http:\/\/localhost\/1"/);
  assert.partialDeepStrictEqual(sent.mail, { body: mail.body, bcc: mail.bcc });
});

test('a mail about an estimate or invoice that a colleague has deleted is refused, and not written about another one', async () => {
  const { server, olivia, estimate } = await company();
  const { invoices } = await estimate(30006);
  const [unpaid] = invoices.filter(({ total_due }) => total_due > 0);
  await olivia.post('/invoices/delete', { id: unpaid!.id });
  await olivia.post('/estimates/delete', { id: newEstimate });
  // The estimate 30006 still exists and only its invoice is gone. The mail must be refused all the
  // same, and not fall back on the estimate or another invoice.
  const ofInvoice = { entityType: 'invoice', entityId: 30006, invoiceId: unpaid!.id };
  const ofEstimate = { entityType: 'estimate', entityId: newEstimate };
  const requests = [
    { id: 30006, invoice_id: unpaid!.id, system_label: 'invoice_for_tree_services' },
    { id: newEstimate, system_label: 'new_estimate_for' },
  ];
  // Asking for a filled template has to fail too, before the user has typed a mail about a record
  // that is gone.
  for (const request of requests) {
    const { status, data } = (await olivia.post('/templates/getEmailTemplate', request)).body;
    assert.deepEqual([status, data], [false, undefined]);
  }
  for (const about of [ofInvoice, ofEstimate]) {
    const sent = await olivia.post('/templates/sendEmail', { ...mail, app_data: { mail: about } });
    assert.match(sent.body.message, /There is no such/);
  }
  assert.deepEqual(await server.outbox(), []);
});

test('the id tells what a mail is about when the app says nothing else', async () => {
  const { estimate, send } = await company();
  const { invoices } = await estimate(confirmedEstimate);
  const invoice = invoices.at(-1)!;
  // An estimate's id together with a label for invoices: the mail has to end up at the estimate's
  // last invoice.
  const byEstimate = { id: confirmedEstimate, system_label: 'invoice_for_tree_services' };
  await send({ ...byEstimate, app_data: { mail: {} }, subject: 'By the estimate' });
  await send({ id: invoice.id, subject: 'By its own id' });
  // With a client alone there is no record to list the mail at, so this subject must be absent
  // from the results below.
  await send({ id: null, client_id: 10001, subject: 'To the client alone' });
  const after = await estimate(confirmedEstimate);
  // The latest comes first, so the mail sent second stands before the first one. Invoices other
  // than the last stay without mail.
  assert.deepEqual(
    after.invoices.map(({ lastemail }) => lastemail.map((one) => one.email_subject)),
    invoices.map(({ id }) => (id === invoice.id ? ['By its own id', 'By the estimate'] : [])),
  );
  // A mail about an invoice is stored without the estimate's id, so the estimate's own list stays
  // empty.
  assert.deepEqual(after.lastemail, []);
});

test('a mail that cannot go out is refused, and one that bounces comes back to its sender', async () => {
  const { server, olivia, estimate, send } = await company();
  // Each pair spoils one field of a mail that is otherwise complete, so exactly one error may come
  // back. Two addresses in one string are not an address, and a body of empty tags has no text.
  for (const [field, value] of [
    ['to', []],
    ['to', ['ada@example.com', 'ada']],
    ['cc', ['a@b.com, c@d.com']],
    ['from', ''],
    ['subject', ' '],
    ['body', '<p><br></p>'],
  ] as const) {
    const { status, errors } = await send({ [field]: value });
    assert.equal(status, false);
    // The three address lists are checked together, so a wrong cc is reported under "to".
    assert.deepEqual(Object.keys(errors), [field === 'cc' ? 'to' : field]);
  }
  assert.deepEqual(await server.outbox(), []);

  const about = { entityType: 'estimate', entityId: newEstimate, leadId: 20072 };
  // An address that starts with "bounce" stands for one that can't be reached. The call itself
  // succeeds; the failure comes as a notification that returns the app's data.
  await send({ to: ['bounce.ada@example.com'], id: newEstimate, app_data: { mail: about } });
  const [push] = await olivia.data('/notifications');
  assert.partialDeepStrictEqual(push, { action: 'Email/fail', params: { mail: about } });
  // The mail is listed at the estimate although it bounced.
  assert.equal((await estimate(newEstimate)).lastemail.length, 1);
});

test('a mail whose answer was lost goes out once, also when it comes again out of the queue', async () => {
  const { server, olivia, send } = await company();
  // The mark is what tells the server that two requests are the same one.
  const marked = { ...mail, request_mark: 'a' };
  await send(marked);
  const url = 'http://x.test/app/templates/sendEmail';
  // The queue repeats the request with the same mark. It must count as accepted, so that the app
  // can drop it, and yet send nothing more.
  const entry = { id: 1, created_at: '2026-3-5 9:7', url, post: true, obj: marked };
  assert.deepEqual(await olivia.data('/sync', { requests: [entry] }), { not_accepted: [] });
  assert.equal((await server.outbox()).length, 1);
});

test('a mail that waited for its record finds it by the temporary ids', async () => {
  const { olivia } = await company();
  // Ids as the app makes them up for records that the server hasn't seen yet.
  const [client_id, tmp_lead_id, tmpEstId] = [1766750000001, 1766750000002, 1766750000003];
  const about = { entityType: 'estimate', entityId: tmpEstId, leadId: tmp_lead_id };
  // The address bounces on purpose: the notification returns the app's data, which shows whether
  // the temporary ids in it were replaced.
  const held = { ...mail, to: ['bounce@example.com'], id: tmpEstId, app_data: { mail: about } };
  const entry = (id: number, path: string, obj: object) => {
    return { id, created_at: '2026-3-5 9:7', url: `http://x.test/app${path}`, post: true, obj };
  };
  // Listed backwards, with the same time in each: the mail can find its estimate, and the estimate
  // its client, only if the entries are handled by id, 1 before 2 before 3.
  const entries = [
    entry(3, '/templates/sendEmail', held),
    entry(2, '/estimates/save', {
      client_id,
      tmp_lead_id,
      lead_id: tmp_lead_id,
      tmpEstId,
      tmp_client: true,
      estimates_service: [{ service_name: 'Pruning', service_price: 100, quantity: 1 }],
    }),
    entry(1, '/clients/create', {
      client_id,
      tmp_lead_id,
      new_client_name: 'Ada',
      new_client_address: '5 Elm Street',
      new_client_lead: 'Elm',
    }),
  ];
  // Sent directly, before its estimate exists, the mail is refused with 409 and goes out later
  // through the queue.
  assert.equal((await olivia.post('/templates/sendEmail', held)).status, 409);
  assert.deepEqual(await olivia.data('/sync', { requests: entries }), { not_accepted: [] });
  const client: Client = await olivia.data(`/clients/details/${client_id}`);
  const [lead] = client.leads!;
  assert.equal(lead?.estimate?.lastemail.length, 1);
  const [push] = await olivia.data('/notifications');
  // Both temporary ids have given way to those of the new estimate and lead.
  assert.deepEqual(push.params.mail, {
    entityType: 'estimate',
    entityId: lead.estimate.estimate_id,
    leadId: lead.id,
  });
});

test('the callback makes an open work order pending, also for a field worker', async () => {
  const { server, estimate } = await company();
  const diego = await server.as('diego.ramos');
  const { workorder } = await estimate(30018);
  assert.notEqual(workorder?.status.wo_status_name, 'Pending');
  // A job's real id looks like a temporary one. The entity type keeps the server from looking for
  // a replacement.
  const about = { entityType: 'job', entityId: 1766750000000, jobId: 1766750000000 };
  const write = () =>
    diego.data('/templates/sendEmail', {
      ...mail,
      id: about.entityId,
      app_data: { mail: about },
      callback: 'set_wo_pending',
      callback_args: { wo_id: workorder?.id },
    });
  await write();
  assert.equal((await estimate(30018)).workorder?.status.wo_status_name, 'Pending');

  // a finished one keeps its invoice
  await diego.post('/workorders/update_status', {
    workorder_id: workorder?.id,
    workorder_status_id: 0,
  });
  await write();
  // Making the finished work order pending again would have deleted this invoice.
  assert.equal((await estimate(30018)).invoices.length, 1);
});

test('each number is told whether its text message went out', async () => {
  const { server, olivia } = await company();
  const sms = async (...number: string[]) =>
    (await olivia.post('/templates/sendSms', { number, message: 'On our way' })).body;
  // The first number ends in 0000, which counts as unable to receive messages. The second has an
  // extension, which is ignored in the check and kept in the outbox.
  const { status, errors } = await sms('(705) 555-0000', '705-555-0123 #12');
  // The status is true as soon as one number was reached, and the list has a result for each
  // number in the order they were given.
  assert.deepEqual([status, errors.map(Object.keys)], [true, [['error'], ['message']]]);
  assert.equal((await sms('7055550000')).status, false);
  assert.deepEqual(
    (await server.outbox()).map(({ kind, to }) => [kind, to]),
    [['sms', '705-555-0123 #12']],
  );
});

test('a template is filled from its record, and leaves out what the record lacks', async () => {
  const { olivia, template, estimate } = await company();
  const { invoices, lead } = await estimate(confirmedEstimate);
  const about = { id: confirmedEstimate, client_id: lead!.client_id };
  const invoice = await template({ ...about, system_label: 'invoice_for_tree_services' });
  assert.match(invoice.email_template_title, new RegExp(`at ${lead!.address}$`));
  assert.match(invoice.email_template_text, new RegExp(`${invoices.at(-1)!.invoice_no}\\b`));
  assert.ok(invoice.email_template_text.includes(invoices.at(-1)!.portal_link));

  // who has paid too much doesn't owe a negative amount
  const overpaid = (await estimate(30008)).invoices.find(({ total_due }) => total_due < 0)!;
  const letter = { id: 30008, invoice_id: overpaid.id, system_label: 'invoice_for_tree_services' };
  assert.match(
    (await template(letter)).email_template_text,
    /Of \$ 567\.00, <b>\$ 0\.00<\/b> is due/,
  );

  const job = await template({ system_label: 'tree_services_schedule', id: 1766750000000 });
  assert.equal(job.email_template_title, 'Your tree work is planned');
  const onTheWay = await template({ template_id: 13, client_id: 10001 });
  assert.match(onTheWay.email_template_title, /^Our crew is on its way/);
  assert.match(onTheWay.email_template_text, /has just set out/);
  // Without a label the result is an empty letter that still has a sender; an unknown label or
  // template id, below, is refused.
  const blank = await template({ system_label: null, client_id: 10001 });
  assert.partialDeepStrictEqual(blank, { email_template_title: '', email_template_text: '' });
  assert.ok(blank.email_from);
  for (const unknown of [{ system_label: 'nothing' }, { template_id: 99 }]) {
    const { status, data } = (await olivia.post('/templates/getEmailTemplate', unknown)).body;
    assert.deepEqual([status, data], [false, undefined]);
  }

  const sms = (body: object) => olivia.data('/templates/getSmsTemplate', body);
  // The app supplies this value itself, under the label that it replaces in the text.
  const additional = { '[EMAIL]': 'ada@example.com' };
  assert.match(
    (await sms({ system_label: 'new_estimate_sms', id: confirmedEstimate, additional })).sms_text,
    /-E over \$ [\d,]+\.\d\d is ready\. We have sent it to ada@example\.com\. http/,
  );
  assert.deepEqual(await sms({ system_label: null }), { sms_text: '' });
});

test('no template has a name, a value or a label left unfilled', async () => {
  const { olivia, template } = await company();
  const { email_templates, sms_templates } = (await olivia.get('/configurations')).body;
  for (const { system_label, email_template_id } of email_templates) {
    // Each template is tried with ids of different kinds of record, so it also has to read well
    // when the id doesn't suit it.
    for (const id of [confirmedEstimate, 70020, 10001]) {
      const body = { id, client_id: 10001, system_label, template_id: email_template_id };
      const { email_template_title, email_template_text } = await template(body);
      assert.ok(email_template_text, email_template_title);
      // A "[" would be a label that nothing filled, and "undefined" a value that was missing.
      assert.doesNotMatch(email_template_title + email_template_text, /\[|undefined/);
    }
  }
  for (const { system_label } of sms_templates) {
    // Unlike the e-mails, each text message is tried only with a record that suits it.
    const id = /appointment/.test(system_label) ? 70020 : confirmedEstimate;
    const { sms_text } = await olivia.data('/templates/getSmsTemplate', { system_label, id });
    assert.match(sms_text, /^[^[]+$/);
  }
});
