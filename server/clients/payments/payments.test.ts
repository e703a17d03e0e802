/*
 * Runs payments against a started server through the calls that the app sends, and checks them in
 * the server's own replies. `company` starts the server, signs in one user and returns helpers:
 * `confirmed` makes an estimate, `bill` turns some of its lines into an invoice, and `pay` sends
 * money for an estimate or an invoice. The tests follow deposits into invoices, surplus money,
 * refusals, repeated requests and attempts to delete what was paid. Each test calls `company` for
 * itself, but within a test the steps build on each other, so their order matters.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Client } from '../records.ts';
import { png } from '../../seeding.ts';
import { start } from '../../testing.ts';
import type { Workorder } from '../../workorders/records.ts';
import type { Estimate } from '../../estimates/records.ts';
import type { Invoice } from '../invoices/records.ts';

/**
 * `open` below reads `leads![0]` and expects sales totals that start at 0, so this client must
 * have no lead before the test creates one.
 */
const client_id = 10048; // without a project

interface Part {
  estimate_id: number;
  /** Id of the invoice; without it, the payment is a deposit for the estimate. */
  id?: number;
}

async function company() {
  const server = await start();
  const olivia = await server.as('olivia.hart');
  const fetch = (id: number): Promise<Estimate> => olivia.data(`/estimates/fetch/${id}`);

  /** Creates a confirmed estimate with a line for each price. The last line isn't taxed. */
  const confirmed = async (prices: number[], more: object = {}): Promise<Estimate> => {
    // The check `place > 0` keeps a single line taxed: prices [100] come to 113 with 13% tax,
    // while [100, 200] come to 113 and an untaxed 200.
    const estimates_service = prices.map((service_price, place) => ({
      ...{ service_id: 101, service_price },
      non_taxable: place > 0 && place === prices.length - 1,
    }));
    const body = { client_id, estimates_service, ...more };
    return fetch((await olivia.data('/workorder/create_force', body)).estimate_id);
  };

  /** Creates an invoice for the lines with these indexes. */
  const bill = async (of: Estimate, places: number[], discount = 0): Promise<Invoice> => {
    const items = places.map((place) => of.estimates_service[place]!.id);
    const { workorder_id } = of;
    const reply = await olivia.post('/workorder/create_invoice', { items, workorder_id, discount });
    // Fails here with the server's message, before a missing invoice could cause a less clear
    // error in the test.
    assert.equal(reply.body.status, true, reply.body.message);
    return reply.body.invoice;
  };

  /** Pays these amounts for the parts. Returns "ok", or the reason for a refusal. */
  const pay = async (parts: [Part, number][], more: object = {}): Promise<string> => {
    // Without an id, `invoice_id` is undefined and JSON.stringify leaves it out, so the share is
    // sent as a deposit for the estimate.
    const projects = parts.map(([{ estimate_id, id }, amount]) => ({
      ...{ estimate_id, amount, invoice_id: id },
      type: id ? 'invoice' : 'estimate',
    }));
    const amount = parts.reduce((sum, [, part]) => sum + part, 0);
    // `more` is spread last and so replaces the client, the method or the summed amount. That lets
    // a test send a total that differs from its parts.
    const { body } = await olivia.upload(
      '/projects/process-payment',
      { client_id, amount, payment_method_int: 1, projects: JSON.stringify(projects), ...more },
      [],
    );
    return body.status ? 'ok' : body.message;
  };
  return { server, olivia, fetch, confirmed, bill, pay };
}

const inBrief = ({ total_due, status }: Invoice) => [total_due, status.invoice_status_name];

