/*
 * Fetches the configuration from the company server when the app asks for it, and lays the changes
 * over the reply's top-level fields. A nested object among the changes replaces the whole one it
 * meets.
 */
import type { BrowserContext } from '@playwright/test';
import type { Configuration } from '../server/company/records.ts';
import type { Company } from './company.ts';

/** Changes the company's configuration on its way to the app. */
export const changeConfiguration = (
  context: BrowserContext,
  { port }: Company,
  changes: Partial<Configuration>,
) =>
  context.route('**/app/configurations*', async (route) => {
    const { pathname } = new URL(route.request().url());
    const response = await route.fetch({ url: `http://127.0.0.1:${port}${pathname}?app=plus` });
    await route.fulfill({ response, json: { ...(await response.json()), ...changes } });
  });
