/*
 * Measures keystrokes in the hours field of an estimate with 40 lines, while the device holds 50
 * drafts. The lines are made on the server before the page opens, and the page's own stored draft
 * is then copied to other leads. The processor is slowed only after this preparation, just before
 * the typing.
 */
import type { Locator, Page } from '@playwright/test';
import { expect, signIn, test } from '../fixtures.ts';
import { Office } from '../office.ts';
import { otherScreensLoaded, record, slowDown } from './benchmark.ts';

const LEAD = { client_id: 10036, lead_id: 20068 };
const LINES = 40;
const DRAFTS = 50;

/** Makes the lead's draft on the server, with lines of all kinds of costs, some of them with a paragraph of text. */
async function makeDraft(port: number): Promise<void> {
  const office = await new Office(port, 'olivia.hart').signIn();
  for (let place = 0; place < LINES; place++) {
    await office.ask('/estimates/setEstimateDraftService', {
      ...LEAD,
      estimates_service: {
        ...{
          tempId: place + 1,
          serviceIndex: place,
          service_id: 101,
          service_name: `Oak ${place}`,
        },
        service_description: 'Take out dead, broken and crossing branches. '.repeat(place % 8),
        ...{ service_price: 250, quantity: 1, service_time: 4, service_travel_time: 1 },
        crews: [{ crew_id: 1 }, { crew_id: 2 }],
        equipments: [{ equipment_item_id: 1, equipment_tools_option: { 21: ['Large'] } }],
        expenses: [{ ese_title: 'Permit', ese_price: 50 }],
      },
    });
  }
}

/** Copies the device's draft to other leads. */
const copyDraft = (page: Page) =>
  page.evaluate(async (count) => {
    const done = <T>(request: IDBRequest<T>) =>
      new Promise<T>((resolve) => (request.onsuccess = () => resolve(request.result)));
    const database = await done(indexedDB.open('quorvin_copies'));
    // All requests share this transaction. It stays open because each one is made as soon as the
    // one before succeeds; waiting for anything else in between would let it commit.
    const copies = database.transaction('copies', 'readwrite').objectStore('copies');
    const keys = (await done(copies.getAllKeys())).map(String);
    const key = keys.find((key) => key.includes('estimateDraft_'))!;
    const draft = await done(copies.get(key));
    for (let lead = 1; lead < count; lead++) {
      await done(copies.put(draft, key.replace('20068', String(30_000 + lead))));
    }
    database.close();
  }, DRAFTS);

/** Types amounts one over another, and gives the time from a key to the end of its frame, which one key in ten exceeds. */
async function type(field: Locator, ...amounts: string[]): Promise<number> {
  await field.click();
  await field.pressSequentially('1.25', { delay: 150 }); // the first figures compile the code
  // The listener is added after the first figures, so their times are not counted. The handle
  // refers to the live array in the page, which later keys go on filling.
  const times = await field.evaluateHandle((input) => {
    const times: number[] = [];
    input.addEventListener('keydown', ({ timeStamp }) =>
      requestAnimationFrame(() => setTimeout(() => times.push(performance.now() - timeStamp))),
    );
    return times;
  });
  for (const amount of amounts) {
    // Selecting the old amount makes the next one replace it, as the check of the value below
    // requires.
    await field.selectText();
    await field.pressSequentially(amount, { delay: 150 });
    await expect(field).toHaveValue(amount);
  }
  const sorted = await times.evaluate((times) => times.sort((a, b) => a - b));
  // The five amounts have 18 keys, and 18 * 0.9 rounded down is index 16, so just one time lies
  // above the result.
  return sorted[Math.floor(sorted.length * 0.9)]!;
}

test('typing hours into a line of a long estimate', async ({ page, server }) => {
  await makeDraft(server.port);
  await signIn(page, 'olivia.hart');
  await page.goto(
    `/estimator/estimate/create?type=estimate&client_id=${LEAD.client_id}&lead_id=${LEAD.lead_id}`,
  );
  // Lines are numbered from zero, so 39 is the last of the 40.
  await expect(page.locator('#estimateLine39')).toBeAttached();
  // The draft may not be stored yet, in which case the lookup without a key throws and the copying
  // is tried again. A repeat overwrites the same keys.
  await expect(async () => copyDraft(page)).toPass();
  await otherScreensLoaded(page);
  await page.locator('#estimateLine20').click();
  await page.locator('#servCalc').check({ force: true });
  await expect(page.locator('#servHours')).toBeVisible();
  await slowDown(page);
  record(
    `A keystroke in the calculator, with ${LINES} lines and ${DRAFTS} drafts, CPU slowed 4 times`,
    await type(page.locator('#servHours'), '2.5', '1.75', '3.25', '4.5', '5.75'),
    { atMost: 50, unit: 'ms' },
  );
});
