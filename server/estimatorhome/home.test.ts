/*
 * Tests the period arithmetic directly, and the sales figures and the search through a started
 * server with signed-in users. The server tests take their expected values partly from earlier
 * replies, so the order of the calls matters. They also rely on seeded records, such as the
 * project numbered 20002.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { start } from '../testing.ts';
import { periodsAround } from './figures.ts';
import type { SalesFigures, SearchResult } from './records.ts';

test('weeks start on Monday, and the month before January is December', () => {
  // The first of March 2026 is a Sunday, so its week began six days earlier, in February.
  assert.deepEqual(periodsAround('2026-03-01').this_week, ['2026-02-23', '2026-03-01']);
  assert.deepEqual(periodsAround('2026-01-05'), {
    today: ['2026-01-05', '2026-01-05'],
    this_week: ['2026-01-05', '2026-01-05'],
    last_week: ['2025-12-29', '2026-01-04'],
    this_month: ['2026-01-01', '2026-01-05'],
    last_month: ['2025-12-01', '2025-12-31'],
  });
});

test("an estimator's figures follow the estimates", async () => {
  const olivia = await (await start()).as('olivia.hart');
  const { today }: SalesFigures = await olivia.data('/leads/stat');
  const [estimate] = today.estimates;
  assert.ok(estimate && today.count === today.estimates.length);
  // Nothing may be confirmed yet, because the later check expects the confirmed revenue to equal
  // the sum of this one estimate.
  assert.equal(today.revenue_confirmed, 0);

  const confirmed = { estimate_id: estimate.estimate_id, status_id: 6 };
  await olivia.post('/estimates/update_status', confirmed);
  const after: SalesFigures = await olivia.data('/leads/stat');
  assert.deepEqual(
    [after.today.revenue_confirmed, after.today.confirmation_rate],
    [estimate.sum_for_services, Math.round(100 / today.count)],
  );
});

test('one text finds a project by its client, its phone or its number', async () => {
  const server = await start();
  const olivia = await server.as('olivia.hart');
  const search = async (query: string, user = olivia) => {
    const found: SearchResult[] = await user.data('/search', { query });
    return found.map(({ item_module_name, item_no }) => `${item_module_name} ${item_no}`);
  };
  const all = await search('whitlock');
  assert.ok(
    all.includes('leads 20002-L') && all.some((one) => one.startsWith('clients')),
    `${all}`,
  );
  // The number is matched regardless of case, and its suffix leaves out the lead and other records
  // of the same project.
  assert.deepEqual(await search('20002-e'), ['estimates 20002-E']);
  // A single letter is below the shortest query, so the reply is empty although names contain it.
  assert.deepEqual(await search('w'), []);
  assert.deepEqual(await search('<img onerror=alert(1)>'), []);

  const marcus = await server.as('marcus.lind');
  // The same query must give this user some results, but fewer than the other user gets.
  const own = await search('fernhollow', marcus);
  assert.ok(own.length && own.length < (await search('fernhollow')).length);
});
