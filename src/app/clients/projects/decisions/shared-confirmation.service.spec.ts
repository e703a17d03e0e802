/*
 * Checks which differences on the server keep a confirmation from passing unnoticed. Each case
 * notes what the user saw, a new estimate with a total of 100, lets a stubbed request answer with
 * another status or total, and compares the names of the members that differ.
 */
import { TestBed } from '@angular/core/testing';
import { changedMembers } from '../../../offline/merge/three-way';
import { ConfigService } from '../../../company/config.service';
import type { EstimateModel } from '../../../company/models/estimate.model';
import { startApp } from '../../../signin/session.testing';
import { SharedConfirmation } from './shared-confirmation.service';

/**
 * Ids follow the order of the list, so NEW is 1 and CONFIRMED is 4.
 */
const [NEW, SENT, HOLD, CONFIRMED] = ['default', 'sent', '', 'confirmed'].map((flag, place) => ({
  ...{ id: place + 1, name: flag, default: false, sent: false, declined: false, confirmed: false },
  ...(flag && { [flag]: true }),
}));

// One cent of difference, 100.01, passes as rounding; two cents, 100.02, count as another total.
it.each([
  ['the same', NEW, 100, ''],
  ['sent to the client since', SENT, 100, ''],
  ['rounded otherwise by the server', NEW, 100.01, ''],
  ['confirmed by somebody else', CONFIRMED, 120, ''],
  ['put on hold', HOLD, 100, 'status'],
  ['dearer', NEW, 100.02, 'total'],
])('an estimate that is %s', async (_, { id }, total, changed) => {
  startApp({});
  TestBed.inject(ConfigService).estimateStatuses.set([NEW, SENT, HOLD, CONFIRMED]);
  const shared = TestBed.inject(SharedConfirmation);
  const seen = shared.seenOf({ statusId: NEW.id, calculation: { total: 100 } } as EstimateModel);
  const data = { estimate_id: 3, status: id, calculate: { total_with_tax: total } };
  const call = { path: '', body: { estimate_id: 3 } };
  const now = await shared.read(call, async () => ({ data }) as never, [seen]);
  // An undefined read means the estimate is confirmed already, so even the total of 120 raises
  // nothing.
  expect(now ? changedMembers(now, seen, shared.shape).join() : '').toBe(changed);
});
