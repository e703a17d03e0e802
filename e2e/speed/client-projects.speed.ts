import type { Client } from '../../server/clients/records.ts';
import { expect, signIn, test } from '../fixtures.ts';
import { stepTo } from '../media/documents.ts';
import { Office } from '../offline/chaos/office.ts';
import { otherScreensLoaded, record, slowDown } from './benchmark.ts';

const CLIENT = 10001;
const PROJECTS = 40;
const CONFIRMED = 6;

/** Half of the projects are sold, and half of those are invoiced. */
export async function makeProjects(port: number): Promise<void> {
  const office = await new Office(port, 'marcus.lind').signIn();
  const { leads } = await office.ask<Required<Client>>(`/clients/details/${CLIENT}`);
  expect(leads).toHaveLength(PROJECTS);
  const made = leads.flatMap(({ estimate }) => (estimate && !estimate.workorder ? estimate : []));
  for (const { estimate_id } of made.slice(0, PROJECTS / 2))
    await office.ask('/estimates/update_status', { estimate_id, status_id: CONFIRMED });
  const sold = (await office.ask<Required<Client>>(`/clients/details/${CLIENT}`)).leads;
  const orders = sold.flatMap(({ estimate }) => (estimate?.workorder ? estimate : []));
  for (const { workorder, estimates_service } of orders.slice(0, PROJECTS / 4)) {
    const items = estimates_service.filter(({ invoice_id }) => !invoice_id).map(({ id }) => id);
    if (items.length)
      await office.ask('/workorder/create_invoice', {
        ...{ items: items.slice(0, 1), workorder_id: workorder!.id, discount: 0 },
      });
  }
}

test('the projects of a client who has many', async ({ page, server }) => {
  await server.addEstimates(PROJECTS - 4, CLIENT);
  await makeProjects(server.port);
  await signIn(page, 'olivia.hart');
  await otherScreensLoaded(page);
  await slowDown(page);

  /** From the reply to the end of the frame that shows so many cards. */
  const open = async (client: number, cards: number) => {
    await stepTo(page, `/estimator/client/profile/${client}?tab=2`);
    return page.evaluate(
      async ([client, cards]) => {
        const frame = () => new Promise((done) => requestAnimationFrame(() => setTimeout(done)));
        do await frame();
        while (document.querySelectorAll('.project-card').length < cards);
        const replies = performance.getEntriesByType('resource') as PerformanceResourceTiming[];
        const reply = replies.findLast(({ name }) => name.endsWith(`/clients/details/${client}`));
        return performance.now() - reply!.responseEnd;
      },
      [client, cards],
    );
  };
  const goal = { atMost: 300, unit: 'ms' };
  record(`first`, await open(10002, 1), goal);
  record(
    `The Projects tab of a client with ${PROJECTS} projects`,
    await open(CLIENT, PROJECTS),
    goal,
  );
});
