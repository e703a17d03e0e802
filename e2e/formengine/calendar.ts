import type { Page } from '@playwright/test';
import { expect } from '../fixtures.ts';

/** Shows the next month in an open calendar, and waits for it: an early tap would still meet a day of the last. */
export async function showNextMonth(page: Page): Promise<void> {
  const days = page.getByRole('grid');
  const month = (await days.getAttribute('aria-label'))!;
  await page.getByRole('button', { name: 'Next month' }).click();
  await expect(days).not.toHaveAccessibleName(month);
}
