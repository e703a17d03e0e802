import type { Page } from '@playwright/test';
import { expect } from '../fixtures.ts';

/** In an open calendar. A press right after it would still meet a day of the month before. */
export async function showNextMonth(page: Page): Promise<void> {
  const days = page.getByRole('grid');
  const month = (await days.getAttribute('aria-label'))!;
  await page.getByRole('button', { name: 'Next month' }).click();
  await expect(days).not.toHaveAccessibleName(month);
}
