/*
 * Opens PDF documents on the app's own screen and checks how they are fetched, drawn, zoomed,
 * printed and refused. Most tests route an address to prepared bodies, step to the screen with
 * that address and then look at the canvases or at the recorded requests. The test without network
 * reads the document from the device instead. The list of requests fills while a test runs, so it
 * is compared after the screen has shown its result.
 */
import type { Page, Request } from '@playwright/test';
import { readFile } from 'node:fs/promises';
import PDFDocument from 'pdfkit';
import { keptOnDevice } from '../device.ts';
import { expect, signIn, test } from '../fixtures.ts';
import { pdfPath, rendererFetched, reportOf, stepTo } from './documents.ts';
import { fingersOn } from './fingers.ts';
import { add, file, loadSheet, open } from './strip.ts';

const COMPANY = 'http://fernhollow.localhost:3000/app/invoices/showpdf/1';
const DELETION = 'http://fernhollow.localhost:3000/app/files/80007/delete';
const FOREIGN = 'http://elsewhere.localhost/report.pdf';
const FAILURE = 'Failed to load PDF document.';

const paper = (page: Page, number = 1) => page.locator(`[data-page="${number}"]`);

/** Answers the requests for an address with the bodies in turn, and gives the list of these requests. */
async function serve(page: Page, address: string, ...bodies: (Buffer | string)[]) {
  // The caller gets this very array, and the handler goes on adding to it after the return.
  const requests: Request[] = [];
  // The star also takes in a query, such as the one the second try adds.
  await page.route(`${address}*`, (route) => {
    // Pushing gives the new count. With two bodies, the first request gets index 0, the second
    // index 1, and a third min(3, 2) - 1 = 1, so the last body repeats.
    const body = bodies[Math.min(requests.push(route.request()), bodies.length) - 1];
    return route.fulfill({ body, contentType: 'text/html' });
  });
  return requests;
}

/** Expects a page to be drawn: the seed's documents have a dark band at the top of a white page. */
async function expectDrawn(page: Page, number = 1): Promise<void> {
  // Reads the red value of two pixels, 5 from the top and 5 from the bottom. The band gives 20 and
  // the white paper 255, while a canvas without any drawing would give 0 for both.
  const reds = await paper(page, number)
    .locator('canvas')
    .evaluate((canvas: HTMLCanvasElement) =>
      [5, canvas.height - 5].map((y) => canvas.getContext('2d')!.getImageData(5, y, 1, 1).data[0]),
    );
  expect(reds).toEqual([20, 255]);
}

test.beforeEach(({ page }) => signIn(page, 'olivia.hart'));

test('a long document is drawn near the view, downloaded and printed @wide', async ({ page }) => {
  const report = reportOf(60);
  const requests = await serve(page, COMPANY, report);
  await stepTo(page, pdfPath(COMPANY));
  await expectDrawn(page);
  await expect(paper(page).getByText('Tree 1', { exact: true })).toBeAttached();
  // A single entry proves two things: the document was fetched once, and the token went with it.
  expect(requests.map((it) => !!it.headers()['authorization'])).toEqual([true]);

  // a busy browser drops a key that comes before it has painted what it would scroll
  await expect(async () => {
    await page.keyboard.press('End');
    await expect(paper(page, 60)).toBeInViewport({ timeout: 2000 });
  }).toPass();
  await expectDrawn(page, 60);
  // Pages far from the view give their canvases back, so their number stays small however long the
  // document is.
  await expect(paper(page).locator('canvas')).toHaveCount(0);
  expect(await page.locator('canvas').count()).toBeLessThan(7);

  const downloading = page.waitForEvent('download');
  await page.getByRole('button', { name: 'Download' }).click();
  const download = await downloading;
  expect(download.suggestedFilename()).toMatch(/^quorvin_document_\d+\.pdf$/);
  expect(await readFile(await download.path())).toEqual(report);

  // the headless browser has no print dialog
  await page.evaluate(() => {
    window.open = (url) => {
      const print = async () => {
        const { type, size } = await (await fetch(url!)).blob();
        document.title = `printed ${type} ${size}`;
      };
      window.open = () => null;
      return { print } as unknown as Window;
    };
  });
  await page.getByRole('button', { name: 'Print' }).click();
  await expect(page).toHaveTitle(`printed application/pdf ${report.length}`);
  await page.getByRole('button', { name: 'Print' }).click();
  await expect(page.getByText('Allow pop-up windows')).toBeVisible();

  await expect(page.locator('.top')).toHaveCount(0);
  await page.locator('#pdfBack').click();
  await expect(page.locator('.top')).toBeVisible();
});

