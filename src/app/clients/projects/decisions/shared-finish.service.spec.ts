/*
 * Checks what somebody who finishes a work order is asked when its open lines have changed on the
 * server. The first test compares each changed state with two things seen, the full list with
 * prices and total, and a crew's empty list. The second covers a request that was sent before and
 * whose answer never came.
 */
import { TestBed } from '@angular/core/testing';
import { changedMembers } from '../../../offline/merge/three-way';
import type { Payload } from '../../../offline/queue/offline-request';
import { startApp } from '../../../signin/session.testing';
import { UxService } from '../../../company/ux.service';
import { NOTHING_LEFT, openWork, SharedFinish } from './shared-finish.service';

/**
 * A line that is open and costs 100 unless a case overrides a field; the later spread wins.
 */
const line = (service_name: string, more: Payload = {}) => ({
  ...{ service_name, service_price: 100, service_status: 0 },
  ...more,
});
const [hedge, stump] = [line('Hedge'), line('Stump')];
const done = { service_status: 2 };
const raw = (estimates_service: Payload[], discount_amount = 0) =>
  ({ estimate_id: 3, estimates_service, discount: { discount_amount } }) as never;

// The user has seen a hedge and a stump for 200 without a discount. A completed line stays open
// until it is invoiced, so the first case changes nothing, whereas a refused line leaves both the
// list and the total. The doubled stump shows that equal lines are counted, not merged.
it.each<[string, Payload[], string, discount?: number]>([
  ['nothing but a step of the crew', [{ ...stump, ...done }, hedge], ''],
  ['an invoice over all of it', [hedge, stump].map((it) => ({ ...it, invoice_id: 5 })), ''],
  ['one more', [hedge, stump, stump], 'c.services:  → Stump $ 100.00 c.total: $ 200.00 → $ 300.00'],
  [
    'a refusal',
    [{ ...hedge, service_status: 1 }, stump],
    'c.services: Hedge $ 100.00 →  c.total: $ 200.00 → $ 100.00',
  ],
  ['a discount', [hedge, stump], 'c.total: $ 200.00 → $ 150.00', 50],
])('after %s, whoever finishes the work order is asked about it', async (_, lines, asked, off) => {
  startApp({});
  const shared = TestBed.inject(SharedFinish);
  const format = TestBed.inject(UxService).getFormattedEstimate;
  const call = { path: '', body: { workorder_id: 7 } };
  // Reads the server's version against what was seen and joins the differing members as text, mine
  // before theirs. An undefined read gives the empty text; non-breaking spaces become plain ones
  // to match the expected strings.
  const look = async (seen: Payload) => {
    const data = { id: 7, estimate: raw(lines, off) };
    const theirs = await shared.read(call, async () => ({ data }) as never, [seen]);
    if (!theirs) return '';
    return changedMembers(theirs, seen, shared.shape)
      .map((name) => shared.describe({ key: name, members: [name], mine: seen, theirs }))
      .map(({ name, mine, theirs }) => `${name}: ${mine} → ${theirs}`)
      .join(' ')
      .replaceAll('\u00a0', ' ');
  };
  expect(await look(openWork(format(raw([hedge, stump]))!))).toBe(asked);
  // a crew knows no prices, only that all is done
  const left = lines.filter((it) => !it.service_status && !it.invoice_id);
  // For a crew only lines without a status and without an invoice are left, so the completed stump
  // of the first case drops out and the hedge is still named.
  const names = left.map((it) => it.service_name).join('; ');
  expect(await look(NOTHING_LEFT)).toBe(names && `c.services:  → ${names}`);
});

// The request asks for status 9. If the server has that status and the seen hedge is invoiced, the
// added stump is no reason to ask; with status 4 the try didn't hold, so the longer list counts as
// a change.
it.each([
  ['the server has finished it', 9, { invoice_id: 5 }, false],
  ['a colleague has undone that', 4, {}, true],
])('after a lost answer, and one more line, if %s', async (_, wo_status, more, isAsked) => {
  startApp({});
  const seen = openWork(TestBed.inject(UxService).getFormattedEstimate(raw([hedge]))!);
  const data = { id: 7, wo_status, estimate: raw([{ ...hedge, ...more }, stump]) };
  const body = { workorder_id: 7, workorder_status_id: 9 };
  const call = { path: '', body, isTried: true };
  const now = await TestBed.inject(SharedFinish).read(call, async () => ({ data }) as never, [
    seen,
  ]);
  // The stump is open in both cases, so the read can't be undefined here.
  expect(changedMembers(now!, seen, {}).includes('lines')).toBe(isAsked);
});