test('from a deposit over two partial invoices to the last cent, every record says the same', async () => {
  const { olivia, fetch, confirmed, bill, pay } = await company();
  const discount = { discount_amount: 100, discount_percents: 0 };
  const made = await confirmed([180, 33.33, 350], { discount });
  const { estimate_id, lead_id, workorder_id } = made;

  /** The amount that is due, as each kind of reply shows it. */
  const open = async () => {
    const client: Client = await olivia.data(`/clients/details/${client_id}`);
    const workorder: Workorder = await olivia.data(`/workorders/fetch/${workorder_id}`);
    const project = await olivia.data(`/project/details/${lead_id}`);
    const estimates: Estimate[] = [
      await fetch(estimate_id),
      project.estimate,
      client.leads![0]!.estimate!,
      workorder.estimate!,
    ];
    // Three sums of the work order and four of the estimate. The set has one member only if all
    // seven agree; otherwise the message lists them.
    const sums = [workorder, project.estimate.workorder, client.leads![0]!.estimate!.workorder!]
      .map((one) => one.total_due)
      .concat(estimates.map((one) => one.calculate.total_due));
    assert.equal(new Set(sums).size, 1, sums.join());
    const { total, paid, inprogress } = client.sales_totals;
    return [sums[0], total, paid, inprogress];
  };
  // The lines come to 563.33, less 100 is 463.33. The taxed lines carry 213.33 / 563.33 of the
  // discount, so tax is 13% of 175.46, which is 22.81, and 486.14 is due.
  assert.deepEqual(await open(), [486.14, 0, 0, 0]);
  assert.equal(await pay([[made, 200]]), 'ok');
  assert.equal(await pay([[made, 50]]), 'ok');
  // Deposits lower what is due at once, but the sales total stays 0 until there is an invoice. The
  // money in hand therefore shows as -250 in progress.
  assert.deepEqual(await open(), [236.14, 0, 250, -250]);

  // Takes 60 of the discount of 100: (180 - 60) * 1.13 = 135.60, which the deposits of 250 cover
  // in full.
  const first = await bill(made, [0], 60);
  assert.deepEqual([first.invoice_no, ...inBrief(first)], [`${lead_id}-I-1`, 0, 'Paid']);
  const second = await bill(made, [1]);
  assert.deepEqual(inBrief(second), [0, 'Paid']);
  // This status makes the server bill the line that is left. It is untaxed and takes the remaining
  // discount of 40: 350 - 40 = 310, less the 76.74 left of the deposits, gives 233.26.
  const third = (
    await olivia.post('/workorders/update_status', { workorder_id, workorder_status_id: 0 })
  ).body.invoice_id;
  const last: Invoice = await olivia.data(`/invoices/fetch/${third}`);
  assert.deepEqual([last.discount_total, ...inBrief(last)], [40, 233.26, 'New']);

  const { payment_projects, invoices } = await fetch(estimate_id);
  // Deposits are used up in the order they were paid. The 200 is split into 135.60, 37.66 and
  // 26.74, and the later 50 goes whole to the third invoice.
  assert.deepEqual(
    payment_projects.map((one) => [one.invoice_id, one.amount, one.payment.payment_type]),
    [
      [first.id, 135.6, 'deposit'],
      [second.id, 37.66, 'deposit'],
      [third, 26.74, 'deposit'],
      [third, 50, 'deposit'],
    ],
  );
  assert.deepEqual(invoices.map(inBrief), [first, second, last].map(inBrief));
  assert.equal(await pay([[last, 233.26]]), 'ok');
  // The invoices add up to 135.60 + 37.66 + 310 = 483.26, not the 486.14 from the start: 60 of the
  // discount now falls on a taxed line, so there is less tax.
  assert.deepEqual(await open(), [0, 483.26, 483.26, 0]);
  assert.deepEqual(inBrief(await olivia.data(`/invoices/fetch/${third}`)), [0, 'Paid']);
});

