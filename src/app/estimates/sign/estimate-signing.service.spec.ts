/*
 * Drives the signing of an estimate against a pretended device, whose server logs the calls it
 * gets and answers through a function that a test can replace. The tests sign with `sign`, switch
 * the network or restart the app, and then compare the logged paths and bodies, the messages told
 * and the queue that is left. `saved` is the server's view of the estimate: changing it between
 * signing and sending plays the part of somebody else's edit. Mails and queue entries are settled
 * after `confirm` has resolved, which is why many checks wait for them.
 */
import { TestBed } from '@angular/core/testing';
import { HttpService } from '../../core/http.service';
import { currentOwner } from '../../offline/cache/own-records';
import { KeptInputService } from '../../offline/input/kept-input.service';
import { SHARED_RECORDS } from '../../offline/merge/shared-record';
import { Device, stored } from '../../offline/offline.testing';
import { ServerIdsService } from '../../offline/replay/server-ids.service';
import { SyncService } from '../../offline/sync.service';
import { ConfigService } from '../../company/config.service';
import type { EstimateModel } from '../../company/models/estimate.model';
import { UxService } from '../../company/ux.service';
import { sharedRecords } from '../../shell/shared-records';
import { EstimateSigning } from './estimate-signing.service';

// client, lead and estimate, as made without network
const [C, L, E] = [1709629200001, 1709629200002, 1709629200003];
const pruning = { _id: 40001, type: 'service', name: 'Pruning', price: 100, description: 'Oak' };
/**
 * The sums agree with each other: 100 less 10 % is 90, and 13 % tax on that makes 101.70. A test
 * that changes a price has to change the total with it.
 */
const terms = {
  items: [pruning],
  ...{ discount: { amount: 10, isPercent: true }, tax: { value: 13 }, statusId: 1 },
  ...{ calculation: { total: 101.7 }, calculate: { total_with_tax: 101.7 } },
};
/**
 * An estimate that the server knows, under its own ids. The cast is needed because just some of
 * the model's fields are filled.
 */
const known = {
  ...{ _id: 30001, lead: { _id: 20001 }, client: { _id: 10001 }, ...terms },
} as unknown as EstimateModel;
/**
 * The same terms under ids made on the device; `temporaryId` and `tmp_lead_id` repeat them.
 */
const made = {
  ...{ _id: E, temporaryId: E, lead: { _id: L, tmp_lead_id: L }, client: { _id: C }, ...terms },
} as unknown as EstimateModel;
const template = { email_template_title: 'Thanks', email_template_text: '<p>Soon</p>' };

const config = {
  // The flags `declined` and `confirmed` set the last two statuses apart from the plain one that
  // `terms` starts with.
  estimateStatuses: () => [
    { id: 1, name: 'New' },
    { id: 4, name: 'Declined', declined: true },
    { id: 6, name: 'Confirmed', confirmed: true },
  ],
  brand: () => ({ contact: { email: 'office@oak.example' } }),
  isShowTaxInEstimate: () => true,
  currency: () => ({ template: '{amount}', separator: ',' }),
  lang: () => 'en',
  timezone: () => 'Etc/UTC',
};

let device: Device;
/** The estimate as the server has it. */
let saved: object;
/**
 * Reads `saved` at the time of the call, so a test may change the estimate after this function has
 * been installed. Paths not named here simply succeed.
 */
const answer = (path: string) => {
  if (path === '/templates/getEmailTemplate') return { status: true, data: template };
  return path.startsWith('/estimates/fetch/') ? { status: true, data: saved } : { status: true };
};
/**
 * Starts the app anew in the middle of a test. The settings are assigned again because they sit on
 * a service instance and not among the providers.
 */
const start = () => {
  device.start();
  Object.assign(TestBed.inject(ConfigService), config);
};

beforeEach(() => {
  saved = known;
  // The device comes before the first `inject`, as TestBed takes no more providers once something
  // has been injected.
  device = new Device([
    { provide: SHARED_RECORDS, useValue: () => Promise.resolve(sharedRecords) },
    { provide: UxService, useValue: { getFormattedEstimate: (estimate: unknown) => estimate } },
  ]);
  Object.assign(TestBed.inject(ConfigService), config);
  device.server.answer = answer;
});

