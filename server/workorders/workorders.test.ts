/*
 * Runs the work order calls from end to end, with each test calling `start` for itself and acting
 * as one user. The first test reads lists through filters and pages, after one change that gives a
 * filter something to find. The second takes a single work order through its changes to its
 * deletion, so its steps depend on their order. Changes are checked by fetching the record again,
 * not by trusting the reply to the change.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { addDays, today } from '../core/clock.ts';
import type { Estimate } from '../estimates/records.ts';
import { start } from '../testing.ts';
import type { Workorder } from './records.ts';

test('work orders are listed by filters and in pages of any size', async () => {
  const olivia = await (await start()).as('olivia.hart');
  const fetch = (id: number): Promise<Estimate> => olivia.data(`/estimates/fetch/${id}`);
  // Boils a page down to the number of its rows, the total, the last page and whether more follow.
  const page = async (path: string) => {
    const { data, total, last_page, has_more_pages } = (await olivia.post(path)).body;
    return [data.length, total, last_page, has_more_pages];
  };
  // Without a size, 28 work orders fill two pages: 20 on the first and the remaining 8 here.
  assert.deepEqual(await page('/workorders/get/2'), [8, 28, 2, false]);
  assert.deepEqual(await page('/workorders/get/2/10'), [10, 28, 3, true]);
  // A size of 0 gives no rows, but still the total, and a last page of 1.
  assert.deepEqual(await page('/workorders/get/1/0'), [0, 28, 1, false]);

  // Must come before the cases: it leaves this estimate without an estimator, which is what the
  // filter for 9999 looks for.
  await olivia.data('/estimates/change_estimator', { estimate_id: 30002, estimator_id: null });
  const { sum_for_services } = (await fetch(30002)).calculate;
  const day = addDays(today(), 5);
  // Each case has the body to send and the lead ids expected, in the order of the reply. The last
  // two use the same value for both ends of a range, so they pass only if both ends are included.
  const cases: [object, number[]][] = [
    [{ filter_estimator: [9999] }, [20002]],
    [{ status_ids: [3, 4] }, [20035, 20025, 20021]],
    [{ status_ids: ['5'], filter_crew: [6] }, [20002]],
    [{ filter_bundle: [135], search_input: 'okonkwo' }, [20003]],
    [{ search_input: '20005-w' }, [20005]],
    [{ service_description: 'Bolted stems', status_ids: [5] }, [20002]],
    [{ suggest_date_from: day, suggest_date_to: day }, [20018]],
    [{ totalFrom: sum_for_services, filter_estimate_price: { to: sum_for_services } }, [20002]],
  ];
  for (const [filter, expected] of cases) {
    const found: Workorder[] = await olivia.data('/workorders/get/1', filter);
    assert.deepEqual(
      found.map((one) => one.lead_id),
      expected,
      JSON.stringify(filter),
    );
  }

  const { invoice } = await fetch(30001);
  assert.equal(invoice?.status.invoice_status_name, 'Overdue');
});

test("a work order's notes, forms and classification change, and its deletion frees the project", async () => {
  const olivia = await (await start()).as('olivia.hart');
  const fetch = (id: number): Promise<Workorder> => olivia.data(`/workorders/fetch/${id}`);
  const [before]: Workorder[] = await olivia.data('/workorders/get/1', { search_input: '20018-w' });
  const { id, estimate_id } = before!;

  // Sends only the crew notes, as the office notes must survive a call that leaves them out.
  const notes = { id, estimate_crew_notes: 'Bring the mats' };
  const { message } = (await olivia.post('/workorders/update_notes', notes)).body;
  assert.equal(message, 'Saved successfully');
  // The two forms get opposite values, so a mix-up between them would show.
  for (const form_type of ['start', 'finish']) {
    const form = { workorder_id: id, require_form: form_type === 'start', form_type };
    await olivia.data('/workorders/change_require_forms', form);
  }
  const job = { workorder_id: id, estimate_id, pw_certified_job_id: 2 };
  await olivia.data('/workorders/change_pw_certified_job', job);
  const after = await fetch(id);
  assert.deepEqual(
    [after.estimate_crew_notes, after.estimate_office_notes, after.estimate?.estimate_crew_notes],
    ['Bring the mats', before?.estimate_office_notes, 'Bring the mats'],
  );
  assert.deepEqual([after.require_start_form, after.require_finish_form], [true, false]);
  assert.equal(after.estimate?.pw_certified_job_id, 2);
  await olivia.data('/estimates/change_pw_certified_job', { ...job, pw_certified_job_id: 0 });
  // The refused job must leave the 0 of the previous call in place.
  const unknown = { ...job, pw_certified_job_id: 99 };
  assert.equal((await olivia.post('/estimates/change_pw_certified_job', unknown)).status, 400);
  assert.equal((await fetch(id)).estimate?.pw_certified_job_id, 0);

  // The second deletion finds no work order and must still answer "ok".
  for (let tap = 0; tap < 2; tap++) {
    assert.equal((await olivia.post('/workorders/delete', { id })).body.status, 'ok');
  }
  const estimate: Estimate = await olivia.data(`/estimates/fetch/${estimate_id}`);
  assert.deepEqual([estimate.workorder_id, estimate.status], [null, 6]);
});
