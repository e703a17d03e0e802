/*
 * Runs an estimate's save, with the email and text that follow it, through a simulated device and
 * server. The messages must leave only once the save is accepted and the server's total still
 * equals the one noted at saving. The tests steer this through two shared variables, the answer to
 * the save and the server's total, and then read the device's queue and the requests that reached
 * the server.
 */
import { TestBed } from '@angular/core/testing';
import { saveAndSend } from '../../messaging/save-and-send';
import { CreationsService } from '../../offline/creations.service';
import { SHARED_RECORDS } from '../../offline/merge/shared-record';
import { Device } from '../../offline/offline.testing';
import { ConfigService } from '../../company/config.service';
import { sharedRecords } from '../../shell/shared-records';
import type { WorkingEstimate } from '../working-estimate.model';
import { EstimateMail } from './estimate-mail.service';

/**
 * A price of 100 with tax at 13 gives 113, the total that goes with both messages. As
 * `isCustomEmail` is absent, they are sent directly, without the user wording them first.
 */
const estimate = {
  ...{ _id: 30001, temporaryId: 1709629200003, clientId: 10001, leadId: 20001 },
  ...{ client: {}, lead: {} },
  items: [{ type: 'service', name: 'Pruning', price: 100 }],
  ...{ discount: { amount: 0 }, tax: { value: 13 }, calculation: {} },
  ...{ emails: ['ada@example.com'], phones: ['7055550100'], isSendEmail: true, isSendSms: true },
} as unknown as WorkingEstimate;
const SENT = ['/templates/sendEmail', '/templates/sendSms'];

let device: Device;
/** What the server says to the save, and what the estimate costs there. */
let saving: object | number;
let total: number;
/**
 * The second test calls this again on the same device, so what is queued has to outlast a new
 * start.
 */
const start = () => {
  device.start();
  const currency = () => ({ template: '$ {amount}', separator: ',' });
  Object.assign(TestBed.inject(ConfigService), { currency, lang: () => 'en' });
};
/**
 * An outcome of 'waiting' counts as a good save here, so the messages stay queued behind it; only
 * 'failed' gives them up.
 */
const save = () =>
  saveAndSend(
    (onStored) => {
      const { _id: estimate_id, temporaryId: tmpEstId } = estimate;
      const body = { client_id: 10001, lead_id: 20001, estimate_id, tmpEstId };
      return TestBed.inject(CreationsService).create('/estimates/save', body, { onStored });
    },
    (saved) => TestBed.inject(EstimateMail).send(estimate, 'estimate', saved),
    (outcome) => outcome !== 'failed',
  );
const messages = () => SENT.map((path) => device.server.bodiesOf(path).length);

beforeEach(() => {
  device = new Device([
    { provide: SHARED_RECORDS, useValue: () => Promise.resolve(sharedRecords) },
  ]);
  start();
  [saving, total] = [{ status: true, data: { estimate_id: 30001, lead_id: 20001 } }, 113];
  // The variables are read at each request, so a test can change the server's mind between two
  // steps.
  device.server.answer = (path) => {
    if (path === '/estimates/save') return saving;
    if (path === '/templates/getSmsTemplate') return { status: true, data: { sms_text: 'Hello' } };
    const letter = { email_template_title: 'Yours', email_template_text: `It costs ${total}` };
    if (path === '/templates/getEmailTemplate') return { status: true, data: letter };
    const data = { calculate: { total_with_tax: total }, client: { client_name: 'Ada Reed' } };
    if (path.startsWith('/estimates/fetch/')) return { status: true, data };
    return { status: true, errors: [{ message: { sms_id: 1 } }] };
  };
});

it('sends nothing of an estimate that is refused at once, and forgets it', async () => {
  saving = { status: false, errors: ['The books are closed'] };
  expect(await save()).toBe('failed');
  // `send` isn't awaited, so a count of zero proves something only after the queue has emptied.
  await vi.waitFor(() => expect(device.replay.unsent()).toBe(0));
  expect(messages()).toEqual([0, 0]);
});

it('keeps back what was to follow a save that is refused later, and gives it up with that', async () => {
  saving = 0;
  expect(await save()).toBe('waiting');
  start();
  saving = { status: false, message: 'The books are closed' };
  await device.replay.sync();
  await vi.waitFor(() => expect(device.replay.refused()).toHaveLength(1));
  const [refused, ...others] = device.replay.waiting();
  expect(refused.note.refusal).toBe('The books are closed');
  expect(others.map(({ path }) => path)).toEqual(SENT);
  await device.replay.discard(refused);
  // Messages that had outlived the discarded save would leave in this sync.
  await device.replay.sync();
  expect([messages(), device.replay.waiting()]).toEqual([[0, 0], []]);
});

it('sends nothing when a colleague has changed the total, until the user saves and sends again', async () => {
  saving = 0;
  await save();
  [saving, total] = [{ status: true, data: { estimate_id: 30001, lead_id: 20001 } }, 226];
  // The save itself goes through; the two refused are the email and the text, noted at 113 while
  // the server now says 226.
  await vi.waitFor(() => expect(device.replay.refused()).toHaveLength(2));
  const [letter] = device.replay.refused();
  expect(letter.note).toMatchObject({ isClash: true });
  expect(letter.note.refusal).toMatch(/Ada Reed · .*113.00.*226.00/);
  expect(messages()).toEqual([0, 0]);

  total = 113;
  // Saving again takes back the two refused messages first, hence one of each and not two.
  await save();
  await vi.waitFor(() => expect(device.replay.unsent()).toBe(0));
  expect(messages()).toEqual([1, 1]);
});
