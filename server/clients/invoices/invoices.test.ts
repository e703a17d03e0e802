/*
 * Runs the invoice calls against a started server, signed in as users of its seed data, and checks
 * the replies. The first test only reads; the second bills one work order step by step, and the
 * third changes the dates and status of one seeded invoice. In the last two, the order of the
 * steps matters, because each builds on what the earlier ones stored. The literal numbers of
 * invoices, leads and users come from the seed, so a change there can break these tests.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { addDays, today } from '../../core/clock.ts';
import { start } from '../../testing.ts';
import type { Estimate } from '../../estimates/records.ts';
import type { Invoice } from './records.ts';

test('invoices are listed by filters, with what the list shows of their projects', async () => {
  const server = await start();
  const olivia = await server.as('olivia.hart');
  const all = (await olivia.post('/invoices/get/2')).body;
  // With 25 invoices and 5 of them on the second and last page, a page holds 20.
  assert.deepEqual(
    [all.data.length, all.total, all.last_page, all.has_more_pages],
    [5, 25, 2, false],
  );

  // The whole tax is sent as a client has it, but the filter compares only its name and value,
  // here "GST 5".
  const gst = {
    lead_tax_name: 'GST',
    lead_tax_value: 5,
    lead_tax_title: 'GST (5%)',
    lead_tax_rate: 1.05,
  };
  const old = { date_to: addDays(today(), -70) };
  // The order of the expected numbers counts too: the second part of a project comes before the
  // first. The lower-case searches show that case is ignored.
  const cases: [object, string[]][] = [
    [{ search: 'okonkwo', statuses_ids: [4] }, ['20003-I-2', '20003-I-1']],
    [{ search: '20012-i-2' }, ['20012-I-2']],
    [{ statuses_ids: [5], overpaid: true }, ['20008-I-2']],
    [{ ...old, statuses_ids: [3] }, ['20001-I']],
    [{ ...old, brands: [2] }, ['20001-I']],
    [{ projects_taxes: [gst] }, ['20008-I-2', '20008-I-1']],
  ];
  for (const [filters, expected] of cases) {
    const found: Invoice[] = await olivia.data('/invoices/get/1', { filters });
    assert.deepEqual(
      found.map((one) => one.invoice_no),
      expected,
      JSON.stringify(filters),
    );
  }

  const [invoice]: [Invoice] = await olivia.data('/invoices/get/1', {
    filters: { search: '20001-I' },
  });
  assert.partialDeepStrictEqual(invoice, {
    lead: { lead_id: 20001 },
    estimate: { client: { client_name: 'Town of Fernhollow' }, invoices: [] },
  });
  // The list and the single call both build their reply with `wholeInvoice`, so they must agree in
  // every field.
  assert.deepEqual(await olivia.data(`/invoices/fetch/${invoice.id}`), invoice);
  // An unknown id is answered with HTTP status 200; only `status` in the body tells of the
  // failure.
  const none = await olivia.get('/invoices/fetch/59999');
  assert.deepEqual([none.status, none.body.status, none.body.data], [200, false, undefined]);

  // This user gets only invoices of estimates that are his own, so a single user id remains.
  const marcus: Invoice[] = await (await server.as('marcus.lind')).data('/invoices/get/1', {});
  assert.deepEqual([...new Set(marcus.map((one) => one.user_id))], [2]);
});

test('an invoice covers open lines of one work order, with no more discount than is left', async () => {
  const olivia = await (await start()).as('olivia.hart');
  const line = (service_price: number, more: object = {}) => ({
    service_id: 101,
    service_price,
    ...more,
  });
  // The bundle of 75 holds lines of 30, 40 and 5. The 5 and the single line of 7 are declined, so
  // neither can be invoiced. The discount of 50 is a fixed one, which the invoices have to share.
  const { estimate_id, workorder_id } = await olivia.data('/workorder/create_force', {
    client_id: 10048,
    discount: { discount_amount: 50, discount_percents: 0 },
    estimates_service: [
      line(75, { is_bundle: true, items: [line(30), line(40), line(5, { service_status: 1 })] }),
      line(100),
      line(7, { service_status: 1 }),
    ],
  });
  const fetch = (): Promise<Estimate> => olivia.data(`/estimates/fetch/${estimate_id}`);
  const [bundle, single, declined] = (await fetch()).estimates_service;
  const [first, second] = bundle!.items!;
  const create = async (lines: unknown[], more: object = {}) =>
    (await olivia.post('/workorder/create_invoice', { workorder_id, items: lines, ...more })).body;

  // The cases follow the order of the checks in `create`. 50.01 is just above the free discount of
  // 50, and 31 is within it but above the line's price of 30.
  const refused: [unknown[], object, RegExp][] = [
    [[], {}, /at least one line/],
    [['?'], {}, /not one to be invoiced/],
    [[single!.id], { workorder_id: undefined }, /Confirm the estimate/],
    [[single!.id, declined!.id], {}, /not one to be invoiced/],
    [[single!.id], { workorder_id: 60001 }, /not one to be invoiced/],
    [[single!.id], { discount: 50.01 }, /what is left/],
    [[first!.id], { discount: 31 }, /sum of the lines/],
  ];
  for (const [lines, more, reason] of refused) {
    const { status, message, invoice } = await create(lines, more);
    assert.deepEqual([status, invoice], [false, undefined]);
    assert.match(message, reason);
  }

  // The line of 30 less its discount of 20 leaves 10, and 50 less 20 leaves a free discount of 30
  // for later invoices.
  const part: Invoice = (await create([first!.id], { discount: 20 })).invoice;
  assert.equal(part.calculate.sum_for_services, 10);
  assert.equal(part.services[0]?.service_price, 30); // as much of the bundle as it covers
  assert.equal((await fetch()).free_discount, 30);

  // a bundle that is declined now still shows what is invoiced of it
  for (const [line, estimates_services_status_id, shown] of [
    [bundle, 1, 2],
    [second, 0, 0],
  ] as const) {
    // Both rounds look at the bundle, even though the second changes one of its lines: opening
    // that line again gives the bundle status 0 too. The next invoice needs this line open.
    const status = { estimates_services_id: line!.id, estimates_services_status_id };
    assert.equal((await olivia.post('/estimatesservices/update_status', status)).body.status, 'ok');
    assert.equal((await fetch()).estimates_service[0]?.service_status, shown);
  }
  assert.match((await create([first!.id])).message, /invoiced already/);
  // The bundle's id already stands for its open lines, so the second line is meant twice here but
  // must be billed once. The first line is on the earlier invoice and must not appear again.
  const rest: Invoice = (await create([bundle!.id, second!.id])).invoice;
  assert.deepEqual(
    rest.services.map((one) => one.items?.map(({ id }) => id)),
    [[second!.id]],
  );
  assert.equal((await fetch()).estimates_service[0]?.invoice_id, rest.id);

  // once the first is free again, the bundle isn't invoiced as a whole
  await olivia.post('/invoices/delete', { id: (await fetch()).invoices[0]!.id });
  assert.equal((await fetch()).estimates_service[0]?.invoice_id, null);
  // Deleting the first invoice freed part 1, and the new one takes the lowest free number. It
  // can't be "-I" for the whole project, as another invoice still exists. `slice(5)` cuts off the
  // lead's five digits.
  assert.equal((await create([bundle!.id])).invoice.invoice_no.slice(5), '-I-1');
});

test('dates and status of an invoice change within what its money and the books allow', async () => {
  const olivia = await (await start()).as('olivia.hart');
  const id = 50022; // new, with 203.40 to be paid
  const [created, later] = [addDays(today(), -20), addDays(today(), 5)];
  // Refused dates show in the HTTP status, whereas refused statuses show only in the body, hence
  // the two different results of these helpers.
  const dates = async (date_created: string, due_date: string) =>
    (await olivia.post('/invoices/saveDate', { id, date_created, due_date })).status;
  const status = async (status_id: number) =>
    (await olivia.post('/invoices/update_status', { id, status_id })).body.status;
  const now = async () => {
    const invoice: Invoice = await olivia.data(`/invoices/fetch/${id}`);
    return [
      invoice.date_created.slice(0, 10),
      invoice.due_date,
      invoice.status.invoice_status_name,
    ];
  };
  // In turn: due before its own date, a day that doesn't exist, a day in a closed period, and
  // finally two valid dates.
  assert.equal(await dates(later, created), 400);
  assert.equal(await dates('2026-02-31', later), 400);
  assert.equal(await dates(addDays(today(), -100), later), 409);
  assert.equal(await dates(created, later), 200);
  // Status 4 needs the invoice to be paid, which it isn't, and only 2 is accepted.
  assert.deepEqual([await status(4), await status(9), await status(2)], [false, false, true]);
  assert.deepEqual(await now(), [created, later, 'Sent']);
  assert.equal(await dates(created, addDays(today(), -1)), 200);
  // Nothing set this status: the stored one is still "Sent", but the due date is now yesterday and
  // money is owed.
  assert.equal((await now())[2], 'Overdue');
});