const sign = (estimate: EstimateModel, emails: string[] = []) =>
  TestBed.inject(EstimateSigning).confirm(estimate, 'signed', emails);

it('confirms at once, and then mails the confirmed estimate', async () => {
  expect(await sign(known, ['ada@example.com'])).toBe(true);
  const { server } = device;
  // `confirm` resolves before the mail has gone out, so the mail has to be waited for.
  await vi.waitFor(() => expect(server.bodiesOf('/templates/sendEmail')).toHaveLength(1));
  // The order matters: the estimate is fetched before the signature is sent, to compare it, and
  // again afterwards, so that the mail is about the confirmed one.
  expect(server.paths).toEqual([
    '/estimates/fetch/30001',
    '/estimates/confirm',
    '/estimates/fetch/30001',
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

it('a contact whom the server has got only since is no other one', async () => {
  const email = 'ada@example.com';
  const withContact = (_id: number) =>
    ({ ...known, lead: { _id: 20001, projectContact: { _id, email } } }) as EstimateModel;
  // The address is the same on both sides and just the contact's id differs: made on the device in
  // one, given by the server in the other. That must not count as a change.
  saved = withContact(50001);
  expect(await sign(withContact(1709629200004), [email])).toBe(true);
});

it('mails what the user has edited, once', async () => {
  const name = TestBed.inject(EstimateSigning).letterOf(known);
  const letter = { subject: 'Mine', text: '<p>Bye</p>', from: 'me@oak.example' };
  await TestBed.inject(KeptInputService).keep(name, letter);
  const { server } = device;
  // The kept letter is used up by the first mail, so the second signature falls back to the
  // company's template.
  for (const count of [1, 2]) {
    await sign(known, ['ada@example.com']);
    await vi.waitFor(() => expect(server.bodiesOf('/templates/sendEmail')).toHaveLength(count));
  }
  const subjects = server.bodiesOf('/templates/sendEmail').map(({ subject }) => subject);
  expect(subjects).toEqual(['Mine', 'Thanks']);
});

it('leaves a mail alone that the user edits once more while the company’s words are loaded', async () => {
  const [signing, kept] = [TestBed.inject(EstimateSigning), TestBed.inject(KeptInputService)];
  const name = signing.letterOf(known);
  const basis = {
    template: { path: '/templates/getEmailTemplate', body: {} },
    ...{ subject: 'Thanks', text: '<p>Later</p>' },
  };
  // The basis says "Later" while the template now says "Soon", so the renewal has something to
  // replace in this letter.
  await kept.keep(name, { subject: 'Mine', text: basis.text, basis });
  // Holds the answer back until `load` is called. The second edit can thus be placed between the
  // request and its answer.
  const load = device.server.waitWith('/templates/getEmailTemplate');
  const renewing = signing.renewLetter(known);
  await vi.waitFor(() => expect(device.server.paths).toContain('/templates/getEmailTemplate'));
  const latest = { subject: 'Mine, too', text: '<p>Bye</p>', basis };
  await kept.keep(name, latest);
  load({ status: true, data: template });
  await renewing;
  expect(await kept.read(name)).toEqual(latest);
});

it('a mail in which the user has reworded an outdated sentence waits until they have seen that', async () => {
  const signing = TestBed.inject(EstimateSigning);
  const basis = {
    template: { path: '/templates/getEmailTemplate', body: {} },
    ...{ subject: 'Thanks', text: '<p>It costs $ 90.</p>', letter: { mail: {}, templates: {} } },
  };
  // The added word "only" makes this sentence the user's own, so it can't be replaced by the
  // template's new text without asking them.
  const text = '<p>It costs only $ 90.</p>';
  const letter = { subject: 'Thanks', text, from: 'me@oak.example', basis };
  await TestBed.inject(KeptInputService).keep(signing.letterOf(known), letter);
  await signing.renewLetter(known);
  await sign(known, ['ada@example.com']);
  // The mail ends among the refused entries, marked as a clash, instead of being sent with the old
  // sum.
  await vi.waitFor(() => expect(device.replay.refused()).toHaveLength(1));
  expect(device.replay.refused()[0].note.isClash).toBe(true);
  expect(device.server.bodiesOf('/templates/sendEmail')).toEqual([]);
});

it('tells of a refusal, and keeps nothing', async () => {
  const refusal = { status: false, message: 'There is no such lead' };
  device.server.answer = (path) => (path === '/estimates/confirm' ? refusal : answer(path));
  expect(await sign(known, ['ada@example.com'])).toBe(false);
  expect(device.told).toEqual(['a.estimateNotConfirmed: There is no such lead']);
  // The list ends with the refused confirmation: no second fetch and no template, hence no mail
  // about an estimate that isn't signed.
  expect(device.server.paths).toEqual(['/estimates/fetch/30001', '/estimates/confirm']);
  expect(stored('estimatesConfirmed')).toBeNull();
  await vi.waitFor(() => expect(stored('post_requests')).toBeNull());
});

it('outlasts the end of the app while the server is silent', async () => {
  const { server } = device;
  // The returned function is dropped, so this request stays unanswered. For the same reason the
  // signing below isn't awaited.
  server.waitWith('/estimates/confirm');
  void sign(known);
  await vi.waitFor(() => expect(server.paths).toContain('/estimates/confirm'));
  start();
  server.answer = answer;
  // the signature has arrived: it isn't held back by what it has changed itself
  saved = { ...known, statusId: 6 };
  await device.replay.sync();
  // The repeated request must equal the first, although status 6 would stop a signature that
  // hadn't been sent yet, as the table of changes below shows.
  const [first, again] = server.bodiesOf('/estimates/confirm');
  expect(first).toMatchObject({ data: 'signed', lead_id: 20001 });
  expect(again).toEqual(first);
});

it.each(['offline', 'without an answer'])(
  'sends a signature that was given %s later, and then mails the estimate',
  async (how) => {
    // Both ways leave the signature on the device: without network, or with 0 as the answer, which
    // stands for a server that didn't reply.
    if (how === 'offline') await device.online(false);
    else device.server.answer = () => 0;
    expect(await sign(known, ['ada@example.com'])).toBe(true);
    expect(device.told).toContain('a.estimateConfirmed');
    device.server.answer = answer;
    // Empties the log, so that attempts from before the network came back don't count below.
    device.server.log.length = 0;
    await device.online(true);
    expect(device.server.bodiesOf('/estimates/confirm')).toMatchObject([{ lead_id: 20001 }]);
    const letters = () => device.server.bodiesOf('/templates/sendEmail');
    await vi.waitFor(() => expect(letters()).toMatchObject([{ subject: 'Thanks', id: 30001 }]));
  },
);

/** Queues the estimate of a lead that only the device has, and has the client sign it. The server will take the save. */
async function signNew(): Promise<void> {
  // Goes offline first, as the save has to be still in the queue when the client signs.
  await device.online(false);
  const save = { client_id: 10001, lead_id: false, estimates_service: [{}] };
  const sync = TestBed.inject(SyncService);
  // Uses the same `E` and `L` as `made`, which is how the signature can find the save it belongs
  // to.
  await sync.processEstimateDraftSAveToSync(save, { _id: E, lead: { tmp_lead_id: L } }, 'estimate');
  expect(await sign(made, ['ada@example.com'])).toBe(true);
  const data = { client_id: 10001, lead_id: 20002, estimate_id: 30002 };
  device.server.answer = (path) =>
    path === '/estimates/save' ? { status: true, data } : answer(path);
}

it('goes into the save that still waits, which mails the estimate too', async () => {
  await signNew();
  await device.online(true);
  // The save already carries the signature and the recipients. The confirmation still follows, now
  // with the lead's id 20002 from the save's answer instead of the temporary one.
  expect(device.server.log.map(([, ...call]) => call)).toMatchObject([
    ['/estimates/save', { data: 'signed', is_email: 1, emails: ['ada@example.com'] }],
    ['/estimates/fetch/30002'],
    ['/estimates/confirm', { data: 'signed', lead_id: 20002 }],
  ]);
  expect(device.told).not.toContain('a.emailNotSent');

  // the screen was opened before the server had the estimate
  saved = { ...made, _id: 30002, temporaryId: undefined };
  const { server } = device;
  await sign(made, ['ada@example.com']);
  await vi.waitFor(() => expect(server.bodiesOf('/templates/sendEmail')).toHaveLength(1));
  const [asked] = server.bodiesOf('/templates/getEmailTemplate');
  // `made` still has its temporary id, yet the template is asked for with 30002, the id learnt
  // from the save.
  expect(asked.id).toBe(30002);
});

describe('while somebody else changes the estimate', () => {
  // The price is doubled and the total follows: 200 less 10 % is 180, and with 13 % tax 203.40.
  const dearer = { ...known, items: [{ ...pruning, price: 200 }], calculation: { total: 203.4 } };
  const confirmed = () => device.server.bodiesOf('/estimates/confirm').map(({ data }) => data);

  it.each<[string, object, changes: string[][]]>([
    ['its sum', dearer, [['c.total', '101.70', '203.40']]],
    [
      'what is to be done',
      { ...known, items: [{ ...pruning, description: '<p>Elm</p>' }] },
      [['c.services', 'Pruning 100.00 Oak', 'Pruning 100.00 Elm']],
    ],
    ['its status: declined', { ...known, statusId: 4 }, [['c.status', 'New', 'Declined']]],
    ['its status: confirmed', { ...known, statusId: 6 }, [['c.status', 'New', 'Confirmed']]],
  ])('nothing is sent, and the client sees %s', async (_, now, changes) => {
    // Set before signing, so the very first fetch shows the difference. The result is then the new
    // estimate with its changed rows instead of true, and nothing is left in the queue.
    saved = now;
    const rows = changes.map(([name, mine, theirs]) => ({ name, mine, theirs }));
    expect(await sign(known)).toEqual({ estimate: saved, changes: rows });
    expect([confirmed(), stored('post_requests')]).toEqual([[], null]);
  });

  it('a signature that has waited names both sums, until the client signs the new one', async () => {
    await device.online(false);
    await sign(known);
    saved = dearer;
    await device.online(true);
    await device.replay.sync();
    const [{ note }] = device.replay.refused();
    // The translation keys appear as they are, with both sums between them.
    expect(note.refusal).toContain('c.total: x.youSaw 101.70, x.now 203.40.');
    expect(confirmed()).toEqual([]);

    // This time the client signs `saved` itself, so both sides agree. The new signature takes the
    // place of the refused one, and "signed" is never sent.
    expect(await TestBed.inject(EstimateSigning).confirm(saved as never, 'anew', [])).toBe(true);
    await device.replay.sync();
    expect([confirmed(), device.replay.waiting()]).toEqual([['anew'], []]);
  });

  it('a signature under the estimate of a new lead doesn’t count for lines that are added to it', async () => {
    await signNew();
    // The save succeeds with the signature in it, but the fetch that follows shows 203.40 instead
    // of 101.70, so the confirmation is refused.
    saved = dearer;
    await device.online(true);
    await device.replay.sync();
    expect(device.replay.refused()).toMatchObject([{ list: 'estimatesConfirmed' }]);
    expect(confirmed()).toEqual([]);
  });

  it('a signature changes no save that the server may have taken without an answer', async () => {
    const owner = currentOwner(TestBed.inject(HttpService));
    // The lead's server id is known before the client signs, though the save still waits: a sign
    // that the server may have taken it already. The save then goes out without `data`, and the
    // signature waits as an entry of its own.
    await TestBed.inject(ServerIdsService).learn(owner, [`lead_${L}`], { lead_id: 20002 });
    await signNew();
    saved = dearer;
    await device.online(true);
    await device.replay.sync();
    expect(device.server.bodiesOf('/estimates/save').map(({ data }) => data)).toEqual([undefined]);
    expect(device.replay.refused()).toMatchObject([{ list: 'estimatesConfirmed' }]);
  });

  it('what the server rounds otherwise is no change', async () => {
    await device.online(false);
    // Two roundings are at work: 99.999 is written as 100.00, like the server's price, and the
    // totals 101.70 and 101.71 lie one cent apart. Neither may hold the signature back.
    await sign({ ...known, temporaryId: E, items: [{ ...pruning, price: 99.999 }] } as never);
    saved = { ...known, calculation: { total: 101.71 } };
    await device.online(true);
    await device.replay.sync();
    expect(confirmed()).toEqual(['signed']);
  });
});
