/*
 * Follows messages from the sender service to a simulated server: sent at once, queued under an
 * idempotency key, or held back until the user decides. `server.answer` sets the reply by path,
 * `online` switches the network, and `replay.sync` works off the queue; what reached the server is
 * then read from its paths and bodies. Each test creates its `Device` before it injects a service,
 * as the device takes the providers and TestBed accepts none after the first injection.
 */
import { TestBed } from '@angular/core/testing';
import { ConfigService } from '../company/config.service';
import { ModalService } from '../core/modal/modal.service';
import { CreationsService } from '../offline/creations.service';
import { WaitingWorkService } from '../offline/queue/waiting-work.service';
import { SHARED_RECORDS } from '../offline/merge/shared-record';
import { LastingAlertsService } from '../offline/lasting-alerts.service';
import { Device } from '../offline/offline.testing';
import type { Entry } from '../offline/queue/waiting-work';
import { sharedRecords } from '../shell/shared-records';
import { emailPayload } from './mail';
import { type Look, MessageSenderService } from './message-sender.service';
import { unwrittenEmail } from './unwritten-message';

/**
 * Temporary id that the client has until the server gives them one, here 10001.
 */
const C = 1709629200001;

it('lets an e-mail wait with network too while the server lacks the record that it is about', async () => {
  const device = new Device();
  // Only the creation of the client fails, so the e-mail about them has to wait for their record,
  // not for the network.
  device.server.answer = (path) => (path === '/clients/create' ? 0 : { status: true });
  const client = { client_id: C, new_client_name: 'Ann' };
  await TestBed.inject(CreationsService).create('/clients/create', client);

  const sender = TestBed.inject(MessageSenderService);
  const mailTo = (entityId: number) =>
    sender.sendEmail(emailPayload({ entityType: 'client', entityId, emails: ['a@example.com'] }));
  expect([await mailTo(C), await mailTo(10002)]).toEqual(['waiting', 'sent']);

  const data = { client_id: 10001, lead_id: 20001, not_accepted: [] };
  device.server.answer = () => ({ status: true, data });
  await device.replay.sync();
  const sent = () => device.server.bodiesOf('/templates/sendEmail').map(({ id }) => id);
  // The e-mail about 10002 went out at once. The one about C followed after the sync, with the
  // server's id in place of the temporary one.
  expect(sent()).toEqual([10002, 10001]);
  // a screen may still know the client by their temporary id
  expect(await mailTo(C)).toBe('sent');
  expect(sent().at(-1)).toBe(10001);
});

it('sends an e-mail again under its mark when the server has had a fault, as it may have gone out', async () => {
  const device = new Device();
  // After a fault the server may have done its work nevertheless, so the outcome is "waiting" and
  // not "failed".
  device.server.answer = () => 500;
  const sender = TestBed.inject(MessageSenderService);
  const mail = emailPayload({ entityType: 'client', entityId: 10002, emails: ['a@example.com'] });
  expect(await sender.sendEmail(mail)).toBe('waiting');
  device.server.answer = () => ({ status: true });
  await device.replay.sync();
  const marks = device.server.bodiesOf('/templates/sendEmail').map((body) => body['request_mark']);
  // More than one attempt was made, all under a single mark, and nothing is left in the queue.
  expect([marks.length > 1, new Set(marks).size, device.replay.waiting()]).toEqual([true, 1, []]);
});

it('an urgent text message whose answer was lost goes out once, also if the network was away since', async () => {
  const device = new Device();
  const sender = TestBed.inject(MessageSenderService);
  // Numbers and text must be the same each time, as the service finds the mark of a lost message
  // by its path and payload.
  const send = () => sender.sendSms(['7055550131'], 'On our way', { isUrgent: true });
  device.server.answer = () => 500;
  await send();
  await device.online(false);
  // This attempt fails for want of a network, which says nothing about the first one, so the mark
  // must outlive it.
  await send();
  const told = () => TestBed.inject(LastingAlertsService).unread('notSent')?.text;
  expect(told()).toContain('7055550131');
  await device.online(true);
  device.server.answer = () => ({ status: true });
  await send();
  expect(told()).toBeUndefined();
  const [lost, repeat] = device.server.bodiesOf('/templates/sendSms');
  expect(repeat['request_mark']).toBe(lost['request_mark']);
});

