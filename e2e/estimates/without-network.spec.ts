/*
 * Makes an estimate with the network cut, from a row of the lead list up to the client's
 * signature, and closes the page after each stage to prove that the device alone keeps the work.
 * One browser context lives through the whole test, so stored data and the offline state pass from
 * page to page. Once the network is back, a separate client asks the server until the estimate is
 * there, and compares its status, sums, lines and photo with what was entered.
 */
import type { Estimate, Line } from '../../server/estimates/records.ts';
import {
  expect as usual,
  expectSignedIn,
  offlineNote,
  saveUnpriced,
  settled,
  signIn,
  test,
} from '../fixtures.ts';
import { add, goOffline, goOnline, photo } from '../media/strip.ts';
import { Office } from '../office.ts';

const CLIENT = 'Orchard Street Dental';
/** An `expect` that waits longer: the app starts eight times here, and sends all at the end. */
const expect = usual.configure({ timeout: 60_000 });

test('an estimate for a lead of the list is priced, signed and whole on the server, though the app ends after each step', async ({
  page: first,
  context,
  appUrl,
  server,
}) => {
  // Has to be far above the 60 seconds that a single check may take, as many of them follow one
  // another.
  test.setTimeout(240_000);
  let page = first;
  /** Starts the app anew, and goes back to where the user was. */
  const restart = async (path = page.url()) => {
    await page.close();
    page = await context.newPage();
    await page.goto(path);
    await expectSignedIn(page);
  };
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/lead/list');
  const row = page.locator('#leadList .lead').filter({ hasText: CLIENT });
  await expect(row).toBeVisible();
  await settled(page);
  await goOffline(context, appUrl);
  await expect(offlineNote(page)).toBeVisible();

  // the device has the lead's row, and maybe no more of the client
  await row.getByRole('button', { name: 'Menu' }).click();
  await page.getByRole('button', { name: 'Add estimate' }).click();
  await page.getByRole('button', { name: 'Bundle', exact: true }).click();
  await page.getByRole('dialog').getByText('Removal with stump', { exact: true }).click();
  await page.locator('#bundleQuantity0').fill('2');
  // Filling leaves the focus in the field. Leaving it ends the entry before the app is closed.
  await page.locator('#bundleQuantity0').blur();
  // Kept for the later restarts that must land in the editor, whatever address the page shows by
  // then.
  const editor = page.url();
  await restart();

  await page.getByRole('button', { name: 'Crown cleaning', exact: true }).click();
  await page.getByRole('switch', { name: 'Calc.' }).check();
  // Amounts already in the calculation would add to the price, so it starts from nothing: (8 + 1)
  // × 12 = 108, and half of that on top gives 162.
  await page.getByRole('button', { name: 'Clear all calculation' }).click();
  await page.getByLabel('Hours (h)').fill('8');
  await page.getByLabel('Travel (h)').fill('1');
  await page.getByLabel('Markup (%)').fill('50');
  // 9 hours at 12 $, and a half more
  await page.getByRole('button', { name: 'Use the suggested price' }).click();
  await expect(page.locator('#servTotal')).toHaveValue('$ 162.00');
  await restart(editor);

  await page.locator('estimate-line').getByText('Crown cleaning').click();
  await add(page.locator('line-files photos'), await photo(page, 'crown.jpg'));
  // what is still on its way to the device looks busy
  await expect(page.getByRole('button', { name: 'crown.jpg, Not uploaded yet' })).toBeVisible();
  // The page may close only after this, or the photo might not be stored yet.
  await expect(page.locator('photo-tile [aria-busy]')).toHaveCount(0);
  await restart(editor);

  await page.getByRole('button', { name: 'Discount' }).click();
  await page.locator('#discountPercent').click();
  await page.locator('#discountAmount').fill('10');
  await page.getByRole('button', { name: 'Apply' }).click();
  await page.getByLabel('Crew notes').fill('Beware of the dog');
  await restart();

  // (800 + 162) less 10 %, with 13 % tax
  await expect(page.locator('#estimateTotalDue')).toHaveText('$ 978.35');
  await expect(page.locator('#estimateTotalDue')).toBeInViewport({ ratio: 1 });
  await saveUnpriced(page);
  await expect(page.locator('estimate-navigate strong')).toContainText(CLIENT);
  await restart();

  await page.locator('#openSign').click();
  await page.getByRole('button', { name: 'Sign here' }).click();
  const { x, y, width, height } = (await page.locator('signature canvas').boundingBox())!;
  // Draws one stroke across the canvas, from 20 % to 70 % of its width. The five steps give moves
  // in between, as a real hand would.
  await page.mouse.move(x + width * 0.2, y + height * 0.3);
  await page.mouse.down();
  await page.mouse.move(x + width * 0.7, y + height * 0.6, { steps: 5 });
  await page.mouse.up();
  await page.locator('#estimateSignConfirm').click();
  await expect(page.locator('#estimateSignConfirm')).toHaveCount(0);
  // the screen was opened by its address, with nothing of the app behind it
  await expectSignedIn(page);
  await restart('/estimator/client/profile/10036?tab=2');
  const step = page.locator('#clientProject20068 .project-step').filter({ hasText: 'Estimate' });
  // The signature already counts on the device, while the server knows nothing of the estimate.
  await expect(step).toContainText('Confirmed');
  // The app is left at the list, so the sending must work without the editor or the signing screen
  // being open.
  await restart('/estimator/estimate/list');

  await goOnline(context);
  const office = await new Office(server.port, 'olivia.hart').signIn();
  // Asks the server for the estimates of this lead. The list is compared as a whole, so an
  // estimate that arrived twice would fail the test too.
  const made = async () => {
    const all = await office.ask<Estimate[]>('/estimates/get_with_filters/1', { filters: {} });
    return all.filter(({ lead }) => lead?.lead_id === 20068);
  };
  await expect
    .poll(async () => (await made()).map((one) => one.estimate_status.est_status_name))
    .toEqual(['Confirmed']);
  await expect(page.locator('#usWaiting')).toBeHidden();
  const [estimate] = await made();
  // The discount is 10 % of 962, which is 96.20, and 865.80 with 13 % tax rounds to 978.35.
  expect(estimate).toMatchObject({
    estimate_crew_notes: 'Beware of the dog',
    calculate: { discount_total: 96.2, total_due: 978.35 },
  });
  // Puts a line into one string, with its file names at the end. A line without files adds nothing
  // there, as in "Removal with stump 2 800".
  const brief = ({ service_name, quantity, service_price, files }: Line) =>
    [service_name, quantity, service_price, ...files.map((it) => it.original_filename)].join(' ');
  // the photo may follow the save
  await expect
    .poll(async () => (await made())[0].estimates_service.map(brief))
    .toEqual(['Removal with stump 2 800', 'Crown cleaning 1 162 crown.jpg']);
});
