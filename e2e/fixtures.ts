import { test as base } from '@playwright/test';
import { serveApp } from './web-server.ts';

/** Each worker has a web server of its own for the build in dist/. */
export const test = base.extend<object, { appUrl: string }>({
  appUrl: [
    // eslint-disable-next-line no-empty-pattern -- Playwright reads the names that a fixture needs
    async ({}, use) => {
      const app = await serveApp('dist');
      await use(app.url);
      app.close();
    },
    { scope: 'worker' },
  ],
  baseURL: ({ appUrl }, use) => use(appUrl),
});

export { expect } from '@playwright/test';
