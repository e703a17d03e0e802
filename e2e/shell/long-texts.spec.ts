/*
 * Checks that long or unusual texts stay readable on narrow screens: unbroken addresses, Arabic
 * script, large sums and long titles. The tests put such a text in place through the server, a
 * changed reply or the page itself, then measure where it ends, how many lines it takes, or
 * whether its pixels are cut. Layout is judged by geometry and pictures, because text that is cut
 * off still counts as present in the document.
 */
import type { Locator } from '@playwright/test';
import type { SalesFigures } from '../../server/estimatorhome/records.ts';
import { addressOf, todaysJobs } from '../fieldwork/jobs.ts';
import { expect, signIn, signOut, submitSignIn, test } from '../fixtures.ts';
import { Office } from '../office.ts';

test.use({ viewport: { width: 360, height: 740 } });

/**
 * Gives the right edge in page pixels: a part at x 16 with a width of 328 ends at 344. The part
 * must be visible already, as a hidden one has no box.
 */
async function endOf(part: Locator): Promise<number> {
  const { x, width } = (await part.boundingBox())!;
  return x + width;
}

test('a long web address that somebody has typed can be read whole on a phone', async ({
  page,
  company,
  companyPort,
}) => {
  // Makes 104 characters without a single space, far more than fits on one line of a screen 360
  // pixels wide.
  const link = `https://example.com/${'folder/'.repeat(12)}`;
  const office = await new Office(companyPort, 'olivia.hart').signIn();
  // The job must have a work order, because the crew notes that carry the link are stored there.
  const job = (await todaysJobs(company)).find(({ event_wo_id }) => event_wo_id)!;
  await office.ask('/leads/update_lead', { lead_id: 20068, lead_body: link });
  await office.ask('/workorders/update_notes', { id: job.event_wo_id, estimate_crew_notes: link });

  const expectWhole = async (address: string) => {
    await page.goto(address);
    const text = page.locator('main').getByText(link);
    await expect(text).toBeVisible();
    expect(await endOf(text), address).toBeLessThanOrEqual(360);
  };
  await signIn(page, 'olivia.hart');
  await expectWhole('/estimator/client/project/lead/20068');
  await expectWhole('/estimator/estimate/create?type=estimate&client_id=10036&lead_id=20068');
  await signOut(page);
  await signIn(page, 'diego.ramos');
  await expectWhole(addressOf(job));
});

test('Arabic letters are whole where a text is cut at its end', async ({ page }) => {
  await page.setViewportSize({ width: 1440, height: 900 });
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/client/project/lead/20068');
  await expect(page.locator('h1')).toHaveText(/20068/);
  const picture = async (text: Locator) => {
    // The box is measured anew for each picture. The clip drops 3 pixels at either side, so a
    // width of 100 becomes 94, and reaches 8 pixels below the box, where the tails of letters
    // would show.
    const { x, y, width, height } = (await text.boundingBox())!;
    // without the first and last pixels, which may be cut off
    const clip = { x: x + 3, y, width: width - 6, height: height + 8 };
    return page.screenshot({ clip, animations: 'disabled' });
  };
  const texts = [page.locator('h1'), page.locator('client-info .cut > bdi').first()];
  for (const text of texts) {
    await text.evaluate(async (element) => {
      element.textContent = 'المشروع';
      // Loads the font for just these letters before any picture is taken. Otherwise the first
      // picture could show a fallback font and differ from the second for that reason alone.
      await document.fonts.load(getComputedStyle(element).font, element.textContent);
    });
  }
  const shown = await Promise.all(texts.map(picture));
  // Lifts the clipping and takes the same pictures again. If they are equal byte for byte, the
  // clipping had cut nothing off the letters.
  await page.addStyleTag({ content: 'h1, .cut, .cut > bdi { overflow: visible !important }' });
  const whole = await Promise.all(texts.map(picture));
  expect(shown.map((part, index) => part.equals(whole[index]!))).toEqual([true, true]);
});

test('an Arabic sentence ends at its left, also below a name in Latin letters', async ({
  page,
}) => {
  await page.goto('/');
  await submitSignIn(page, 'olivia.hart', 'fernhallow');
  const [letter, stop] = await page.locator('.qix-alert-in bdi').evaluate((element) => {
    // The marks around the name isolate it, so its Latin letters don't decide the direction of the
    // text. The first strong letter outside them is Arabic, which makes the text run from right to
    // left.
    element.textContent = '\u2068Nia Brooks\u2069\nيرجى إبلاغ المكتب.';
    const text = element.firstChild as Text;
    // Measures the last two characters separately: the final letter at `length - 2` and the full
    // stop at `length - 1`. In a sentence that runs to the left, the stop has the smaller x.
    return [text.length - 2, text.length - 1].map((place) => {
      const range = document.createRange();
      range.setStart(text, place);
      range.setEnd(text, place + 1);
      return range.getBoundingClientRect().x;
    });
  });
  expect(stop).toBeLessThan(letter!);
});

test('sales of millions can be read whole on a small phone in the large interface', async ({
  page,
  companyPort,
}) => {
  await page.route('**/leads/stat', async (route) => {
    const reply = await route.fetch({ url: `http://127.0.0.1:${companyPort}/app/leads/stat` });
    const { data, ...rest } = (await reply.json()) as { data: SalesFigures };
    // Only this figure is replaced, so the rest of the dashboard keeps the server's own data.
    // 12345678.9 has to appear as "$ 12,345,678.90".
    data.last_month.revenue = 12_345_678.9;
    await route.fulfill({ response: reply, json: { ...rest, data } });
  });
  await signIn(page, 'olivia.hart');
  // The setting is written after sign-in and takes effect with the reload.
  await page.evaluate(() => localStorage.setItem('quorvin_bigMode', 'true'));
  await page.reload();
  const figure = page.getByText('$ 12,345,678.90');
  await expect(figure).toBeVisible();
  expect(await endOf(figure)).toBeLessThan(await endOf(page.locator('#estDashboard_last_month')));
});

test('no word of a title breaks on a small phone in the large interface', async ({ page }) => {
  await signIn(page, 'olivia.hart');
  await page.evaluate(() =>
    Object.assign(localStorage, { quorvin_bigMode: 'true', quorvin_lang: 'sp' }),
  );
  await page.goto('/settings');
  const title = page.getByRole('heading', { name: 'Configuración', level: 1 });
  for (const width of [320, 360]) {
    await page.setViewportSize({ width, height: 640 });
    // A range over the title's text has one rectangle for each line it is laid out on, so a broken
    // word would give 2. It is polled because the layout may still be changing after the resize.
    const lines = () =>
      title.evaluate((element) => {
        const text = document.createRange();
        text.selectNodeContents(element);
        return text.getClientRects().length;
      });
    await expect.poll(lines, { message: `at ${width}` }).toBe(1);
  }
});
