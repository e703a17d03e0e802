/*
 * Checks how `SharedEstimate` handles a save that waited while the estimate or lead changed on the
 * server. The first test calls `doubts` directly, with saves that differ only in price, status and
 * signed total. The second goes through `read` and `tellAfterWait`, with a stub in place of the
 * network. Both also look into `AgreedTotals`, where the service notes a new total as a side
 * effect.
 */
import { TestBed } from '@angular/core/testing';
import { ConfigService } from '../../company/config.service';
import type { AlertOptions } from '../../core/alert/alert.model';
import { AlertService } from '../../core/alert/alert.service';
import { AgreedTotals } from '../../messaging/agreed-totals.service';
import { startLists } from '../../offline/lists/lists.testing';
import type { Payload } from '../../offline/queue/offline-request';
import { SharedEstimate } from './shared-estimate.service';

const [NEW, DECLINED, LOST, CONFIRMED, PAID] = [1, 4, 5, 6, 7];

it('asks once the client has answered, and takes a new total for agreed only if the question names it', () => {
  startLists();
  TestBed.inject(ConfigService).estimateStatuses.set(
    [NEW, DECLINED, LOST, CONFIRMED, PAID].map((id) => ({
      ...{ id, name: `status ${id}`, sent: false, default: id === NEW },
      ...{ declined: [DECLINED, LOST].includes(id), confirmed: [CONFIRMED, PAID].includes(id) },
    })),
  );
  const shared = TestBed.inject(SharedEstimate);
  const save = (price: number, estimate_status: number, signed_total: number | null = null) => ({
    ...{ estimate_id: 3, estimates_service: [{ id: 1, service_price: price }] },
    ...{ estimate_status, signed_total, invoices: [] },
  });
  // The user began at 100 in status `before`; `now` is what the server has at merging.
  const asks = (mine: number, before: number, now: Payload) =>
    shared.doubts(save(mine, before), now, [save(100, before)]).length > 0;

  // An answer raises a question if it declines the estimate, or confirms it while the total moves
  // from 100 to 130. A step within the same kind, such as confirmed to paid, raises none.
  expect([
    asks(100, NEW, save(100, CONFIRMED)),
    asks(130, NEW, save(100, CONFIRMED)),
    asks(130, CONFIRMED, save(100, PAID)),
    asks(100, NEW, save(100, DECLINED)),
    asks(100, DECLINED, save(100, LOST)),
  ]).toEqual([false, true, false, true, false]);
  const agreed = () => TestBed.inject(AgreedTotals).of(3);
  expect(agreed()).toBeUndefined();
  // The array is evaluated from left to right, so `agreed()` runs after `doubts` has noted the
  // merged total of 130.
  expect([asks(130, NEW, save(100, CONFIRMED, 100)), agreed()]).toEqual([true, 130]);
});

it('replaces a tax that stood in for the local one, but none that the user has chosen since, and lets its letter go', async () => {
  startLists();
  const info = vi.spyOn(TestBed.inject(AlertService), 'info').mockResolvedValue(undefined);
  const shared = TestBed.inject(SharedEstimate);
  const body = { lead_id: 7, estimate_tax_value: 13, estimates_service: [{ service_price: 100 }] };
  const assumed = { is_tax_assumed: true, estimate_tax_value: 13 };
  const lead = { lead_tax_name: 'Sales tax', lead_tax_value: 4, lead_tax_rate: 1.04 };
  const read = <T>() => Promise.resolve({ data: { lead } } as T);
  const taxOf = async (seen: Payload[]) =>
    (await shared.read({ path: '/estimates/save', body }, read, seen))?.estimate_tax_value;
  expect(await taxOf([assumed])).toBe(4);
  // Only the last version seen counts: the empty one has no assumed tax, so `read` finds nothing
  // to merge.
  expect(await taxOf([assumed, {}])).toBeUndefined();

  for (const lead_id of [7, 8]) {
    const sent = { ...body, lead_id, estimate_tax_name: 'Sales tax', estimate_tax_value: 4 };
    const call = { path: '/estimates/save', body: sent };
    // The reply names no work order, so only the tax is told.
    await shared.tellAfterWait(call, { estimate_id: lead_id }, [assumed]);
  }
  // 100 plus 4% tax, noted under each estimate's own id.
  expect([7, 8].map((id) => TestBed.inject(AgreedTotals).of(id))).toEqual([104, 104]);
  // one message must not take the place of the other
  expect(new Set(info.mock.calls.map(([alert]) => (alert as AlertOptions).unique)).size).toBe(2);
});
