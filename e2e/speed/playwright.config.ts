import { defineConfig } from '@playwright/test';
import tests from '../../playwright.config.ts';

/** `npm run speed` runs each benchmark five times, one after another; `npm run speed -- leads` only those of one file. */
export default defineConfig({
  ...tests,
  testDir: '.',
  testMatch: '*.speed.ts',
  outputDir: '../../test-results',
  repeatEach: 5,
  workers: 1,
  timeout: 600_000,
  reporter: [['dot'], ['./reporter.ts']],
});
