import { TestBed } from '@angular/core/testing';
import { ConfigService } from '../../company/config.service';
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
  const asks = (mine: number, before: number, now: Payload) =>
    shared.doubts(save(mine, before), now, [save(100, before)]).length > 0;

  expect([
    asks(100, NEW, save(100, CONFIRMED)),
    asks(130, NEW, save(100, CONFIRMED)),
    asks(130, CONFIRMED, save(100, PAID)),
    asks(100, NEW, save(100, DECLINED)),
    asks(100, DECLINED, save(100, LOST)),
  ]).toEqual([false, true, false, true, false]);
  const agreed = () => TestBed.inject(AgreedTotals).of(3);
  expect(agreed()).toBeUndefined();
  expect([asks(130, NEW, save(100, CONFIRMED, 100)), agreed()]).toEqual([true, 130]);
});