test('a payment over two invoices, with more than is due', async () => {
  const { fetch, confirmed, bill, pay } = await company();
  const made = await confirmed([100, 200]);
  const [one, other] = [await bill(made, [0]), await bill(made, [1])];
  const parts: [Part, number][] = [
    [one, 113],
    [other, 150],
  ];
  // The parts are 113 + 150 = 263, so one cent less must be refused and the exact sum accepted.
  assert.equal(await pay(parts, { amount: 262.99 }), 'The payment is less than its parts');
  assert.equal(
    await pay(parts, { amount: 263, tips: 5, payment_date: '03/05/2026 02:30 PM' }),
    'ok',
  );
  const inPart = await fetch(made.estimate_id);
  assert.deepEqual(inPart.invoices.map(inBrief), [
    [0, 'Paid'],
    [50, 'New'],
  ]);
  const [{ payment }] = inPart.payment_projects as [Estimate['payment_projects'][number]];
  // The written time is local to the company. Toronto is still at UTC-5 on 5 March, so 02:30 PM is
  // 14:30-05:00, given in seconds and not milliseconds.
  assert.deepEqual(
    [payment.payment_date, payment.payment_tips, payment.pay_method_string],
    [Date.parse('2026-03-05T14:30-05:00') / 1000, 5, 'Cash'],
  );

  // The part is 50 but 60.50 is paid. The surplus goes to the last share, which leaves its invoice
  // at -10.50.
  assert.equal(await pay([[other, 50]], { amount: 60.5 }), 'ok');
  const { invoices, calculate } = await fetch(made.estimate_id);
  assert.deepEqual(invoices.map(inBrief), [
    [0, 'Paid'],
    [-10.5, 'Overpaid'],
  ]);
  assert.equal(calculate.total_due, -10.5);
});

test('what is refused changes nothing', async () => {
  const { olivia, fetch, confirmed, bill, pay } = await company();
  const made = await confirmed([100]);
  const invoice = await bill(made, [0]);
  const strange: Part = { estimate_id: 30001, id: 50001 };
  const bank = { aba_routing_number: '021', account_number: '1234567', bank_name: 'Millrace' };
  // Name, shares, overriding fields and the expected reason. Several cases set `amount` to 10 so
  // that the check of the total passes and the check of the shares is reached. NaN becomes null in
  // JSON, so it arrives as a missing amount.
  const cases: [string, [Part, number][], object, RegExp][] = [
    ['nothing', [[invoice, 0]], {}, /amount/],
    ['beyond all sums', [[invoice, 10]], { amount: '1e308' }, /amount/],
    ['too much', [[invoice, 10]], { amount: 1e12 }, /too large/],
    ['below zero', [[invoice, -5]], { amount: 10 }, /cannot be read/],
    ['a part beyond all sums', [[invoice, 1e308]], { amount: 10 }, /less than its parts/],
    ['no number', [[invoice, NaN]], { amount: 10 }, /cannot be read/],
    ['no project', [], { amount: 10 }, /cannot be read/],
    ["another client's", [[strange, 10]], {}, /another client/],
    ["another project's invoice", [[{ ...made, id: 50001 }, 10]], {}, /another client/],
    ['no method', [[invoice, 10]], { payment_method_int: 5 }, /method/],
    ['no card', [[invoice, 10]], { payment_method_int: 2 }, /no such card/],
    ["another client's card", [[invoice, 10]], { payment_method_int: 2, cc_id: 1 }, /no such card/],
    ['no account type', [[invoice, 10]], { payment_method_int: 6, ...bank }, /not complete/],
    ['no date', [[invoice, 10]], { payment_date: 'today' }, /date/],
    ['no such year', [[invoice, 10]], { payment_date: '01/01/275000 01:00 PM' }, /date/],
  ];
  for (const [name, parts, more, reason] of cases) {
    assert.match(await pay(parts, more), reason, name);
  }
  // Still the full 113 for one taxed line of 100, and no trace of a payment from the refusals.
  const { invoice: after, payment_projects } = await fetch(made.estimate_id);
  assert.deepEqual([inBrief(after!), payment_projects], [[113, 'New'], []]);

  // Daniel has a card that declines: another method may be tried under the same mark
  const [daniel, [card]] = [
    10003,
    await olivia.data('/creditcards/get_cards', { client_id: 10003 }),
  ];
  const again = { client_id: daniel, request_mark: 'daniel', cc_id: card.card_id };
  const his: [Part, number][] = [[{ estimate_id: 30003, id: 50006 }, 1]];
  assert.match(await pay(his, { ...again, payment_method_int: 2 }), /declined/);
  assert.equal(await pay(his, { ...again, payment_method_int: 4 }), 'ok');
});

