/*
 * Checks through the server's own calls that money paid ahead on an estimate lowers the invoice
 * made from it later. The function company starts a server and returns helpers bound to one user's
 * session, where save reads the estimate back through fetch and pay goes through send. The test
 * depends on its order: deposits first, then the invoice, then the payment of the rest. It fetches
 * the estimate again after each step, because an earlier result doesn't change.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { start } from '../../testing.ts';
import type { Estimate } from '../records.ts';

const client_id = 10048; // without a project

const line = (service_name: string, service_price: number, more: object = {}) => ({
  service_id: 101,
  service_name,
  service_price,
  ...more,
});

async function company() {
  const server = await start();
  const olivia = await server.as('olivia.hart');
  const fetch = (id: number): Promise<Estimate> => olivia.data(`/estimates/fetch/${id}`);
  const save = async (lines: object[], more: object = {}, path = '/estimates/save') =>
    fetch((await olivia.data(path, { client_id, estimates_service: lines, ...more })).estimate_id);
  const send = async (
    fields: object,
    projects: object[],
    files: [string, Uint8Array<ArrayBuffer>][] = [],
  ) => {
    const reply = await olivia.upload(
      '/projects/process-payment',
      { client_id, payment_method_int: 1, projects: JSON.stringify(projects), ...fields },
      files,
    );
    return { code: reply.status, ...reply.body };
  };
  /** Pays an estimate ahead, or one of its invoices. */
  const pay = async (amount: number, { estimate_id, id }: { estimate_id: number; id?: number }) => {
    // The presence of an id decides: an invoice has one and is paid itself, while an estimate
    // passed without one takes the money as a deposit.
    const type = id ? 'invoice' : 'estimate';
    // The random mark keeps two payments of the same amount distinct.
    const reply = await send({ amount, request_mark: `${Math.random()}` }, [
      { estimate_id, invoice_id: id, amount, type },
    ]);
    assert.equal(reply.status, true, JSON.stringify(reply));
  };
  return { server, olivia, fetch, save, send, pay };
}

/** Number, due and status of each invoice. */
const dues = ({ invoices }: Estimate) =>
  invoices.map((one) => [one.invoice_no.slice(5), one.total_due, one.status.invoice_status_name]);

test('a deposit passes to the invoice that follows', async () => {
  const { olivia, fetch, save, pay } = await company();
  const made = await save([line('A', 100), line('B', 200)]);
  const { estimate_id } = made;
  await pay(100, made);
  await pay(50, made);
  // The deposits are 100 + 50 = 150, and 189 + 150 = 339, which is the 300 of both lines with 13%
  // on top.
  assert.equal((await fetch(estimate_id)).calculate.total_due, 189);

  await olivia.data('/invoices/create_force', {
    estimate_id,
    estimates_service: made.estimates_service,
  });
  const invoiced = await fetch(estimate_id);
  assert.deepEqual(dues(invoiced), [['-I', 189, 'New']]);
  await pay(189, invoiced.invoice!);
  const paid = await fetch(estimate_id);
  assert.deepEqual(dues(paid), [['-I', 0, 'Paid']]);
  assert.equal(paid.calculate.total_due, 0);
});
