import type { Page } from '@playwright/test';
import { pdf } from '../../server/media/pdf.ts';

export const reportOf = (length: number) =>
  pdf(
    'Fernhollow Tree Care',
    Array.from({ length }, (_, index) => ({
      title: `Tree ${index + 1}`,
      blocks: Array.from({ length: 8 }, () =>
        'The crown is thinned by a fifth, and dead wood over the drive is taken out. '.repeat(3),
      ),
    })),
  );

export const pdfPath = (url: string) => `/pdf?${new URLSearchParams({ url })}`;

/** Goes to a screen without loading the page again. */
export const stepTo = (page: Page, path: string) =>
  page.evaluate((path) => {
    history.pushState(null, '', path);
    dispatchEvent(new PopStateEvent('popstate'));
  }, path);

/** Waits until the app has fetched the last of the PDF renderer's files in idle time. */
export const rendererFetched = (page: Page) =>
  page.waitForFunction(() =>
    performance.getEntriesByType('resource').some(({ name }) => name.includes('openjpeg.wasm')),
  );