it('a held back letter gives way to the new one before that leaves, and comes back if it is refused', async () => {
  const device = new Device([
    { provide: SHARED_RECORDS, useValue: () => Promise.resolve(sharedRecords) },
  ]);
  const text = (price: number) => ({ subject: 'Estimate', text: `It costs ${price}.` });
  const template = { path: '/templates/getEmailTemplate', body: {} } as const;
  const write = (price: number, replaced?: Entry, more = {}) =>
    TestBed.inject(MessageSenderService).sendEmail(
      { ...emailPayload({ entityType: 'client', entityId: 7 }), body: text(price).text },
      {
        basis: { ...text(price), template, letter: { mail: {}, templates: {} } },
        replaced,
        ...more,
      },
    );
  // The company's template now says 90. A letter that was written with 100 therefore clashes with
  // it, while one with 90 can leave.
  device.server.answer = (path) =>
    path === template.path
      ? { data: { email_template_title: 'Estimate', email_template_text: text(90).text } }
      : { status: true };
  await device.online(false);
  await write(100);
  await device.online(true);
  await vi.waitFor(() => expect(device.replay.refused()).toHaveLength(1));
  const waiting = () => device.replay.waiting().map(({ body }) => body.body);
  const [held] = device.replay.waiting();
  expect([held.note.isClash, held.body.body]).toEqual([true, 'It costs 100.']);

  // Keeps the request open until `refuse` is called, so that the refusal comes when the new letter
  // has already taken the place of the held one.
  const refuse = device.server.waitWith('/templates/sendEmail');
  const refused = write(90, held);
  await vi.waitFor(() => expect(device.server.paths).toContain('/templates/sendEmail'));
  refuse({ status: false, message: 'Unknown recipient' });
  expect(await refused).toBe('failed');
  await vi.waitFor(() => expect(waiting()).toEqual(['It costs 100.']));

  // the user cancels as soon as the new one is stored
  let cancel!: (look: Look) => void;
  // The look stays open until the new letter is stored, and then ends with "left". So the cancel
  // falls between the removal of the held letter and the sending of the new one, and the held one
  // must be put back.
  const look = new Promise<Look>((resolve) => (cancel = resolve));
  expect(await write(90, held, { look, onStored: () => cancel('left') })).toBe('failed');
  await vi.waitFor(async () => {
    const { entries } = await TestBed.inject(WaitingWorkService).readAll();
    expect(entries.map(({ body }) => body.body)).toEqual(['It costs 100.']);
  });

  // The log already has an e-mail from the refused attempt, so only paths after this point show
  // that the new one is on its way.
  const { length } = device.server.log;
  device.server.waitWith('/templates/sendEmail');
  void write(90, held);
  await vi.waitFor(() =>
    expect(device.server.paths.slice(length)).toContain('/templates/sendEmail'),
  );
  // The app starts again while the answer is still out. Only the new letter may wait now; if the
  // held one had stayed in the queue until the answer, both could be sent.
  device.start();
  await vi.waitFor(() => expect(waiting()).toEqual(['It costs 90.']));
});

it('an e-mail after a save stays here when the user cancels it, as another tab has sent one', async () => {
  // Closes the dialog as soon as it opens, like a user who cancels.
  const show = vi.fn(({ onClose }: { onClose: () => void }) => onClose());
  const device = new Device([
    { provide: SHARED_RECORDS, useValue: () => Promise.resolve(sharedRecords) },
    { provide: ModalService, useValue: { show } },
  ]);
  const formats = { dateFormat: () => 'MM/DD/YYYY', timeFormat: () => 'HH:mm' };
  Object.assign(TestBed.inject(ConfigService), formats);
  const lastemail = [{ email_created_at: '2027-01-02 08:23:00' }];
  device.server.answer = (path) =>
    path.startsWith('/estimates/fetch')
      ? { data: { calculate: { total_with_tax: 100 }, lastemail } }
      : { status: true, data: { email_template_title: 'Estimate', email_template_text: 'Hello' } };
  const mail = { entityType: 'estimate', entityId: 30047, emails: ['a@example.com'] } as const;
  const letter = {
    mail: { ...mail, emails: [...mail.emails] },
    templates: { email: ['estimate'] },
  };
  // The total equals the server's 100, so the e-mail in `lastemail`, unknown to this basis, is the
  // only thing that has changed.
  const basis = { total: 100, letter, lastEmail: null };
  const saved = Promise.resolve(true);
  // With `saved`, the message is stored first even with network, and the question is asked at its
  // turn.
  await TestBed.inject(MessageSenderService).sendEmail(unwrittenEmail(basis), { basis, saved });
  expect(show).toHaveBeenCalledOnce();
  await device.replay.sync();
  // Cancelling doesn't discard the e-mail: the replay finds the same clash and holds it back.
  await vi.waitFor(() => expect(device.replay.refused()[0]?.note.isClash).toBe(true));
  expect(device.server.paths).not.toContain('/templates/sendEmail');
});
