/*
 * Opens a generated document of 60 pages in the running app and takes two figures: the time until
 * its first page has a canvas, and the most canvases that exist at once while every page is
 * scrolled to in turn. The test itself answers the request for the document, so no server time is
 * in the figure.
 */
import { expect, signIn, test } from '../fixtures.ts';
import { pdfPath, rendererFetched, reportOf } from '../media/documents.ts';
import { record } from './benchmark.ts';

const ADDRESS = 'http://fernhollow.localhost:3000/app/invoices/showpdf/1';

test('a document of 60 pages', async ({ page }) => {
  await signIn(page, 'olivia.hart');
  const body = reportOf(60);
  await page.route(ADDRESS, (route) => route.fulfill({ body }));
  await rendererFetched(page);

  const { firstPage, mostDrawn } = await page.evaluate(async (path) => {
    const nextFrame = () => new Promise(requestAnimationFrame);
    const drawn = async (number: number) => {
      while (!document.querySelector(`[data-page="${number}"] canvas`)) await nextFrame();
    };
    const start = performance.now();
    // `pushState` fires no event, so a `popstate` is sent after it to tell the app of the new
    // address without a reload.
    history.pushState(null, '', path);
    dispatchEvent(new PopStateEvent('popstate'));
    await drawn(1);
    const firstPage = performance.now() - start;

    let mostDrawn = 0;
    for (let number = 2; number <= 60; number++) {
      document.querySelector(`[data-page="${number}"]`)!.scrollIntoView();
      // Gives the viewer a frame to react to the scroll even if this page already has its canvas;
      // otherwise the count could be taken too early.
      await nextFrame();
      await drawn(number);
      mostDrawn = Math.max(mostDrawn, document.querySelectorAll('pdf-page canvas').length);
    }
    return { firstPage, mostDrawn };
  }, pdfPath(ADDRESS));

  await expect(page.getByText('Tree 60', { exact: true })).toBeAttached();
  record('PDF of 60 pages until its first page is drawn', firstPage, { atMost: 1000, unit: 'ms' });
  // three screens of a phone hold five pages, and parts of two more
  record('Most pages drawn at once while scrolling through it', mostDrawn, {
    atMost: 7,
    unit: 'pages',
  });
});