test('a repeat pays nothing: by its mark, or without one within seconds', async () => {
  const { fetch, confirmed, pay } = await company();
  const made = await confirmed([100]);
  const paid = async () => (await fetch(made.estimate_id)).calculate.payments_total;
  const tap = (more = {}) => pay([[made, 10]], more);
  // Sent at once and different only in the date, which is left out of the comparison, so just one
  // of them pays.
  assert.deepEqual(await Promise.all([tap(), tap({ payment_date: '03/05/2026 02:30 PM' })]), [
    'ok',
    'ok',
  ]);
  assert.equal(await paid(), 10);
  // The tip makes this a different request. It adds 10 to the payments, as the tip itself isn't
  // part of that total.
  assert.equal(await tap({ tips: 1 }), 'ok');
  assert.equal(await paid(), 20);
  // Marks "a" and "b" count once each, although "b" comes between two requests with "a": 20 + 10 +
  // 10 = 40.
  for (const request_mark of ['a', 'a', 'b', 'a']) await tap({ request_mark });
  assert.equal(await paid(), 40);
});

test('what money was paid on cannot be deleted, nor what is above it, by a status either', async () => {
  const { server, olivia, fetch, confirmed, bill, pay } = await company();
  const made = await confirmed([100, 200]);
  const { estimate_id, lead_id, workorder_id } = made;
  const [one, other] = [await bill(made, [0]), await bill(made, [1])];
  await olivia.post('/workorders/update_status', { workorder_id, workorder_status_id: 0 });
  const receipt = Buffer.from(png(1, 1, () => [0, 0, 0]));
  const projects = JSON.stringify([
    { estimate_id, invoice_id: one.id, amount: 5, type: 'invoice' },
  ]);
  const fields = { client_id, amount: 5, payment_method_int: 3, projects };
  await olivia.upload('/projects/process-payment', fields, [['cheque.png', receipt]]);
  // Differs from the payment above in its method and has no file, so it isn't taken for a repeat.
  await pay([[one, 5]]);

  const before = await fetch(estimate_id);
  const { file, file_path } = before.payment_projects[0]!.payment;
  assert.deepEqual(file, { name: 'cheque.png', extension: 'png' });
  assert.equal((await server.get(new URL(file_path).pathname.slice(1))).status, 200);
  const calls: [string, object][] = [
    ['/invoices/delete', { id: one.id }],
    ['/estimates/delete', { id: estimate_id }],
    ['/leads/delete', { id: lead_id }],
    ['/leads/update_status', { lead_id, status_id: 2 }],
    ['/estimates/update_status', { estimate_id, status_id: 1 }],
    ['/workorders/update_status', { workorder_id, workorder_status_id: 2 }],
  ];
  // Deleting or resetting the invoice, or the estimate, work order or lead above it, is refused
  // with the same reason, which names the paid invoice.
  for (const [path, body] of calls) {
    const { status, message } = (await olivia.post(path, body)).body;
    assert.equal(status, false, path);
    assert.ok(message.startsWith(`Invoice ${one.invoice_no} has payments`), path);
  }
  assert.deepEqual(await fetch(estimate_id), before);

  // The second delete finds the invoice gone and must still succeed, as an app may repeat its
  // request.
  for (let tap = 0; tap < 2; tap++) {
    assert.equal((await olivia.post('/invoices/delete', { id: other.id })).body.status, 'ok');
  }
  const after = await fetch(estimate_id);
  assert.deepEqual(
    after.estimates_service.map((line) => [line.invoice_id, line.service_status]),
    [
      [one.id, 2],
      [null, 2],
    ],
  );
  // The freed line is still owed without its invoice: 113 + 200 less the two payments of 5 leaves
  // 303 before and after.
  assert.equal(after.calculate.total_due, before.calculate.total_due);
});