test('taps, a pinch and keys zoom about their spot, and the page is drawn sharp', async ({
  page,
}) => {
  await serve(page, COMPANY, reportOf(3));
  await stepTo(page, pdfPath(COMPANY));
  await expectDrawn(page);
  // All zooms below are measured against this width, taken before the first gesture.
  const plain = (await paper(page).boundingBox())!;
  const sharpness = () => paper(page).evaluate((it) => it.querySelector('canvas')!.width);
  const plainSharpness = await sharpness();
  const expectZoom = (zoom: number) =>
    expect
      .poll(async () => (await paper(page).boundingBox())!.width / plain.width)
      .toBeCloseTo(zoom, 1);
  const fingers = await fingersOn(page);

  // The fingers start at x 150 and 250 and end at 125 and 275, so their distance grows from 100 to
  // 150, a zoom of 1.5.
  await fingers.pinch([200, 300], 100, 150);
  await expectZoom(1.5);
  const { x, y } = (await paper(page).boundingBox())!;
  // The spot under the fingers must stay put while its distance from the paper's corner grows by
  // half. With a left edge at 20 the spot is 180 in, then 270, so the edge has to move to -70.
  // Three pixels are left for rounding.
  expect(Math.hypot(200 - x - 1.5 * (200 - plain.x), 300 - y - 1.5 * (300 - plain.y))).toBeLessThan(
    3,
  );
  await expect.poll(sharpness).toBeGreaterThan(1.4 * plainSharpness);

  // From 1.5 the double taps go up to 2 and 3, and then back to 1.
  for (const zoom of [2, 3, 1]) {
    await page.waitForTimeout(500); // a pause between two double taps
    await fingers.doubleTap([200, 300]);
    await expectZoom(zoom);
  }
  // The fingers ask for six times the size, but the zoom ends at 3.
  await fingers.pinch([200, 300], 50, 300);
  await expectZoom(3);
  await page.keyboard.press('-');
  await expectZoom(2);
});

test('a foreign server gets no token, and one more try', async ({ page }) => {
  const requests = await serve(page, FOREIGN, 'Please wait', reportOf(1));
  await stepTo(page, pdfPath(`${FOREIGN}?id=4`));
  await expectDrawn(page);
  expect(requests.map((it) => [new URL(it.url()).search, it.headers()['authorization']])).toEqual([
    ['?id=4', undefined],
    ['?id=4&clear=cache', undefined],
  ]);
});

test('a link cannot make the screen send a call to the company', async ({ page }) => {
  // The failure has to be visible before the list is checked, or an empty list would prove
  // nothing.
  const requests = await serve(page, DELETION, '');
  await stepTo(page, pdfPath(DELETION));
  await expect(page.getByText(FAILURE)).toBeVisible();
  expect(requests).toEqual([]);
});

test('what is no PDF is reported, and the screen steps back unless the user has left', async ({
  page,
}) => {
  const requests = await serve(page, COMPANY, '<h1>Not a document</h1>');
  // The clock is replaced before the screen opens, so that its timers run on the replaced one and
  // six seconds pass at once.
  await page.clock.install();
  await stepTo(page, pdfPath(COMPANY));
  // a busy machine takes long to start the renderer, which has to see the file first
  await expect(page.getByText(FAILURE)).toBeVisible({ timeout: 60_000 });
  expect(requests.map((it) => it.url())).toEqual([COMPANY, `${COMPANY}?clear=cache`]);
  await expect(page.locator('#pdfPrint, pdf .loading')).toHaveCount(0);
  await page.clock.runFor(6000);
  await expect(page).toHaveURL('/estimator/dashboard');
  await expect(page.getByText(FAILURE)).toHaveCount(0);

  await stepTo(page, pdfPath('javascript:alert(1)'));
  await expect(page.getByText(FAILURE)).toBeVisible();
  await stepTo(page, '/settings');
  await expect(page.locator('pdf')).toHaveCount(0);
  // The same time passes again, but the user is on another screen now and must stay there.
  await page.clock.runFor(6000);
  await expect(page.getByText(FAILURE)).toHaveCount(0);
  await expect(page).toHaveURL('/settings');
});

test('a held document is drawn without network', async ({ page, context }) => {
  const strip = await open(page);
  await loadSheet(strip);
  // What draws the document has to be fetched while there is still network.
  await rendererFetched(page);
  await context.setOffline(true);
  await add(strip, file('plan.pdf', 'application/pdf', reportOf(2)));

  const heldFile = async () => {
    // Text stored inside other text has its quotes escaped. Without the backslashes one pattern
    // finds the path at any depth: user_7/a/b/plan.pdf gives the directory a/b and the name
    // plan.pdf.
    const kept = JSON.stringify(await keptOnDevice(page)).replaceAll('\\', '');
    return /"quorvin\/user_\d+\/([^"]*)\/(plan[^"/]*)"/.exec(kept);
  };
  await expect.poll(heldFile).toBeTruthy();
  const [, directory, name] = (await heldFile())!;
  // A blob address dies with its page, so the document can be found by its directory and name
  // alone.
  await stepTo(
    page,
    `/pdf?${new URLSearchParams({ url: 'blob:of-an-earlier-page', directory, name })}`,
  );
  await expectDrawn(page, 2);
  await expect(page.locator('#pdfPrint, #pdfDownload')).toHaveCount(0);
});

test('a document with a password asks for it until it is right', async ({ page }) => {
  const locked = new PDFDocument({ userPassword: 'oak' });
  locked.text('Tree 1').end();
  await serve(page, COMPANY, locked.read() as Buffer);
  await stepTo(page, pdfPath(COMPANY));
  const password = page.getByLabel('Password');
  await password.fill('elm');
  await password.press('Enter');
  await expect(page.getByText('This password is wrong')).toBeVisible();
  await password.fill('oak');
  await page.getByRole('button', { name: 'Open' }).click();
  await expect(paper(page).getByText('Tree 1')).toBeAttached();
});
