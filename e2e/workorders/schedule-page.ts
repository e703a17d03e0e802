import type { Page } from '@playwright/test';
import type { Team } from '../../server/workorders/records.ts';
import { expect } from '../fixtures.ts';

export interface ShownDay {
  day: string;
  teams: Team[];
}

/** The day that the schedule loads when the user does this. */
export async function dayAfter(page: Page, act: () => Promise<unknown>): Promise<ShownDay> {
  const answer = page.waitForResponse('**/schedule/teams/get/*');
  await act();
  const reply = await answer;
  const { teams } = (await reply.json()) as { teams: Team[] };
  return { day: reply.url().split('/').pop()!, teams };
}

/** Today has three crews. The first works 07:30-09:15, 09:45-12:00, 13:00-14:15 and 14:45-16:30. */
export async function openSchedule(page: Page): Promise<ShownDay> {
  const shown = await dayAfter(page, () => page.goto('/estimator/schedule'));
  await expect(page.locator('crew-column')).toHaveCount(3);
  return shown;
}
