/*
 * Drives the invoice service against answers given by hand, and checks both what it returns and
 * what the user is told. A call is started without awaiting it, its requests are answered in the
 * order they are made, and only then is the result awaited. Awaiting the call before its answer
 * would hang the test.
 */
import { TestBed } from '@angular/core/testing';
import { idsOf, startLists } from '../../offline/lists/lists.testing';
import { InvoiceService } from './invoice.service';

// Keeps what one test has stored from reaching the next.
beforeEach(() => localStorage.clear());

const raw = (id: number) => ({ id, invoice_no: `${id}-I`, lead: { lead_id: 20001 } });

function start() {
  const app = startLists();
  return { ...app, invoices: TestBed.inject(InvoiceService) };
}

it('makes one invoice, however often it is asked to', async () => {
  const { invoices, answer, told, online } = start();
  const create = () => invoices.create([40001, 40002], 60001);
  const path = '/workorder/create_invoice';

  const lost = create();
  // Both calls pass the first look at isCreating, as each then waits for isStillRight. The first
  // to go on sets the flag, and the second look stops this one before it sends anything.
  expect(await create()).toBeUndefined();
  const first = await answer(path, {}, 0);
  expect(first).toMatchObject({ items: [40001, 40002], workorder_id: 60001, discount: 0 });
  expect(await lost).toBeUndefined();
  expect(told).toEqual(['a.somethingWrongNoInternet']);
  // Being offline proves nothing about the lost request, so its mark must outlast this attempt.
  // That is why the repeat below equals the first request.
  online.set(false);
  expect(await create()).toBeUndefined();
  online.set(true);

  const repeat = create();
  expect(await answer(path, { status: true, invoice: raw(50001) })).toEqual(first);
  const withInvoice = (invoice_id?: number) => ({
    status: true,
    data: {
      id: 60001,
      estimate: { estimate_id: 30001, estimates_service: [{ id: 40001, invoice_id }] },
    },
  });
  await answer('/workorders/fetch/60001', withInvoice(50001));
  expect((await repeat)?._id).toBe(50001);

  const lostAgain = create();
  const second = await answer(path, {}, 0);
  await lostAgain;
  const afterDeletion = create();
  expect(await answer(path, { status: true, invoice: raw(50002) })).toEqual(second);
  // Now the line names no invoice, so 50002 must have been deleted since. The service asks once
  // more under a new mark, and gets 50003.
  await answer('/workorders/fetch/60001', withInvoice());
  expect(await answer(path, { status: true, invoice: raw(50003) })).not.toEqual(second);
  expect((await afterDeletion)?._id).toBe(50003);

  // what was answered is over: the same lines again are another wish
  const refused = create();
  const third = await answer(path, { status: false, message: 'Already invoiced' });
  expect(third).not.toEqual(first);
  expect(await refused).toBeUndefined();
  expect(told.at(-1)).toBe('Already invoiced');

  const unclear = create();
  // A success that brings no invoice counts as a failure, and the user hears of it.
  await answer(path, { status: true });
  expect(await unclear).toBeUndefined();
  expect(told.at(-1)).toBe('a.somethingWrong');
});

it('empties the list only when the server says that the user has no right to it', async () => {
  const { invoices, answer } = start();
  void invoices.load(true);
  await answer('/invoices/get/1', { status: true, data: [raw(50001)] });
  // The 403 comes last, because it empties the list and would leave no rows for the other two to
  // keep.
  for (const [status, rows] of [
    [500, [50001]],
    [404, [50001]],
    [403, []],
  ] as const) {
    void invoices.refresh();
    await answer('/invoices/get/1', { status: false }, status);
    expect(idsOf(invoices.invoices())).toEqual(rows);
  }
});

it('forgets an invoice once the server has deleted it, and not before', async () => {
  const { invoices, answer, online, told } = start();
  void invoices.load(true);
  await answer('/invoices/get/1', { status: true, data: [raw(50002), raw(50001)], total: 2 });
  const state = () => [idsOf(invoices.invoices()), invoices.currentINVListTotal()];
  const project = { status: true, data: { lead: { lead_id: 20001 } } };
  const refused = invoices.delete(50002, 20001);
  // The project is read twice before the deletion is sent, and both reads need their answer in
  // this order.
  await answer('/project/details/20001', project);
  await answer('/project/details/20001', project);
  await answer('/invoices/delete', { status: false, message: 'It was paid' });
  expect(await refused).toBe(false);
  expect(told).toEqual(['It was paid']);
  expect(state()).toEqual([[50002, 50001], 2]);

  const deleted = invoices.delete(50002, 20001);
  await answer('/project/details/20001', project);
  await answer('/project/details/20001', project);
  await answer('/invoices/delete', { status: 'ok' });
  expect(await deleted).toBe(true);
  expect(state()).toEqual([[50001], 1]);
  // Without network, fetch reads the cache alone. This shows that the deletion has removed 50002
  // there too, and left 50001.
  online.set(false);
  expect(await invoices.fetch(50002)).toBeUndefined();
  expect((await invoices.fetch(50001))?.no).toBe('50001-I');
});
