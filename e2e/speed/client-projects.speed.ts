/*
 * Measures how long the Projects tab of a client with 40 projects needs to fill the screen once
 * the server's reply has ended. The projects are first brought into different states through the
 * server, where estimates must be confirmed before their work orders can be invoiced. Another
 * client's tab is opened before the measured one.
 */
import type { Client } from '../../server/clients/records.ts';
import { expect, signIn, test } from '../fixtures.ts';
import { stepTo } from '../media/documents.ts';
import { Office } from '../office.ts';
import { otherScreensLoaded, record, slowDown } from './benchmark.ts';

const CLIENT = 10001;
const OTHER = 10002;
const PROJECTS = 40;
const CONFIRMED = 6;

/** Sells half of the client's projects, and invoices half of those. */
async function makeProjects(port: number): Promise<void> {
  const office = await new Office(port, 'marcus.lind').signIn();
  const { leads } = await office.ask<Required<Client>>(`/clients/details/${CLIENT}`);
  expect(leads).toHaveLength(PROJECTS);
  const made = leads.flatMap(({ estimate }) => (estimate && !estimate.workorder ? estimate : []));
  for (const { estimate_id } of made.slice(0, PROJECTS / 2))
    await office.ask('/estimates/update_status', { estimate_id, status_id: CONFIRMED });
  // The details are read again because the first reply predates the confirmations and lacks their
  // work orders.
  const sold = (await office.ask<Required<Client>>(`/clients/details/${CLIENT}`)).leads;
  const orders = sold.flatMap(({ estimate }) => (estimate?.workorder ? estimate : []));
  // Ten orders are considered. One without uninvoiced items is skipped but still takes up a place,
  // so there may be fewer than ten new invoices.
  for (const { workorder, estimates_service } of orders.slice(0, PROJECTS / 4)) {
    const items = estimates_service.filter(({ invoice_id }) => !invoice_id).map(({ id }) => id);
    if (items.length)
      await office.ask('/workorder/create_invoice', {
        ...{ items: items.slice(0, 1), workorder_id: workorder!.id, discount: 0 },
      });
  }
}

test('the projects of a client who has many', async ({ page, server }) => {
  // This adds 36 estimates, while makeProjects expects 40 leads, so the client must already have
  // four.
  await server.addEstimates(PROJECTS - 4, CLIENT);
  await makeProjects(server.port);
  await signIn(page, 'olivia.hart');
  await otherScreensLoaded(page);
  await slowDown(page);

  const open = (client: number) => stepTo(page, `/estimator/client/profile/${client}?tab=2`);
  // the first one compiles the code
  await open(OTHER);
  await expect(page.locator('.project-card').first()).toBeVisible();
  await page.waitForLoadState('networkidle');

  await open(CLIENT);
  const time = await page.evaluate(async (client) => {
    const isFull = () => {
      // Without cards this is false. The last card must reach the bottom of the window, so a list
      // too short for that would keep the loop running.
      const last = [...document.querySelectorAll('.project-card')].at(-1);
      return !!last && last.getBoundingClientRect().bottom >= innerHeight;
    };
    const reply = () =>
      performance
        .getEntriesByType('resource')
        .findLast(({ name }) => name.endsWith(`/clients/details/${client}`));
    const frame = () => new Promise((done) => requestAnimationFrame(() => setTimeout(done)));
    do await frame();
    while (!reply() || !isFull());
    // Both times count from the start of the page, so they can be subtracted: a reply that ended
    // at 5000 and a full screen at 5240 give 240 ms.
    return performance.now() - (reply() as PerformanceResourceTiming).responseEnd;
  }, CLIENT);
  const name = `The Projects tab of a client with ${PROJECTS} projects, from the reply on`;
  record(name, time, { atMost: 300, unit: 'ms' });
});
