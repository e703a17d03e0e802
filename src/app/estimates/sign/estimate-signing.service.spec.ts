import { TestBed } from '@angular/core/testing';
import { StoreService } from '../../core/store.service';
import { Device, stored } from '../../offline/offline.testing';
import { SyncService } from '../../offline/sync.service';
import { ConfigService } from '../../signin/config.service';
import type { EstimateModel } from '../../signin/models/estimate.model';
import { EstimateSigning } from './estimate-signing.service';

// client, lead and estimate, as made without network
const [C, L, E] = [1709629200001, 1709629200002, 1709629200003];
const known = { _id: 30001, lead: { _id: 20001 }, client: { _id: 10001 } } as EstimateModel;
const made = { _id: E, lead: { _id: L, tmp_lead_id: L }, client: { _id: C } } as EstimateModel;
const template = { email_template_title: 'Thanks', email_template_text: '<p>Soon</p>' };

let device: Device;
beforeEach(() => {
  device = new Device();
  const config = {
    estimateStatuses: () => [
      { id: 1, name: 'New' },
      { id: 6, name: 'Confirmed', confirmed: true },
    ],
    brand: () => ({ contact: { email: 'office@oak.example' } }),
  };
  Object.assign(TestBed.inject(ConfigService), config);
  device.server.answer = (path) =>
    path === '/templates/getEmailTemplate' ? { status: true, data: template } : { status: true };
});

const sign = (estimate: EstimateModel, emails: string[] = []) =>
  TestBed.inject(EstimateSigning).confirm(estimate, 'signed', emails);

it('confirms at once, and then mails the confirmed estimate', async () => {
  expect(await sign(known, ['ada@example.com'])).toBe(true);
  const { server } = device;
  await vi.waitFor(() => expect(server.bodiesOf('/templates/sendEmail')).toHaveLength(1));
  expect(server.paths).toEqual([
    '/estimates/confirm',
    '/templates/getEmailTemplate',
    '/templates/sendEmail',
  ]);
  expect(server.bodiesOf('/estimates/confirm')[0]).toMatchObject({
    data: 'signed',
    lead_id: 20001,
  });
  expect(server.bodiesOf('/templates/sendEmail')[0]).toMatchObject({
    ...{ to: ['ada@example.com'], from: 'office@oak.example', subject: 'Thanks', id: 30001 },
    system_label: 'confirmed_estimate',
  });
});

it('mails what the user has edited, once', async () => {
  const store = TestBed.inject(StoreService);
  store.setJson('mail_details', { subject: 'Mine', text: '<p>Bye</p>', from: 'me@oak.example' });
  const { server } = device;
  for (const count of [1, 2]) {
    await sign(known, ['ada@example.com']);
    await vi.waitFor(() => expect(server.bodiesOf('/templates/sendEmail')).toHaveLength(count));
  }
  const subjects = server.bodiesOf('/templates/sendEmail').map(({ subject }) => subject);
  expect(subjects).toEqual(['Mine', 'Thanks']);
});

it('tells of a refusal, and keeps nothing', async () => {
  device.server.answer = () => ({ status: false, message: 'There is no such lead' });
  expect(await sign(known, ['ada@example.com'])).toBe(false);
  expect(device.told).toEqual(['a.estimateNotConfirmed: There is no such lead']);
  expect(device.server.paths).toEqual(['/estimates/confirm']);
  expect(stored('estimatesConfirmed')).toBeNull();
  expect(stored('post_requests')).toBeNull();
});

it('outlasts the end of the app while the server is silent', async () => {
  const { server } = device;
  server.waitWith('/estimates/confirm');
  void sign(known);
  await vi.waitFor(() => expect(server.paths).toEqual(['/estimates/confirm']));
  device.start();
  server.answer = () => ({ status: true });
  await device.replay.sync();
  const [first, again] = server.bodiesOf('/estimates/confirm');
  expect(first).toMatchObject({ data: 'signed', lead_id: 20001 });
  expect(again).toEqual(first);
});

it.each(['offline', 'without an answer'])(
  'sends a signature that was given %s later',
  async (how) => {
    if (how === 'offline') await device.online(false);
    else device.server.answer = () => 0;
    expect(await sign(known)).toBe(true);
    expect(device.told).toContain('a.estimateConfirmed');
    device.server.answer = () => ({ status: true });
    device.server.log.length = 0;
    await device.online(true);
    expect(device.server.bodiesOf('/estimates/confirm')).toMatchObject([{ lead_id: 20001 }]);
  },
);

it('goes into the save that still waits, which mails the estimate too', async () => {
  await device.online(false);
  const save = { client_id: 10001, lead_id: false, estimates_service: [{}] };
  const sync = TestBed.inject(SyncService);
  await sync.processEstimateDraftSAveToSync(save, { _id: E, lead: { tmp_lead_id: L } }, 'estimate');
  expect(await sign(made, ['ada@example.com'])).toBe(true);

  const data = { client_id: 10001, lead_id: 20002, estimate_id: 30002 };
  device.server.answer = () => ({ status: true, data });
  await device.online(true);
  expect(device.server.log.map(([, ...call]) => call)).toMatchObject([
    ['/estimates/save', { data: 'signed', is_email: 1, emails: ['ada@example.com'] }],
    ['/estimates/confirm', { data: 'signed', lead_id: 20002 }],
  ]);
  expect(device.told).not.toContain('a.emailNotSent');

  // the screen was opened before the server had the estimate
  const { server } = device;
  await sign(made, ['ada@example.com']);
  await vi.waitFor(() => expect(server.bodiesOf('/templates/sendEmail')).toHaveLength(1));
  const [asked] = server.bodiesOf('/templates/getEmailTemplate');
  expect(asked.id).toBe(30002);
});
