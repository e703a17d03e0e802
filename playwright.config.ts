import { defineConfig, devices } from '@playwright/test';
import { findBrowser } from './tools/browser.ts';

/** What a person does, against the production build in dist/: `npm run build`, then `npx playwright test`. */
export default defineConfig({
  testDir: 'e2e',
  fullyParallel: true,
  forbidOnly: !!process.env.CI,
  // a busy machine is no fault of the app
  timeout: 180_000,
  expect: { timeout: 30_000 },
  use: {
    launchOptions: {
      executablePath: findBrowser(),
      args: ['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream'],
    },
    locale: 'en-US',
    screenshot: 'only-on-failure',
    // no trace: recording one doubles the time; `--trace on` gives it for a test that has failed
  },
  projects: [
    { name: 'phone', use: { ...devices['Pixel 7'], viewport: { width: 390, height: 844 } } },
    { name: 'desktop', grep: /@wide/, use: { viewport: { width: 1440, height: 900 } } },
  ],
});
